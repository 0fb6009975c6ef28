import { lazy, Suspense } from 'react'
import { Skeleton } from '@/ui/page/Skeleton'
import type { ChartRow, ChartSeries } from './chartValues'
import { HeatMap } from './HeatMap'

export interface ReportChartProps {
  type: 'bar' | 'hbar' | 'line' | 'area' | 'pie' | 'heatmap'
  data: readonly ChartRow[]
  /** Names the category of a row, for bars, lines and areas. */
  xKey?: string
  series?: readonly ChartSeries[]
  /** Value and name of a slice of a pie. */
  valueKey?: string
  nameKey?: string
  /** Name and cells of a row of a heat map. */
  rowKey?: string
  cellKeys?: readonly { key: string; label: string }[]
  /** The values are rand. */
  currency?: boolean
  height?: number
  stacked?: boolean
  /** Keeps the largest of the bars that lie. */
  topN?: number
  empty?: string
}

function Message({ height, children }: { height: number; children: string }) {
  return (
    <p
      className="flex items-center justify-center rounded-md border border-dashed px-4 text-center text-muted-foreground"
      style={{ height }}
    >
      {children}
    </p>
  )
}

/** The drawing library is as large as a till's whole start. */
const DrawnChart = lazy(() =>
  import('./DrawnChart').catch(() => ({
    default: ({ height = 320 }: ReportChartProps) => (
      <Message height={height}>The chart could not be loaded. Its figures are in the table.</Message>
    ),
  })),
)

/** Draws the rows of a report. */
export function ReportChart(props: ReportChartProps) {
  const { type, data, rowKey, cellKeys = [], currency, height = 320, empty = 'No data to chart' } = props
  if (data.length === 0) return <Message height={height}>{empty}</Message>
  if (type === 'heatmap' && rowKey && cellKeys.length > 0) {
    return <HeatMap rows={data} rowKey={rowKey} cellKeys={cellKeys} currency={currency} />
  }
  return (
    <Suspense fallback={<Skeleton style={{ height }} />}>
      <DrawnChart {...props} />
    </Suspense>
  )
}
