import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { pathAt } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { tabPath } from '@/frame/tabs/officePage'
import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import {
  amendDayEnd,
  BALANCES,
  type BalanceIssue,
  cashUpFaults,
  type DailyBalance,
  differenceText,
  salesText,
  txnsText,
} from '../balances'
import { IssueTable } from '../IssueTable'

interface CashUpProps {
  row: DailyBalance
  /** Of the whole day. */
  issues: readonly BalanceIssue[]
  /** Leads to the terminals, where they don't stand below. */
  pull?: ReactNode
}

/** Why the day end has other figures than the sales, and what has to be decided. */
export function CashUp({ row, issues, pull }: CashUpProps) {
  const openInBranch = useBranchPage(row.branch_id)
  const { late, voided, isMissing, hasOtherFigures } = cashUpFaults(row, issues)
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
          action={
            <span className="flex items-center gap-2">
              <State needs="soon">Posted after close</State>
              <Button size="sm" variant="outline" onClick={() => openInBranch(tabPath('cashup'))}>
                Decide
              </Button>
            </span>
          }
        >
          <p className="mb-2 text-muted-foreground">
            These sales were recorded (or synced from offline terminals) after cash-up was already finalised.
            They are in Sales, and in no day end and not in the Ledger until a manager decides what becomes of
            them.
          </p>
          <IssueTable issues={late} />
        </Section>
      )}
      {isMissing && <Missing row={row} pull={pull} />}
      {hasOtherFigures && (
        <Section
          title={
            voided.length > 0
              ? `${salesText(voided.length)} voided after the day was closed`
              : isMissing
                ? 'If no terminal has them'
                : 'Sales were changed after the day was closed'
          }
          note={
            isMissing
              ? 'The day end can take over what the sales come to now.'
              : 'The day end still has the figures of before.'
          }
          action={<Amend row={row} />}
        >
          {voided.length > 0 && <IssueTable issues={voided} />}
        </Section>
      )}
    </>
  )
}

function Missing({ row, pull }: Pick<CashUpProps, 'row' | 'pull'>) {
  const { closure_total, closure_count, sales_total, sales_count, missing_sales } = row
  const variance = sales_total - row.next_day_total - closure_total
  return (
    <Section title="Missing transactions — likely offline queue" action={pull}>
      <div className="grid gap-2">
        <p>
          {row.has_closure && variance < 0
            ? `Cash-Up recorded ${money(closure_total)} (${txnsText(closure_count)}) but only ${money(sales_total)} (${count(sales_count)}) reached the cloud.`
            : `A cash-up has counted ${salesText(missing_sales)} more than reached the cloud.`}
        </p>
        <p className="text-muted-foreground">
          {row.has_closure && variance < 0 && `Variance: ${differenceText(variance)}. `}
          These sales most likely wait in a terminal’s offline queue that never flushed. It is replayed the
          next time the terminal boots and reconnects. If the terminal was reformatted or signed out, the
          queue is lost and the closure totals should be manually reconciled.
        </p>
      </div>
    </Section>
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
