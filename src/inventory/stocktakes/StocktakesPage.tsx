/*
 * Shows one stocktake when the address hook gives an id, and otherwise the tabbed page with counts
 * under way, past ones and reports. The list and the single record share no data: a row hands over
 * only its id, and the opened view reads the stocktake afresh under its own query key. Row clicks,
 * the Count button and the history's open action all go through the same function. Starting a new
 * count is a dialog laid over the tabs, governed by one piece of local state.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { dateTime, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { NotHere } from '@/ui/record/NotHere'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { OperationsHistory } from '../history/OperationsHistory'
import { Difference } from './CountTable'
import { NewStocktake } from './NewStocktake'
import { OpenStocktake } from './OpenStocktake'
import {
  openStocktakesQuery,
  pastStocktakesOf,
  readStocktake,
  type Stocktake,
  stocktakeStatus,
} from './stocktakes'

/** It brings the charts and the printing of reports. */
const StockReportsPanel = loadedOnDemand(() => import('../stock-reports/StockReportsPanel'))

/**
 * The key makes React build a new Opened when the id changes, so nothing kept in state for one
 * stocktake carries over to the next.
 */
export default function StocktakesPage() {
  const { id, close } = useOpenRecord()
  return id ? <Opened key={id} id={id} onClose={close} /> : <Stocktakes />
}

/**
 * Tells three cases apart by the query's data: a record, null for an answer without a record, and
 * undefined while there has been no answer.
 */
function Opened({ id, onClose }: { id: string; onClose: () => void }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['stocktakes', 'one', id],
    queryFn: () => readStocktake(id),
  })
  // Data is looked at before the error: the query keeps what it has loaded when a later refetch
  // fails, so a count in progress isn't replaced by an error page.
  if (data) return <OpenStocktake stocktake={data} onClose={onClose} />
  if (data === null) {
    return <NotHere name="stocktake" action={{ label: 'All counts', onClick: onClose }} />
  }
  // Only undefined gets this far: either the first load has failed, or it is still running.
  return error ? (
    <LoadError what="The stocktake" error={error} onRetry={refetch} />
  ) : (
    <Skeleton className="h-64" />
  )
}

/**
 * This column and the next two are shared by the active and the history table, so a change here
 * shows in both.
 */
const NUMBER: DataColumn<Stocktake> = { key: 'stocktake_number', header: 'Stocktake #', searchable: true }
const BRANCH: DataColumn<Stocktake> = {
  key: 'branch',
  header: 'Branch',
  searchable: 'branches.name',
  hideOnPhone: true,
  // A stocktake without a joined branch row shows a dash.
  value: ({ branches }) => branches?.name ?? '—',
}
const STATUS: DataColumn<Stocktake> = {
  key: 'status',
  header: 'Status',
  width: 130,
  sortable: false,
  hideOnPhone: true,
  cell: ({ status }) => <State>{stocktakeStatus(status)}</State>,
}

/**
 * Defined outside the component because nothing in it depends on props or state, so the array
 * stays the same through every render.
 */
const PAST: DataColumn<Stocktake>[] = [
  NUMBER,
  BRANCH,
  STATUS,
  {
    key: 'total_variance_value',
    header: 'Variance',
    numeric: true,
    width: 130,
    sortable: false,
    cell: ({ total_variance_value }) => <Difference value={total_variance_value} format={money} />,
  },
  {
    key: 'created_at',
    header: 'Started',
    width: 130,
    hideOnPhone: true,
    cell: ({ started_at }) => day(started_at),
  },
  {
    key: 'completed_at',
    header: 'Completed',
    width: 130,
    sortable: false,
    hideOnPhone: 'entirely',
    // Hidden on phones altogether; the date can still be read among the facts that the history
    // gets from describe.
    cell: ({ completed_at }) => day(completed_at),
  },
]

/**
 * The dialog's state and the open function live here, above the tabs, because the header's button
 * and two of the tabs need them.
 */
function Stocktakes() {
  const { context } = usePortalContext()
  const { tenantId, branchId } = context
  const { open } = useOpenRecord()
  const [isStarting, setStarting] = useState(false)
  // Until the first answer comes, stocktakes is undefined: the tab's label then counts 0, while
  // the table gets the undefined rows and the error and can tell loading from empty.
  const { data: stocktakes, error, refetch } = useQuery(openStocktakesQuery(context))
  // Depends on the two ids and not on the context object, so the history's source is rebuilt only
  // when the tenant or the branch really changes.
  const past = useMemo(() => pastStocktakesOf({ tenantId, branchId }), [tenantId, branchId])
  const openOne = ({ id }: Stocktake) => open(id)
  // Unlike the past columns these are built inside the component, since the Count button calls
  // openOne.
  const active: DataColumn<Stocktake>[] = [
    NUMBER,
    BRANCH,
    STATUS,
    {
      key: 'total_variance_value',
      header: 'Variance',
      numeric: true,
      width: 100,
      sortable: false,
      hideOnPhone: 'entirely',
      // It is known once the count is posted.
      cell: () => '—',
    },
    {
      key: 'started_at',
      header: 'Started',
      width: 130,
      hideOnPhone: true,
      cell: ({ started_at }) => day(started_at),
    },
    {
      key: 'actions',
      header: 'Actions',
      width: 110,
      sortable: false,
      csv: false,
      cell: (row) => (
        <Button size="sm" variant="outline" onClick={() => openOne(row)}>
          Count
        </Button>
      ),
    },
  ]
  // The new stocktake's dialog is mounted only while it is wanted and a tenant is known, so each
  // start begins with fresh state. The reports panel is loaded on demand, hence the Suspense
  // around it alone: the other tabs don't wait for it.
  return (
    <>
      <PageHeader
        title="Counts"
        actions={
          <Button onClick={() => setStarting(true)}>
            <Plus />
            New Stocktake
          </Button>
        }
      />
      <TabbedSections
        tabs={[
          {
            value: 'active',
            label: `Active (${stocktakes?.length ?? 0})`,
            content: (
              <DataTable
                label="Active stocktakes"
                name="active"
                rows={stocktakes}
                error={error}
                onRetry={refetch}
                columns={active}
                onRowClick={openOne}
                empty={{
                  title: 'No active stocktakes',
                  description: 'Create a stocktake to start counting. Completed ones are in the History tab.',
                }}
              />
            ),
          },
          {
            value: 'history',
            label: 'History',
            content: (
              <OperationsHistory<Stocktake>
                entity="Stocktake"
                source={past}
                columns={PAST}
                describe={(row) => ({
                  ...row,
                  name: row.stocktake_number ?? '',
                  facts: [
                    { label: 'Status', value: stocktakeStatus(row.status) },
                    { label: 'Total Variance', value: money(row.total_variance_value) },
                    { label: 'Completed', value: dateTime(row.completed_at) },
                  ],
                })}
                onOpen={openOne}
                openLabel="Open Report"
              />
            ),
          },
          {
            value: 'reports',
            label: 'Reports',
            content: (
              <Suspense fallback={<Skeleton className="h-64" />}>
                <StockReportsPanel />
              </Suspense>
            ),
          },
        ]}
      />
      {isStarting && tenantId && (
        <NewStocktake
          tenantId={tenantId}
          branchId={branchId}
          onClose={() => setStarting(false)}
          onStarted={open}
        />
      )}
    </>
  )
}
