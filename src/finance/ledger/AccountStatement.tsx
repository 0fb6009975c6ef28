import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import { periodPresetRange } from '@/frame/output/periodPresets'
import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { useAddress } from '@/ui/useAddress'
import { CLOSE_CELLS } from '../statements/StatementTable'
import { EntryLink } from './EntryLink'
import { financePath, useOpenEntry } from './ledgerLinks'

interface AccountLine {
  id: string
  entry_id: string
  entry_number: string
  entry_date: string
  description: string | null
  reference: string | null
  branch: string | null
  debit: number
  credit: number
  balance: number
}

interface Statement {
  account: { account_code: string; name: string; account_type: string }
  opening: number
  closing: number
  debit: number
  credit: number
  count: number
  lines: AccountLine[]
}

const PAGE = 100

/** One account between two days: its balance after each line, and each line leads to its entry. */
export default function AccountStatement({ bookId, accountId }: { bookId: string; accountId: string }) {
  const [params, change] = useAddress()
  const openEntry = useOpenEntry()
  const [shown, setShown] = useState(PAGE)
  const [year] = useState(() => periodPresetRange('this-fy')!)
  const from = params.get('from') ?? year.from
  const to = params.get('to') ?? year.to
  const store = params.get('store')
  const {
    data: statement,
    error,
    refetch,
  } = useQuery({
    queryKey: ['journal_entries', 'account', accountId, from, to, store, shown],
    placeholderData: keepPreviousData,
    async queryFn() {
      const { data } = await backendClient
        .rpc('account_statement', {
          _account_id: accountId,
          _from: from,
          _to: to,
          _branch_id: store,
          _take: shown,
        })
        .throwOnError()
      return data as unknown as Statement
    },
  })
  if (!statement) {
    return error ? (
      <LoadError what="The account" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-96" />
    )
  }
  const { account, lines } = statement
  return (
    <div className="grid grid-cols-1 gap-5">
      <PageHeader
        title={`${account.account_code} ${account.name}`}
        back={{ to: financePath(bookId, 'coa'), label: 'Chart of Accounts' }}
        subtitle={store && lines[0]?.branch}
      />
      <PeriodPresetPicker
        from={from}
        to={to}
        onChange={(from, to) =>
          change((now) => {
            now.set('from', from)
            now.set('to', to)
          })
        }
      />
      <StatRow>
        <StatCard label="Opening balance" value={money(statement.opening)} sub={`Before ${day(from)}`} />
        <StatCard label="Debits" value={money(statement.debit)} sub="In these days" />
        <StatCard
          label="Credits"
          value={money(statement.credit)}
          sub={`Of ${count(statement.count)} lines in all`}
        />
        <StatCard label="Closing balance" value={money(statement.closing)} sub={`On ${day(to)}`} />
      </StatRow>
      {lines.length === 0 ? (
        <EmptyState title="Nothing was posted in this period" />
      ) : (
        <Table className={CLOSE_CELLS}>
          <TableHeader>
            <TableRow>
              <TableHead>Date</TableHead>
              <TableHead className="max-sm:hidden">Entry #</TableHead>
              <TableHead>Description</TableHead>
              <TableHead className="max-lg:hidden">Store</TableHead>
              <TableHead numeric>Debit</TableHead>
              <TableHead numeric>Credit</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Balance
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {lines.map((line) => (
              <TableRow key={line.id}>
                <TableCell className="whitespace-nowrap">{day(line.entry_date)}</TableCell>
                <TableCell className="max-sm:hidden">
                  <EntryLink id={line.entry_id}>{line.entry_number}</EntryLink>
                </TableCell>
                <TableCell>
                  <button
                    type="button"
                    className="focus-ring rounded-sm text-left hover:underline"
                    onClick={() => openEntry(line.entry_id)}
                  >
                    {line.description || line.reference || line.entry_number}
                  </button>
                </TableCell>
                <TableCell className="max-lg:hidden">{line.branch ?? '—'}</TableCell>
                <TableCell numeric>{line.debit ? money(line.debit) : ''}</TableCell>
                <TableCell numeric>{line.credit ? money(line.credit) : ''}</TableCell>
                <TableCell numeric className="max-sm:hidden">
                  {money(line.balance)}
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
      {statement.count > lines.length && (
        <Button variant="outline" className="justify-self-center" onClick={() => setShown(shown + PAGE)}>
          Show more of {count(statement.count)} lines
        </Button>
      )}
    </div>
  )
}
