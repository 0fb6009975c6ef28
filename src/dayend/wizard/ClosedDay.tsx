import { useMemo } from 'react'
import { dateTime, day } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { Alert } from '@/ui/Alert'
import { Section } from '@/ui/Section'
import type { DayEndState } from '../closeDay'
import { DayPicker } from './DayPicker'
import { reprintedReport } from './dayReport'
import { ReportButtons } from './ReportButtons'
import { ReportSections } from './ReportSections'
import { StepFoot } from './StepFoot'

interface ClosedDayProps {
  branchId: string
  state: DayEndState
  /** It was this wizard that closed it. */
  isOwn: boolean
  /** Somebody else was faster. */
  isTooLate: boolean
  onChoose: (date: TradingDate) => void
  onDone?: () => void
}

const REPORT_ID = 'report-day-end'
const TITLE = 'Day-End Report'

/** Who has closed the day, when and with what count: also for the one who was a minute too late. */
export function ClosedDay({ branchId, state, isOwn, isTooLate, onChoose, onDone }: ClosedDayProps) {
  const { closed, tradingDate } = state
  const sections = useMemo(() => reprintedReport(state), [state])
  const who = closed?.closed_by_name ?? 'Somebody'
  return (
    <>
      <Alert variant={isOwn ? 'success' : 'info'} title={isOwn ? 'Day Closed' : 'Day Already Closed'}>
        {isOwn
          ? `Trading date ${day(tradingDate)} has been closed and saved.`
          : `${who} closed it on ${dateTime(closed?.closed_at)}.${isTooLate ? ' Nothing that you entered was stored.' : ''}`}
      </Alert>
      <ReportSections id={REPORT_ID} title={TITLE} day={state} sections={sections} />
      {!onDone && <ReportButtons id={REPORT_ID} title={TITLE} />}
      <Section title="Close another day" className="max-w-3xl">
        <DayPicker branchId={branchId} value={tradingDate} onChange={onChoose} />
      </Section>
      {onDone && (
        <StepFoot action="Done" onAction={onDone}>
          <ReportButtons id={REPORT_ID} title={TITLE} />
        </StepFoot>
      )}
    </>
  )
}
