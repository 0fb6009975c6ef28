import { useQuery } from '@tanstack/react-query'
import { Undo2 } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { causeOf } from '@/shared/failures/failures'
import { roundCents } from '@/shared/money'
import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import { accountOptions, postingAccountsOf } from '../ledger/accounts'
import { accountPath } from '../ledger/ledgerLinks'
import {
  AFTER_POSTING,
  type BankAccount,
  type BankLine,
  bankLinesOf,
  deleteLines,
  figuresOf,
  isClearing,
  matchLines,
  pendingOf,
  postBankTransaction,
  reapplyBankRules,
  reopenLine,
  rulesOf,
} from './banking'
import { ReconcileDialog } from './ReconcileDialog'

const STATUSES = [
  { value: 'false', label: 'Pending' },
  { value: 'true', label: 'Reconciled' },
]

const agreementText = (difference: number) =>
  difference === 0
    ? 'As the bank says'
    : `${money(Math.abs(difference))} ${difference > 0 ? 'more' : 'less'} than the bank says`

interface BankTransactionsProps {
  bookId: string
  bank: BankAccount
  /** Opens the account's form, where the ledger is linked. */
  onLink: () => void
}

/** What the bank says has happened. Each line is matched with what the books have, or else posted. */
export function BankTransactions({ bookId, bank, onLink }: BankTransactionsProps) {
  const [opened, open] = useState<BankLine | null>(null)
  const { data: figures } = useQuery(figuresOf(bank.id))
  const { data: accounts } = useQuery(postingAccountsOf(bookId))
  const { data: rules } = useQuery(rulesOf(bookId))

  const posting = useSave(postBankTransaction, {
    success: { title: 'Posted', description: 'Journal entry created and transaction reconciled.' },
    failure: 'Error',
    refresh: AFTER_POSTING,
  })
  const post = posting.mutate
  const postSuggested = useCallback(
    (line: BankLine) => {
      const account = accounts?.find(({ id }) => id === line.suggested_gl_account_id)
      // A processor keeps a fee, and pays out what one store has taken: both are said there.
      if (line.amount > 0 && isClearing(account)) open(line)
      else {
        post(
          { id: line.id, accountId: line.suggested_gl_account_id! },
          // The books have the amount already: there it can be chosen.
          { onError: (error) => causeOf(error) === 'changed' && open(line) },
        )
      }
    },
    [post, accounts],
  )
  const reopening = useSave(reopenLine, { success: 'The line is open again', refresh: AFTER_POSTING })
  const matching = useSave(matchLines(bank.id), {
    success: (matched, lines) =>
      matched === pendingOf(lines).length
        ? `${count(matched)} matched`
        : `${count(matched)} of ${count(pendingOf(lines).length)} matched. For the others, open the line and choose.`,
    refresh: AFTER_POSTING,
  })
  const deleting = useSave(deleteLines, {
    success: (deleted) => `${count(deleted)} deleted`,
    refresh: ['bank_transactions'],
  })
  const applying = useSave(reapplyBankRules, {
    onSaved({ pending, matched }) {
      if (pending === 0) notify.info('Nothing to re-apply')
      else
        notify.success('Re-applied', {
          description: `${count(matched)} transaction${matched === 1 ? '' : 's'} matched.`,
        })
    },
    refresh: ['bank_transactions'],
  })

  const columns = useMemo((): DataColumn<BankLine>[] => {
    const names = new Map(accountOptions(accounts ?? []).map(({ value, label }) => [value, label]))
    return [
      {
        key: 'transaction_date',
        header: 'Date',
        width: 116,
        cell: ({ transaction_date }) => day(transaction_date),
      },
      {
        key: 'description',
        header: 'Description',
        searchable: true,
        sortable: false,
        hideOnPhone: true,
      },
      { key: 'reference', header: 'Reference', searchable: true, sortable: false, hideOnPhone: 'entirely' },
      {
        key: 'suggested_gl_account_id',
        header: 'Suggested GL',
        sortable: false,
        hideOnPhone: 'entirely',
        // The books may hold its entry all the same: a rule is one way to find an account.
        cell: ({ suggested_gl_account_id: id }) => (id ? (names.get(id) ?? '—') : 'No rule'),
      },
      {
        key: 'amount',
        header: 'Amount (R)',
        width: 130,
        numeric: true,
        sortable: false,
        cell: ({ amount }) => (
          <span className={cn(amount < 0 ? 'text-destructive' : 'text-success')}>{money(amount)}</span>
        ),
      },
      {
        key: 'is_reconciled',
        header: 'Status',
        width: 120,
        sortable: false,
        hideOnPhone: true,
        cell: ({ is_reconciled }) => <State>{is_reconciled ? '✓ Reconciled' : 'Pending'}</State>,
      },
      {
        key: 'actions',
        header: '',
        width: 100,
        sortable: false,
        csv: false,
        // There a tap on the line opens the same.
        hideOnPhone: 'entirely',
        cell: (line) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the row
          // biome-ignore lint/a11y/useKeyWithClickEvents: and so does each button in it for keys
          <span onClick={(event) => event.stopPropagation()}>
            {line.is_reconciled ? (
              <Button
                size="sm"
                variant="ghost"
                title="Toggle reconciled"
                aria-label="Toggle reconciled"
                onClick={() => reopening.mutate(line)}
              >
                <Undo2 />
              </Button>
            ) : (
              <Button
                size="sm"
                variant="outline"
                onClick={() => (line.suggested_gl_account_id ? postSuggested(line) : open(line))}
              >
                {line.suggested_gl_account_id ? 'Post' : 'Match'}
              </Button>
            )}
          </span>
        ),
      },
    ]
  }, [accounts, reopening.mutate, postSuggested])

  async function remove(lines: readonly BankLine[]) {
    const pending = pendingOf(lines).length
    if (pending === 0) {
      notify.error('These are reconciled. Open them again before you delete them.')
      return false
    }
    const isSure = await confirm({
      title: `Delete ${count(pending)} pending transaction${pending === 1 ? '' : 's'}?`,
      consequence:
        'The balance goes back by them. What is reconciled stays, and a new import brings them back.',
      action: 'Delete',
      destructive: true,
    })
    return isSure && deleting.attempt(lines)
  }

  const { linked_gl_account_id: ledgerId } = bank
  const difference = figures?.ledger != null ? roundCents(figures.ledger - figures.balance) : 0
  return (
    <div className="grid grid-cols-1 gap-5">
      {!ledgerId && (
        <Alert
          variant="warning"
          title="This bank account has no linked GL account."
          actions={
            <Button size="sm" onClick={onLink}>
              Link a GL account
            </Button>
          }
        >
          Until it has one, its transactions can neither be matched nor posted.
        </Alert>
      )}
      <StatRow>
        <StatCard label="Current Balance" value={money(figures?.balance)} sub="By the bank's statements" />
        {ledgerId && (
          <StatCard
            label="In the Books"
            value={money(figures?.ledger)}
            sub={agreementText(difference)}
            to={accountPath(bookId, ledgerId)}
          />
        )}
        <StatCard
          label="Reconciled"
          value={money(figures?.reconciled)}
          sub={`${count(figures && figures.lines - figures.pending)} transactions`}
        />
        <StatCard
          label="Unreconciled"
          value={money(figures?.unreconciled)}
          sub={`${count(figures?.pending)} transactions`}
        />
      </StatRow>
      <DataTable
        label="Transactions"
        named
        name="lines"
        source={useMemo(() => bankLinesOf(bank.id), [bank.id])}
        columns={columns}
        filters={[
          { key: 'is_reconciled', label: 'Status', kind: 'choice', options: STATUSES },
          { key: 'transaction_date', label: 'Date', kind: 'days' },
        ]}
        defaultSort={{ key: 'transaction_date', direction: 'desc' }}
        onRowClick={open}
        markedActions={[
          { label: 'Match', onSelect: matching.attempt },
          { label: 'Delete', destructive: true, onSelect: remove },
        ]}
        actions={
          <Button
            size="sm"
            variant="outline"
            disabled={applying.isPending}
            onClick={() =>
              rules?.some(({ is_active }) => is_active)
                ? applying.mutate(bank.id)
                : notify.info('No active rules')
            }
          >
            Re-apply rules
          </Button>
        }
        empty={{ title: 'No transactions', description: 'Import a CSV bank statement to get started.' }}
      />
      <ReconcileDialog bookId={bookId} line={opened} onClose={() => open(null)} />
    </div>
  )
}
