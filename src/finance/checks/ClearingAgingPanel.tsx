import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { Link } from 'react-router'
import { count, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Refresh } from '@/ui/page/Refresh'
import type { BookProps } from '../ledger/books'
import { accountPath } from '../ledger/ledgerLinks'
import { type ClearingAccount, clearingAgesOf, isLate } from './reconciliation'

const columnsOf = (bookId: string): DataColumn<ClearingAccount>[] => [
  {
    key: 'name',
    header: 'Account',
    value: ({ code, name }) => `${code} ${name}`,
    cell: ({ id, code, name }) => (
      <Link to={accountPath(bookId, id)} className="underline-offset-4 hover:underline">
        {code} {name}
      </Link>
    ),
  },
  {
    key: 'balance',
    header: 'Balance',
    numeric: true,
    width: 150,
    cell: ({ id, balance }) => (
      <Link to={accountPath(bookId, id)} className="underline underline-offset-4">
        {money(balance)}
      </Link>
    ),
  },
  {
    key: 'entries',
    header: 'Entries',
    hint: 'Since the day of the oldest amount that is still open',
    numeric: true,
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ entries }) => count(entries),
  },
  {
    key: 'oldest_days',
    header: 'Oldest (days)',
    numeric: true,
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ oldest_days }) => count(oldest_days),
  },
  {
    key: 'status',
    header: 'Status',
    width: 140,
    hideOnPhone: true,
    value: (account) => (isLate(account) ? 'Settle now' : 'Within SLA'),
    cell: (account) => (isLate(account) ? <State needs="now">Settle now</State> : <State>Within SLA</State>),
  },
]

/** Money of the tills that the bank has yet to get. */
export function ClearingAgingPanel({ bookId }: Pick<BookProps, 'bookId'>) {
  const { data, error, refetch, isFetching } = useQuery(clearingAgesOf(bookId))
  return (
    <DataTable
      label="Clearing Aging"
      note="Money sitting in clearing accounts hasn't been settled to bank yet. Balances older than 3 days usually indicate a missing merchant-settlement entry."
      actions={<Refresh isLoading={isFetching} onRefresh={refetch} />}
      name="clearing"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={useMemo(() => columnsOf(bookId), [bookId])}
      empty={{ title: 'All clearing accounts are settled.' }}
    />
  )
}
