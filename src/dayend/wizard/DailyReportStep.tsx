import { useMemo } from 'react'
import { dateTime } from '@/shared/officeText'
import { Section } from '@/ui/page/Section'
import type { DayEndState } from '../closeDay'
import type { DayTotals } from './dayEndFigures'
import { longDay } from './dayNames'
import { dayReport } from './dayReport'
import { PrintSlip } from './ReportButtons'
import { ReportSections } from './ReportSections'
import { StepFoot } from './StepFoot'

interface DailyReportProps {
  state: DayEndState
  totals: DayTotals
  isOffline: boolean
}

interface DailyReportStepProps extends DailyReportProps {
  isDone: boolean
  onBack: () => void
  onDone: () => void
}

/** Of the element that holds the day's report, in every step and once the day is closed. */
export const REPORT_ID = 'report-day-end'
const TITLE = 'Daily Cash-up Report (Z)'

/** Other tills may have counted since this one has heard of them. */
const OFFLINE = 'Without a connection: only what this till knows'

/** The day as it can be printed from each step. */
export function DailyReport({ state, totals, isOffline }: DailyReportProps) {
  const sections = useMemo(() => dayReport(state, totals), [state, totals])
  const head = {
    title: TITLE,
    lines: [
      `Trading Date: ${longDay(state.tradingDate)}`,
      `Generated: ${dateTime(Date.now())}`,
      ...(isOffline ? [OFFLINE] : []),
    ],
  }
  const subtitle = isOffline ? OFFLINE : undefined
  return <ReportSections id={REPORT_ID} title={TITLE} day={state} {...{ sections, head, subtitle }} />
}

export function DailyReportStep({ state, totals, isOffline, isDone, onBack, onDone }: DailyReportStepProps) {
  return (
    <>
      <Section title="Daily Cash-up Slip" note={longDay(state.tradingDate)}>
        <DailyReport {...{ state, totals, isOffline }} />
      </Section>
      <StepFoot onBack={onBack} done={isDone && 'Reviewed'} action="Looks Good" onAction={onDone}>
        <PrintSlip id={REPORT_ID} title={TITLE} />
      </StepFoot>
    </>
  )
}
