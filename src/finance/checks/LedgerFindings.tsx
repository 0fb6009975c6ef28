import { Link } from 'react-router'
import { count, dateTime, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { EntryLink } from '../ledger/EntryLink'
import { accountPath, financePath } from '../ledger/ledgerLinks'
import {
  type Equation,
  isHealthy,
  type LedgerAudit,
  type OrphanedLine,
  postUnposted,
  type UnbalancedEntry,
  type UnpostedSource,
} from './ledgerAudit'

/** What the audit of a book has found. */
export function LedgerFindings({ audit, bookId }: { audit: LedgerAudit; bookId: string }) {
  return (
    <>
      {audit.unposted > 0 && (
        <Unposted bookId={bookId} number={audit.unposted} sources={audit.unpostedSources} />
      )}
      {audit.unbalanced > 0 && <Unbalanced number={audit.unbalanced} entries={audit.unbalancedEntries} />}
      {audit.orphaned > 0 && <Orphaned number={audit.orphaned} lines={audit.orphanedLines} />}
      <Section
        title="What must be equal"
        note={
          isHealthy(audit)
            ? `Ledger is Healthy: all ${count(audit.entries)} entries are balanced. No orphaned lines detected.`
            : 'The books, against what they were posted from'
        }
      >
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Figure</TableHead>
              <TableHead numeric>In the books</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Must be
              </TableHead>
              <TableHead className="max-sm:hidden">Status</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {audit.equations.map((equation) => (
              <EquationRow key={equation.key + equation.account_id} bookId={bookId} equation={equation} />
            ))}
          </TableBody>
        </Table>
      </Section>
    </>
  )
}

/** What each account is compared with, and the section that shows it. */
const EQUATIONS: Record<string, { ledger: string; source: string; sub?: string }> = {
  debits: { ledger: 'Debits of all entries', source: 'Credits of all entries', sub: 'journals' },
  balances: { ledger: 'Balances of all accounts', source: 'Their journal lines', sub: 'coa' },
  balance: { ledger: 'Balance', source: 'Its journal lines: rebuild the balances' },
  debtors: { ledger: 'Clients', source: 'What clients and house accounts owe', sub: 'debtors' },
  creditors: { ledger: 'Suppliers', source: 'What suppliers are owed', sub: 'creditors' },
  stock: { ledger: 'Stock', source: 'Stock on hand at its cost' },
  petty_cash: { ledger: 'Petty cash', source: 'What the boxes hold', sub: 'petty-cash' },
}

function EquationRow({ bookId, equation }: { bookId: string; equation: Equation }) {
  const { key, account_id, name, ledger, source, is_equal } = equation
  const text = EQUATIONS[key]!
  const difference = (
    <State needs={is_equal ? undefined : 'now'}>
      {is_equal ? 'Equal' : `Out by ${money(ledger - source)}`}
    </State>
  )
  return (
    <TableRow>
      <TableCell>
        {name ?? text.ledger}
        <span className="block text-muted-foreground text-xs">
          {text.sub ? (
            <Link to={financePath(bookId, text.sub)} className="underline-offset-4 hover:underline">
              {text.source}
            </Link>
          ) : (
            text.source
          )}
        </span>
        <span className="sm:hidden">{difference}</span>
      </TableCell>
      <TableCell numeric>
        {account_id ? (
          <Link to={accountPath(bookId, account_id)} className="underline underline-offset-4">
            {money(ledger)}
          </Link>
        ) : (
          money(ledger)
        )}
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        {money(source)}
      </TableCell>
      <TableCell className="max-sm:hidden">{difference}</TableCell>
    </TableRow>
  )
}

/** What a source is called by whoever looks for it. */
const SOURCES: Record<string, string> = {
  pos_sale: 'Sale',
  cash_banking: 'Cash banking',
  drawer_payout: 'Pay-out from a drawer',
  petty_cash: 'Petty cash',
  empties: 'Deposits paid back',
  stock: 'Stock',
  sales: 'Payment to a supplier',
  patron_account: 'Payment to a house account',
}

const firstOf = (shown: number, number: number) =>
  shown < number ? `The first ${count(shown)} of ${count(number)}` : undefined

function Unposted({
  bookId,
  number,
  sources,
}: {
  bookId: string
  number: number
  sources: UnpostedSource[]
}) {
  const post = useSave(() => postUnposted(bookId, number), {
    refresh: ['journal_entries', 'accounts', 'finance_events'],
    onSaved: ({ posted, failed }) =>
      notify[failed ? 'warning' : 'success'](`Posted ${count(posted)} of ${count(posted + failed)}`),
  })
  return (
    <Section
      title={`What the books couldn't take (${count(number)})`}
      note={firstOf(sources.length, number) ?? 'The money has moved. Mend the reason, then try again.'}
      action={
        <Button size="sm" disabled={post.isPending} onClick={() => post.mutate()}>
          {post.isPending ? 'Posting...' : 'Try Again'}
        </Button>
      }
    >
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead>What</TableHead>
            <TableHead className="max-sm:hidden">Store</TableHead>
            <TableHead>Why not</TableHead>
            <TableHead className="max-sm:hidden">Since</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {sources.map((source) => (
            <TableRow key={source.source_module + source.source_id}>
              <TableCell>{SOURCES[source.source_module] ?? source.source_module}</TableCell>
              <TableCell className="max-sm:hidden">{source.branch ?? '—'}</TableCell>
              <TableCell className="wrap-anywhere whitespace-normal">{source.reason}</TableCell>
              <TableCell className="max-sm:hidden">{dateTime(source.noted_at)}</TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </Section>
  )
}

function Unbalanced({ number, entries }: { number: number; entries: UnbalancedEntry[] }) {
  return (
    <Section title={`Unbalanced Entries (${count(number)})`} note={firstOf(entries.length, number)}>
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead>Entry #</TableHead>
            <TableHead className="max-sm:hidden">Date</TableHead>
            <TableHead className="max-sm:hidden">Description</TableHead>
            <TableHead numeric>Total Debit</TableHead>
            <TableHead numeric>Total Credit</TableHead>
            <TableHead numeric>Variance</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {entries.map((entry) => (
            <TableRow key={entry.id}>
              <TableCell>
                <EntryLink id={entry.id}>{entry.entry_number}</EntryLink>
              </TableCell>
              <TableCell className="max-sm:hidden">{day(entry.entry_date)}</TableCell>
              <TableCell className="max-sm:hidden">{entry.description}</TableCell>
              <TableCell numeric>{money(entry.debit)}</TableCell>
              <TableCell numeric>{money(entry.credit)}</TableCell>
              <TableCell numeric className="text-destructive">
                {money(Math.abs(entry.debit - entry.credit))}
              </TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </Section>
  )
}

function Orphaned({ number, lines }: { number: number; lines: OrphanedLine[] }) {
  return (
    <Section
      title={`Orphaned Lines (${count(number)})`}
      note={firstOf(lines.length, number) ?? 'These journal lines name accounts of another book.'}
    >
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead className="max-sm:hidden">Line ID</TableHead>
            <TableHead>Entry ID</TableHead>
            <TableHead className="max-sm:hidden">Account ID</TableHead>
            <TableHead numeric>Debit</TableHead>
            <TableHead numeric>Credit</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {lines.map((line) => (
            <TableRow key={line.id}>
              <TableCell className="max-sm:hidden">{line.id.slice(0, 8)}</TableCell>
              <TableCell>
                <EntryLink id={line.journal_entry_id}>{line.journal_entry_id.slice(0, 8)}</EntryLink>
              </TableCell>
              <TableCell className="max-sm:hidden">{line.account_id.slice(0, 8)}</TableCell>
              <TableCell numeric>{money(line.debit)}</TableCell>
              <TableCell numeric>{money(line.credit)}</TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </Section>
  )
}
