/*
 * Lets one choose and confirm the trading day to be closed, with a remark on days that are easily
 * mistaken. The day itself belongs to the parent: the picker reports a choice through `onChange`,
 * and the day shown is the one in `state`. A choice in the future is noted only here, hides the
 * remark and blocks confirming. Once the step is done the picker is locked and the foot names the
 * settled day.
 */
import { useState } from 'react'
import { day } from '@/shared/officeText'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { isNight } from '@/terminal/cashup/dayUnderWay'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import type { DayEndState } from '../closeDay'
import { DayPicker } from './DayPicker'
import { longDay, weekday } from './dayNames'
import { StepFoot } from './StepFoot'

interface TradingDateStepProps {
  branchId: string
  state: DayEndState
  isDone: boolean
  /** Something is still open. Another day can be closed all the same. */
  isBlocked: boolean
  onChange: (date: TradingDate) => void
  /**
   * Runs for "Next" as well as for the first confirmation, so it must bear being called again.
   */
  onDone: () => void
}

export function TradingDateStep({
  branchId,
  state,
  isDone,
  isBlocked,
  onChange,
  onDone,
}: TradingDateStepProps) {
  const { tradingDate } = state
  // Kept apart from `state`, whose day can't be confirmed while this is true.
  const [isFuture, setFuture] = useState(false)
  return (
    <>
      <Section
        title="Which trading day is this cash-up for?"
        note="Pick the day whose sales must be counted. Sales rung AFTER this day's cash-up is closed will automatically roll into the next open day."
      >
        <div className="grid max-w-3xl gap-4">
          <DayPicker
            branchId={branchId}
            value={tradingDate}
            disabled={isDone}
            onChange={onChange}
            onFuture={setFuture}
          />
          {!isDone && !isFuture && <AboutDay state={state} />}
        </div>
      </Section>
      <StepFoot
        reason={isBlocked ? 'Settle the outstanding items first, or choose another day.' : null}
        done={isDone && `Trading day confirmed: ${longDay(tradingDate)}`}
        disabled={isBlocked || isFuture}
        action={`Confirm — cash up ${day(tradingDate)}`}
        onAction={onDone}
      />
    </>
  )
}

/**
 * The order of the checks matters: today, then the running day, then any other. If the 14th is
 * still running in the night of the 15th, choosing the 15th warns that it has only just begun, the
 * 14th is said to be still running, and the 13th is back-dated.
 */
function AboutDay({ state: { tradingDate, runningDay } }: { state: DayEndState }) {
  const today = sastDateString()
  const name = weekday(tradingDate)
  // Comes first because today may also be the running day. Outside the night it then needs no
  // remark at all.
  if (tradingDate === today) {
    // Whoever closed the evening early and went on selling comes here again, and would close the wrong day.
    return isNight() ? (
      <Alert variant="warning" title={`${name} has only just begun`}>
        If you close it now, all that is sold later today counts for {weekday(addDays(today, 1))}. Your counts
        are kept: leave the day open, and they are banked with it tonight.
      </Alert>
    ) : null
  }
  // Reached only if the running day is not today, that is, when trading has gone on past midnight.
  if (tradingDate === runningDay) {
    return (
      <Alert title={`${name} is still running`}>
        Sales since midnight count for {weekday(today)}. Their cash lies in the same drawers and is banked
        with {name}.
      </Alert>
    )
  }
  // Takes whatever is left for an earlier day. That relies on the caller leaving this component
  // out while a future day is chosen.
  return (
    <Alert variant="warning" title="Back-dated cash-up">
      You're closing a previous trading day. Only sales rung BEFORE the end of {day(tradingDate)} will be
      included. Anything rung after stays open for the next day.
    </Alert>
  )
}
