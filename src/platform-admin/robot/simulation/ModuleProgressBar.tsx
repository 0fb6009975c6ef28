/*
 * Counts the modules by status and draws the counts twice: in words and signs, and as a bar in
 * three parts. The bar is hidden from screen readers, since the line above already gives the
 * figures.
 */
import { ResultSign } from '../RunSigns'
import type { ModuleState } from './moduleStates'

/**
 * A module that is waiting, running or untested is not completed, so it adds nothing to the count
 * or the bar.
 */
const DONE = ['pass', 'fail', 'warn']

export function ModuleProgressBar({ modules }: { modules: readonly ModuleState[] }) {
  const total = modules.length
  const done = modules.filter(({ status }) => DONE.includes(status)).length
  const passed = modules.filter(({ status }) => status === 'pass').length
  const failed = modules.filter(({ status }) => status === 'fail').length
  const untested = modules.filter(({ status }) => status === 'untested').length
  // Each part is measured against all modules, not the completed ones: 5 passed of 20 fill 25%,
  // and what is unfinished stays as bare track.
  const width = (part: number) => ({ width: `${(part / total) * 100}%` })
  return (
    <div className="grid gap-1.5">
      <p className="flex items-center gap-3 tabular-nums">
        <span className="grow">
          {done}/{total} modules completed
          {untested > 0 && `, ${untested} not tested`}
        </span>
        <span className="flex items-center gap-1">
          <ResultSign status="pass" /> {passed}
        </span>
        {failed > 0 && (
          <span className="flex items-center gap-1">
            <ResultSign status="fail" /> {failed}
          </span>
        )}
      </p>
      <div aria-hidden className="flex h-2 overflow-hidden rounded-full bg-muted">
        <div className="bg-success" style={width(passed)} />
        <div className="bg-destructive" style={width(failed)} />
        <div className="bg-warning" style={width(done - passed - failed)} />
      </div>
    </div>
  )
}
