import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { ForManagers } from './ForManagers'
import { ADMIN_AUDIT_EVENTS, type AdminAction, adminActionsOf, adminEvent, readDetails } from './logs'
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
    width: 185,
    cell: ({ action_type }) => adminEvent(action_type).label,
  },
  {
    key: 'risk',
    header: 'Risk',
    value: ({ action_type }) => adminEvent(action_type).risk,
    width: 95,
    cell: ({ action_type }) => <RiskBadge level={adminEvent(action_type).risk} />,
  },
  {
    key: 'actor',
    header: 'Actor',
    width: 140,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ actor }) => actor ?? '—',
  },
  {
    key: 'target',
    header: 'Target',
    value: (action) => readDetails(action).target,
    width: 140,
    hideOnPhone: true,
  },
  {
    key: 'scope',
    header: 'Scope',
    value: scopeOf,
    width: 140,
    hideOnPhone: 'entirely',
  },
  {
    key: 'details',
    header: 'Details',
    searchable: true,
    sortable: false,
    width: 184,
    hideOnPhone: 'entirely',
    cell: (action) => readDetails(action).changes,
  },
  {
    key: 'created_at',
    header: 'When',
    width: 172,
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
          {
            key: 'action_type',
            label: 'Action',
            kind: 'choice',
            asSelect: 'All admin actions',
            options: ACTIONS,
          },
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
      {opened && <RecordFacts {...entryOf(opened)} onClose={() => open(null)} />}
    </ForManagers>
  )
}

const entryOf = (action: AdminAction) => {
  const { label, risk } = adminEvent(action.action_type)
  const { target, changes } = readDetails(action)
  return {
    title: label,
    facts: [
      { label: 'Actor', value: action.actor ?? '—' },
      { label: 'Target', value: target },
      { label: 'Details', value: changes },
      { label: 'Risk', value: <RiskBadge level={risk} /> },
      { label: 'Scope', value: scopeOf(action) },
      { label: 'When', value: dateTime(action.created_at) },
    ],
  }
}
