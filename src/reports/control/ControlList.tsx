import type { ReactNode } from 'react'
import { BackwardPeriod } from '@/frame/output/BackwardPeriod'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import type { ReportPlace } from '../center/catalogue'
import type { ReportScope } from '../report/report'
import { useReportPeriod } from '../report/useReportPeriod'

interface ControlListProps extends Pick<ReportPlace, 'customerId' | 'branchId'> {
  children: (scope: ReportScope) => ReactNode
}

/** The days of a list that is read page by page: such lists are longer than anybody reads. */
export function ControlList({ customerId, branchId, children }: ControlListProps) {
  const { from, to, set } = useReportPeriod('last-30')
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="print:hidden">
        <PeriodPresetPicker from={from} to={to} onChange={set} compact />
      </div>
      {to < from ? <BackwardPeriod /> : children({ customerId, branchId, from, to })}
    </div>
  )
}
