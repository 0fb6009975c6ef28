import { RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { PeriodPresetPicker } from '@/reports/output/PeriodPresetPicker'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import type { usePeriod } from './usePeriod'

interface RefreshProps {
  isLoading: boolean
  onRefresh: () => unknown
  label?: string
}

export function Refresh({ isLoading, onRefresh, label = 'Refresh' }: RefreshProps) {
  return (
    <Button variant="outline" size="sm" disabled={isLoading} onClick={() => void onRefresh()}>
      <RefreshCw className={cn(isLoading && 'animate-spin')} />
      {label}
    </Button>
  )
}

interface PeriodBarProps extends RefreshProps {
  period: ReturnType<typeof usePeriod>
  children?: ReactNode
}

/** What a check is narrowed to, and what can be done with it. */
export function PeriodBar({ period: [{ from, to }, choose], children, ...refresh }: PeriodBarProps) {
  return (
    <div className="flex flex-wrap items-center gap-2 print:hidden">
      <PeriodPresetPicker compact from={from} to={to} onChange={choose} />
      <Refresh {...refresh} />
      {children}
    </div>
  )
}
