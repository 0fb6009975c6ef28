/*
 * Turns one run of the test robot, with its results and defects, into lines of plain text that are
 * joined at the end. Defects are first parted into repaired and open ones and the retests picked
 * out; each group then becomes a section, which disappears with its heading when the group is
 * empty. Nothing is fetched or stored here.
 */
import { MONTHS } from './officeText'
import { sastClock } from './tradingDay'

/** As `robot_test_runs` and its two lists hold them. */
export interface RobotReportRun {
  started_at: string | null
  mode: string | null
  stability_score: number | null
  pass_count: number
  fail_count: number
  warning_count: number
}

export interface RobotReportResult {
  module: string | null
  test_name: string | null
  status: string | null
  expected_result: string | null
  actual_result: string | null
}

export interface RobotReportDefect {
  severity: string | null
  module: string | null
  issue: string | null
  root_cause: string | null
  proposed_fix: string | null
  status: string
  auto_fixed: boolean
}

const HEAD = '═'.repeat(51)
const RULE = '─'.repeat(51)

/**
 * Any other status, null included, gets the warning sign where this is read.
 */
const SIGNS: Record<string, string> = { pass: '✅', fail: '❌' }

const section = (title: string, lines: string[]) => (lines.length ? [RULE, `  ${title}`, RULE, ...lines] : [])

function moment(at: string): string {
  const clock = sastClock(at)
  // The clock text is cut by position: `2024-03-02` in front, the time from the twelfth character
  // on. Months count from 1 there and from 0 in `MONTHS`, so `03` reads entry 2.
  const [year, month, date] = clock.slice(0, 10).split('-')
  return `${date} ${MONTHS[Number(month) - 1]} ${year} ${clock.slice(11, 19)}`
}

/** What a run of the test robot has found, as a text file. */
export function robotReport(
  run: RobotReportRun,
  results: readonly RobotReportResult[],
  defects: readonly RobotReportDefect[],
  now = new Date(),
): string {
  const fixed = defects.filter(({ auto_fixed }) => auto_fixed)
  // A defect that somebody else has set to `fixed` is in neither list: not repaired by the robot,
  // and no longer open.
  const open = defects.filter(({ auto_fixed, status }) => !auto_fixed && status !== 'fixed')
  const retests = results.filter(({ module }) => module === 'auto_fix_retest')
  const severity = ({ severity }: RobotReportDefect) => `[${(severity ?? '').toUpperCase()}]`
  const counts = `Pass: ${run.pass_count} | Fail: ${run.fail_count} | Warn: ${run.warning_count}`
  // The total counts the rows handed in, retests among them, while pass, fail and warn are the
  // sums kept with the run.
  return [
    HEAD,
    `${' '.repeat(11)}ROBOT TEST AUDIT REPORT`,
    HEAD,
    '',
    `Date: ${run.started_at ? moment(run.started_at) : 'N/A'}`,
    `Mode: ${run.mode || 'N/A'}`,
    `Score: ${run.stability_score ?? 0}/100`,
    `Total: ${results.length} | ${counts}`,
    '',
    ...section(
      'AUTO-FIXED ISSUES',
      fixed.flatMap((defect, at) => [
        `${at + 1}. ${severity(defect)} ${defect.module}`,
        `   Issue: ${defect.issue}`,
        `   Root Cause: ${defect.root_cause || 'Auto-detected'}`,
        `   Fix Applied: ${defect.proposed_fix || 'Auto-fix'}`,
        '   Status: ✅ FIXED & VERIFIED',
        '',
      ]),
    ),
    ...section(
      'CASCADING RE-TEST RESULTS',
      retests.flatMap(({ status, test_name, expected_result, actual_result }, at) => [
        `${SIGNS[status ?? ''] ?? '⚠️'} ${test_name}`,
        `   Expected: ${expected_result || 'N/A'}`,
        `   Actual: ${actual_result || 'N/A'}`,
        ...(at === retests.length - 1 ? [''] : []),
      ]),
    ),
    ...section(
      'OPEN DEFECTS (Require Manual Attention)',
      open.flatMap((defect, at) => [
        `${at + 1}. ${severity(defect)} ${defect.module}: ${defect.issue}`,
        `   Root Cause: ${defect.root_cause || 'Requires investigation'}`,
        `   Proposed Fix: ${defect.proposed_fix || 'No fix suggested'}`,
        '',
      ]),
    ),
    RULE,
    `Report generated: ${now.toISOString()}`,
  ].join('\n')
}
