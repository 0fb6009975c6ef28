/*
 * Carries out a run of the audit, the simulator or both, and turns the server's replies into log
 * lines, results, progress and a summary. The screen is told how it goes on the way; the summary
 * is the return value. The audit is finished before the simulator starts, so in a run of both the
 * first half of the bar belongs to the audit. A part that fails logs its own line and throws,
 * which ends the run without a summary.
 */
import { failureText } from '@/shared/failures/failures'
import { pause } from '../pause'
import { auditDatabase, runSuite, type SuiteResult } from '../robotFunctions'
import { signOf } from '../runs'
import { ROBOT_TEST_MODES, type TestMode } from './testModes'

export type DialogMode = Exclude<TestMode, 'visual_sim'>

/** Where a run tells how it goes. */
export interface RunScreen {
  /**
   * Without a status the line counts as 'info' in useRobotRun's screen.
   */
  log: (module: string, message: string, status?: string) => void
  setPhase: (phase: string) => void
  /** In percent. */
  setProgress: (progress: number) => void
  addResult: (result: SuiteResult) => void
}

interface Counts {
  pass: number
  fail: number
  warn: number
}

export interface RunSummary extends Counts {
  score: number
}

/**
 * The simulator's reply arrives as a whole. This wait after each result lets them appear one by
 * one, so 40 results take ten seconds.
 */
const RESULT_MS = 250
/**
 * An audit run alone stops here; 100 is set once both the counts and the score are known.
 */
const MOST = 95

/** Where each half of a run begins and ends on the bar. */
const HALF = { start: 50, end: 45 }
const START = 5

/**
 * Taken off 100 for each failed check when no simulator gave a score: three failures leave 70, ten
 * or more leave 0.
 */
const FAILED_TEST_COSTS = 10

/** Throws when a part could not be run at all: a check that never took place has no score. */
export async function runRobotTest(mode: DialogMode, screen: RunScreen): Promise<RunSummary> {
  const label = ROBOT_TEST_MODES.find(({ id }) => id === mode)?.label
  screen.log('system', `🚀 Robot Test started — Mode: ${label}`)
  // Awaited before the simulator is asked for, so a failed audit in a run of both means that no
  // simulator run is started.
  const audit = mode === 'simulator' ? NOTHING : await runDbAudit(mode, screen)
  // Null, not NOTHING, marks a missing simulator: the score below is then worked out from the
  // audit. A simulator score of 0 stays 0, since ?? gives way to null but not to zero.
  const simulation = mode === 'db_test' ? null : await runSimulator(mode, screen)
  // Counts are added up, scores are not. One failed check beside a simulator with 1 failure and a
  // score of 80 gives 2 failures and still 80.
  const summary = {
    pass: audit.pass + (simulation?.pass ?? 0),
    fail: audit.fail + (simulation?.fail ?? 0),
    warn: audit.warn + (simulation?.warn ?? 0),
    score: simulation?.score ?? Math.max(0, 100 - FAILED_TEST_COSTS * audit.fail),
  }
  screen.setProgress(100)
  screen.log('system', `✅ All tests complete — Score: ${summary.score}/100`, 'pass')
  return summary
}

/**
 * Shared between runs, so runDbAudit must count on a copy of it.
 */
const NOTHING: Counts = { pass: 0, fail: 0, warn: 0 }

const OUTCOMES: Partial<Record<string, { sign: string; status: keyof Counts }>> = {
  PASS: { sign: '✅', status: 'pass' },
  FAIL: { sign: '❌', status: 'fail' },
}

/**
 * The functions are taken off the screen object, so an implementation must not rely on `this`.
 */
async function runDbAudit(mode: DialogMode, { log, setPhase, setProgress }: RunScreen): Promise<Counts> {
  setPhase('DB Audit')
  log('system', '🔍 Starting DB Audit...', 'running')
  let progress = START
  setProgress(progress)
  // Logged here, where it is known which part failed, and thrown again so that no empty counts
  // pass for a result.
  const { test_results, defect_register } = await auditDatabase().catch((error) => {
    log('db_audit', `❌ DB audit failed: ${failureText(error)}`, 'fail')
    throw error
  })
  const counts = { ...NOTHING }
  for (const [key, { status: outcome, details }] of Object.entries(test_results)) {
    // An outcome other than PASS or FAIL, such as SKIP, counts as a warning and costs no points.
    const { sign, status } = OUTCOMES[outcome] ?? { sign: '⚠️', status: 'warn' }
    // The number only keeps the order.
    const name = key.replace(/^\d+_/, '').replaceAll('_', ' ')
    log('db_audit', `${sign} ${name}: ${details}`, status)
    counts[status]++
    // Three percent a check, from 5 upwards: alone, the bar reaches 95 with the 30th check; in a
    // run of both it stops at 45 with the 14th.
    progress = Math.min(progress + 3, mode === 'both' ? HALF.end : MOST)
    setProgress(progress)
  }
  // Defects are logged but change neither the counts nor the score.
  for (const { severity, module, description } of defect_register) {
    log('defect', `🐛 [${severity}] ${module}: ${description}`, 'fail')
  }
  // As many failures as passes already colour the line as failed, and so does an audit without any
  // checks.
  log(
    'db_audit',
    `DB Audit complete — ${counts.pass} pass, ${counts.fail} fail, ${counts.warn} skip/warn`,
    counts.pass > counts.fail ? 'pass' : 'fail',
  )
  return counts
}

async function runSimulator(mode: DialogMode, screen: RunScreen): Promise<RunSummary> {
  const { log, setPhase, setProgress, addResult } = screen
  setPhase('Simulator')
  log('system', '🤖 Starting Simulator — full customer journey...', 'running')
  const start = mode === 'both' ? HALF.start : START
  setProgress(start)
  const { results, defects, summary } = await runSuite().catch((error) => {
    log('simulator', `❌ Simulator failed: ${failureText(error)}`, 'fail')
    throw error
  })
  for (const [at, result] of results.entries()) {
    const { module, status, test_name, actual_result } = result
    log(module || 'test', `${signOf(status)} ${test_name}: ${actual_result || status}`, status)
    addResult(result)
    // HALF.end serves as a width here. In a run of both with three results, the first sets 50 + 45
    // × 1 / 3 = 65 and the last 95.
    setProgress(start + (HALF.end * (at + 1)) / results.length)
    await pause(RESULT_MS)
  }
  if (defects.length > 0) log('system', `🐛 ${defects.length} defect(s) found:`, 'warn')
  for (const { severity, module, issue, auto_fixed } of defects) {
    const found = `[${severity}] ${module}: ${issue}`
    log('defect', auto_fixed ? `${found} [AUTO-FIXED]` : found, auto_fixed ? 'fix' : 'fail')
  }
  // These figures are the server's own and are not counted from the results above.
  const { pass, fail, warnings, score, coverage_pct } = summary
  log(
    'simulator',
    `Simulator complete — Score: ${score}/100, ${pass} pass, ${fail} fail, Coverage: ${coverage_pct}%`,
    'pass',
  )
  return { pass, fail, warn: warnings, score }
}
