/*
 * Tests the dialog's run and the visual replay with server functions replaced by a table of
 * prepared replies. A test fills in the replies it needs, lets fake timers pass the pauses, and
 * checks the summary or what the shared screen noted down. Table, notes and timers are reset after
 * each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { runRobotTest } from './dialog/robotRun'
import { runVisually } from './visual/visualRun'

/**
 * A function without a reply here throws, which is how a test makes a part of the run fail.
 */
const functions = vi.hoisted(() => ({}) as Record<string, unknown>)
vi.mock('@/core/serverFunctions', async (original) => ({
  ...(await original<object>()),
  callServerFunction: async (name: string) => {
    if (!functions[name]) throw new Error(`${name} is away`)
    return functions[name]
  },
}))

/**
 * audit('PASS', 'SKIP') gives the keys 00_no_loose_rows and 01_no_loose_rows; the index keeps
 * equal names apart.
 */
const audit = (...outcomes: string[]) => ({
  test_results: Object.fromEntries(
    outcomes.map((status, at) => [`0${at}_no_loose_rows`, { status, details: 'none' }]),
  ),
  defect_register: [],
})

const result = (module: string, status: string) => ({
  module,
  status,
  test_name: 'A sale',
  expected_result: 'R115.00',
  actual_result: 'R115.00',
})
/**
 * Claims 4 passes where the suite below has three results, so a test can tell whether a figure was
 * handed on or counted.
 */
const summary = { pass: 4, fail: 1, warnings: 0, score: 80, coverage_pct: 3 }
const suite = {
  run_id: 'run',
  results: [result('workflow_sale', 'pass'), result('schema_audit', 'fix'), result('workflow_sale', 'fail')],
  defects: [],
  summary,
}

const told: string[] = []
/**
 * Serves both runners: setRoute and setTotal are no part of RunScreen and matter to the visual
 * replay.
 */
const screen = {
  log: (module: string, message: string) => told.push(`${module}: ${message}`),
  setPhase: (phase: string) => told.push(phase),
  setProgress: () => {},
  setRoute: (route: string) => told.push(route),
  setTotal: () => {},
  addResult: ({ status }: { status: string }) => told.push(status),
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  // Emptied in place, because the screen above keeps writing to this same array.
  told.length = 0
  for (const name of Object.keys(functions)) delete functions[name]
})

it.each([
  ['db_test', ['PASS', 'SKIP'], { pass: 1, fail: 0, warn: 1, score: 100 }],
  ['db_test', ['FAIL', 'FAIL', 'FAIL', 'PASS'], { pass: 1, fail: 3, warn: 0, score: 70 }],
  ['db_test', Array(11).fill('FAIL'), { pass: 0, fail: 11, warn: 0, score: 0 }],
  ['simulator', [], { pass: 4, fail: 1, warn: 0, score: 80 }],
  // The audit only adds to the counts.
  ['both', ['FAIL'], { pass: 4, fail: 2, warn: 0, score: 80 }],
] as const)('a run of %s whose audit says %j comes to %j', async (mode, outcomes, expected) => {
  Object.assign(functions, { 'run-qa-suite': audit(...outcomes), 'run-robot-test': suite })
  // Not awaited yet: the run hangs on fake timers, which have to be advanced first.
  const run = runRobotTest(mode, screen)
  await vi.runAllTimersAsync()
  expect(await run).toEqual(expected)
})

it.each(['db_test', 'both'] as const)(
  'a run of %s has no score when a part of it was never run',
  async (mode) => {
    // With the audit answered, it is the simulator that fails in a run of both; in 'db_test' the
    // audit itself does.
    if (mode === 'both') functions['run-qa-suite'] = audit('PASS')
    await expect(runRobotTest(mode, screen)).rejects.toThrow('is away')
    // The failed part's line is the last one told, so no line about completion follows. The
    // capital comes from failureText.
    expect(told.at(-1)).toMatch(/failed: Run-.* is away/)
  },
)

it('replays a run by the steps of the day, and says when its report could not be written', async () => {
  // With 0 passes in the summary, the 2 expected below must be counted from the results: one pass
  // and one fix. No reply is set for the report, so it comes out as null.
  functions['run-robot-test'] = { ...suite, summary: { ...summary, pass: 0 } }
  const run = runVisually(screen, new AbortController().signal)
  await vi.runAllTimersAsync()
  expect(await run).toMatchObject({ summary: { pass: 2, fail: 1, score: 80 }, report: null })
  expect(told.slice(1, -2)).toEqual([
    ...['🛒 POS Sales & Payments', '/pos', 'pass'],
    ...['🔍 Schema Audit', '/dashboard', 'fix'],
    ...['🛒 POS Sales & Payments', '/pos', 'fail'],
    '📄 Generating audit report...',
  ])
  // The missing report ends the replay with a bare 'fail', the form in which this screen notes a
  // result.
  expect(told.at(-1)).toBe('fail')
})

it('takes no time for what nobody looks at any more', async () => {
  // No timers are advanced here, so the replay can only resolve if the aborted signal ends its
  // pauses at once.
  functions['run-robot-test'] = suite
  await expect(runVisually(screen, AbortSignal.abort())).resolves.toMatchObject({ summary: { score: 80 } })
})
