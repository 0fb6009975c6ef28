export type ChartRow = Record<string, unknown>

export interface ChartSeries {
  key: string
  label: string
  color?: string
}

export const REPORT_CHART_PALETTE = [
  'var(--primary-ink)',
  'hsl(160 70% 45%)',
  'hsl(35 90% 55%)',
  'hsl(280 65% 60%)',
  'hsl(0 72% 60%)',
  'hsl(195 70% 50%)',
  'hsl(50 95% 55%)',
  'hsl(330 70% 55%)',
]

export const colourAt = (place: number): string => REPORT_CHART_PALETTE[place % REPORT_CHART_PALETTE.length]!

const NUMBER = new Intl.NumberFormat('en-ZA')
const WHOLE = new Intl.NumberFormat('en-ZA', { maximumFractionDigits: 0 })

/** What isn't a number counts as nothing. */
export function chartNumber(value: unknown): number {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

export const chartText = (value: unknown, currency = false): string =>
  currency ? `R${WHOLE.format(chartNumber(value))}` : NUMBER.format(chartNumber(value))

/** The backend sends large amounts as text, which can't be drawn. A missing value leaves a gap. */
export const drawable = (rows: readonly ChartRow[], keys: readonly string[]): ChartRow[] =>
  rows.map((row) => ({
    ...row,
    ...Object.fromEntries(keys.map((key) => [key, row[key] == null ? null : chartNumber(row[key])])),
  }))

/** The rows with the largest values, largest first. */
export const largest = (rows: readonly ChartRow[], key: string, count: number): ChartRow[] =>
  rows.toSorted((a, b) => chartNumber(b[key]) - chartNumber(a[key])).slice(0, count)
