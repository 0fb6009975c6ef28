/*
 * Shows the accounts of a book as a table that unfolds like a tree, and opens a dialog to add or
 * edit one. The accounts come from one query and are made into a tree, whose rows each draw the
 * rows below them when opened. A single state at the top says what is being edited; the rows set
 * it through a callback handed down from level to level.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronRight, Pencil, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Link } from 'react-router'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { type Account, chartOf, isHeading } from '../ledger/accounts'
import type { BookProps } from '../ledger/books'
import { accountPath } from '../ledger/ledgerLinks'
import { CLOSE_CELLS } from '../statements/StatementTable'
import { AccountForm } from './AccountForm'
import { type ChartRow, chartTree } from './chart'
import { StoresWithoutBook } from './StoresWithoutBook'

/** The accounts of a book as a tree, with what each of them holds. */
export default function ChartOfAccounts({ bookId, tenantId }: BookProps) {
  const { data: accounts, error, refetch } = useQuery(chartOf(bookId))
  // Null while the dialog is closed, 'new' for an account yet to be made, otherwise the account to
  // edit. AccountForm knows no 'new', so it is given null for that.
  const [editing, edit] = useState<Account | 'new' | null>(null)
  // Stands above the early return, as hooks must run in the same order on each render; hence the
  // empty list while nothing has loaded. The tree is built again only when the accounts change,
  // not when the dialog opens.
  const tree = useMemo(() => chartTree(accounts ?? []), [accounts])
  // The error is shown only while there are no accounts. If a later refresh fails, the table stays
  // with what was loaded before.
  if (!accounts) {
    return error ? (
      <LoadError what="The chart of accounts" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-96" />
    )
  }
  return (
    <Section
      title="Chart of Accounts"
      action={
        <Button size="sm" onClick={() => edit('new')}>
          <Plus />
          Add Account
        </Button>
      }
    >
      <StoresWithoutBook bookId={bookId} tenantId={tenantId} />
      {tree.length === 0 ? (
        <EmptyState title="No accounts yet. Create a book to seed the default COA." />
      ) : (
        <Table className={CLOSE_CELLS}>
          <TableHeader>
            <TableRow>
              <TableHead>Code</TableHead>
              <TableHead>Account Name</TableHead>
              <TableHead className="max-sm:hidden">Tags</TableHead>
              <TableHead className="max-sm:hidden">Type</TableHead>
              <TableHead numeric>Balance</TableHead>
              <TableHead className="w-10" />
            </TableRow>
          </TableHeader>
          <TableBody>
            {tree.map((row) => (
              <ChartLine key={row.account.id} row={row} level={0} onEdit={edit} />
            ))}
          </TableBody>
        </Table>
      )}
      <FormDialog open={editing !== null} onClose={() => edit(null)}>
        <AccountForm bookId={bookId} accounts={accounts} account={editing === 'new' ? null : editing} />
      </FormDialog>
    </Section>
  )
}

/**
 * How far each level is set in: level 2 starts at 2.5rem. It equals the width of the arrow (1rem)
 * and the gap after it (0.25rem), and so does the pl-5 of rows without an arrow. Codes of one
 * level therefore line up, and an arrow stands right below the code of its parent.
 */
const STEP_REM = 1.25

/** Reaches over the whole row. */
const ROW_WIDE =
  'after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:outline-ring focus-visible:outline-none'

interface ChartLineProps {
  row: ChartRow
  /**
   * Zero at the root, and one more for each step down.
   */
  level: number
  onEdit: (account: Account) => void
}

/**
 * Draws an account and, when open, itself again for each account below. One control is stretched
 * over the row, which is "relative" to hold it: the button that unfolds, or the link to the
 * account where there is nothing to unfold. Whatever else can be clicked needs "relative z-1" to
 * lie above that layer, or its clicks would go to the stretched control. A heading has no link, so
 * without rows below it only its edit button reacts.
 */
function ChartLine({ row: { account, balance, rows }, level, onEdit }: ChartLineProps) {
  // Each row keeps this for itself and starts closed. Closing a row removes those below it along
  // with their state, so they are closed again when it is next opened.
  const [isOpen, setOpen] = useState(false)
  const hasRows = rows.length > 0
  return (
    <>
      <TableRow className={cn('relative', isHeading(account) && 'font-semibold')}>
        <TableCell className="whitespace-nowrap">
          <span className="flex items-center gap-1" style={{ marginLeft: `${level * STEP_REM}rem` }}>
            {hasRows ? (
              <button
                type="button"
                aria-expanded={isOpen}
                aria-label={`${account.account_code} ${account.name}`}
                className={cn('flex items-center gap-1', ROW_WIDE)}
                onClick={() => setOpen(!isOpen)}
              >
                <ChevronRight
                  aria-hidden
                  className={cn('size-4 transition-transform', isOpen && 'rotate-90')}
                />
                {account.account_code}
              </button>
            ) : (
              <span className="pl-5">{account.account_code}</span>
            )}
          </span>
        </TableCell>
        <TableCell>{account.name}</TableCell>
        <TableCell className="max-sm:hidden">{account.is_vat_account && 'VAT'}</TableCell>
        <TableCell className="font-normal text-muted-foreground max-sm:hidden">
          {account.account_type}
        </TableCell>
        <TableCell numeric className={cn(balance < 0 && 'text-destructive')}>
          {isHeading(account) ? (
            money(balance)
          ) : (
            <Link
              to={accountPath(account.book_id, account.id)}
              className={cn('underline-offset-4 hover:underline', hasRows ? 'relative z-1' : ROW_WIDE)}
            >
              {money(balance)}
            </Link>
          )}
        </TableCell>
        <TableCell className="px-0">
          <Button
            variant="ghost"
            size="icon"
            className="-my-1 relative z-1"
            aria-label={`Edit ${account.account_code} ${account.name}`}
            onClick={() => onEdit(account)}
          >
            <Pencil />
          </Button>
        </TableCell>
      </TableRow>
      {isOpen &&
        rows.map((row) => <ChartLine key={row.account.id} row={row} level={level + 1} onEdit={onEdit} />)}
    </>
  )
}
