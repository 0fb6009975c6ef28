/*
 * Reads the stored runs of the robot and judges their rows. One query lists the newest runs, the
 * other fetches the results and defects of a single run, which findingsOf then sorts into groups.
 * The remaining functions are pure and work on rows already loaded. A mended test counts as passed
 * in the pass rate, but countOf and signOf go by the exact status.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'

export type RobotRun = Row<'robot_test_runs'>
export type RobotResult = Row<'robot_test_results'>
export type RobotDefect = Row<'robot_test_defects'>

/**
 * Older runs are stored but not listed.
 */
const RUNS_LISTED = 20

export const robotRuns = queryOptions({
  queryKey: ['robot_test_runs'],
  async queryFn() {
    const { data } = await backendClient
      .from('robot_test_runs')
      .select()
      .order('started_at', { ascending: false })
      .limit(RUNS_LISTED)
      .throwOnError()
    return data
  },
})

export interface RunRows {
  results: RobotResult[]
  defects: RobotDefect[]
}

export const rowsOfRun = (runId: string) =>
  queryOptions({
    queryKey: ['robot_test_results', runId],
    async queryFn(): Promise<RunRows> {
      // Read side by side, and an error in either fails the whole query. Both orders end with the
      // id: without a tie-breaker, rows of equal rank could change places between two pages, and
      // one might be read twice or not at all.
      const [results, defects] = await Promise.all([
        readAllPages((from, to) =>
          backendClient
            .from('robot_test_results')
            .select()
            .eq('run_id', runId)
            .order('module')
            .order('created_at')
            .order('id')
            .range(from, to),
        ),
        readAllPages((from, to) =>
          backendClient
            .from('robot_test_defects')
            .select()
            .eq('run_id', runId)
            .order('severity')
            .order('id')
            .range(from, to),
        ),
      ])
      return { results, defects }
    },
    // A stored run doesn't change any more.
    staleTime: Number.POSITIVE_INFINITY,
  })

/**
 * Asks for no more than the status, so that rows which were never stored can be judged as well.
 */
type Tested = Pick<RobotResult, 'status'>

/** A test whose fault was mended on the way has passed. */
export const isPassed = ({ status }: Tested): boolean => status === 'pass' || status === 'fix'

/**
 * Here 'pass' leaves out mended tests. Of one pass, one fix and one fail it counts 1, whereas
 * passRate gives 67.
 */
export const countOf = (results: readonly Tested[], status: string): number =>
  results.filter((result) => result.status === status).length

/**
 * Whatever is missing here gets the warning sign, 'fix' and null included.
 */
const SIGNS: Partial<Record<string, string>> = { pass: '✅', fail: '❌' }

/** A result's state in text. */
export const signOf = (status: string | null): string => SIGNS[status ?? ''] ?? '⚠️'

/** In whole percent. */
export const passRate = (results: readonly Tested[]): number =>
  results.length === 0 ? 0 : Math.round((results.filter(isPassed).length / results.length) * 100)

/**
 * The module name by which the repeated tests are told from the other results.
 */
const RETEST = 'auto_fix_retest'

export interface Findings {
  fixed: RobotDefect[]
  retests: RobotResult[]
  open: RobotDefect[]
}

/**
 * The groups need not cover all defects: one with the status 'fixed' that was not mended
 * automatically is in neither list.
 */
export const findingsOf = ({ results, defects }: RunRows): Findings => ({
  fixed: defects.filter(({ auto_fixed }) => auto_fixed),
  retests: results.filter(({ module }) => module === RETEST),
  open: defects.filter(({ auto_fixed, status }) => !auto_fixed && status !== 'fixed'),
})

/**
 * The position is the rank, from 0 for critical to 3 for low.
 */
const SEVERITIES = ['critical', 'high', 'medium', 'low']
/**
 * Has to stay above the highest position in the list.
 */
const LAST = 9

export function severityRank(severity: string | null): number {
  // An unknown or null severity gives -1, which would sort before critical; it is sent to the end
  // instead.
  const rank = SEVERITIES.indexOf(severity ?? '')
  return rank < 0 ? LAST : rank
}

/** Nothing to see to: neither a fault nor a warning, so that "all passed" may be said. */
export const isClean = ({ fail_count, warning_count, critical_count }: RobotRun): boolean =>
  fail_count + warning_count + critical_count === 0
