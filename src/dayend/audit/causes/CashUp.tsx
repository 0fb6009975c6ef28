import { useNavigate } from 'react-router'
import { tabPath } from '@/backoffice/tabs/officePage'
import { pathAt } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { day, money } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/confirm'
import { useSave } from '@/ui/record/useSave'
import { Section } from '@/ui/Section'
import { State } from '@/ui/State'
import { amendDayEnd, BALANCES, type BalanceIssue, type DailyBalance, salesText } from '../balances'
import { IssueTable } from '../IssueTable'
import { TerminalPullPanel } from '../TerminalPullPanel'

interface CashUpProps {
  row: DailyBalance
  /** Of the whole day. */
  issues: readonly BalanceIssue[]
}

/** Why the day end has other figures than the sales, and what has to be decided. */
export function CashUp({ row, issues }: CashUpProps) {
  const openInBranch = useBranchPage(row.branch_id)
  const late = issues.filter((issue) => issue.is_late)
  const voided = issues.filter((issue) => issue.voided_since)
  const difference = row.closure_total + row.next_day_total - row.sales_total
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
            <span className="flex items-center gap-2">
              <State needs="soon">Posted after close</State>
              <Button size="sm" variant="outline" onClick={() => openInBranch(tabPath('cashup'))}>
                Decide
              </Button>
            </span>
          }
        >
          <IssueTable issues={late} />
        </Section>
      )}
      {row.has_closure && Math.abs(difference + lateTotal) > 0.01 && (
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
          title="Missing transactions — likely offline queue"
          note={`A cash-up has counted ${salesText(row.missing_sales)} more than have arrived. A till sends them as soon as it has a line.`}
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
