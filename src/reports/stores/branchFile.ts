import { type ReportColumn, totalsOf } from '@/frame/output/reportTable'
import { type CsvCell, toCsv } from '@/shared/csv'
import { BRANCH_CATEGORIES, type BranchCategory } from './branchFigures'

const heads = <Row>(columns: readonly ReportColumn<Row>[]) =>
  columns.map(({ label, currency }) => (currency ? `${label} (R)` : label))

/** Receipts are counted; all else has its cents. */
const written = ({ key }: { key: string }, value: unknown): CsvCell =>
  typeof value === 'number' ? (key === 'orders' ? value : value.toFixed(2)) : (value as CsvCell)

const lines = <Row>(columns: readonly ReportColumn<Row>[], rows: readonly Row[]): CsvCell[][] =>
  rows.map((row) => columns.map((column) => written(column, column.accessor(row))))

/** Branches with their total, and below them their categories, where these are shown. Other programs read it. */
export function branchCsv<Row>(
  columns: readonly ReportColumn<Row>[],
  rows: readonly Row[],
  categories: readonly BranchCategory[] = [],
): string {
  const totals = totalsOf(columns, rows)
  return toCsv(
    [
      heads(columns),
      ...lines(columns, rows),
      columns.map((column, place) => (place === 0 ? 'TOTAL' : written(column, totals.get(column.key)))),
      ...(categories.length > 0
        ? [
            [],
            [BRANCH_CATEGORIES.title],
            heads(BRANCH_CATEGORIES.columns),
            ...lines(BRANCH_CATEGORIES.columns, categories),
          ]
        : []),
    ],
    { byteOrderMark: false, lineEnd: '\n' },
  )
}
