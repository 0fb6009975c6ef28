import { useQuery } from '@tanstack/react-query'
import { roundCents } from '@/shared/money'
import { day, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import type { BookProps } from '../ledger/books'
import { EntryLink } from '../ledger/EntryLink'
import { PeriodBar } from './PeriodBar'
import { type BankedDay, cashBankingOf, needOf } from './reconciliation'
import { usePeriod } from './usePeriod'

const varianceOf = ({ counted, banked }: BankedDay) => roundCents(counted - banked)

const COLUMNS: DataColumn<BankedDay>[] = [
  { key: 'trading_date', header: 'Day', cell: ({ trading_date }) => day(trading_date) },
  { key: 'branch', header: 'Store', hideOnPhone: true, searchable: true },
  {
    key: 'counted',
    header: 'Counted (Day-End)',
    hint: 'Above the floats, which stay in the drawers',
    numeric: true,
    width: 195,
    hideOnPhone: 'entirely',
    cell: ({ counted }) => money(counted),
  },
  {
    key: 'banked',
    header: 'Posted to bank (GL)',
    numeric: true,
    width: 170,
    hideOnPhone: 'entirely',
    cell: ({ banked, entry_id }) =>
      entry_id ? <EntryLink id={entry_id}>{money(banked)}</EntryLink> : money(banked),
  },
  {
    key: 'variance',
    header: 'Variance',
    numeric: true,
    width: 120,
    value: varianceOf,
    cell: (row) => money(varianceOf(row)),
  },
  {
    key: 'status',
    header: 'Status',
    width: 140,
    hideOnPhone: true,
    value: (row) => (needOf(varianceOf(row)) ? 'Action needed' : 'Tied'),
    cell: (row) => {
      const need = needOf(varianceOf(row))
      return <State needs={need}>{need ? 'Action needed' : 'Tied'}</State>
    },
  },
]

/** What was counted at each day end, against what the books say was taken to the bank. */
export function CashBankingTiePanel({ bookId }: Pick<BookProps, 'bookId'>) {
  const period = usePeriod(14)
  const { data, error, refetch, isFetching } = useQuery(cashBankingOf(bookId, period[0]))
  return (
    <div className="grid grid-cols-1 gap-4">
      <PeriodBar period={period} isLoading={isFetching} onRefresh={refetch} />
      <DataTable
        label="Cash Banking"
        name="cash"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        empty={{ title: 'No cash banking activity in this window.' }}
      />
    </div>
  )
}
