/*
 * Shows how many products are out of stock, low, overstocked or normal, and below that a table of
 * stock levels which the cards filter. One query feeds both; it is read again at an interval, and
 * its key changes with the scope and with the table being open. The chosen status is applied here
 * to rows already loaded, so a click on a card reads nothing new unless it also opens the table. A
 * failed refresh leaves the last figures standing, as the error is shown only where there is no
 * data.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { DataTableReport, type ReportColumn } from '@/frame/output/DataTableReport'
import { ReportActions } from '@/frame/output/ReportActions'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { type InventoryAnalyticsRow, type InventoryScope, loadStockLevels, scopeText } from './stockLevels'

/**
 * Each status is at once the key into the counts, the value compared with a row's stock_status and
 * the filter that a click sets, so the spelling has to match the data.
 */
const CARDS = [
  { status: 'no_stock', label: 'Out of Stock', ring: 'border-destructive ring-destructive' },
  { status: 'low_stock', label: 'Low Stock', ring: 'border-warning ring-warning' },
  { status: 'overstock', label: 'Overstock', ring: 'border-warning ring-warning' },
  { status: 'normal', label: 'Normal Stock', ring: 'border-success ring-success' },
]

/**
 * Shared by the wrapper div and the print action, which must name the same element.
 */
const CONTAINER = 'report-inventory-analytics'
const READ_AGAIN_EVERY_MS = 60_000

interface InventoryAnalyticsProps extends InventoryScope {
  /** Above other things the table waits until somebody asks for it. */
  folded?: boolean
}

export default function InventoryAnalytics({
  branchId,
  customerId,
  folded = false,
}: InventoryAnalyticsProps) {
  const scope = { branchId, customerId }
  // The word all is no stock status; it switches the filter off.
  const [status, setStatus] = useState('all')
  // Folded counts for the first render only: changing it later neither opens nor closes the table.
  const [isOpen, setOpen] = useState(!folded)
  // Opening the table changes the key and so starts a read of its own. Until that is done the
  // earlier figures stay on the cards, and if they came without rows the loading line stands in
  // for the table.
  const { data, error, refetch } = useQuery({
    queryKey: ['inventory-analytics', scopeText(scope), isOpen],
    queryFn: () => loadStockLevels(scope, isOpen),
    // The figures stay on the screen while the list is read, but no other store's.
    placeholderData: (before, query) => (query?.queryKey[1] === scopeText(scope) ? before : undefined),
    refetchInterval: READ_AGAIN_EVERY_MS,
  })
  // A branch takes precedence: with both ids given, the view is that of the branch and has no
  // column for branches.
  const isTenant = !branchId && Boolean(customerId)
  // Lowest stock first, so negative quantities lead. filter and toSorted both build new arrays,
  // which leaves the cached data as it was. Without rows in the data the result stays undefined,
  // and that is what tells loading from an empty list.
  const rows = useMemo(
    () =>
      data?.rows
        ?.filter(({ stock_status }) => status === 'all' || stock_status === status)
        .toSorted((one, other) => one.current_stock - other.current_stock),
    [data, status],
  )
  // Kept between renders, so the table gets the same array until the kind of scope changes.
  const columns = useMemo(() => columnsFor(isTenant), [isTenant])

  return (
    <Section
      title="Inventory Analytics"
      action={
        <div className="flex items-center gap-2 print:hidden">
          {folded && (
            <Button size="sm" variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
              {isOpen ? 'Hide stock levels' : 'Show stock levels'}
            </Button>
          )}
          {isOpen && <ReportActions compact printContainerId={CONTAINER} reportTitle="Inventory Analytics" />}
        </div>
      }
    >
      <div id={CONTAINER} className="grid grid-cols-1 gap-3">
        <div className="grid grid-cols-2 gap-2 lg:grid-cols-4">
          {CARDS.map((card) => (
            <button
              key={card.status}
              type="button"
              aria-pressed={status === card.status}
              className={cn(
                'focus-ring rounded-md border px-4 py-2 text-left hover:bg-muted',
                status === card.status && ['ring-1', card.ring],
              )}
              onClick={() => {
                // A second click on the active card takes the filter off again.
                setStatus(status === card.status ? 'all' : card.status)
                // While folded there is no table to filter, so choosing a card opens it. Taking
                // the filter off leaves it open, too.
                setOpen(true)
              }}
            >
              <span className="block text-muted-foreground">{card.label}</span>
              <span className="block font-semibold text-xl tabular-nums">
                {error && !data ? '—' : data ? count(data.counts[card.status] ?? 0) : ' '}
              </span>
              <span className="block text-muted-foreground text-xs max-sm:sr-only">Click to filter</span>
            </button>
          ))}
        </div>
        {error && !data && <LoadError what="The stock levels" error={error} onRetry={refetch} />}
        {isOpen && !branchId && !customerId && <p>Select a branch or tenant to view inventory.</p>}
        {isOpen && !rows && !error && <p className="text-muted-foreground">Loading inventory...</p>}
        {isOpen && rows && (branchId || customerId) && (
          <DataTableReport
            columns={columns}
            rows={rows}
            rowKey={({ product_id: id }) => id}
            fileName="stock-levels"
            caption={`Stock Levels (${count(rows.length)})${status === 'all' ? '' : ` · ${status.replace('_', ' ')}`}`}
            searchPlaceholder="Search product or category…"
            empty="No inventory data."
            rowNumbers={false}
            showTotals={false}
          />
        )}
      </div>
    </Section>
  )
}

