/*
 * Renders a card that exports the device's rows of one entity and day, compares them with the
 * backend, or saves that comparison as a file. A click goes through start, which needs a branch,
 * marks the task as running and turns a failure into a message, and from there to run, which calls
 * the matching function of the reconcile module. The comparison and the report both leave a
 * summary in the panel's state, and ReconcileOutcome shows it until the entity or the day is
 * changed.
 */
import { Download, FileDiff, GitCompareArrows, LoaderCircle, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Badge } from '@/ui/figures/Badge'
import { notify } from '@/ui/layers/toast'
import { Card, CardContent, CardDescription, CardHeader, CardTitle } from '@/ui/page/Card'
import { useTerminalPlace } from '../useTerminalPlace'
import { type JournalEntity, type JournalFilter, LOCAL_JOURNAL_ENTITIES } from './journal'
import { ReconcileOutcome } from './ReconcileOutcome'
import {
  exportLocalJournalCsv,
  exportReconcileReport,
  type ReconcileSummary,
  reconcileLocalJournal,
} from './reconcile'

type Task = 'export' | 'reconcile' | 'report'

/**
 * The buttons appear in this order. The failure text is handed to failureText together with the
 * caught error, so each task needs its own wording here.
 */
const TASKS: { task: Task; label: string; Icon: LucideIcon; failure: string }[] = [
  { task: 'export', label: 'Export Local CSV', Icon: Download, failure: 'Export failed' },
  {
    task: 'reconcile',
    label: 'Reconcile vs Cloud',
    Icon: GitCompareArrows,
    failure: 'Reconcile failed — are you online?',
  },
  { task: 'report', label: 'Download Diff Report', Icon: FileDiff, failure: 'Reconcile report failed' },
]

/** For support: what this device holds of a day, and whether the backend holds the same. */
export function LocalJournalPanel() {
  const { branchId } = useTerminalPlace()
  const [entity, setEntity] = useState<JournalEntity>('sales')
  // The function form works out today once, on the first render. A panel left open past midnight
  // keeps its day until another one is picked.
  const [tradingDate, setTradingDate] = useState(() => sastDateString())
  // Holds which task runs, not just that one runs: any value disables all three buttons, and the
  // matching one shows the spinner.
  const [running, setRunning] = useState<Task | null>(null)
  const [summary, setSummary] = useState<ReconcileSummary | null>(null)

  async function start(task: Task, failure: string) {
    // Leaves before running is set, so there is nothing to reset on this path.
    if (!branchId) return void notify.error('No branch selected')
    setRunning(task)
    try {
      // The filter is built at the click, so a task keeps the entity and day it was started with.
      // The await matters as well: without it a rejection would slip past the catch, and the
      // buttons would be enabled again at once.
      await run(task, { entity, branchId, tradingDate })
    } catch (error) {
      notify.error(failureText(error, failure))
    } finally {
      // Runs after success and failure alike. Without it a failed task would leave the buttons
      // disabled.
      setRunning(null)
    }
  }

  async function run(task: Task, filter: JournalFilter) {
    if (task === 'export') {
      const { rows, filename } = await exportLocalJournalCsv(filter)
      notify.success(`Exported ${rows} row(s) → ${filename}`)
    } else if (task === 'report') {
      const { filename, summary } = await exportReconcileReport(filter)
      // The report makes the same comparison as the reconcile task, so its counts can be shown
      // without asking the backend again.
      setSummary(summary)
      notify.success(`Report saved → ${filename}`)
    } else {
      // The old counts go first, so a comparison that fails leaves no earlier result on the screen
      // as if it were the new one.
      setSummary(null)
      const { summary } = await reconcileLocalJournal(filter)
      setSummary(summary)
      announce(summary)
    }
  }

  return (
    <Card>
      <CardHeader>
        <CardTitle className="flex flex-wrap items-center gap-2">
          Local Data Export & Cloud Reconcile
          <Badge variant="secondary">Windows terminal audit tool</Badge>
        </CardTitle>
        <CardDescription>
          Export what this terminal has stored locally for a given trading date, or compare it row-for-row
          against the cloud to spot anything that hasn't synced. CSV files include each row's{' '}
          <code>sync_status</code> and <code>client_*_id</code> so support can match them 1:1.
        </CardDescription>
      </CardHeader>
      <CardContent className="grid gap-4">
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="Entity">
            {(aria) => (
              <Select
                {...aria}
                options={LOCAL_JOURNAL_ENTITIES}
                value={entity}
                onValueChange={(chosen) => {
                  setEntity(chosen)
                  // A summary counts rows of the entity it was made for and would be misread under
                  // another.
                  setSummary(null)
                }}
              />
            )}
          </Field>
          <Field label="Trading Date">
            {(aria) => (
              <DateField
                {...aria}
                value={tradingDate}
                onValueChange={(day) => {
                  setTradingDate(day)
                  setSummary(null)
                }}
              />
            )}
          </Field>
        </div>
        <div className="flex flex-wrap gap-2">
          {TASKS.map(({ task, label, Icon, failure }) => (
            <Button
              key={task}
              variant="outline"
              disabled={running !== null || !tradingDate}
              onClick={() => start(task, failure)}
            >
              {running === task ? <LoaderCircle className="animate-spin" /> : <Icon />}
              {label}
            </Button>
          ))}
        </div>
        {summary && <ReconcileOutcome summary={summary} />}
      </CardContent>
    </Card>
  )
}

/**
 * Matched includes the rows that differ, so success needs all three other counts at zero. With 1
 * local-only, 1 cloud-only and 1 different the sum is 3, and the warning names the first two in
 * its title and the third below it. A day with no rows on either side counts as agreement, with 0
 * rows matched.
 */
function announce({ matched, localOnly, cloudOnly, different }: ReconcileSummary): void {
  if (localOnly + cloudOnly + different === 0) {
    notify.success(`Reconciled — ${matched} row(s) match cloud`)
    return
  }
  notify.warning(`Drift found — ${localOnly} local-only, ${cloudOnly} cloud-only`, {
    description: different > 0 ? `${different} on both sides, but not the same` : undefined,
  })
}
