/*
 * Loads the list of robot runs, picks the one to show and hands it to the controls and the report.
 * Run, comparison and tab are kept together in shown, and the children change them in parts
 * through show. When the dialog or a fix has finished a run, showNewest lets go of the chosen run
 * and reads the list again, so the page moves on to the new one. Runs already loaded are shown
 * ahead of an error, so a failed re-read doesn't take them off the screen.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Bot } from 'lucide-react'
import { useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { CleanUpButton } from './CleanUpButton'
import { RobotTestDialog } from './dialog/RobotTestDialog'
import { RunControls, type ShownRun } from './RunControls'
import { RunReport } from './RunReport'
import { robotRuns } from './runs'
import { SeedingSwitch } from './SeedingSwitch'

const FIRST_STEPS = [
  'Select test scopes',
  'Choose test mode',
  'Click Start Robot Test',
  'Review results and defects',
]

/** What the test robot has found, run by run, and the buttons that send it off again. */
export default function RobotTestConsole() {
  const client = useQueryClient()
  const { data: runs, error, refetch } = useQuery(robotRuns)
  const [isTesting, setTesting] = useState(false)
  // Not in the address: a run that ends later would lead back whoever has gone on to another page.
  const [shown, setShown] = useState<ShownRun>({ view: 'results' })
  // Merges into the latest state rather than the one last drawn, so a change made after an await,
  // such as opening the audit tab once a fix is done, doesn't undo the one before it.
  const show = (changes: Partial<ShownRun>) => setShown((now) => ({ ...now, ...changes }))

  /** Shows the run that has just been made. */
  async function showNewest() {
    // Without a chosen id the lookup below falls back to the first run. The tab and the comparison
    // stay as they are.
    show({ runId: undefined })
    // The wait lasts until the list has been read again, so a caller that awaits this goes on with
    // the new run in place.
    await client.invalidateQueries({ queryKey: robotRuns.queryKey })
  }

  // Made once and placed in the header if there is a run, or else among the buttons of the empty
  // state.
  const testButton = (
    <Button size="sm" aria-label="Robot Test" onClick={() => setTesting(true)}>
      <Bot />
      <span className="max-sm:hidden">Robot Test</span>
    </Button>
  )
  // An id that is no longer in the list also falls back to the first run, so this counts on the
  // list beginning with the newest. If the run shown is the very one chosen for comparison, the
  // report gets no comparison.
  const run = runs?.find(({ id }) => id === shown.runId) ?? runs?.[0]
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Robot Test Results"
        subtitle={run && `Run: ${dateTime(run.started_at)} · Mode: ${run.mode ?? '—'}`}
        actions={run && testButton}
      />
      {runs && run ? (
        <>
          <RunControls run={run} runs={runs} comparedId={shown.comparedId} onShow={show} onFixed={showNewest}>
            <CleanUpButton />
            <SeedingSwitch />
          </RunControls>
          <RunReport
            run={run}
            compared={runs.find(({ id }) => id === shown.comparedId && id !== run.id)}
            view={shown.view}
            onView={(view) => show({ view })}
          />
        </>
      ) : runs ? (
        <EmptyState
          icon={Bot}
          title="No Robot Test has been run yet"
          description="Run a full system audit to validate navigation, workflows, finance, subscriptions, permissions, and GL integrity."
          steps={FIRST_STEPS}
        >
          <div className="mt-5 flex flex-wrap justify-center gap-2">
            {/* The first run may have broken off, and left what it had made. */}
            <CleanUpButton />
            <SeedingSwitch />
            {testButton}
          </div>
        </EmptyState>
      ) : error ? (
        <LoadError what="The robot's runs" error={error} onRetry={refetch} />
      ) : (
        <Skeleton className="h-96" />
      )}
      <RobotTestDialog open={isTesting} onOpenChange={setTesting} onComplete={showNewest} />
    </div>
  )
}
