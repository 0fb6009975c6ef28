import { money } from '@/shared/officeText'
import { Facts } from '@/ui/Facts'
import { Section } from '@/ui/Section'
import type { DayEndState } from '../closeDay'
import { type DayTotals, difference, isNoteworthy, isOff } from './dayEndFigures'
import { longDay } from './dayNames'
import { StepFoot } from './StepFoot'
import { openTills, openTillsText, TillsOfDay } from './TillsOfDay'

interface CloseDayStepProps {
  branchId: string
  tenantId: string | null
  state: DayEndState
  totals: DayTotals
  /** Why the figures on the screen can't be closed on. */
  obstacle: string | null
  isClosing: boolean
  onRefresh: () => unknown
  onBack: () => void
  onClose: () => void
}

export function CloseDayStep(props: CloseDayStepProps) {
  const { branchId, tenantId, state, totals, obstacle, isClosing, onRefresh, onBack, onClose } = props
  const open = openTills(state).length
  const reason = obstacle ?? (open > 0 ? openTillsText(open) : null)
  const total = totals.variance + totals.cardVariance
  return (
    <>
      <TillsOfDay branchId={branchId} tenantId={tenantId} state={state} onChanged={onRefresh} />
      <Section title={`Close day for ${longDay(state.tradingDate)}?`} className="max-w-xl">
        <Facts
          facts={[
            { label: 'Total Revenue', value: money(state.figures.sales.total) },
            { label: 'Cash counted', value: money(totals.counted) },
            { label: 'Cash variance', value: <Variance amount={totals.variance} /> },
            { label: 'Card variance', value: <Variance amount={totals.cardVariance} /> },
            { label: 'Total variance', value: <Variance amount={total} /> },
          ]}
        />
        {isNoteworthy(totals.variance) && (
          <p className="mt-2 text-muted-foreground">The cash variance will be flagged for review.</p>
        )}
      </Section>
      <StepFoot
        onBack={onBack}
        reason={reason ?? 'Once it is closed, only a manager can reopen it.'}
        action={isClosing ? 'Closing…' : 'Close Day'}
        destructive
        disabled={isClosing || reason !== null}
        onAction={onClose}
      />
    </>
  )
}

function Variance({ amount }: { amount: number }) {
  return (
    <span className={isOff(amount) ? 'font-semibold text-destructive' : undefined}>{difference(amount)}</span>
  )
}
