import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { roundCents } from '@/shared/money'
import { day, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { BookProps } from '../ledger/books'
import { EntryLink } from '../ledger/EntryLink'
import { financePath } from '../ledger/ledgerLinks'
import { PeriodBar } from './PeriodBar'
import { type UnmatchedLine, unmatchedBankLinesOf } from './reconciliation'
import { usePeriod } from './usePeriod'

const sideOf = ({ entry_id }: UnmatchedLine) => (entry_id ? 'GL bank movement' : 'Bank statement')

/** How much more the books have than the bank. */
const varianceOf = (lines: readonly UnmatchedLine[]) =>
  roundCents(lines.reduce((sum, { entry_id, amount }) => sum + (entry_id ? amount : -amount), 0))

const COLUMNS: DataColumn<UnmatchedLine>[] = [
  {
    key: 'description',
    header: 'Description',
    searchable: true,
    cell: ({ description, reference, entry_id }) => {
      const text = description || reference || '—'
      return entry_id ? <EntryLink id={entry_id}>{text}</EntryLink> : text
    },
  },
  { key: 'date', header: 'Date', width: 130, hideOnPhone: true, cell: ({ date }) => day(date) },
  { key: 'side', header: 'Only on', width: 180, hideOnPhone: true, value: sideOf },
  { key: 'amount', header: 'Amount', numeric: true, width: 150, cell: ({ amount }) => money(amount) },
]

/** What has no match: on the bank's statement and not in the books, or the other way round. */
export function BankVsGlPanel({ bookId }: Pick<BookProps, 'bookId'>) {
  const period = usePeriod(30)
  const { data, error, refetch, isFetching } = useQuery(unmatchedBankLinesOf(bookId, period[0]))
  const banking = (
    <Link to={financePath(bookId, 'banking')} className="underline underline-offset-4">
      Banking
    </Link>
  )
  return (
    <div className="grid grid-cols-1 gap-4">
      <PeriodBar period={period} isLoading={isFetching} onRefresh={refetch} />
      <DataTable
        label="Bank vs GL"
        note={
          <>
            Lines that have no match on the other side. Match them in {banking}.
            {data && data.lines.length > 0 && <> Total variance: {money(varianceOf(data.lines))}</>}
          </>
        }
        name="bank"
        rows={data?.lines}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        empty={
          data?.accounts === 0
            ? {
                title: 'No bank transactions or GL bank movements in this window.',
                description: 'Link a bank account in Banking to populate this view.',
              }
            : { title: 'Bank and books agree in this period.' }
        }
      />
    </div>
  )
}
