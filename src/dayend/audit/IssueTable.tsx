import { count, dateTime, money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/Table'
import type { BalanceIssue } from './balances'

/** More than anybody reads one by one. */
const SHOWN = 50

interface IssueTableProps {
  issues: readonly BalanceIssue[]
  /** What the total is compared with. */
  other?: string
  amountOf?: (issue: BalanceIssue) => number
  withReason?: boolean
}

export function IssueTable({ issues, other, amountOf, withReason }: IssueTableProps) {
  return (
    <>
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead className="pl-0">Sale</TableHead>
            <TableHead numeric>Total</TableHead>
            {other && <TableHead numeric>{other}</TableHead>}
            {other && (
              <TableHead numeric className="pr-0 max-sm:hidden">
                Difference
              </TableHead>
            )}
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
                {withReason && issue.reason && (
                  <span className="block text-destructive text-xs">{issue.reason}</span>
                )}
              </TableCell>
              <TableCell numeric>{money(other ? issue.total : issue.amount)}</TableCell>
              {amountOf && <TableCell numeric>{money(amountOf(issue))}</TableCell>}
              {amountOf && (
                <TableCell numeric className="pr-0 text-destructive max-sm:hidden">
                  {money(amountOf(issue) - issue.total)}
                </TableCell>
              )}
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
