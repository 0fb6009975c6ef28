import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { roundCents } from '@/shared/money'
import { count, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Progress } from '@/ui/figures/Progress'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { AccountAmount } from '../statements/StatementTable'
import { type BudgetLine, budgetLinesOf, type FiscalPeriod, saveBudgets, varianceOf } from './budgets'
import { useFiscalPeriod } from './useFiscalPeriod'

/** What each account of revenue and expenses may come to in a fiscal period. */
export default function BudgetsPanel({ bookId }: { bookId: string }) {
  const { periods, chosen, choose, error, refetch } = useFiscalPeriod(bookId)
  if (error && !periods) return <LoadError what="The fiscal periods" error={error} onRetry={refetch} />
  const picker = (
    <Select
      aria-label="Fiscal Period"
      className="w-60"
      placeholder="Select period..."
      options={periods?.map(({ id, name }) => ({ value: id, label: name })) ?? []}
      value={chosen?.id}
      onValueChange={choose}
    />
  )
  if (chosen) {
    return (
      <PeriodBudgets key={chosen.id} bookId={bookId} period={chosen}>
        {picker}
      </PeriodBudgets>
    )
  }
  return (
    <div className="grid grid-cols-1 gap-4">
      {picker}
      <EmptyState
        title="Select a fiscal period to manage budgets"
        description={periods?.length === 0 ? 'This book has none yet: begin one under Periods.' : undefined}
      />
    </div>
  )
}

interface PeriodBudgetsProps {
  bookId: string
  period: FiscalPeriod
  children: ReactNode
}

function PeriodBudgets({ bookId, period, children }: PeriodBudgetsProps) {
  const { data: stored, error, refetch } = useQuery(budgetLinesOf(bookId, period))
  const [typed, setTyped] = useState<Record<string, number | null>>({})
  const saving = useSave(saveBudgets, { success: 'Budgets saved', refresh: ['budgets'] })

  const lines = stored?.map((line) => ({
    ...line,
    budget: (line.id in typed ? typed[line.id] : line.budget) ?? 0,
  }))
  // Only these are written: somebody else may be at work on the others.
  const changed = lines?.filter((line, place) => line.budget !== stored?.[place]?.budget) ?? []
  useLeaveGuard(changed.length > 0)
  const ofType = (type: BudgetLine['type']) => lines?.filter((line) => line.type === type) ?? []
  const budgeted = (type: BudgetLine['type']) =>
    roundCents(ofType(type).reduce((sum, line) => sum + (line.isHeading ? 0 : line.budget), 0))
  const [revenue, expenses] = [budgeted('revenue'), budgeted('expense')]

  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center gap-2">
        {children}
        <Button
          className="ml-auto"
          disabled={changed.length === 0 || saving.isPending}
          onClick={() =>
            saving.mutate({
              bookId,
              periodId: period.id,
              amounts: Object.fromEntries(changed.map(({ id, budget }) => [id, budget || null])),
            })
          }
        >
          Save Budgets
        </Button>
      </div>
      {lines ? (
        <>
          <StatRow>
            <StatCard label="Budgeted Revenue" value={money(revenue)} sub={period.name} />
            <StatCard label="Budgeted Expenses" value={money(expenses)} sub={period.name} />
            <StatCard
              label="Budgeted Profit"
              value={money(roundCents(revenue - expenses))}
              sub={period.name}
            />
          </StatRow>
          {(['revenue', 'expense'] as const).map((type) => (
            <Section key={type} title={type === 'revenue' ? 'Revenue Accounts' : 'Expense Accounts'}>
              <BudgetTable
                bookId={bookId}
                period={period}
                lines={ofType(type)}
                onType={(id, amount) => setTyped((now) => ({ ...now, [id]: amount }))}
              />
            </Section>
          ))}
        </>
      ) : error ? (
        <LoadError what="The budgets" error={error} onRetry={refetch} />
      ) : (
        <ReportLoading compact message="Loading budgets…" />
      )}
    </div>
  )
}

interface BudgetTableProps {
  bookId: string
  period: FiscalPeriod
  lines: readonly BudgetLine[]
  onType: (accountId: string, amount: number | null) => void
}

function BudgetTable({ bookId, period, lines, onType }: BudgetTableProps) {
  return (
    <Table>
      <TableHeader>
        <TableRow>
          <TableHead className="w-20 max-sm:hidden">Code</TableHead>
          <TableHead>Account</TableHead>
          <TableHead numeric>Actual</TableHead>
          <TableHead numeric className="w-44">
            Budget (R)
          </TableHead>
          <TableHead className="w-48 max-sm:hidden">Variance</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {lines.map((line) =>
          line.isHeading ? (
            <TableRow key={line.id} className="font-semibold">
              <TableCell className="max-sm:hidden">{line.code}</TableCell>
              <TableCell colSpan={4}>{line.name}</TableCell>
            </TableRow>
          ) : (
            <TableRow key={line.id}>
              <TableCell className="text-muted-foreground max-sm:hidden">{line.code}</TableCell>
              <TableCell>{line.name}</TableCell>
              <TableCell numeric>
                <AccountAmount
                  bookId={bookId}
                  accountId={line.id}
                  period={{ from: period.start_date, to: period.end_date }}
                  amount={line.actual}
                />
              </TableCell>
              <TableCell numeric>
                <NumberField
                  aria-label={`Budget of ${line.name}`}
                  prefix="R"
                  min={0}
                  value={line.budget || null}
                  onValueChange={(amount) => onType(line.id, amount)}
                />
              </TableCell>
              <TableCell className="max-sm:hidden">
                <Used line={line} />
              </TableCell>
            </TableRow>
          ),
        )}
      </TableBody>
    </Table>
  )
}

/** How much of a budget is used up. Too much revenue is no harm. */
function Used({ line }: { line: BudgetLine }) {
  const { used } = varianceOf(line)
  if (used === null) return null
  return (
    <div className="flex items-center gap-2">
      <Progress label={`Used of the budget of ${line.name}`} value={used} />
      <span
        className={cn(
          'w-14 shrink-0 text-right tabular-nums',
          line.type === 'expense' && used > 100 && 'text-destructive',
        )}
      >
        {count(Math.round(used))}%
      </span>
    </div>
  )
}
