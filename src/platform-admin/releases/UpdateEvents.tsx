import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { DataFilter } from '@/ui/dataTable/filters'
import { State } from '@/ui/figures/State'
import { type UpdateEvent, updateEvents } from './releases'

const COLUMNS: DataColumn<UpdateEvent>[] = [
  { key: 'created_at', header: 'Time', width: 170, cell: ({ created_at }) => dateTime(created_at) },
  {
    key: 'terminal',
    header: 'Terminal',
    value: ({ terminal }) => (terminal ? `${terminal.terminal_code}, ${terminal.branch?.name}` : '—'),
    width: 260,
    hideOnPhone: true,
  },
  {
    key: 'phase',
    header: 'Phase',
    sortable: false,
    width: 160,
    hideOnPhone: 'entirely',
    cell: ({ phase, forced }) => (forced ? `${phase} · forced` : phase),
  },
  {
    key: 'versions',
    header: 'From → To',
    value: ({ from_version, to_version }) => `${from_version ?? '?'} → ${to_version ?? '?'}`,
    width: 170,
    hideOnPhone: true,
  },
  {
    key: 'status',
    header: 'Status',
    sortable: false,
    width: 110,
    cell: ({ status }) => <State needs={status === 'failed' ? 'now' : undefined}>{status}</State>,
  },
  {
    key: 'detail',
    header: 'Detail',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ detail }) => (
      <span title={detail ?? undefined} className="truncate">
        {detail}
      </span>
    ),
  },
]

const FILTERS: DataFilter<UpdateEvent>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: [
      { value: 'failed', label: 'failed' },
      { value: 'success', label: 'success' },
      { value: 'started', label: 'started' },
    ],
  },
]

/** What the updaters of the terminals have told. */
export function UpdateEvents() {
  return (
    <DataTable
      label="Recent update events"
      name="events"
      fill
      source={updateEvents}
      columns={COLUMNS}
      filters={FILTERS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search detail…"
      empty={{ title: 'No update activity yet.' }}
    />
  )
}
