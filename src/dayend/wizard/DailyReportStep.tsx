import { Printer } from 'lucide-react'
import { useMemo } from 'react'
import { printReport } from '@/reports/output/printReport'
import { Button } from '@/ui/Button'
import type { DayEndState } from '../closeDay'
import type { DayTotals } from './dayEndFigures'
import { dayReport } from './dayReport'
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
        <Button
          variant="outline"
          disabled={!state.items}
          aria-label="Print A4 Slip"
          onClick={() => void printReport(REPORT_ID, TITLE)}
        >
          <Printer />
          <span className="max-sm:hidden">Print A4 Slip</span>
        </Button>
      </StepFoot>
    </>
  )
}
