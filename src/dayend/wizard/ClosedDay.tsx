/*
 * Shows a day that is already closed: who closed it and when, its main figures and the report to
 * print again. All of it is read from the state that the parent hands in, and nothing can be
 * changed here. From here the way leads to another day through the picker, or out through the
 * button if the parent wants one.
 */
import { CircleCheck } from 'lucide-react'
import { useMemo } from 'react'
import { count, dateTime, day, money } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { Section } from '@/ui/page/Section'
import type { DayEndState } from '../closeDay'
import { REPORT_ID } from './DailyReportStep'
import { DayPicker } from './DayPicker'
import { reprintedReport } from './dayReport'
import { ReportSections } from './ReportSections'
import { StepFoot } from './StepFoot'
import { Tiles, Variance } from './Tiles'

interface ClosedDayProps {
  branchId: string
  state: DayEndState
  /** It was this wizard that closed it. */
  isOwn: boolean
  /** Somebody else was faster. */
  isTooLate: boolean
  /**
   * The chosen date is only reported. The page keeps showing the old day until the parent passes
   * another state.
   */
  onChoose: (date: TradingDate) => void
  /**
   * Without it there is no foot at all, and so no "Done" button.
   */
  onDone?: () => void
}

/** Who has closed the day, when and with what count: also for the one who was a minute too late. */
export function ClosedDay({ branchId, state, isOwn, isTooLate, onChoose, onDone }: ClosedDayProps) {
  // The closure may be absent, so it is read with care throughout: the tiles then show 0 instead
  // of failing.
  const { closed, tradingDate } = state
  // Built anew only when the state is another object. A state that was changed in place would
  // leave the old report standing.
  const sections = useMemo(() => reprintedReport(state), [state])
  // Without a name the sentence simply ends after the time. For a closure of one's own no name is
  // given.
  const who = closed?.closed_by_name
  return (
    <>
      <Section
        title={isOwn ? 'Day Closed' : 'Day Already Closed'}
        action={<CircleCheck aria-hidden className="size-6 text-success" />}
      >
        <div className="grid grid-cols-1 gap-3">
          <p role="status">
            {isOwn
              ? `Trading date ${day(tradingDate)} has been closed and saved.`
              : `The day-end for ${day(tradingDate)} was completed on ${dateTime(closed?.closed_at)}${who ? ` by ${who}` : ''}.`}
            {isTooLate &&
              ' A branch day-end is already recorded for this trading date: nothing that you entered was stored.'}
          </p>
          <Tiles
            className="lg:grid-cols-4 sm:grid-cols-2"
            tiles={[
              { label: 'Total Revenue', value: money(closed?.total_revenue ?? 0) },
              { label: 'Transactions', value: count(closed?.transaction_count ?? 0) },
              { label: 'Cash Counted', value: money(closed?.cash_counted ?? 0) },
              { label: 'Variance', value: <Variance amount={closed?.variance ?? 0} /> },
            ]}
          />
          <p className="text-muted-foreground">
            The next day-end will become available once new transactions are recorded.
          </p>
        </div>
      </Section>
      <ReportSections id={REPORT_ID} title="Day-End Report" day={state} sections={sections} />
      <Section title="Close another day" className="max-w-3xl">
        <DayPicker branchId={branchId} value={tradingDate} onChange={onChoose} />
      </Section>
      {onDone && <StepFoot action="Done" onAction={onDone} />}
    </>
  )
}
