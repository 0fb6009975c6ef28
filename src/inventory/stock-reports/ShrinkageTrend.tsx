/*
 * Shows what each posted stock count of a period lost and gained in value, with totals above the
 * table. `postedCounts` delivers one row for each count with its loss, gain and net already worked
 * out; this code only adds them up and formats them. `StockReport` takes the rows, columns, totals
 * and file layout and does the drawing and exporting.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReportColumn } from '@/frame/output/DataTableReport'
import { dateTime, money } from '@/shared/officeText'
import { StockReport } from './StockReport'
import { moment, postedCounts, type StockReportScope } from './stockReports'

type PostedCount = Awaited<ReturnType<ReturnType<typeof postedCounts>['queryFn']>>[number]

/**
 * The key is limited to the three money fields, so a count of lines cannot be summed as money by
 * mistake. No rows give 0; nets of -120 and 20 give -100.
 */
const sumOf = (rows: readonly PostedCount[], key: 'loss' | 'gain' | 'net') =>
  rows.reduce((sum, row) => sum + row[key], 0)

/** What each posted count has found missing, or too much. */
export function ShrinkageTrend({ scope }: { scope: StockReportScope }) {
  const { data: rows, error, refetch } = useQuery(postedCounts(scope))
  // The totals treat rows that are still loading as none and so begin at zero, while the table
  // gets `rows` itself and can tell loading from empty.
  const counts = rows ?? []
  return (
    <StockReport
      title="Shrinkage Trend"
      subtitle="Net stock variance value of every posted count in the selected period."
      scope={scope}
      figures={[
        { label: 'Posted counts', value: String(counts.length) },
        { label: 'Total loss', value: money(sumOf(counts, 'loss')) },
        { label: 'Total gain', value: money(sumOf(counts, 'gain')) },
        { label: 'Net variance', value: money(sumOf(counts, 'net')) },
      ]}
      columns={COLUMNS}
      isLoss={isLoss}
      rows={rows}
      rowKey={({ id }) => id}
      error={error}
      onRetry={refetch}
      empty="No posted stocktakes in this period."
      notes={[
        'Loss and gain are derived from posted count lines, not from cached header totals.',
        'Lines with no cost price on the product master contribute a zero value even where the quantity varies.',
      ]}
      file={{
        name: `shrinkage_${scope.from}_${scope.to}`,
        headers: [
          'Posted At',
          'Stocktake #',
          'Branch',
          'Lines',
          'Variance Lines',
          'Loss',
          'Gain',
          'Net Variance',
        ],
        // Follows the order of the headers above. Amounts are written with two decimals and no
        // currency sign, so -12.5 becomes "-12.50", and a spreadsheet can read them as numbers.
        cells: (row) => [
          moment(row.posted_at),
          row.stocktake_number,
          row.branch_name,
          row.lines,
          row.variance_lines,
          row.loss.toFixed(2),
          row.gain.toFixed(2),
          row.net.toFixed(2),
        ],
      }}
    />
  )
}

/**
 * Judged by the net alone: a count that has a loss is still not shaded as long as its net is zero
 * or more.
 */
const isLoss = ({ net }: PostedCount) => net < 0

const COLUMNS: ReportColumn<PostedCount>[] = [
  {
    key: 'posted_at',
    label: 'Posted',
    // `accessor` gives the same value that goes into the file, and `render` gives the form that
    // people read.
    accessor: (row) => moment(row.posted_at),
    render: (row) => dateTime(row.posted_at),
    width: 170,
  },
  { key: 'stocktake_number', label: 'Stocktake #', accessor: (row) => row.stocktake_number },
  { key: 'branch_name', label: 'Branch', accessor: (row) => row.branch_name ?? '—' },
  {
    key: 'variance_lines',
    label: 'Variance Lines',
    // Both numbers share one cell, as in "3 / 120", which makes it text; it is therefore aligned
    // by hand and not marked as numeric.
    accessor: (row) => `${row.variance_lines} / ${row.lines}`,
    align: 'right',
    width: 155,
  },
  { key: 'loss', label: 'Loss', accessor: (row) => row.loss, currency: true, width: 120 },
  { key: 'gain', label: 'Gain', accessor: (row) => row.gain, currency: true, width: 120 },
  { key: 'net', label: 'Net', accessor: (row) => row.net, currency: true, width: 120 },
]
