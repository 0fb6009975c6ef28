import { capitalised } from '@/shared/capitals'
import { day } from '@/shared/officeText'
import type { DataColumn } from '@/ui/DataTable'
import { State } from '@/ui/State'
import type { OwnRequest } from './leaveRequests'

/** What is asked for, without who asks and what became of it. */
export const REQUEST_COLUMNS: DataColumn<OwnRequest>[] = [
  {
    key: 'type',
    header: 'Type',
    sortable: false,
    hideOnPhone: true,
    cell: ({ type }) => type?.name ?? '—',
  },
  { key: 'start_date', header: 'From', width: 120, hideOnPhone: true, cell: (row) => day(row.start_date) },
  { key: 'end_date', header: 'To', width: 120, hideOnPhone: true, cell: (row) => day(row.end_date) },
  {
    key: 'total_days',
    header: 'Days',
    width: 80,
    numeric: true,
    cell: ({ total_days }) => total_days.toFixed(1),
  },
]

export const REQUEST_STATE: DataColumn<OwnRequest> = {
  key: 'status',
  header: 'Status',
  width: 110,
  cell: ({ status }) => (
    <State needs={status === 'pending' ? 'soon' : undefined}>{capitalised(status)}</State>
  ),
}
