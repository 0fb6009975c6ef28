import type { ReactNode } from 'react'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import { Refresh, type RefreshProps } from '@/ui/page/Refresh'
import type { usePeriod } from './usePeriod'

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
