import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { startOfMonth, subMonths } from 'date-fns'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { dateToDay } from '@/ui/fields/dateText'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { ReportHead } from './ReportHead'
import { CLOSE_CELLS, newsClass } from './StatementTable'
import { useStatementPaper } from './statementPaper'
import { cents, statementFile } from './statements'

interface DimensionRow {
  dim_id: string
  dim_code: string
  dim_name: string
  revenue: number
  expenses: number
  net: number
}

const DIMENSIONS = {
  class: {
    label: 'By Class',
    name: 'Class',
    note: 'Of lines with a class',
    empty: 'No classes defined or no posted activity in this range.',
  },
  project: {
    label: 'By Project',
    name: 'Project',
    note: 'Of lines with a project',
    empty: 'No projects defined or no posted activity in this range.',
  },
}
type Dimension = keyof typeof DIMENSIONS
const OPTIONS = (['class', 'project'] as const).map((value) => ({ value, label: DIMENSIONS[value].label }))

/** From the first of the month three months ago until today. */
export function lastMonths(today = new Date()) {
  return { from: dateToDay(startOfMonth(subMonths(today, 3))), to: dateToDay(today) }
}

const sumOf = (rows: readonly DimensionRow[], key: 'revenue' | 'expenses') =>
  roundCents(rows.reduce((sum, row) => sum + row[key], 0))

/** What each class or project has earned and cost. */
export default function DimensionalPlReport({ bookId }: { bookId: string }) {
  const [dimension, setDimension] = useState<Dimension>('class')
  const [{ from, to }, setPeriod] = useState(() => lastMonths())
  const { name, note, empty } = DIMENSIONS[dimension]
  useStatementPaper(bookId, `P&L by ${dimension}`, to, from)
  const { data, error, refetch } = useQuery({
    queryKey: ['journal_entries', 'by-dimension', bookId, dimension, from, to],
    placeholderData: keepPreviousData,
    async queryFn() {
      const { data } = await backendClient
        .rpc('fn_pl_by_dimension', { p_book_id: bookId, p_dim: dimension, p_from: from, p_to: to })
        .throwOnError()
      return data as unknown as DimensionRow[]
    },
  })
  const revenue = sumOf(data ?? [], 'revenue')
  const expenses = sumOf(data ?? [], 'expenses')
  const net = roundCents(revenue - expenses)

  const fileOf = (rows: readonly DimensionRow[]) =>
    statementFile(`PL_by_${dimension}`, [
      [name, 'Code', 'Name', 'Revenue', 'Expenses', 'Net'],
      ...rows.map((row) => [
        '',
        row.dim_code,
        row.dim_name,
        cents(row.revenue),
        cents(row.expenses),
        cents(row.net),
      ]),
      ['TOTAL', '', '', cents(revenue), cents(expenses), cents(net)],
    ])

  return (
    <div className="grid grid-cols-1 gap-4">
      <ReportHead
        note="P&L grouped by class or project — only journal lines tagged with a dimension contribute. Untagged activity is excluded."
        file={data && (() => fileOf(data))}
      >
        <Select
          aria-label="Group by"
          className="w-36"
          options={OPTIONS}
          value={dimension}
          onValueChange={setDimension}
        />
        <PeriodPresetPicker compact from={from} to={to} onChange={(from, to) => setPeriod({ from, to })} />
      </ReportHead>
      {data ? (
        <>
          <StatRow>
            <StatCard
              label="Total Revenue"
              value={<span className="text-success">{money(revenue)}</span>}
              sub={note}
            />
            <StatCard
              label="Total Expenses"
              value={<span className="text-destructive">{money(expenses)}</span>}
              sub={note}
            />
            <StatCard
              label="Net Profit"
              value={<span className={newsClass(net < 0)}>{money(net)}</span>}
              sub="Revenue less expenses"
            />
          </StatRow>
          {data.length === 0 ? (
            <EmptyState title={empty} />
          ) : (
            <Table className={CLOSE_CELLS}>
              <TableHeader>
                <TableRow>
                  <TableHead className="max-sm:hidden">Code</TableHead>
                  <TableHead>{name}</TableHead>
                  <TableHead numeric>Revenue</TableHead>
                  <TableHead numeric>Expenses</TableHead>
                  <TableHead numeric>Net</TableHead>
                </TableRow>
              </TableHeader>
              <TableBody>
                {data.map((row) => (
                  <TableRow key={row.dim_id}>
                    <TableCell className="text-muted-foreground max-sm:hidden">{row.dim_code}</TableCell>
                    <TableCell>{row.dim_name}</TableCell>
                    <TableCell numeric className="text-success">
                      {money(row.revenue)}
                    </TableCell>
                    <TableCell numeric className="text-destructive">
                      {money(row.expenses)}
                    </TableCell>
                    <TableCell numeric className={newsClass(row.net < 0)}>
                      {money(row.net)}
                    </TableCell>
                  </TableRow>
                ))}
              </TableBody>
            </Table>
          )}
        </>
      ) : error ? (
        <LoadError what="The report" error={error} onRetry={refetch} />
      ) : (
        <ReportLoading compact />
      )}
    </div>
  )
}
