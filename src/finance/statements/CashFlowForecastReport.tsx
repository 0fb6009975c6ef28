import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { TrendingDown, TrendingUp } from 'lucide-react'
import { useId, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { roundCents } from '@/shared/money'
import { day, money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { NumberField } from '@/ui/fields/NumberField'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { ReportHead } from './ReportHead'
import { CLOSE_CELLS, newsClass } from './StatementTable'
import { useStatementPaper } from './statementPaper'
import { cents, statementFile } from './statements'

interface Week {
  week_start: string
  inflow: number
  outflow: number
  net: number
}

const USUAL_WEEKS = 13
const MOST_WEEKS = 52

export const weeksOf = (typed: number | null) => Math.min(MOST_WEEKS, Math.max(1, typed || USUAL_WEEKS))

const sumOf = (weeks: readonly Week[], key: 'inflow' | 'outflow') =>
  roundCents(weeks.reduce((sum, week) => sum + week[key], 0))

/** The money to come and to go, by the week. */
export default function CashFlowForecastReport({ bookId }: { bookId: string }) {
  const id = useId()
  const [typed, setTyped] = useState<number | null>(USUAL_WEEKS)
  const weeks = weeksOf(typed)
  useStatementPaper(bookId, `Cash-flow forecast for ${weeks} weeks`)
  const { data, error, refetch } = useQuery({
    queryKey: ['sales_invoices', 'forecast', bookId, weeks],
    placeholderData: keepPreviousData,
    async queryFn() {
      const { data } = await backendClient
        .rpc('fn_cash_flow_forecast', { p_book_id: bookId, p_weeks: weeks })
        .throwOnError()
      return data as unknown as Week[]
    },
  })
  const inflow = sumOf(data ?? [], 'inflow')
  const outflow = sumOf(data ?? [], 'outflow')
  const net = roundCents(inflow - outflow)

  const fileOf = (rows: readonly Week[]) =>
    statementFile('Cash_Flow_Forecast', [
      ['Week', 'Inflow', 'Outflow', 'Net'],
      ...rows.map((week) => [week.week_start, cents(week.inflow), cents(week.outflow), cents(week.net)]),
      ['TOTAL', cents(inflow), cents(outflow), cents(net)],
    ])

  return (
    <div className="grid grid-cols-1 gap-4">
      <ReportHead
        note="Projects cash inflows from outstanding sales invoices (by due date) and outflows from outstanding purchase invoices (assumed 30-day terms). Use to anticipate shortfalls. What is overdue stands in the first week."
        file={data && (() => fileOf(data))}
      >
        <label htmlFor={id} className="text-muted-foreground">
          Weeks
        </label>
        <NumberField
          id={id}
          className="w-20"
          value={typed}
          onValueChange={setTyped}
          decimals={0}
          min={1}
          max={MOST_WEEKS}
        />
      </ReportHead>
      {data ? (
        <>
          <StatRow>
            <StatCard
              label="Projected Inflow"
              value={<span className="text-success">{money(inflow)}</span>}
              sub="Open sales invoices"
            />
            <StatCard
              label="Projected Outflow"
              value={<span className="text-destructive">{money(outflow)}</span>}
              sub="Open purchase invoices"
            />
            <StatCard
              label="Net Position"
              value={<span className={newsClass(net < 0)}>{money(net)}</span>}
              sub={`After ${weeks} weeks`}
            />
          </StatRow>
          {data.length === 0 ? (
            <EmptyState title="No outstanding receivables or payables in the selected window." />
          ) : (
            <Table className={CLOSE_CELLS}>
              <TableHeader>
                <TableRow>
                  <TableHead>Week Starting</TableHead>
                  <TableHead numeric>Inflow</TableHead>
                  <TableHead numeric>Outflow</TableHead>
                  <TableHead numeric>Net</TableHead>
                </TableRow>
              </TableHeader>
              <TableBody>
                {data.map((week) => (
                  <TableRow key={week.week_start}>
                    <TableCell>{day(week.week_start)}</TableCell>
                    <TableCell numeric className="text-success">
                      {money(week.inflow)}
                    </TableCell>
                    <TableCell numeric className="text-destructive">
                      {money(week.outflow)}
                    </TableCell>
                    <TableCell numeric className={newsClass(week.net < 0)}>
                      <span className="inline-flex items-center gap-1.5">
                        {week.net < 0 ? (
                          <TrendingDown aria-hidden className="size-4 max-sm:hidden" />
                        ) : (
                          <TrendingUp aria-hidden className="size-4 max-sm:hidden" />
                        )}
                        {money(week.net)}
                      </span>
                    </TableCell>
                  </TableRow>
                ))}
              </TableBody>
            </Table>
          )}
        </>
      ) : error ? (
        <LoadError what="The forecast" error={error} onRetry={refetch} />
      ) : (
        <ReportLoading compact />
      )}
    </div>
  )
}
