import { useQuery } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { tabPath } from '@/backoffice/tabs/officePage'
import { pathAt } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { counted } from '@/shared/counted'
import { count, day, money } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { confirm } from '@/ui/confirm'
import { LoadError } from '@/ui/LoadError'
import { useSave } from '@/ui/record/useSave'
import { Section } from '@/ui/Section'
import { Skeleton } from '@/ui/Skeleton'
import { State } from '@/ui/State'
import { notify } from '@/ui/toast'
import {
  amendDayEnd,
  BALANCES,
  type BalanceIssue,
  checksOf,
  type DailyBalance,
  fixLines,
  postedText,
  postMissing,
  previewLineFix,
  readBalanceIssues,
  reconcileDailyBalance,
  salesText,
} from './balances'
import { IssueTable } from './IssueTable'
import { TerminalPullPanel } from './TerminalPullPanel'

interface DayProps {
  branchId: string
  date: TradingDate
}

/** One day: the figures, each against the day's sales, and under them what makes them differ. */
export function DayBalance({ branchId, date }: DayProps) {
  const { data, error, refetch } = useQuery({
    queryKey: [BALANCES, branchId, date],
    queryFn: () => reconcileDailyBalance(branchId, date),
  })
  if (error && !data) return <LoadError what="This day" error={error} onRetry={refetch} />
  if (data === undefined) return <Skeleton className="h-60" />
  return (
    <div className="grid gap-6">
      <Section title={day(date)} action={data && <Verdict row={data} />}>
        {data ? (
          <Figures row={data} />
        ) : (
          <p className="text-muted-foreground">Nothing was sold on this day.</p>
        )}
      </Section>
      {data && !data.overall_ok && <Causes row={data} />}
    </div>
  )
}

const Verdict = ({ row }: { row: DailyBalance }) =>
  row.overall_ok ? <State>Balanced</State> : <State needs="now">Balance issue</State>

