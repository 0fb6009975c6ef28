import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Fragment } from 'react'
import { backendClient } from '@/core/backendClient'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { titled } from '@/shared/capitals'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { LoadError } from '@/ui/page/LoadError'
import { ReportHead } from './ReportHead'
import { newsClass } from './StatementTable'
import { cents, statementFile } from './statements'

interface CashFlow {
  net_change: number
  groups: { category: string; sub_type: string; amount: number }[]
}

const SECTIONS = [
  { category: 'operating', name: 'Operating', title: 'Operating Activities' },
  { category: 'investing', name: 'Investing', title: 'Investing Activities' },
  { category: 'financing', name: 'Financing', title: 'Financing Activities' },
]

const sectionsOf = ({ groups }: CashFlow) =>
  SECTIONS.map(({ category, ...section }) => {
    const own = groups.filter((group) => group.category === category)
    return { ...section, groups: own, total: roundCents(own.reduce((sum, { amount }) => sum + amount, 0)) }
  })

const fileOf = (flow: CashFlow) => [
  ['Cash Flow Statement'],
  ['Section', 'Category', 'Amount (R)'],
  ...sectionsOf(flow).flatMap(({ name, groups, total }) => [
    ...groups.map(({ sub_type, amount }) => [name, titled(sub_type), cents(amount)]),
    [name, 'TOTAL', cents(total)],
  ]),
  ['', 'Net Cash Change', cents(flow.net_change)],
]

interface CashFlowStatementTabProps {
  bookId: string
  from: string
  to: string
}

/** Where the money of a whole book came from and went. */
export function CashFlowStatementTab({ bookId, from, to }: CashFlowStatementTabProps) {
  const { data, error, refetch } = useQuery({
    queryKey: ['journal_entries', 'cash-flow', bookId, from, to],
    placeholderData: keepPreviousData,
    async queryFn() {
      const { data } = await backendClient
        .rpc('cash_flow_statement', { _book_id: bookId, _from: from, _to: to })
        .throwOnError()
      return data as unknown as CashFlow
    },
  })
  return (
    <div className="grid grid-cols-1 gap-4">
      <ReportHead
        note="Cash flow is computed from posted journal entries that touched a cash or bank account, classified by the counter-account type (Operating, Investing, Financing)."
        exportLabel="Export CSV"
        file={data && (() => statementFile('Cash_Flow_Statement', fileOf(data)))}
      />
      {data ? (
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Activity</TableHead>
              <TableHead numeric>Amount</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {sectionsOf(data).map(({ title, groups, total }) => (
              <Fragment key={title}>
                <TableRow className="bg-muted/60 font-semibold">
                  <TableCell>{title}</TableCell>
                  <TableCell numeric>{money(total)}</TableCell>
                </TableRow>
                {groups.length === 0 && (
                  <TableRow>
                    <TableCell className="pl-8 text-muted-foreground">No activity</TableCell>
                    <TableCell />
                  </TableRow>
                )}
                {groups.map(({ sub_type, amount }) => (
                  <TableRow key={sub_type}>
                    <TableCell className="pl-8">{titled(sub_type)}</TableCell>
                    <TableCell numeric className={cn(amount < 0 && 'text-destructive')}>
                      {money(amount)}
                    </TableCell>
                  </TableRow>
                ))}
              </Fragment>
            ))}
            <TableRow className="font-semibold">
              <TableCell>Net Change in Cash</TableCell>
              <TableCell numeric className={newsClass(data.net_change < 0)}>
                {money(data.net_change)}
              </TableCell>
            </TableRow>
          </TableBody>
        </Table>
      ) : error ? (
        <LoadError what="The cash flow" error={error} onRetry={refetch} />
      ) : (
        <ReportLoading compact />
      )}
    </div>
  )
}
