import { Check, Plus, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { capitalised } from '@/shared/capitals'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { accountLabel } from '../ledger/accounts'
import type { BookProps } from '../ledger/books'
import { useOpenEntry } from '../ledger/ledgerLinks'
import { ReasonForm } from '../ledger/ReasonForm'
import { ExpenseClaimForm } from './ExpenseClaimForm'
import {
  type ExpenseClaim,
  expenseClaimsOf,
  receiptOf,
  type Settlement,
  setExpenseClaimStatus,
} from './expenseClaims'

const REFRESH = ['expense_claims', 'journal_entries', 'accounts', 'bank_transactions']

const COLUMNS: DataColumn<ExpenseClaim>[] = [
  {
    key: 'expense_date',
    header: 'Date',
    width: 120,
    hideOnPhone: true,
    cell: ({ expense_date }) => day(expense_date),
  },
  {
    key: 'description',
    header: 'Description',
    searchable: true,
    sortable: false,
    cell: ({ description, supplier }) => [description || '—', supplier?.name].filter(Boolean).join(' · '),
  },
  {
    key: 'account',
    header: 'Account',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ account }) => (account ? accountLabel(account) : '—'),
  },
  { key: 'amount', header: 'Amount (R)', width: 120, numeric: true, cell: ({ amount }) => money(amount) },
  {
    key: 'vat_amount',
    header: 'VAT (R)',
    width: 110,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ vat_amount }) => money(vat_amount),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => (
      <State needs={status === 'pending' ? 'soon' : undefined}>{capitalised(status)}</State>
    ),
  },
  {
    key: 'author',
    header: 'Submitted By',
    width: 150,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ author }) => author?.full_name ?? '—',
  },
]

/** What staff have paid for the company, until somebody approves or rejects it. */
export default function ExpenseClaimsPanel({ bookId, tenantId }: BookProps) {
  const [isClaiming, setClaiming] = useState(false)
  const [takenBack, takeBack] = useState<ExpenseClaim | null>(null)
  const openEntry = useOpenEntry()
  const settling = useSave(setExpenseClaimStatus, {
    success: (_, { status }: Settlement) => `Claim ${status}`,
    failure: 'Error',
    refresh: REFRESH,
  })
  const { mutate, isPending } = settling

  const columns = useMemo((): DataColumn<ExpenseClaim>[] => {
    const decision: DataColumn<ExpenseClaim> = {
      key: 'decision',
      header: 'Decision',
      width: 100,
      sortable: false,
      hideOnPhone: 'entirely',
      csv: false,
      cell: (claim) =>
        claim.status === 'pending' && (
          <span className="-my-2 flex">
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Approve ${claim.description ?? 'claim'}`}
              title="Approve"
              disabled={isPending}
              onClick={() => mutate({ id: claim.id, status: 'approved' })}
            >
              <Check />
            </Button>
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Reject ${claim.description ?? 'claim'}`}
              title="Reject"
              disabled={isPending}
              onClick={() => reject(claim, mutate)}
            >
              <X />
            </Button>
          </span>
        ),
    }
    return [...COLUMNS, decision]
  }, [mutate, isPending])

  return (
    <>
      <DataTable
        label="Expense Claims"
        named
        source={useMemo(() => expenseClaimsOf(bookId), [bookId])}
        columns={columns}
        defaultSort={{ key: 'expense_date', direction: 'desc' }}
        actions={
          <Button size="sm" onClick={() => setClaiming(true)}>
            <Plus />
            New Claim
          </Button>
        }
        rowMenu={(claim) => {
          const { id, status, journal_entry_id } = claim
          const receipt = receiptOf(claim)
          return [
            status === 'pending' && {
              label: 'Approve',
              onSelect: () => mutate({ id, status: 'approved' }),
            },
            receipt !== null && {
              label: 'Open receipt',
              onSelect: () => window.open(receipt, '_blank', 'noopener'),
            },
            journal_entry_id !== null && {
              label: 'Open journal entry',
              onSelect: () => openEntry(journal_entry_id),
            },
            status === 'pending' && {
              label: 'Reject',
              destructive: true,
              onSelect: () => reject(claim, mutate),
            },
            status === 'approved' && {
              label: 'Reject after all',
              destructive: true,
              onSelect: () => takeBack(claim),
            },
          ]
        }}
        empty={{ title: 'No expense claims yet' }}
      />
      <FormDialog open={isClaiming} onClose={() => setClaiming(false)}>
        <ExpenseClaimForm bookId={bookId} tenantId={tenantId} />
      </FormDialog>
      <FormDialog open={takenBack !== null} onClose={() => takeBack(null)}>
        {takenBack && (
          <ReasonForm
            title={`Reject ${takenBack.description ?? 'claim'}`}
            consequence={`It was approved: what was posted for its ${money(takenBack.amount)} is reversed.`}
            action="Reject Claim"
            success="Claim rejected"
            refresh={REFRESH}
            save={(reason) => setExpenseClaimStatus({ id: takenBack.id, status: 'rejected', reason })}
          />
        )}
      </FormDialog>
    </>
  )
}

async function reject({ id, description, amount }: ExpenseClaim, settle: (settlement: Settlement) => void) {
  const isMeant = await confirm({
    title: `Reject ${description ?? 'this claim'}?`,
    consequence: `Its ${money(amount)} is not paid, and the claim stays rejected.`,
    action: 'Reject',
    destructive: true,
  })
  if (isMeant) settle({ id, status: 'rejected' })
}
