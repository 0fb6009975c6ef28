import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { ForManagers } from './ForManagers'
import { LogEntryDialog } from './LogEntryDialog'
import { ADMIN_AUDIT_EVENTS, type AdminAction, adminActionsOf, adminEvent } from './logs'
import { RiskBadge } from './risk'

function scopeOf({ branch_id, branch_name, customer_id }: AdminAction): string {
  if (branch_id) return `branch ${branch_name ?? branch_id.slice(0, 6)}`
  return customer_id ? 'tenant' : 'global'
}

const COLUMNS: DataColumn<AdminAction>[] = [
  {
    key: 'action_type',
    header: 'Action',
    searchable: true,
    sortable: false,
    width: 200,
    cell: ({ action_type }) => adminEvent(action_type).label,
  },
  {
    key: 'risk',
    header: 'Risk',
    value: ({ action_type }) => adminEvent(action_type).risk,
    width: 90,
    cell: ({ action_type }) => <RiskBadge level={adminEvent(action_type).risk} />,
  },
  {
    key: 'actor',
    header: 'Actor',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ actor }) => actor ?? '—',
  },
  {
    key: 'record_id',
    header: 'Target',
    sortable: false,
    width: 100,
    hideOnPhone: 'entirely',
    cell: ({ record_id }) => record_id?.slice(0, 8) ?? '—',
  },
  {
    key: 'scope',
    header: 'Scope',
    value: scopeOf,
    width: 150,
    hideOnPhone: 'entirely',
  },
  {
    key: 'details',
    header: 'Details',
    searchable: true,
    sortable: false,
    width: 320,
    hideOnPhone: true,
    cell: ({ details }) => details ?? '—',
  },
  {
    key: 'created_at',
    header: 'When',
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

const ACTIONS = Object.entries(ADMIN_AUDIT_EVENTS).map(([value, { label }]) => ({ value, label }))

export default function AdminAuditLog() {
  const { tenantId, branchId } = usePortalContext().context
  const [opened, open] = useState<AdminAction | null>(null)
  return (
    <ForManagers>
      <DataTable
        title="Admin Audit Log"
        source={useMemo(() => adminActionsOf({ tenantId, branchId }), [tenantId, branchId])}
        columns={COLUMNS}
        filters={[
          { key: 'action_type', label: 'Action', kind: 'choice', options: ACTIONS },
          { key: 'created_at', label: 'Date', kind: 'days' },
        ]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search action, user, payload…"
        empty={{
          title: 'No admin actions recorded yet.',
          description: 'Changed roles and rights, new and deleted branches, and backups will stand here.',
        }}
        onRowClick={open}
      />
      <LogEntryDialog entry={opened && entryOf(opened)} onClose={() => open(null)} />
    </ForManagers>
  )
}

const entryOf = (action: AdminAction) => {
  const { label, risk } = adminEvent(action.action_type)
  return {
    title: label,
    facts: [
      { label: 'Actor', value: action.actor ?? '—' },
      { label: 'Details', value: action.details ?? '—' },
      { label: 'Risk', value: <RiskBadge level={risk} /> },
      { label: 'Scope', value: scopeOf(action) },
      { label: 'Target', value: action.record_id ?? '—' },
      { label: 'When', value: dateTime(action.created_at) },
    ],
  }
}
