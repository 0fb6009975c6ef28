/*
 * Lists a company's menu transfers to its platforms, newest first. The query comes from
 * menuRunsOf, COLUMNS says how each run is shown, and DataTable deals with loading errors and the
 * empty state.
 */
import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { titled } from '@/shared/capitals'
import { count } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { menuRunsOf } from './deliveryPlatforms'

/**
 * Taken from what the query returns, so the columns follow when its fields change.
 */
type Run = Awaited<ReturnType<ReturnType<typeof menuRunsOf>['queryFn']>>[number]

const COLUMNS: DataColumn<Run>[] = [
  {
    key: 'created_at',
    header: 'Date',
    // A run that has not started shows when it was created. The column's key, and with it the
    // default sort, is created_at in either case.
    cell: ({ started_at, created_at }) => formatDistanceToNow(started_at ?? created_at, { addSuffix: true }),
  },
  {
    key: 'sync_type',
    header: 'Type',
    width: 120,
    hideOnPhone: true,
    cell: ({ sync_type }) => titled(sync_type),
  },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    // Of all statuses, failed alone is marked as needing attention.
    cell: ({ status }) => <State needs={status === 'failed' ? 'now' : undefined}>{titled(status)}</State>,
  },
  {
    key: 'items_synced',
    header: 'Items',
    width: 100,
    numeric: true,
    hideOnPhone: true,
    cell: (run) => count(run.items_synced),
  },
  {
    key: 'items_failed',
    header: 'Errors',
    width: 100,
    hideOnPhone: true,
    numeric: true,
    // None and 0 both give a dash; 3 errors show as a red 3.
    cell: ({ items_failed }) =>
      items_failed ? <span className="text-destructive">{count(items_failed)}</span> : '—',
  },
]

/** The latest menus that were sent to platforms. */
export function MenuRuns({ tenantId }: { tenantId: string }) {
  const { data, error, refetch } = useQuery(menuRunsOf(tenantId))
  return (
    <DataTable
      label="Menu Sync History"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={COLUMNS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      empty={{ title: 'No sync history yet.' }}
    />
  )
}
