import type { TooltipContentProps } from 'recharts'
import { chartText } from './chartValues'

type ReportChartTooltipProps = Partial<TooltipContentProps> & { currency?: boolean }

/** The figures of the category under the pointer. */
export function ReportChartTooltip({ active, label, payload = [], currency }: ReportChartTooltipProps) {
  if (!active || payload.length === 0) return null
  return (
    <div className="rounded-md border bg-popover px-3 py-2 text-popover-foreground text-xs shadow-popup">
      {label !== undefined && <p className="mb-1 font-medium">{label}</p>}
      {payload.map(({ name, value, color, payload: row }) => (
        <p key={name} className="flex items-center gap-1.5 tabular-nums">
          <span aria-hidden className="size-2" style={{ background: color ?? row?.fill }} />
          <span className="text-muted-foreground">{name}:</span> {chartText(value, currency)}
        </p>
      ))}
    </div>
  )
}
