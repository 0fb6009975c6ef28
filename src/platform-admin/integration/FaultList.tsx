import { formatDistanceToNow } from 'date-fns'
import { CircleCheck } from 'lucide-react'
import { titled } from '@/shared/capitals'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { EventState } from './EventState'
import { faultsOf } from './integration'
import { RefreshButton } from './RefreshButton'
import { RetryButton } from './RetryButton'

type Fault = RowOf<typeof faultsOf>

const COLUMNS: DataColumn<Fault>[] = [
  {
    key: 'severity',
    header: 'Severity',
    width: 110,
    sortable: false,
    hideOnPhone: 'entirely',
    // What is resolved needs nobody any more.
    cell: ({ severity, status }) =>
      status === 'open' ? <EventState state={severity} /> : titled(severity ?? '—'),
  },
  { key: 'system', header: 'System', width: 100, sortable: false, hideOnPhone: 'entirely' },
  { key: 'failure_type', header: 'Type', width: 100, sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'error_message',
    header: 'Error',
    searchable: true,
    sortable: false,
    cell: ({ error_message }) => (
      <span className="truncate" title={error_message ?? undefined}>
        {error_message}
      </span>
    ),
  },
  {
    key: 'retries',
    header: 'Retries',
    width: 80,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ retry_count, max_retries }) => `${retry_count}/${max_retries}`,
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <EventState state={status} />,
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 190,
    hideOnPhone: true,
    cell: ({ created_at }) => formatDistanceToNow(created_at, { addSuffix: true }),
  },
  {
    key: 'retry',
    header: '',
    width: 112,
    sortable: false,
    csv: false,
    cell: ({ status, event_id }) => status === 'open' && event_id && <RetryButton eventId={event_id} />,
  },
]

export const FaultList = () => (
  <DataTable
    named
    label="Fault Dashboard"
    source={faultsOf}
    columns={COLUMNS}
    defaultSort={{ key: 'created_at', direction: 'desc' }}
    toolbar={<RefreshButton table="integration_failures" />}
    empty={{ icon: CircleCheck, title: 'No integration failures' }}
  />
)
