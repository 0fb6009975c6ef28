import { addDays } from '@/shared/tradingDay'
import type { AskReport, Report, ReportReply, ReportScope } from './report'

/** The months of a period, each with its part of it. */
export function monthsOf({ from, to }: Pick<ReportScope, 'from' | 'to'>): { from: string; to: string }[] {
  const parts = []
  for (let start = from; start <= to; ) {
    const [year, month] = start.split('-').map(Number) as [number, number]
    const last = addDays(
      month === 12 ? `${year + 1}-01-01` : `${year}-${String(month + 1).padStart(2, '0')}-01`,
      -1,
    )
    parts.push({ from: start, to: last < to ? last : to })
    start = addDays(last, 1)
  }
  return parts
}

function sumOf<Row extends object>(one: Row, other: Row): Row {
  const figures = Object.entries(other).filter(([, value]) => typeof value === 'number')
  const sums = figures.map(([name, value]) => [name, value + Number(Reflect.get(one, name) ?? 0)])
  return { ...one, ...Object.fromEntries(sums) }
}

/** Figures are added up; all else is what the first of the rows says. */
function joined<Row extends object>(rows: readonly Row[], keyOf: (row: Row) => string): Row[] {
  const byKey = new Map<string, Row>()
  for (const row of rows) {
    const known = byKey.get(keyOf(row))
    byKey.set(keyOf(row), known ? sumOf(known, row) : row)
  }
  return [...byKey.values()]
}

/** A long period is read month by month: a small backend serves its tills in between. */
export async function readReport<Row extends object>(
  report: Report<Row>,
  scope: ReportScope,
  ask: AskReport,
  options: Record<string, unknown> = {},
): Promise<ReportReply<Row>> {
  const parts = report.isWhole || !report.period ? [scope] : monthsOf(scope)
  const rows: Row[] = []
  let undecided = 0
  for (const part of parts) {
    const reply = (await ask(report.id, { ...scope, ...part }, options)) as ReportReply<Row>
    rows.push(...reply.rows)
    undecided += reply.undecided
  }
  const whole = parts.length > 1 ? joined(rows, report.rowKey) : rows
  report.complete?.(whole)
  return { rows: report.sort ? whole.toSorted(report.sort) : whole, undecided }
}
