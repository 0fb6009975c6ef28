/*
 * Joins the fixed list of modules with the results so far, giving one state for each listed module
 * in the order of that list. Results for a module outside the list are dropped.
 */
import { groupBy } from '@/shared/groupBy'
import { ROBOT_MODULES, type RobotModule } from '@/shared/robotModules'
import type { SuiteResult } from '../robotFunctions'
import { countOf } from '../runs'

export interface ModuleState extends RobotModule {
  status: 'waiting' | 'running' | 'pass' | 'fail' | 'warn' | 'untested'
  testCount: number
  passCount: number
}

type Tested = Pick<SuiteResult, 'module' | 'status'>

/** What the results so far say of each module. Once the run has ended, nothing waits any more. */
export function moduleStates(
  results: readonly Tested[],
  { activeModule, isOver }: { activeModule: string; isOver: boolean },
): ModuleState[] {
  const byModule = groupBy(results, ({ module }) => module)
  return ROBOT_MODULES.map((row) => {
    // A module without results gets an empty list, so its counts are 0 and its outcome is left
    // open for the caller to name.
    const tests = byModule.get(row.module) ?? []
    return {
      ...row,
      status:
        row.module === activeModule ? 'running' : (outcomeOf(tests) ?? (isOver ? 'untested' : 'waiting')),
      testCount: tests.length,
      passCount: countOf(tests, 'pass'),
    }
  })
}

function outcomeOf(tests: readonly Tested[]): ModuleState['status'] | undefined {
  // Undefined rather than a status, as only the caller knows whether the run is over.
  if (tests.length === 0) return
  // The worst result decides: 8 passes, 1 warning and 1 failure make a fail.
  if (countOf(tests, 'fail') > 0) return 'fail'
  return countOf(tests, 'warning') > 0 ? 'warn' : 'pass'
}