function Figures({ row }: { row: DailyBalance }) {
  return (
    <table className="w-full border-t">
      <tbody className="divide-y divide-hairline">
        <tr className="h-row font-semibold">
          <th scope="row" className="text-left font-semibold">
            Sales
            <span className="block font-normal text-muted-foreground text-xs">
              {counted(row.sales_count, 'receipt')}
            </span>
          </th>
          <td className="text-right tabular-nums">{money(row.sales_total)}</td>
          <td className="w-28 text-right font-normal text-muted-foreground text-xs">Difference</td>
        </tr>
        {checksOf(row).map(({ kind, label, amount, difference, ok, note }) => (
          <tr key={kind} className="h-row">
            <th scope="row" className="py-1 text-left font-normal">
              {label}
              <span className="block text-muted-foreground text-xs">{note}</span>
            </th>
            <td className="text-right tabular-nums">{money(amount)}</td>
            <td className={cn('text-right tabular-nums', ok ? 'text-muted-foreground' : 'text-destructive')}>
              {Math.abs(difference) < 0.005 ? (ok ? '—' : 'See below') : money(difference)}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}

function Causes({ row }: { row: DailyBalance }) {
  const { branch_id: branchId, trading_date: date } = row
  const { data, error, refetch } = useQuery({
    queryKey: [BALANCES, branchId, date, 'issues'],
    queryFn: () => readBalanceIssues(branchId, date),
  })
  if (error && !data) return <LoadError what="The sales behind it" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-40" />
  const where = (is: (issue: BalanceIssue) => boolean) => data.filter(is)
  return (
    <>
      <Lines row={row} issues={where((issue) => issue.differs_in_goods)} />
      <Payments issues={where((issue) => issue.differs_in_payments)} />
      <CashUp
        row={row}
        late={where((issue) => issue.is_late)}
        voided={where((issue) => issue.voided_since)}
      />
      <Ledger row={row} issues={where((issue) => issue.differs_in_books)} />
    </>
  )
}

function Lines({ row, issues }: { row: DailyBalance; issues: BalanceIssue[] }) {
  const { branch_id: branchId, trading_date: date } = row
  const fix = useSave(() => fixLines(branchId, date), {
    success: (fixed) =>
      fixed.length > 0
        ? `The lines of ${salesText(fixed.length)} were put right`
        : 'They were put right already',
    failure: 'Auto-fix failed',
    refresh: [BALANCES],
  })
  const ask = useSave(() => previewLineFix(branchId, date), {
    failure: 'Auto-fix failed',
    async onSaved(planned) {
      if (planned.length === 0) {
        notify.info('Nothing can be put right by itself', {
          description: 'The payments of these sales differ from their totals too. Correct those first.',
        })
        return
      }
      const added = planned.filter((sale) => sale.added !== 0)
      const sum = added.reduce((total, sale) => total + sale.added, 0)
      const agreed = await confirm({
        title: `Put the lines of ${salesText(planned.length)} right?`,
        consequence: (
          <ul className="list-disc pl-4">
            {planned.length > added.length && (
              <li>
                {salesText(planned.length - added.length)}: amounts are worked out anew from price and
                quantity
              </li>
            )}
            {added.length > 0 && (
              <li>
                {salesText(added.length)}: a line “Balance Audit Adjustment” is added, {money(sum)} in all
              </li>
            )}
            <li>What customers paid, and the stock, stay as they are.</li>
          </ul>
        ),
        action: 'Put right',
      })
      if (agreed) fix.mutate()
    },
  })
  if (issues.length === 0) return null
  return (
    <Section
      title="Lines don’t add up to the sale"
      note="What was charged stands; the goods behind it are missing or were changed since."
      action={
        <Button
          size="sm"
          variant="outline"
          disabled={ask.isPending || fix.isPending}
          onClick={() => ask.mutate()}
        >
          {fix.isPending ? 'Auto-fixing…' : 'Auto fix…'}
        </Button>
      }
    >
      <IssueTable issues={issues} other="Lines" amountOf={(issue) => issue.goods} />
    </Section>
  )
}

function Payments({ issues }: { issues: BalanceIssue[] }) {
  if (issues.length === 0) return null
  return (
    <Section
      title="Payments don’t add up to the sale"
      note="Ask whoever took the money, and compare the card slips. A voucher counts only where one was redeemed. A till’s manager can correct how a sale was paid."
    >
      <IssueTable issues={issues} other="Paid" amountOf={(issue) => issue.paid} />
    </Section>
  )
}

function CashUp({ row, late, voided }: { row: DailyBalance; late: BalanceIssue[]; voided: BalanceIssue[] }) {
  const openInBranch = useBranchPage(row.branch_id)
  if (row.sales_vs_closure_ok) return null
  const closure = checksOf(row).find(({ kind }) => kind === 'closure')!
  const lateTotal = late.reduce((sum, { total }) => sum + total, 0)
  return (
    <>
      {!row.has_closure && (
        <Alert
          variant="warning"
          title="This day was never closed"
          actions={
            <Button
              variant="link"
              size="sm"
              onClick={() => openInBranch(`${tabPath('day-end')}&date=${row.trading_date}`)}
            >
              Close it
            </Button>
          }
        >
          Its cash is neither counted nor banked.
        </Alert>
      )}
      {late.length > 0 && (
        <Section
          title={`${salesText(late.length)} arrived after the day was closed`}
          note="They are in no day end and not in the ledger until a manager decides what becomes of them."
          action={
            <Button size="sm" variant="outline" onClick={() => openInBranch(tabPath('cashup'))}>
              Decide
            </Button>
          }
        >
          <IssueTable issues={late} />
        </Section>
      )}
      {row.has_closure && Math.abs(closure.difference + lateTotal) > 0.01 && (
        <Section
          title={
            voided.length > 0
              ? `${salesText(voided.length)} voided after the day was closed`
              : 'Sales were changed after the day was closed'
          }
          note="The day end still has the figures of before."
          action={<Amend row={row} />}
        >
          {voided.length > 0 && <IssueTable issues={voided} />}
        </Section>
      )}
      {row.missing_sales > 0 && (
        <Section
          title={`${salesText(row.missing_sales)} still on a till`}
          note="A cash-up has counted them, but they haven’t arrived. A till sends them as soon as it has a line."
        >
          <TerminalPullPanel branchId={row.branch_id} />
        </Section>
      )}
    </>
  )
}

/** Opens a page that only branches have, also from head office. */
function useBranchPage(branchId: string) {
  const { tenantId } = usePortalContext().context
  const navigate = useNavigate()
  return (path: string) => void navigate(pathAt(path, { tenantId, branchId }))
}

function Amend({ row }: { row: DailyBalance }) {
  const { branch_id: branchId, trading_date: date } = row
  const amend = useSave(() => amendDayEnd(branchId, date), {
    success: 'The day end has today’s figures',
    failure: 'The day end could not be amended',
    refresh: [BALANCES, 'day_end_closures'],
  })
  return (
    <Button
      size="sm"
      variant="outline"
      disabled={amend.isPending}
      onClick={async () => {
        const agreed = await confirm({
          title: `Amend the day end of ${day(date)}?`,
          consequence: `It has ${money(row.closure_total)} of sales and takes over what the sales come to now. What was counted and banked stays as it is, and the figures of before are kept in the day-end log.`,
          action: 'Amend',
        })
        if (agreed) amend.mutate()
      }}
    >
      Amend day end…
    </Button>
  )
}

function Ledger({ row, issues }: { row: DailyBalance; issues: BalanceIssue[] }) {
  const { branch_id: branchId, trading_date: date } = row
  const post = useSave(() => postMissing(branchId, [date]), {
    failure: 'Not all was posted',
    refresh: [BALANCES],
    onSaved: (result) => notify[result.failed ? 'warning' : 'success'](postedText(result)),
  })
  if (row.closure_vs_ledger_ok) return null
  const change = issues.reduce((sum, { total, posted }) => sum + total - posted, 0)
  return (
    <Section
      title="Not in the ledger as it was sold"
      note={
        row.unbanked
          ? `The cash deposit of the day end could not be posted: ${row.unbanked}`
          : 'Each sale is posted when it is paid. These could not be, or were changed since.'
      }
      action={
        <Button
          size="sm"
          variant="outline"
          disabled={post.isPending}
          onClick={async () => {
            const agreed = await confirm({
              title: `Post ${day(date)} to the ledger?`,
              consequence: `${count(issues.length)} ${issues.length === 1 ? 'sale is' : 'sales are'} posted${row.unbanked ? ', and the cash deposit' : ''}. Revenue and VAT change by ${money(change)}. What was posted otherwise is reversed first.`,
              action: 'Post',
            })
            if (agreed) post.mutate()
          }}
        >
          {post.isPending ? 'Posting…' : 'Post to ledger…'}
        </Button>
      }
    >
      {issues.length > 0 && (
        <IssueTable issues={issues} other="Posted" amountOf={(issue) => issue.posted} withReason />
      )}
    </Section>
  )
}
