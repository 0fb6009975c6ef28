import type { ReactNode } from 'react'
import { type CsvCell, toCsv } from '@/shared/csv'
import { figure, money, percent } from '@/shared/officeText'
import { shownText } from '@/ui/dataTable/shownText'
import type { ReportCell, ReportTableSpec } from './exportRegistry'
import { generationTime } from './paperLook'

export interface ReportColumn<Row> {
  /** Unique within the table. */
  key: string
  label: string
  /** What is sorted, searched, summed and exported. */
  accessor: (row: Row) => ReportCell | undefined
  /** What the cell shows instead of its value. */
  render?: (row: Row) => ReactNode
  numeric?: boolean
  /** An amount in rand. It is summed unless `total` says otherwise. */
  currency?: boolean
  /** On the screen the value has its sign and one decimal, and so has what stands under the column. */
  percent?: boolean
  /** What stands under the column: its sum, nothing, or what is worked out of all rows, such as an average. */
  total?: boolean | ((rows: readonly Row[]) => number | null)
  align?: 'left' | 'right' | 'center'
  /** In pixels. */
  width?: number
  /** Opened from a mark beside the label. */
  tooltip?: string
}

type Column = Omit<ReportColumn<never>, 'accessor' | 'render' | 'total'> & { total?: unknown }

export const isFigure = ({ numeric, currency }: Column) => Boolean(numeric || currency)
export const isSummed = ({ total, currency }: Column) => Boolean(total ?? currency)
export const alignOf = (column: Column) => column.align ?? (isFigure(column) ? 'right' : 'left')

/** A cell without a display of its own. Where a figure is missing the screen shows a nought. */
export function screenCell(column: Column, value: ReportCell | undefined): string {
  if (!isFigure(column)) return String(value ?? '')
  const number = Number(value ?? 0)
  if (Number.isNaN(value)) return ''
  if (!Number.isFinite(number)) return String(value)
  return column.currency ? money(number) : column.percent ? percent(number) : figure(number)
}

/** What the search looks through: the words of a display, else the plain value and not the amount as written. */
export function searchedText<Row>({ accessor, render }: ReportColumn<Row>, row: Row): string {
  return (render && shownText(render(row))) || String(accessor(row) ?? '')
}

/** By column; what is no number counts as nothing. */
export function totalsOf<Row>(columns: readonly ReportColumn<Row>[], rows: readonly Row[]) {
  const sum = ({ accessor, total }: ReportColumn<Row>) =>
    typeof total === 'function'
      ? (total(rows) ?? Number.NaN)
      : rows.reduce((sum, row) => sum + (Number(accessor(row)) || 0), 0)
  return new Map(columns.filter(isSummed).map((column) => [column.key, sum(column)]))
}

/**
 * Paper says what the screen says: a day as people write it, and the word that stands for a figure that isn't there. Figures
 * themselves stay numbers, which are added up.
 */
function paperCell<Row>(column: ReportColumn<Row>, row: Row): ReportCell {
  const text = column.render && shownText(column.render(row))
  const isWord = text && !((isFigure(column) || column.total) && /\d/.test(text))
  return isWord ? text : (column.accessor(row) ?? null)
}

/** The whole table for the report's paper, whatever the screen shows of it. */
export function tableSpec<Row>(
  columns: readonly ReportColumn<Row>[],
  rows: readonly Row[],
  options: Pick<ReportTableSpec, 'caption' | 'rowNumbers' | 'showTotals'>,
): ReportTableSpec {
  const totals = totalsOf(columns, rows)
  return {
    ...options,
    columns: columns.map((column) => ({
      key: column.key,
      label: column.label,
      align: alignOf(column),
      numeric: isFigure(column) || Boolean(column.total),
      currency: Boolean(column.currency),
      total: isSummed(column),
      ...(typeof column.total === 'function' && { totalValue: totals.get(column.key) }),
    })),
    rows: rows.map((row) =>
      Object.fromEntries(columns.map((column) => [column.key, paperCell(column, row)])),
    ),
  }
}

function fileCell(column: Column, value: ReportCell | undefined): CsvCell {
  if (!isFigure(column) || typeof value !== 'number' || !Number.isFinite(value)) return value
  return column.currency || !Number.isInteger(value) ? value.toFixed(2) : value
}

/** `sales_report` is the report "Sales Report". */
const titleOf = (fileName: string) =>
  fileName.replace(/[_-]/g, ' ').replace(/(^|\s)\S/g, (letter) => letter.toUpperCase())

export interface ReportFile<Row> {
  fileName: string
  organisation: string | undefined
  branch: string | undefined
  caption: string
  columns: readonly ReportColumn<Row>[]
  /** In the order on the screen, on all its pages. */
  rows: readonly Row[]
  rowNumbers: boolean
  showTotals: boolean
  /** Where other programs read the file, and it has a form of its own. */
  write?: (columns: readonly ReportColumn<Row>[], rows: readonly Row[]) => string
}

export function reportCsv<Row>(file: ReportFile<Row>): string {
  const { columns, rows, rowNumbers, caption, branch } = file
  if (file.write) return file.write(columns, rows)
  const line = (first: CsvCell, cells: CsvCell[]) => (rowNumbers ? [first, ...cells] : cells)
  const totals = totalsOf(columns, rows)
  const heading = [
    file.organisation || 'Tillora',
    `Report: ${titleOf(file.fileName)}`,
    branch && `Branch: ${branch}`,
    caption && `Filter: ${caption}`,
    `Generated: ${generationTime()}`,
    `Rows: ${rows.length}`,
  ]
  const lines: CsvCell[][] = [
    ...heading.filter(Boolean).map((text) => [text]),
    [],
    line(
      '#',
      columns.map(({ label }) => label),
    ),
    ...rows.map((row, place) =>
      line(
        place + 1,
        columns.map((column) => fileCell(column, column.accessor(row))),
      ),
    ),
  ]
  if (file.showTotals) {
    lines.push(
      line(
        '',
        columns.map(({ key }, place) => {
          if (place === 0) return 'TOTAL'
          const total = totals.get(key)
          return total === undefined || Number.isNaN(total) ? '' : total.toFixed(2)
        }),
      ),
    )
  }
  return toCsv(lines)
}
