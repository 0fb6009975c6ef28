/*
 * Asks how trading days that were left open are to be closed, and holds the till until one of
 * three choices is made. The plan with the dates and sums comes in as the dialog's input, and the
 * choice goes back through answer to whoever opened it. Closing the days separately is answered at
 * once. The other two choices first need a manager's approval and are entered in the audit before
 * they are answered.
 */
import { TriangleAlert } from 'lucide-react'
import { formatHoursOpen } from '@/dayend/tradingWindow'
import { money } from '@/shared/officeText'
import { allowedBy } from '@/terminal/session/posAudit'
import { Button } from '@/ui/Button'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { auditAtTill } from '../till/tillAudit'
import { useTill, useTillDialog } from '../till/useTill'
import type { MissedDaysDecision } from './missedDays'

/** Days that nobody has closed. Nothing is sold until somebody has decided how they shall be. */
export function MissedDaysDialog() {
  const till = useTill()
  const { open, input: plan, answer } = useTillDialog('missedDays')
  // Only the plan is tested here, as everything below is read from it. Whether the dialog shows is
  // left to open.
  if (!plan) return null
  // The dates can be empty although a window is open. The row with the dates is then left out, and
  // the text of the second choice says "the open day" instead of a date.
  const { missedDates, windowAgeHours, combinedSalesCount, combinedSalesValue } = plan

  // The type leaves out 'separately', which needs no manager. The decision is both the answer and
  // the end of the audit's action type: 'combined' is recorded as missed_days_combined. The title
  // is only what the manager reads.
  async function decide(decision: Exclude<MissedDaysDecision, 'separately'>, title: string) {
    const manager = await till.ask('managerOverride', {
      permission: 'decide_missed_days',
      title,
      description: 'Manager PIN required to authorize this override.',
    })
    // Without a manager nothing is recorded or answered, so this dialog stays and a choice can be
    // made again.
    if (!manager) return
    const extra = { missed_dates: missedDates }
    // Names the same permission as the request above. The two have to change together, or the
    // audit would record a different right from the one that was asked for.
    const override = allowedBy(manager, 'decide_missed_days')
    // Comes before the answer, so the entry has been handed over before the caller goes on with
    // the decision.
    auditAtTill(till, { actionType: `missed_days_${decision}`, override, extra })
    answer(decision)
  }
  // Escape is held back and no onOpenChange is given, so the way out is through one of the three
  // choices.
  return (
    <AlertDialog open={open}>
      <AlertDialogContent className="max-w-2xl" onEscapeKeyDown={(event) => event.preventDefault()}>
        <AlertDialogHeader>
          <AlertDialogTitle className="flex items-center gap-2 text-destructive">
            <TriangleAlert aria-hidden className="size-5" />
            Missed Terminal Day-End Detected
          </AlertDialogTitle>
          <AlertDialogDescription>
            The current trading window is still open from a previous day. Choose how to proceed before any
            further sales are added.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <dl className="grid grid-cols-[auto_1fr] gap-x-6 gap-y-1 tabular-nums">
          <dt className="text-muted-foreground">Window open for</dt>
          <dd>{formatHoursOpen(windowAgeHours)}</dd>
          {missedDates.length > 0 && (
            <>
              <dt className="text-muted-foreground">Missed trading dates</dt>
              <dd>{missedDates.join(', ')}</dd>
            </>
          )}
          <dt className="text-muted-foreground">Combined sales sitting in window</dt>
          <dd>
            {combinedSalesCount} txn · {money(combinedSalesValue)}
          </dd>
        </dl>
        <div className="grid gap-2">
          <Choice
            isMain
            title="Close Missed Days Separately"
            text="Recommended — produces one isolated cash-up per missed date in order."
            onChoose={() => answer('separately')}
          />
          <Choice
            title="Continue on Combined Window"
            text={`Manager PIN. Sales from ${missedDates[0] ?? 'the open day'} onwards will be reported as a single combined closure.`}
            onChoose={() => void decide('combined', 'Continue on combined trading window')}
          />
          <Choice
            title="Reopen a Previously Closed Day-End"
            text="Manager PIN. Use only to correct an already-closed day; creates an audit record."
            onChoose={() => void decide('reopen', 'Reopen a previously closed day-end')}
          />
        </div>
      </AlertDialogContent>
    </AlertDialog>
  )
}

interface ChoiceProps {
  title: string
  text: string
  /**
   * Gives the button the filled look. One choice has it, so that the recommended way stands out
   * from those that need a PIN.
   */
  isMain?: boolean
  onChoose: () => void
}

const Choice = ({ title, text, isMain, onChoose }: ChoiceProps) => (
  <Button
    variant={isMain ? 'default' : 'outline'}
    className="grid h-auto justify-stretch justify-items-start gap-0.5 whitespace-normal px-4 py-3 text-left"
    onClick={onChoose}
  >
    <span className="font-semibold text-lg">{title}</span>
    <span className="text-sm">{text}</span>
  </Button>
)
