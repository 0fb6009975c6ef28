/*
 * Offers the choice of a run and of another to compare it with, a fix with re-test, and the
 * download of the audit report. Choices are not kept here but go up through onShow as partial
 * changes. A fix runs the suite, lets the parent load the newest run and then opens the audit tab.
 * Buttons that belong beside these are passed in as children.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText, Wrench } from 'lucide-react'
import type { ReactNode } from 'react'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { downloadAuditReport } from './auditReport'
import { runSuite } from './robotFunctions'
import { type RobotRun, rowsOfRun } from './runs'

export interface ShownRun {
  /** The newest one where none was chosen. */
  runId?: string
  /**
   * Stays undefined while nothing is compared.
   */
  comparedId?: string
  view: string
}

interface RunControlsProps {
  run: RobotRun
  runs: readonly RobotRun[]
  comparedId: string | undefined
  onShow: (changes: Partial<ShownRun>) => void
  onFixed: () => Promise<void>
  children: ReactNode
}

const NOTHING_COMPARED = { value: '', label: 'Compare with…' }

/**
 * A run scored 87 reads '87/100' after its start time; one without a score reads '?/100'.
 */
const optionOf = ({ id, started_at, stability_score }: RobotRun) => ({
  value: id,
  label: `${dateTime(started_at)} — ${stability_score ?? '?'}/100`,
})

/** Which run is shown, beside which other one, and what can be done about it. */
export function RunControls({ run, runs, comparedId, onShow, onFixed, children }: RunControlsProps) {
  // The same query as in RunReport, so both share one cached copy of the rows.
  const { data: rows } = useQuery(rowsOfRun(run.id))
  const fixing = useSave(runSuite, {
    success: ({ summary }) =>
      `Fix complete: ${summary.fixes_applied} fixed, ${summary.retest_pass} re-tests passed`,
    failure: 'Fix failed',
    async onSaved() {
      // The order matters: the newest run has to be loaded and chosen first, or the audit tab
      // would open on the run from before the fix.
      await onFixed()
      onShow({ view: 'audit' })
    },
  })
  // A run can't be compared with itself. If this is empty there is only one run, and both selects
  // are left out.
  const others = runs.filter(({ id }) => id !== run.id)
  return (
    <div className="flex flex-wrap items-center gap-2 print:hidden">
      {others.length > 0 && (
        <>
          <Select
            aria-label="Run"
            className="h-control-sm w-auto"
            options={runs.map(optionOf)}
            value={run.id}
            onValueChange={(runId) => onShow({ runId })}
          />
          <Select
            aria-label="Compare with"
            className="h-control-sm w-auto"
            options={[NOTHING_COMPARED, ...others.map(optionOf)]}
            value={comparedId ?? ''}
            onValueChange={(id) => onShow({ comparedId: id || undefined })}
          />
        </>
      )}
      {run.fail_count + run.warning_count > 0 && (
        <Button
          size="sm"
          variant="outline"
          disabled={fixing.isPending}
          onClick={() => {
            // Said at once, as the outcome is reported only when the suite is through. Meanwhile
            // the button is disabled, so a second click can't start another fix.
            notify.info('Starting auto-fix & cascading re-test…')
            fixing.mutate()
          }}
        >
          <Wrench />
          {fixing.isPending ? 'Fixing…' : 'Fix Errors & Re-test'}
        </Button>
      )}
      <Button
        size="sm"
        variant="outline"
        disabled={!rows}
        onClick={() => {
          // The assertion holds because the button is disabled until the rows are there.
          downloadAuditReport(run, rows!)
          notify.success('Audit report downloaded')
        }}
      >
        <FileText />
        Audit Report
      </Button>
      {children}
    </div>
  )
}
