import type { ReactNode } from 'react'
import { count, dateTime, money } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { State } from '@/ui/figures/State'
import type { BalanceIssue } from './balances'

/** More than anybody reads one by one. */
const SHOWN = 50

/** What the total of a sale is held against. */
const COMPARED = {
  items: { total: 'Header', other: 'Items', amountOf: (issue: BalanceIssue) => issue.goods },
  payments: { total: 'Total', other: 'Paid', amountOf: (issue: BalanceIssue) => issue.paid },
}

interface IssueTableProps {
  issues: readonly BalanceIssue[]
  compared?: keyof typeof COMPARED | 'ledger'
  /** What can be done about one of them. */
  actionOf?: (issue: BalanceIssue) => ReactNode
}

export function IssueTable({ issues, compared, actionOf }: IssueTableProps) {
  const other = compared && compared !== 'ledger' ? COMPARED[compared] : undefined
  // A phone has room for the difference and what can be done about it, or for the two figures.
  const [figures, difference] = actionOf ? ['max-sm:hidden', ''] : ['', 'max-sm:hidden']
  return (
    <>
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead className="pl-0">Sale</TableHead>
            <TableHead numeric className={other && figures}>
              {other?.total ?? 'Total'}
            </TableHead>
            {other && (
              <TableHead numeric className={figures}>
                {other.other}
              </TableHead>
            )}
            {other && (
              <TableHead numeric className={cn('pr-0', difference)}>
                Δ
              </TableHead>
            )}
            {compared === 'ledger' && <TableHead className="pr-0 max-sm:hidden">Status</TableHead>}
            {actionOf && <TableHead className="pr-0" />}
          </TableRow>
        </TableHeader>
        <TableBody>
          {issues.slice(0, SHOWN).map((issue) => (
            <TableRow key={issue.id}>
              <TableCell className="pl-0">
                <span className="whitespace-nowrap">{issue.order_number ?? issue.id.slice(0, 8)}</span>
                <span className="block text-muted-foreground text-xs">
                  {dateTime(issue.sold_at)}
                  {issue.payment_status !== 'completed' && ` · ${issue.payment_status}`}
                </span>
                {compared === 'ledger' && (
                  <span className="sm:hidden">
                    <PostedState posted={issue.posted} />
                  </span>
                )}
                {compared === 'ledger' && issue.reason && (
                  <span className="block text-destructive text-xs">{issue.reason}</span>
                )}
              </TableCell>
              <TableCell numeric className={other && figures}>
                {money(compared ? issue.total : issue.amount)}
              </TableCell>
              {other && (
                <TableCell numeric className={figures}>
                  {money(other.amountOf(issue))}
                </TableCell>
              )}
              {other && (
                <TableCell numeric className={cn('pr-0 text-destructive', difference)}>
                  {money(issue.total - other.amountOf(issue))}
                </TableCell>
              )}
              {compared === 'ledger' && (
                <TableCell className="pr-0 max-sm:hidden">
                  <PostedState posted={issue.posted} />
                </TableCell>
              )}
              {actionOf && <TableCell className="pr-0 text-right">{actionOf(issue)}</TableCell>}
            </TableRow>
          ))}
        </TableBody>
      </Table>
      {issues.length > SHOWN && (
        <p className="pt-2 text-muted-foreground text-xs">
          The first {SHOWN} of {count(issues.length)}
        </p>
      )}
    </>
  )
}

const PostedState = ({ posted }: Pick<BalanceIssue, 'posted'>) =>
  posted === 0 ? <State needs="now">Not posted</State> : <State needs="soon">Posted as {money(posted)}</State>
