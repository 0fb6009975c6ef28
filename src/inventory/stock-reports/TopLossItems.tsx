/*
 * Ranks products by what posted counts found short, within the branch and days of the scope. Two
 * queries run side by side: the losses fill the table, the file and the total, while the posted
 * counts give a figure and decide which text explains an empty table. StockReport gets both the
 * screen columns and the file cells from here, so a change to one usually needs the other.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReportColumn } from '@/frame/output/DataTableReport'
import { money } from '@/shared/officeText'
import { StockReport } from './StockReport'
import { postedCounts, type StockReportScope, stockLosses } from './stockReports'

/**
 * Derived from what the query resolves to, so a changed result shows up as a type error in the
 * columns below.
 */
type Loss = Awaited<ReturnType<ReturnType<typeof stockLosses>['queryFn']>>[number]

/** What goes missing most, over all posted counts. */
export function TopLossItems({ scope }: { scope: StockReportScope }) {
  const { data: rows, error, refetch } = useQuery(stockLosses(scope))
  const { data: counts } = useQuery(postedCounts(scope))
  // Losses are negative amounts, so the total is too: -20, -20 and 0 make -40.
  const total = (rows ?? []).reduce((sum, { loss }) => sum + loss, 0)
  return (
    <StockReport
      title="Top Loss Items"
      subtitle="Products ranked by cumulative shortage across posted counts."
      scope={scope}
      figures={[
        { label: 'Loss items', value: String(rows?.length ?? 0) },
        { label: 'Posted counts', value: String(counts?.length ?? 0) },
        { label: 'Total loss', value: money(total) },
      ]}
      columns={COLUMNS}
      isLoss={isLoss}
      rows={rows}
      rowKey={({ product_id }) => product_id}
      error={error}
      onRetry={refetch}
      empty={
        counts?.length
          ? `No shortages in this period: ${counts.length} count(s) posted — every counted line matched or exceeded the system quantity.`
          : 'No stocktakes have been posted between the selected dates. Widen the date range or post a count.'
      }
      notes={[
        ...(rows?.length ? [`Cumulative loss: ${money(total)} across ${rows.length} item(s)`] : []),
        'A loss is a counted quantity lower than the system quantity. Value is nil where the product has no cost price.',
      ]}
      file={{
        name: `top_loss_${scope.from}_${scope.to}`,
        headers: ['SKU', 'Product', 'Occurrences', 'Shortage Qty', 'Total Loss (ZAR)'],
        // The file gets the amount as text with two decimals, and a missing SKU as null where the
        // table shows a dash.
        cells: (row) => [row.sku, nameOf(row), row.occurrences, row.shortage, row.loss.toFixed(2)],
      }}
    />
  )
}

/**
 * Must stand above COLUMNS, which reads it while the module loads.
 */
const nameOf = ({ product_name }: Loss) => product_name ?? 'Unknown'

/**
 * True without looking at the row, so a product that is short but has a value of nil counts as a
 * loss, too.
 */
const isLoss = () => true

const COLUMNS: ReportColumn<Loss>[] = [
  { key: 'product_name', label: 'Product', accessor: nameOf },
  { key: 'sku', label: 'SKU', accessor: (row) => row.sku ?? '—', width: 130 },
  { key: 'occurrences', label: 'Counts', accessor: (row) => row.occurrences, numeric: true, width: 100 },
  { key: 'shortage', label: 'Shortage Qty', accessor: (row) => row.shortage, numeric: true, width: 130 },
  { key: 'loss', label: 'Cumulative Loss', accessor: (row) => row.loss, currency: true, width: 175 },
]
