/*
 * Lists the stock counts of a period with the share of lines that each one covered. The rows come
 * from `countCoverage` and go to `StockReport` together with the column definitions, the two
 * summary figures and the layout of the CSV file. Percentages are rounded to whole numbers in the
 * table, the file and the shading test alike, so the three agree.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReportColumn } from '@/frame/output/DataTableReport'
import { dateTime } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import { StockReport } from './StockReport'
import { countCoverage, moment, type StockReportScope } from './stockReports'

type Coverage = Awaited<ReturnType<ReturnType<typeof countCoverage>['queryFn']>>[number]

/** In per cent. With less, most people say that it was no full count. */
const ENOUGH = 90

/** How thoroughly counts were made, how long they took and who took part. */
export function CountAccuracy({ scope }: { scope: StockReportScope }) {
  // `rows` is passed on undefined while loading, which tells `StockReport` to show its loading
  // text. The fallback to an empty list serves the figures alone.
  const { data: rows, error, refetch } = useQuery(countCoverage(scope))
  const counts = rows ?? []
  // Each count weighs the same whatever its size: one of 10 lines at 50% and one of 1000 at 100%
  // average 75%. Without counts this is 0 / 0, so the figure tests the length and shows a dash.
  const average = counts.reduce((sum, { percent }) => sum + percent, 0) / counts.length
  return (
    <StockReport
      title="Count Accuracy"
      subtitle="Coverage, duration and counter participation for every count in the period."
      scope={scope}
      figures={[
        { label: 'Counts', value: String(counts.length) },
        { label: 'Avg coverage', value: counts.length ? `${Math.round(average)}%` : '—' },
      ]}
      columns={COLUMNS}
      rows={rows}
      rowKey={({ id }) => id}
      error={error}
      onRetry={refetch}
      empty="No stocktakes in this period."
      notes={[`Rows shaded red completed with less than ${ENOUGH}% of lines counted.`]}
      file={{
        name: `count_accuracy_${scope.from}_${scope.to}`,
        headers: [
          'Stocktake',
          'Branch',
          'Started',
          'Completed',
          'Items',
          'Counted',
          '% Counted',
          'Duration (min)',
          'Counters',
        ],
        // The cells must keep the order of the headers above. Percent and minutes go out as bare
        // numbers, with their units in the headers.
        cells: (row) => [
          row.stocktake_number,
          row.branch_name,
          moment(row.started_at),
          moment(row.completed_at),
          row.lines,
          row.counted,
          Math.round(row.percent),
          row.minutes,
          row.counters,
        ],
      }}
    />
  )
}

const percentOf = (row: Coverage) => `${Math.round(row.percent)}%`

/**
 * The component reads this constant only when it renders, after the whole module has run, so it
 * may stand below it.
 */
const COLUMNS: ReportColumn<Coverage>[] = [
  { key: 'stocktake_number', label: 'Stocktake', accessor: (row) => row.stocktake_number },
  { key: 'branch_name', label: 'Branch', accessor: (row) => row.branch_name ?? '—' },
  {
    key: 'started_at',
    label: 'Started',
    accessor: (row) => moment(row.started_at),
    render: (row) => dateTime(row.started_at),
    width: 160,
  },
  {
    key: 'completed_at',
    label: 'Completed',
    accessor: (row) => moment(row.completed_at) || '—',
    render: (row) => dateTime(row.completed_at),
    width: 160,
  },
  {
    key: 'counted',
    label: 'Counted',
    accessor: (row) => `${row.counted} / ${row.lines}`,
    align: 'right',
    width: 115,
  },
  {
    key: 'percent',
    label: '% Counted',
    accessor: percentOf,
    render: (row) => {
      // Rounded before the comparison, so the shading agrees with the number shown: 89.5 reads 90%
      // and stays plain, 89.4 reads 89% and is shaded.
      const isPart = Math.round(row.percent) < ENOUGH
      return (
        <span data-shaded={isPart ? 'now' : undefined}>
          <State needs={isPart ? 'soon' : undefined}>{percentOf(row)}</State>
        </span>
      )
    },
    align: 'right',
    width: 125,
  },
  {
    key: 'minutes',
    label: 'Duration',
    // Tests for null and not for falsy, so a count that took 0 minutes shows "0 min" and not a
    // dash.
    accessor: (row) => (row.minutes === null ? '—' : `${row.minutes} min`),
    align: 'right',
    width: 110,
  },
  { key: 'counters', label: 'Counters', accessor: (row) => row.counters, numeric: true, width: 110 },
]
