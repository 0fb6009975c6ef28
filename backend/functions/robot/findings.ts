import { ROBOT_MODULE_NAMES, ROBOT_MODULES } from '../../../src/shared/robotModules'

export type Status = 'pass' | 'fail' | 'warning' | 'fix'
export type Severity = 'critical' | 'high' | 'medium' | 'low'

export interface Result {
  module: string
  test_name: string
  status: Status
  expected_result: string
  actual_result: string
  error_log: string | null
}

export interface Defect {
  severity: Severity
  module: string
  issue: string
  root_cause: string | null
  proposed_fix: string | null
  route: string | null
  status: 'open' | 'fixed'
  auto_fixed: boolean
}

/** What a test adds to a defect that nobody could read from its two figures. */
export interface Blame {
  severity?: Severity
  rootCause?: string | null
  proposedFix?: string
}

export const AUTO_FIX = 'auto_fix'
export const RETEST = 'auto_fix_retest'

/** What the robot has tried so far, and what it found. */
export class Findings {
  readonly results: Result[] = []
  readonly defects: Defect[] = []

  add(module: string, test_name: string, expected: unknown, actual: unknown, blame: Blame = {}): boolean {
    const [expected_result, actual_result] = [textOf(expected), textOf(actual)]
    const isRight = expected_result === actual_result
    this.results.push({
      module,
      test_name,
      status: isRight ? 'pass' : 'fail',
      expected_result,
      actual_result,
      error_log: isRight ? null : (blame.rootCause ?? null),
    })
    if (!isRight) {
      const issue = `${test_name}: expected ${expected_result}, found ${actual_result}`
      this.blame(module, issue, blame)
    }
    return isRight
  }

  /** Something went wrong on the way to an answer. */
  fail(module: string, test_name: string, error: unknown, blame: Blame = {}): void {
    const message = error instanceof Error ? error.message : String(error)
    this.results.push({
      module,
      test_name,
      status: 'fail',
      expected_result: 'The backend does it',
      actual_result: message,
      error_log: (error instanceof Error && error.stack) || message,
    })
    this.blame(module, `${test_name}: ${message}`, { rootCause: message, ...blame })
  }

  warn(module: string, test_name: string, expected_result: string, actual_result: string): void {
    this.results.push({
      module,
      test_name,
      status: 'warning',
      expected_result,
      actual_result,
      error_log: null,
    })
  }

  /** The robot has put it right, and looked again. */
  fixed(module: string, test_name: string, found: string, fix: string, after: string): void {
    const isRight = after === 'none'
    const [expected_result, error_log] = ['none', null]
    this.results.push(
      {
        module,
        test_name,
        status: isRight ? 'fix' : 'fail',
        expected_result,
        actual_result: found,
        error_log,
      },
      {
        module: AUTO_FIX,
        test_name: fix,
        status: isRight ? 'fix' : 'fail',
        expected_result,
        actual_result: after,
        error_log,
      },
      {
        module: RETEST,
        test_name,
        status: isRight ? 'pass' : 'fail',
        expected_result,
        actual_result: after,
        error_log,
      },
    )
    this.blame(module, `${test_name}: ${found}`, { severity: 'high', proposedFix: fix })
    if (isRight) Object.assign(this.defects.at(-1)!, { status: 'fixed', auto_fixed: true })
  }

  private blame(module: string, issue: string, { severity = 'high', rootCause, proposedFix }: Blame): void {
    this.defects.push({
      severity,
      module,
      issue,
      root_cause: rootCause ?? null,
      proposed_fix: proposedFix ?? null,
      route: ROBOT_MODULES.find((row) => row.module === module)?.route ?? null,
      status: 'open',
      auto_fixed: false,
    })
  }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))

/** A defect that stops business leaves no run in a better colour than red. */
const BEST_SCORE_WITH_CRITICAL = 69

export function summaryOf({ results, defects }: Pick<Findings, 'results' | 'defects'>) {
  const count = (status: Status) => results.filter((result) => result.status === status).length
  const retests = results.filter(({ module }) => module === RETEST)
  const passed = count('pass') + count('fix')
  const share = results.length ? Math.round((passed / results.length) * 100) : 0
  // Rounding must not say that nothing failed.
  const score = passed < results.length ? Math.min(share, 99) : share
  const critical = defects.filter(({ severity, auto_fixed }) => severity === 'critical' && !auto_fixed).length
  const modules = new Set(results.map(({ module }) => module))
  const covered = ROBOT_MODULE_NAMES.filter((module) => modules.has(module)).length
  return {
    pass: count('pass'),
    fail: count('fail'),
    warnings: count('warning'),
    score: critical ? Math.min(score, BEST_SCORE_WITH_CRITICAL) : score,
    coverage_pct: Math.round((covered / ROBOT_MODULE_NAMES.length) * 100),
    critical,
    fixes_applied: defects.filter(({ auto_fixed }) => auto_fixed).length,
    fixes_manual: defects.filter(({ auto_fixed }) => !auto_fixed).length,
    retest_count: retests.length,
    retest_pass: retests.filter(({ status }) => status === 'pass').length,
  }
}
