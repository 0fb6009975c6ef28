/*
 * Runs the whole suite on the server in one call and then replays its results at a pace that
 * somebody can follow. `runVisually` sets the order: the call, the replay by steps, the report,
 * the summary. Everything shown goes through the `VisualScreen` that is passed in, so nothing here
 * knows of React. The same pauses that pace the replay feed the estimate in `minutesFor`.
 */
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { pause } from '../pause'
import { runSuite, type SuiteReply, type SuiteResult, writeAuditReport } from '../robotFunctions'
import { countOf, isPassed } from '../runs'
import { stepOf, VISUAL_SIMULATION_STEPS } from './visualSteps'

export interface VisualResult {
  action: string
  actual: string
  status: string
  category: string
  /**
   * Left out by the replay and filled in by the screen when it takes the result.
   */
  time: string
}

export interface VisualSummary {
  pass: number
  fail: number
  warn: number
  score: number
  coverage: number
  fixesApplied: number
  fixesManual: number
  retests: number
  retestsPassed: number
}

export interface WrittenReport {
  runId: string
  url: string
  isMailed: boolean
  /**
   * In milliseconds by the browser's clock. It tells later whether the link is still fresh.
   */
  madeAt: number
}

export interface VisualOutcome {
  summary: VisualSummary
  defects: SuiteReply['defects']
  /**
   * Null when the report couldn't be written. The outcome stands all the same.
   */
  report: WrittenReport | null
}

/** Where a replay shows how far it is. */
export interface VisualScreen {
  setPhase: (phase: string) => void
  setRoute: (route: string) => void
  /** In percent. */
  setProgress: (progress: number) => void
  setTotal: (results: number) => void
  addResult: (result: Omit<VisualResult, 'time'>) => void
}

const BEFORE_START_MS = 2_000
const STEP_MS = 3_000
const RESULT_MS = 500
const BEFORE_REPORT_MS = 1_500

/**
 * The share of the bar that the replay may fill. It lies below `REPORTING`, so the bar doesn't go
 * back when the report begins.
 */
const REPLAYED = 90
const REPORTING = 92
const REPORT = 'Report Generation'

/**
 * Sends the robot through a day, and then shows step by step what it did. Once nobody looks any more (`signal`), the rest
 * takes no time. Throws when there was no run.
 */
export async function runVisually(screen: VisualScreen, signal: AbortSignal): Promise<VisualOutcome> {
  screen.setPhase('Initializing backend test...')
  await pause(BEFORE_START_MS, signal)
  notify.info('Starting full system simulation...', {
    description: 'Creating demo data, testing all workflows, running security checks',
  })
  // The signal isn't passed on: the suite runs to its end on the server even when nobody looks any
  // more. An error here goes to the caller, as there is nothing to replay.
  const reply = await runSuite()
  await replay(reply.results, screen, signal)
  screen.setPhase('📄 Generating audit report...')
  screen.setRoute('/dashboard')
  screen.setProgress(REPORTING)
  await pause(BEFORE_REPORT_MS, signal)
  // Comes after the replay, so its own lines end up below the results of the robot.
  const report = await reportOn(reply.run_id, screen)
  screen.setProgress(100)
  return { summary: summaryOf(reply), defects: reply.defects, report }
}

async function replay(results: readonly SuiteResult[], screen: VisualScreen, signal: AbortSignal) {
  screen.setTotal(results.length)
  let current = ''
  // Taken in the order of the reply. A step is announced whenever it differs from the one before,
  // so it can come up more than once.
  for (const [at, { module, test_name, actual_result, status }] of results.entries()) {
    const { id, icon, label, route } = stepOf(module)
    // Modules of the same step follow each other without a new phase, page or long pause.
    if (id !== current) {
      current = id
      screen.setPhase(`${icon} ${label}`)
      screen.setRoute(route)
      await pause(STEP_MS, signal)
    }
    // An empty name or outcome is replaced, so each line has something to read.
    screen.addResult({
      action: test_name || 'Test',
      actual: actual_result || status,
      status,
      category: label,
    })
    // The steps are added to the divisor, so the replay stays short of its share: with 77 results
    // and 23 steps the last one gives 77 / 100 * 90 = 69.3%.
    screen.setProgress(((at + 1) / (results.length + VISUAL_SIMULATION_STEPS.length)) * REPLAYED)
    await pause(RESULT_MS, signal)
  }
}

/** The run is stored either way; a report that couldn't be written is one thing more that didn't work. */
async function reportOn(runId: string, { addResult }: VisualScreen): Promise<WrittenReport | null> {
  const add = (action: string, actual: string, status = 'pass') =>
    addResult({ action, actual, status, category: REPORT })
  // A failure ends as a red line in the list and a null, not as an error, so the summary of the
  // run still reaches the page.
  try {
    const { report_url, file_name, email_sent, admin_email } = await writeAuditReport(runId)
    add('Generate PDF audit report', `Report generated: ${file_name}`)
    if (email_sent) {
      notify.success('Audit report sent to Global Admin', { description: 'Notification sent to admin' })
      add('Email audit report to Global Admin', `Sent to ${admin_email}`)
    }
    return { runId, url: report_url, isMailed: email_sent, madeAt: Date.now() }
  } catch (error) {
    add('Generate PDF audit report', failureText(error), 'fail')
    return null
  }
}

const summaryOf = ({ summary, results }: SuiteReply): VisualSummary => ({
  pass: summary.pass || results.filter(isPassed).length,
  fail: summary.fail || countOf(results, 'fail'),
  warn: summary.warnings || countOf(results, 'warning'),
  score: summary.score,
  coverage: summary.coverage_pct,
  fixesApplied: summary.fixes_applied,
  fixesManual: summary.fixes_manual,
  retests: summary.retest_count,
  retestsPassed: summary.retest_pass,
})

/**
 * The fixed part of the estimate. Even without results it rounds up to 1 minute.
 */
const SERVER_MS = 15_000

/** How long it takes to show a run with such results, in whole minutes. */
export function minutesFor(results: readonly { module: string | null }[]): number {
  // Keeps the first result of each stretch, as the replay pauses there. Comparing the steps
  // themselves works because `stepOf` hands out the same object for the same step.
  const steps = results.filter(
    ({ module }, at) => at === 0 || stepOf(module ?? '') !== stepOf(results[at - 1]!.module ?? ''),
  )
  // 100 results in 10 stretches take 15 + 30 + 50 = 95 seconds, which makes 2 minutes.
  return Math.ceil((SERVER_MS + steps.length * STEP_MS + results.length * RESULT_MS) / 60_000)
}
