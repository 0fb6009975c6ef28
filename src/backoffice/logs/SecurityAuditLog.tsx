import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { titled } from '@/shared/capitals'
import { count, dateTime, money } from '@/shared/officeText'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { Badge } from '@/ui/figures/Badge'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { ForManagers } from './ForManagers'
import { countRiskyEvents, securityEventsOf } from './logs'
import { RISK_LEVELS, RiskBadge, RiskIcon } from './risk'

type Event = RowOf<ReturnType<typeof securityEventsOf>>

const amountText = ({ amount }: Event) => (amount && amount > 0 ? money(amount) : '—')

const COLUMNS: DataColumn<Event>[] = [
  {
    key: 'action_words',
    header: 'Action',
    searchable: true,
    sortable: false,
    width: 150,
    cell: ({ action_words, risk_level }) => (
      <span className="flex min-w-0 items-center gap-2">
        <RiskIcon level={risk_level} />
        <span className="truncate">{action_words}</span>
      </span>
    ),
  },
  {
    key: 'entity_type',
    header: 'Entity',
    sortable: false,
    width: 76,
    hideOnPhone: 'entirely',
    cell: ({ entity_type }) => titled(entity_type),
  },
  {
    key: 'user_name',
    header: 'User',
    width: 126,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ user_name }) => user_name || '—',
  },
  {
    key: 'amount',
    header: 'Amount',
    numeric: true,
    width: 100,
    cell: (event) => amountText(event),
  },
  {
    key: 'reason',
    header: 'Reason',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ reason }) => (
      <span className="truncate" title={reason ?? undefined}>
        {reason || '—'}
      </span>
    ),
  },
  {
    key: 'risk_level',
    header: 'Risk',
    sortable: false,
    width: 96,
    hideOnPhone: 'entirely',
    cell: ({ risk_level }) => <RiskBadge level={risk_level} />,
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 166,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

const BRANCH: DataColumn<Event> = {
  key: 'branch',
  header: 'Branch',
  value: ({ branches }) => branches?.name ?? '—',
  hideOnPhone: true,
}

const OF_COMPANY = COLUMNS.toSpliced(-2, 0, BRANCH)

/** Who voided, refunded, discounted or opened a drawer: written by the backend, and changed by nobody. */
export default function SecurityAuditLog() {
  return (
    <ForManagers>
      <Events />
    </ForManagers>
  )
}

function Events() {
  const { tenantId, branchId } = usePortalContext().context
  const { data: risky = 0 } = useQuery({
    queryKey: ['security_audit_log', 'risky', tenantId, branchId],
    queryFn: () => countRiskyEvents({ tenantId, branchId }),
  })
  const [opened, open] = useState<Event | null>(null)
  return (
    <>
      <DataTable
        title="Security Audit Log"
        source={useMemo(() => securityEventsOf({ tenantId, branchId }), [tenantId, branchId])}
        columns={branchId ? COLUMNS : OF_COMPANY}
        filters={[
          { key: 'created_at', label: 'Date', kind: 'days' },
          { key: 'risk_level', label: 'Risk', kind: 'choice', asSelect: 'All Levels', options: RISK_LEVELS },
        ]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search action, user, reason…"
        toolbar={
          risky > 0 && (
            <Badge variant="destructive" title="In the last seven days">
              {count(risky)} High Risk {risky === 1 ? 'Action' : 'Actions'}
            </Badge>
          )
        }
        empty={{
          title: 'No security events recorded',
          description: 'Voids, refunds, discounts and opened drawers will stand here.',
        }}
        onRowClick={open}
      />
      {opened && <RecordFacts {...entryOf(opened)} onClose={() => open(null)} />}
    </>
  )
}

const entryOf = (event: Event) => ({
  title: event.action_words ?? '',
  facts: [
    { label: 'User', value: event.user_name || '—' },
    { label: 'Amount', value: amountText(event) },
    { label: 'Reason', value: event.reason || '—' },
    { label: 'Risk', value: <RiskBadge level={event.risk_level} /> },
    { label: 'Time', value: dateTime(event.created_at) },
    { label: 'Branch', value: event.branches?.name ?? '—' },
    { label: 'Entity', value: titled(event.entity_type) },
  ],
})
