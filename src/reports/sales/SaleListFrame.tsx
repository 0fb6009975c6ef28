import type { ReactNode } from 'react'
import { BackwardPeriod } from '@/frame/output/BackwardPeriod'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { LoadError } from '@/ui/page/LoadError'
import { undecidedText } from '../report/undecidedText'
import type { useListScope } from './useSales'

type List = ReturnType<typeof useListScope>

interface SaleListFrameProps {
  list: Omit<List, 'retry'> & { retry: () => unknown; undecided?: number }
  controls?: ReactNode
  /** Drawn once it is known which branches the list covers. */
  children: (branches: NonNullable<List['branches']>) => ReactNode
}

/** Receipts one by one: their days, and what stands before the list. */
export function SaleListFrame({ list, controls, children }: SaleListFrameProps) {
  const { period, branches, error, retry, undecided = 0 } = list
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center gap-3 print:hidden">
        <PeriodPresetPicker from={period.from} to={period.to} onChange={period.set} compact />
        {controls}
      </div>
      {period.to < period.from ? (
        <BackwardPeriod />
      ) : error ? (
        <LoadError what="The report" error={error} onRetry={retry} />
      ) : !branches ? (
        <ReportLoading />
      ) : (
        <>
          {undecided > 0 && <p className="text-muted-foreground">{undecidedText(undecided)}</p>}
          {children(branches)}
        </>
      )}
    </div>
  )
}
