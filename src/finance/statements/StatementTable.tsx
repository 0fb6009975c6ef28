import { Link } from 'react-router'
import { money } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { type AccountPeriod, accountPath } from '../ledger/ledgerLinks'
import { type StatementColumn, type StatementLine, storeOf } from './statements'

interface AccountAmountProps {
  bookId: string
  /** Without one the amount was posted to none. */
  accountId: string | null | undefined
  period: AccountPeriod
  amount: number
}

/** What an account came to. It leads to the lines behind it. */
export function AccountAmount({ bookId, accountId, period, amount }: AccountAmountProps) {
  if (!accountId) return money(amount)
  return (
    <Link
      to={accountPath(bookId, accountId, period)}
      className="focus-ring rounded-sm underline-offset-4 hover:underline"
    >
      {money(amount)}
    </Link>
  )
}

/** Colours for what is good or bad news; the sign says the same. */
export const newsClass = (isBad: boolean) => (isBad ? 'text-destructive' : 'text-success')

/** On a phone three amounts stand beside a name. */
export const CLOSE_CELLS = 'max-sm:[&_:is(td,th)]:px-1.5'

interface StatementTableProps {
  bookId: string
  columns: readonly StatementColumn[]
  lines: readonly StatementLine[]
  /** The days that the amounts of accounts count. */
  from: string
  to: string
}

const WEIGHTS = { section: 'bg-muted/60 font-semibold', account: '', total: 'font-semibold' }

/** No cell spans two columns: a report's paper is read from the table. */
export function StatementTable({ bookId, columns, lines, from, to }: StatementTableProps) {
  return (
    <Table>
      <TableHeader>
        <TableRow>
          <TableHead className="w-20">Code</TableHead>
          <TableHead>Account</TableHead>
          {columns.map(({ key, label }) => (
            <TableHead key={key} numeric>
              {label} (R)
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {lines.map(({ kind, label, account, amounts, isProfit }) => (
          <TableRow key={`${kind} ${account?.id ?? label}`} className={WEIGHTS[kind]}>
            <TableCell className="text-muted-foreground tabular-nums">{account?.account_code}</TableCell>
            <TableCell>{label}</TableCell>
            {columns.map((column, place) => (
              <TableCell key={column.key} numeric className={cn(isProfit && newsClass(amounts[place]! < 0))}>
                <AccountAmount
                  bookId={bookId}
                  accountId={account?.id}
                  period={{ from, to, branchId: storeOf(column) }}
                  amount={amounts[place]!}
                />
              </TableCell>
            ))}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}
