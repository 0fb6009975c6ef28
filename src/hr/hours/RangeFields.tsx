import { PeriodDay } from '@/frame/output/PeriodDay'
import type { Range } from './month'

interface RangeFieldsProps {
  range: Range
  onChange: (range: Partial<Range>) => void
}

export const RangeFields = ({ range, onChange }: RangeFieldsProps) => (
  <div className="flex flex-wrap items-center gap-2 print:hidden">
    <PeriodDay label="From" value={range.from} onChange={(from) => onChange({ from })} />
    <PeriodDay label="To" value={range.to} onChange={(to) => onChange({ to })} />
  </div>
)
