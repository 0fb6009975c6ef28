/*
 * Lists the products whose stock on hand is below zero, for one branch or for all. It reads them
 * with `negativeStock`, and `StockReport` draws the table and makes the file. The figure is the
 * number of rows, not the quantity that is short.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReportColumn } from '@/frame/output/DataTableReport'
import { StockReport } from './StockReport'
import { negativeStock, type StockReportScope } from './stockReports'

type NegativeRow = Awaited<ReturnType<ReturnType<typeof negativeStock>['queryFn']>>[number]

/** What was sold or used although the system says that there is none: a delivery or a count is missing. */
export function NegativeStock({ scope }: { scope: StockReportScope }) {
  // The query object is kept in a variable because its `enabled` flag is needed again below.
  const query = negativeStock(scope)
  const { data, error, refetch } = useQuery(query)
  // A disabled query has no data and would leave the report at its loading text, so it gets an
  // empty list instead. While an enabled query loads, `data` stays undefined.
  const rows = query.enabled ? data : []
  return (
    <StockReport
      title="Negative Stock Exceptions"
      subtitle="Items whose on-hand quantity is below zero"
      scope={scope}
      figures={[{ label: 'Items', value: String(rows?.length ?? 0) }]}
      columns={COLUMNS}
      isLoss={isLoss}
      rows={rows}
      rowKey={({ id }) => id}
      error={error}
      onRetry={refetch}
      empty={
        <>
          No negative stock balances<span className="print:hidden">.</span>
          <span className="hidden print:inline"> — nothing to investigate.</span>
        </>
      }
      file={{
        name: 'negative_stock',
        headers: ['Branch', 'Product', 'SKU', 'On hand'],
        // Empty branch names and SKUs go to the file as they are, whereas the table shows a dash
        // for them.
        cells: (row) => [row.branch_name, row.product_name ?? 'Unknown', row.sku, row.quantity],
      }}
    />
  )
}

/**
 * Every row here is an exception, so all of them are shaded on paper.
 */
const isLoss = () => true

const COLUMNS: ReportColumn<NegativeRow>[] = [
  { key: 'product_name', label: 'Product', accessor: (row) => row.product_name ?? 'Unknown' },
  { key: 'sku', label: 'SKU', accessor: (row) => row.sku ?? '—', width: 140 },
  { key: 'branch_name', label: 'Branch', accessor: (row) => row.branch_name ?? '—' },
  { key: 'quantity', label: 'On hand', accessor: (row) => row.quantity, numeric: true, width: 120 },
]
