import {
  Area,
  AreaChart,
  Bar,
  BarChart,
  CartesianGrid,
  Legend,
  Line,
  LineChart,
  Pie,
  PieChart,
  type PieLabelRenderProps,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { usePrinting } from '@/ui/usePrinting'
import { type ChartRow, type ChartSeries, chartText, colourAt, drawable, largest } from './chartValues'
import type { ReportChartProps } from './ReportChart'
import { ReportChartTooltip } from './ReportChartTooltip'

const TICK = { fontSize: 12, fill: 'var(--muted-ink)' }
const AXIS = { tick: TICK, tickLine: false, axisLine: { stroke: 'var(--mark-border)' } }
const BAND = 'color-mix(in srgb, var(--foreground-base) 6%, transparent)'
const STILL = { isAnimationActive: false }
const LEGEND = {
  // As given, and not by their names.
  itemSorter: null,
  formatter: (name: string) => <span className="text-muted-foreground text-xs">{name}</span>,
}

/** Names beside thinner slices would be written over each other. The legend has them. */
const LEAST_NAMED_SHARE = 0.03

/** In a low card two lines over the ring would reach into the heading. */
const LEAST_HEIGHT_WITH_NAMES = 250
/** What a letter of these names takes, in whichever font a company has chosen. */
const LETTER_PX = 6.5

/** The name, where there is room for it beside the ring, and the share under it. */
const sliceLabel = (isLow: boolean) => (slice: PieLabelRenderProps) => {
  const { name = '', percent = 0, cx, x, y, textAnchor } = slice
  if (percent < LEAST_NAMED_SHARE) return null
  const room = textAnchor === 'end' ? x : 2 * cx - x
  const lines = [`${Math.round(percent * 100)}%`]
  if (!isLow && String(name).length * LETTER_PX <= room) lines.unshift(String(name))
  return (
    <text y={y} textAnchor={textAnchor} dominantBaseline="central" {...TICK}>
      {lines.map((line, place) => (
        <tspan key={line} x={x} dy={place > 0 ? '1.2em' : lines.length > 1 ? '-0.6em' : undefined}>
          {line}
        </tspan>
      ))}
    </text>
  )
}

function Donut({ data, valueKey, nameKey, currency, height = 320 }: ReportChartProps) {
  const slices = drawable(data, [valueKey!]).map((row, place) => ({ fill: colourAt(place), ...row }))
  return (
    <PieChart className="[&_.recharts-surface]:overflow-visible">
      <Pie
        {...STILL}
        data={slices}
        dataKey={valueKey}
        nameKey={nameKey}
        // Of the room that the legend leaves, so that what is written around the ring stays in the card.
        outerRadius="74%"
        innerRadius="40%"
        paddingAngle={2}
        stroke="var(--background-base)"
        strokeWidth={2}
        label={sliceLabel(height < LEAST_HEIGHT_WITH_NAMES)}
        labelLine={false}
      />
      <Tooltip content={<ReportChartTooltip currency={currency} />} />
      <Legend {...LEGEND} wrapperStyle={{ paddingTop: 20 }} />
    </PieChart>
  )
}

/** A line leads from value to value: one without a neighbour would not be seen. */
const loneDot =
  (rows: readonly ChartRow[], key: string, fill: string) =>
  ({ cx, cy, index = 0 }: { cx?: number; cy?: number; index?: number }) => {
    const [before, at, after] = [-1, 0, 1].map((step) => rows[index + step]?.[key] ?? null)
    const isAlone = at !== null && before === null && after === null
    return isAlone ? <circle key={index} cx={cx} cy={cy} r={3} fill={fill} /> : <g key={index} />
  }

function drawSeries(
  { type, stacked }: ReportChartProps,
  rows: readonly ChartRow[],
  { key, label, color }: ChartSeries,
  place: number,
) {
  const colour = color ?? colourAt(place)
  const common = { ...STILL, dataKey: key, name: label }
  const stackId = stacked ? 'all' : undefined
  const stroke = {
    type: 'monotone',
    stroke: colour,
    strokeWidth: 2,
    dot: loneDot(rows, key, colour),
    activeDot: { r: 4 },
  } as const
  if (type === 'line') return <Line key={key} {...common} {...stroke} />
  if (type === 'area') {
    return <Area key={key} {...common} {...stroke} fill={colour} fillOpacity={0.2} stackId={stackId} />
  }
  const radius: [number, number, number, number] = type === 'hbar' ? [0, 4, 4, 0] : [4, 4, 0, 0]
  return <Bar key={key} {...common} fill={colour} radius={radius} stackId={stackId} />
}

function rowsOf({ type, data, series = [], topN }: ReportChartProps): ChartRow[] {
  const [first] = series
  const rows = type === 'hbar' && topN && first ? largest(data, first.key, topN) : data
  return drawable(
    rows,
    series.map(({ key }) => key),
  )
}

/** Two lines, as high as a bar has room: a longer name would lie over its neighbours. */
const MOST_LETTERS = 34
const shortName = (name: unknown) => {
  const text = String(name ?? '')
  return text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS - 1).trimEnd()}…` : text
}

const CHARTS = { line: LineChart, area: AreaChart }

function AxisChart(props: ReportChartProps) {
  const { type, xKey, series = [], currency } = props
  const Chart = CHARTS[type as keyof typeof CHARTS] ?? BarChart
  const lies = type === 'hbar'
  const tickFormatter = (value: unknown) => chartText(value, currency)
  const rows = rowsOf(props)
  // What is counted has no halves.
  const allowDecimals = rows.some((row) => series.some(({ key }) => !Number.isInteger(row[key] ?? 0)))
  return (
    <Chart
      data={rows}
      // The usual 4 pixels are more than a month of days with several bars each has room for.
      barGap={1}
      layout={lies ? 'vertical' : 'horizontal'}
      margin={{ top: 8, right: 12, bottom: 8, left: 8 }}
    >
      <CartesianGrid strokeDasharray="3 3" stroke="var(--border-base)" strokeOpacity={0.4} />
      {lies ? (
        <>
          <XAxis type="number" tickFormatter={tickFormatter} {...AXIS} />
          <YAxis
            type="category"
            dataKey={xKey}
            width={192}
            interval={0}
            tickFormatter={shortName}
            {...AXIS}
          />
        </>
      ) : (
        <>
          <XAxis dataKey={xKey} interval="preserveStartEnd" {...AXIS} />
          <YAxis width={70} tickFormatter={tickFormatter} allowDecimals={allowDecimals} {...AXIS} />
        </>
      )}
      <Tooltip
        content={<ReportChartTooltip currency={currency} />}
        // Bars have a width of their own to mark, lines get one.
        cursor={Chart === BarChart ? { fill: BAND, stroke: 'none' } : { stroke: BAND, strokeWidth: 24 }}
      />
      {series.length > 1 && <Legend {...LEGEND} />}
      {series.map((each, place) => drawSeries(props, rows, each, place))}
    </Chart>
  )
}

/** What an upright A4 page has between its margins. A chart that is wider would shrink all the text beside it. */
const PAPER_WIDTH = 680

/** The charts that need the library for them. */
export default function DrawnChart(props: ReportChartProps) {
  const { type, valueKey, nameKey, height = 320 } = props
  return (
    <ResponsiveContainer width={usePrinting() ? PAPER_WIDTH : '100%'} height={height}>
      {type === 'pie' && valueKey && nameKey ? <Donut {...props} /> : <AxisChart {...props} />}
    </ResponsiveContainer>
  )
}
