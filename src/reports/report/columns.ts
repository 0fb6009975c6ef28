import type { ReportColumn } from '@/frame/output/reportTable'
import { money } from '@/shared/officeText'

type Figures<Row> = {
  [Key in keyof Row & string]: Row[Key] extends number | undefined ? Key : never
}[keyof Row & string]

const read = <Row>(row: Row, key: keyof Row): number => Number(row[key] ?? 0)

/** A column of rand. A missing amount is nothing. */
export const amount = <Row>(key: Figures<Row>, label: string, tooltip?: string): ReportColumn<Row> => ({
  key,
  label,
  tooltip,
  currency: true,
  accessor: (row) => read(row, key),
})

/** A column of how many. */
export const number = <Row>(key: Figures<Row>, label: string, tooltip?: string): ReportColumn<Row> => ({
  key,
  label,
  tooltip,
  numeric: true,
  total: true,
  accessor: (row) => read(row, key),
})

export const sumOf = <Row>(rows: readonly Row[], key: Figures<Row>): number =>
  rows.reduce((sum, row) => sum + read(row, key), 0)

export const quotient = (whole: number, parts: number): number => (parts > 0 ? whole / parts : 0)

/** One figure divided by another: in rand, and under the column the same of all rows together. */
export const perUnit = <Row>(
  name: { key: string; label: string; tooltip?: string },
  whole: Figures<Row>,
  parts: Figures<Row>,
): ReportColumn<Row> => ({
  ...name,
  currency: true,
  accessor: (row) => quotient(read(row, whole), read(row, parts)),
  render: (row) => money(quotient(read(row, whole), read(row, parts))),
  total: (rows) => quotient(sumOf(rows, whole), sumOf(rows, parts)),
})

/** Notes with each row how much of the whole it is. */
export const withShares =
  <Row extends { share?: number }>(key: Figures<Row>) =>
  (rows: readonly Row[]): void => {
    const whole = sumOf(rows, key)
    for (const row of rows) row.share = quotient(read(row, key), whole) * 100
  }

export const share = <Row extends { share?: number }>(tooltip: string): ReportColumn<Row> => ({
  key: 'share',
  label: 'Share %',
  tooltip,
  numeric: true,
  percent: true,
  accessor: (row) => row.share,
})

/** In pixels, for columns that need less than a usual one: with them all of a wide table is seen at a desk. */
export const withWidths = <Row>(
  widths: Readonly<Record<string, number>>,
  columns: readonly ReportColumn<Row>[],
): ReportColumn<Row>[] => columns.map((column) => ({ width: widths[column.key], ...column }))
