import { useMemo } from 'react'
import type { DayEndState } from '../closeDay'
import type { DayTotals } from './dayEndFigures'
import { dayReport } from './dayReport'
import { ReportButtons } from './ReportButtons'
import { ReportSections } from './ReportSections'
import { StepFoot } from './StepFoot'

interface DailyReportStepProps {
  state: DayEndState
  totals: DayTotals
  isDone: boolean
  /** Why the items are missing, or old. */
  obstacle: string | null
  onBack: () => void
  onDone: () => void
}

const REPORT_ID = 'cashup-slip'
const TITLE = 'Daily Cash-up Report (Z)'

export function DailyReportStep({ state, totals, isDone, obstacle, onBack, onDone }: DailyReportStepProps) {
  const sections = useMemo(() => dayReport(state, totals), [state, totals])
  return (
    <>
      <ReportSections id={REPORT_ID} title={TITLE} day={state} sections={sections} />
      <StepFoot onBack={onBack} reason={obstacle} action={isDone ? 'Next' : 'Looks Good'} onAction={onDone}>
        {state.items && <ReportButtons id={REPORT_ID} title={TITLE} />}
      </StepFoot>
    </>
  )
}