type Column = ReportColumn<InventoryAnalyticsRow>

const columnsFor = (isTenant: boolean): Column[] => {
  // Built apart because it joins the list for a whole tenant only; within one branch the number
  // would say nothing.
  const branches: Column = {
    key: 'branch_count',
    label: 'Branches',
    accessor: (row) => row.branch_count,
    numeric: true,
    width: 120,
  }
  return [
    { key: 'product_name', label: 'Product', accessor: (row) => row.product_name },
    { key: 'category', label: 'Category', accessor: (row) => row.category || 'N/A' },
    {
      key: 'current_stock',
      label: isTenant ? 'Total Current' : 'Current',
      accessor: (row) => row.current_stock,
      numeric: true,
      width: 130,
    },
    { key: 'min_quantity', label: 'Min', accessor: (row) => row.min_quantity, numeric: true, width: 90 },
    {
      key: 'max_quantity',
      label: 'Max',
      // A maximum of 0 is treated like a missing one: the value becomes null and the cell reads
      // N/A, while 50 stays 50.
      accessor: (row) => row.max_quantity || null,
      render: (row) => (row.max_quantity ? count(row.max_quantity) : 'N/A'),
      numeric: true,
      width: 90,
    },
    ...(isTenant ? [branches] : []),
    {
      key: 'stock_status',
      label: 'Status',
      // The value is the label as text and the cell draws the badge; both go through statusOf, so
      // they cannot differ.
      accessor: (row) => statusOf(row.stock_status).text,
      render: (row) => inventoryStatusBadge(row.stock_status),
      width: 130,
    },
  ]
}

/**
 * Keyed by plain strings, because the status is data and may be one that is not listed. Normal has
 * no needs, so its badge asks for nothing.
 */
const STATUSES: Record<string, { text: string; needs?: 'now' | 'soon' }> = {
  no_stock: { text: 'Out of Stock', needs: 'now' },
  low_stock: { text: 'Low Stock', needs: 'soon' },
  overstock: { text: 'Overstock', needs: 'soon' },
  normal: { text: 'Normal' },
}

/**
 * An unlisted status reads Unknown and carries no urgency. Such a row appears in the unfiltered
 * table but under none of the cards.
 */
const statusOf = (status: string) => STATUSES[status] ?? { text: 'Unknown' }

export function inventoryStatusBadge(status: string) {
  const { text, needs } = statusOf(status)
  return <State needs={needs}>{text}</State>
}
