import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { day, money, percent as percentText } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Select } from '@/ui/fields/Select'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { type BudgetLine, budgetLinesOf, type FiscalPeriod, varianceOf } from '../budgets/budgets'
import { useFiscalPeriod } from '../budgets/useFiscalPeriod'
import { ReportHead } from './ReportHead'
import { AccountAmount, CLOSE_CELLS, newsClass } from './StatementTable'
import { useStatementPaper } from './statementPaper'
import { cents, statementFile } from './statements'

const fileOf = (lines: readonly BudgetLine[]) =>
  statementFile('Budget_vs_Actual', [
    ['Code', 'Account', 'Type', 'Budget', 'Actual', 'Variance', 'Variance %'],
    ...lines.map((line) => {
      const { variance, percent } = varianceOf(line)
      const { code, name, type, budget, actual } = line
      return [code, name, type, cents(budget), cents(actual), cents(variance), percent?.toFixed(1)]
    }),
  ])

/** What the accounts have come to in a fiscal period, beside what they were to. */
export default function BudgetVsActualReport({ bookId }: { bookId: string }) {
  const fiscal = useFiscalPeriod(bookId)
  const period = fiscal.chosen ?? fiscal.periods?.[0]
  useStatementPaper(bookId, 'Budget vs Actual', period?.end_date, period?.start_date)
  const { data, error, refetch } = useQuery({
    ...budgetLinesOf(bookId, period),
    enabled: fiscal.periods !== undefined,
    placeholderData: keepPreviousData,
  })
  const lines = data?.filter(({ isHeading }) => !isHeading)
  if (fiscal.error && !fiscal.periods) {
    return <LoadError what="The fiscal periods" error={fiscal.error} onRetry={fiscal.refetch} />
  }
  return (
    <div className="grid grid-cols-1 gap-4">
      <ReportHead exportLabel="Export CSV" file={lines?.length ? () => fileOf(lines) : undefined}>
        <Select
          aria-label="Fiscal period"
          className="w-full sm:w-96"
          placeholder="Select fiscal period"
          options={
            fiscal.periods?.map(({ id, name, start_date, end_date }) => ({
              value: id,
              label: `${name} (${day(start_date)} → ${day(end_date)})`,
            })) ?? []
          }
          value={period?.id}
          onValueChange={fiscal.choose}
        />
      </ReportHead>
      {!lines ? (
        error ? (
          <LoadError what="The report" error={error} onRetry={refetch} />
        ) : (
          <ReportLoading compact />
        )
      ) : lines.length === 0 ? (
        <EmptyState title="No budget data for this period. Add budgets in the Budgets tab." />
      ) : (
        <Table className={CLOSE_CELLS}>
          <TableHeader>
            <TableRow>
              <TableHead className="max-sm:hidden">Code</TableHead>
              <TableHead>Account</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Budget (R)
              </TableHead>
              <TableHead numeric>Actual (R)</TableHead>
              <TableHead numeric>Variance (R)</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Variance %
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {lines.map((line) => (
              <ComparedLine key={line.id} bookId={bookId} period={period} line={line} />
            ))}
          </TableBody>
        </Table>
      )}
    </div>
  )
}

interface ComparedLineProps {
  bookId: string
  period: FiscalPeriod | undefined
  line: BudgetLine
}

function ComparedLine({ bookId, period, line }: ComparedLineProps) {
  const { variance, percent, isAdverse } = varianceOf(line)
  return (
    <TableRow>
      <TableCell className="text-muted-foreground max-sm:hidden">{line.code}</TableCell>
      <TableCell>{line.name}</TableCell>
      <TableCell numeric className="max-sm:hidden">
        {money(line.budget)}
      </TableCell>
      <TableCell numeric>
        <AccountAmount
          bookId={bookId}
          accountId={line.id}
          period={{ from: period?.start_date, to: period?.end_date }}
          amount={line.actual}
        />
      </TableCell>
      <TableCell numeric className={newsClass(isAdverse)}>
        {money(variance)}
      </TableCell>
      <TableCell numeric className={cn('max-sm:hidden', percent !== null && newsClass(isAdverse))}>
        {percentText(percent)}
      </TableCell>
    </TableRow>
  )
}
