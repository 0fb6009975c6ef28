import { ShieldCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { titled } from '@/shared/capitals'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { useSave } from '@/ui/record/useSave'
import { metAt } from '../errors/metAt'
import {
  type Attempt,
  attempts,
  type Block,
  blocks,
  closeIncident,
  type Incident,
  incidents,
  incidentWords,
  releaseAddress,
} from './security'

/** Names the open list and what it is narrowed to in the address. */
export const TABLE = 'security'

interface ListProps {
  toolbar: ReactNode
}

const Address = ({ children }: { children: string | null }) => (
  <span className="truncate font-mono text-xs">{children ?? '—'}</span>
)

const options = (...values: string[]) => values.map((value) => ({ value, label: titled(value) }))

const NEEDS: Record<string, 'now' | 'soon'> = { critical: 'now', high: 'now', medium: 'soon' }

const INCIDENT_COLUMNS: DataColumn<Incident>[] = [
  {
    key: 'incident_type',
    header: 'Type',
    sortable: false,
    cell: ({ incident_type }) => <span className="truncate">{incidentWords(incident_type)}</span>,
  },
  {
    key: 'ip_address',
    header: 'IP',
    width: 220,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ ip_address }) => <Address>{ip_address}</Address>,
  },
  {
    key: 'severity',
    header: 'Severity',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    // Once it is closed, nobody is needed any more.
    cell: ({ severity, status }) => (
      <State needs={status === 'open' ? NEEDS[severity] : undefined}>{titled(severity)}</State>
    ),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ status }) => <State>{titled(status)}</State>,
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 160,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

const INCIDENT_FILTERS: DataFilter<Incident>[] = [
  { key: 'status', label: 'Status', kind: 'choice', options: options('open', 'resolved', 'dismissed') },
  {
    key: 'severity',
    label: 'Severity',
    kind: 'choice',
    options: options('critical', 'high', 'medium', 'low'),
  },
]

export function IncidentList({ toolbar }: ListProps) {
  const closing = useSave(closeIncident, {
    success: ({ status }) => `Incident ${status}`,
    failure: 'Failed to update incident',
    refresh: ['security_incidents', 'login_attempts'],
  })
  return (
    <DataTable
      key="incidents"
      name={TABLE}
      label="Security Incidents"
      source={incidents}
      columns={INCIDENT_COLUMNS}
      filters={INCIDENT_FILTERS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search IP…"
      toolbar={toolbar}
      empty={{ icon: ShieldCheck, title: 'No security incidents recorded' }}
      rowMenu={({ id, status }) => [
        status === 'open' && {
          label: 'Resolve',
          onSelect: () => closing.mutate({ id, status: 'resolved' }),
        },
        status === 'open' && {
          label: 'Dismiss',
          onSelect: () => closing.mutate({ id, status: 'dismissed' }),
        },
      ]}
    />
  )
}

const BLOCK_COLUMNS: DataColumn<Block>[] = [
  {
    key: 'ip_address',
    header: 'IP Address',
    width: 220,
    searchable: true,
    sortable: false,
    cell: ({ ip_address }) => <Address>{ip_address}</Address>,
  },
  { key: 'reason', header: 'Reason', sortable: false, hideOnPhone: true },
  {
    key: 'auto_blocked',
    header: 'Type',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ auto_blocked }) => (auto_blocked ? 'Auto' : 'Manual'),
  },
  {
    key: 'blocked_at',
    header: 'Blocked At',
    width: 160,
    hideOnPhone: true,
    cell: ({ blocked_at }) => dateTime(blocked_at),
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ is_active }) => (is_active ? <State needs="now">Blocked</State> : <State>Released</State>),
  },
]

const BLOCK_FILTERS: DataFilter<Block>[] = [
  {
    key: 'is_active',
    label: 'Status',
    kind: 'choice',
    options: [
      { value: 'true', label: 'Blocked' },
      { value: 'false', label: 'Released' },
    ],
  },
]

export function BlockList({ toolbar }: ListProps) {
  const releasing = useSave(releaseAddress, {
    success: 'IP released',
    failure: 'Failed to release IP',
    refresh: ['blocked_ips', 'login_attempts'],
  })
  return (
    <DataTable
      key="blocks"
      name={TABLE}
      label="Blocked IP Addresses"
      source={blocks}
      columns={BLOCK_COLUMNS}
      filters={BLOCK_FILTERS}
      defaultSort={{ key: 'blocked_at', direction: 'desc' }}
      searchPlaceholder="Search IP…"
      toolbar={toolbar}
      empty={{ icon: ShieldCheck, title: 'No blocked IPs' }}
      rowButtons={['Release']}
      rowMenu={({ ip_address, is_active }) => [
        is_active && { label: 'Release', inRow: true, onSelect: () => releasing.mutate(ip_address) },
      ]}
    />
  )
}

const ATTEMPT_COLUMNS: DataColumn<Attempt>[] = [
  {
    key: 'email',
    header: 'Email',
    searchable: true,
    sortable: false,
    cell: ({ email }) => <span className="truncate">{email || '—'}</span>,
  },
  {
    key: 'ip_address',
    header: 'IP',
    width: 220,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ ip_address }) => <Address>{ip_address}</Address>,
  },
  {
    key: 'success',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ success }) => (success ? <State>Success</State> : <State needs="soon">Failed</State>),
  },
  {
    key: 'failure_reason',
    header: 'Reason',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ failure_reason }) => <span className="truncate">{failure_reason || '—'}</span>,
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 182,
    hideOnPhone: true,
    cell: ({ created_at }) => metAt(created_at),
  },
]

const ATTEMPT_FILTERS: DataFilter<Attempt>[] = [
  { key: 'created_at', label: 'Date', kind: 'days' },
  {
    key: 'success',
    label: 'Status',
    kind: 'choice',
    options: [
      { value: 'true', label: 'Success' },
      { value: 'false', label: 'Failed' },
    ],
  },
]

export function AttemptList({ toolbar }: ListProps) {
  return (
    <DataTable
      key="attempts"
      name={TABLE}
      label="Login Attempts Log"
      source={attempts}
      columns={ATTEMPT_COLUMNS}
      filters={ATTEMPT_FILTERS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search email or IP…"
      toolbar={toolbar}
      empty={{ title: 'No login attempts recorded' }}
    />
  )
}
