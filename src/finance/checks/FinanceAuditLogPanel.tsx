import { useMemo } from 'react'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { useAddress } from '@/ui/useAddress'
import type { BookProps } from '../ledger/books'
import { EntryLink } from '../ledger/EntryLink'
import { FINANCE_AUDIT_ACTIONS, type FinanceEvent, financeAction, financeEventsOf } from './financeEvents'

const COLUMNS: DataColumn<FinanceEvent>[] = [
  {
    key: 'created_at',
    header: 'When',
    width: 156,
    cell: ({ created_at }) => dateTime(created_at),
  },
  { key: 'user_name', header: 'User', width: 140, searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'action_type',
    header: 'Action',
    searchable: true,
    sortable: false,
    cell: ({ action_type }) => financeAction(action_type),
  },
  {
    key: 'reference',
    header: 'Reference',
    width: 190,
    searchable: true,
    sortable: false,
    cell: ({ reference }) => reference ?? '—',
  },
  {
    key: 'entry_id',
    header: 'Linked entry',
    width: 104,
    sortable: false,
    hideOnPhone: true,
    cell: ({ entry_id }) => (entry_id ? <EntryLink id={entry_id}>Open</EntryLink> : '—'),
  },
  {
    key: 'user_email',
    header: 'E-mail',
    width: 200,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
]

const ACTIONS = [
  { value: '', label: 'All finance actions' },
  ...Object.entries(FINANCE_AUDIT_ACTIONS).map(([value, label]) => ({ value, label })),
]

/** Every settlement, back-fill, cash banking and manual journal: posted by whom, and when. */
export function FinanceAuditLogPanel({ tenantId }: BookProps) {
  const [params, change] = useAddress()
  const action = params.get('action') ?? ''
  return (
    <DataTable
      label="Finance Audit Log"
      named
      note="Every settlement, back-fill, cash banking and manual journal posted by who & when."
      source={useMemo(() => financeEventsOf(tenantId, action), [tenantId, action])}
      columns={COLUMNS}
      filters={[{ key: 'created_at', label: 'Date', kind: 'days' }]}
      toolbar={
        <Select
          aria-label="Action"
          className="h-control-sm w-52"
          options={ACTIONS}
          value={action}
          onValueChange={(next) => change((now) => (next ? now.set('action', next) : now.delete('action')))}
        />
      }
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search reference, user, account…"
      empty={{
        title: 'No finance audit events yet.',
        description:
          'Manual journals, reversals, settlements, back-fills and closed periods will stand here.',
      }}
    />
  )
}
