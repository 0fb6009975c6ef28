import { useMemo } from 'react'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import type { BookProps } from '../ledger/books'
import { EntryLink } from '../ledger/EntryLink'
import { FINANCE_AUDIT_ACTIONS, type FinanceEvent, financeAction, financeEventsOf } from './financeEvents'

const COLUMNS: DataColumn<FinanceEvent>[] = [
  {
    key: 'action_type',
    header: 'Action',
    searchable: true,
    sortable: false,
    cell: ({ action_type }) => financeAction(action_type),
  },
  {
    key: 'created_at',
    header: 'When',
    width: 172,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
  { key: 'user_name', header: 'User', width: 170, searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'user_email',
    header: 'E-mail',
    width: 220,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'reference',
    header: 'Reference',
    width: 200,
    searchable: true,
    sortable: false,
    cell: ({ reference }) => reference ?? '—',
  },
  {
    key: 'entry_id',
    header: 'Linked entry',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ entry_id }) => (entry_id ? <EntryLink id={entry_id}>Open</EntryLink> : '—'),
  },
]

const ACTIONS = Object.entries(FINANCE_AUDIT_ACTIONS).map(([value, label]) => ({ value, label }))

/** Every settlement, back-fill, cash banking and manual journal: posted by whom, and when. */
export function FinanceAuditLogPanel({ tenantId }: BookProps) {
  return (
    <DataTable
      label="Finance Audit Log"
      named
      note="Every settlement, back-fill, cash banking and manual journal posted by who & when."
      source={useMemo(() => financeEventsOf(tenantId), [tenantId])}
      columns={COLUMNS}
      filters={[
        { key: 'action_type', label: 'Action', kind: 'choice', options: ACTIONS },
        { key: 'created_at', label: 'Date', kind: 'days' },
      ]}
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
