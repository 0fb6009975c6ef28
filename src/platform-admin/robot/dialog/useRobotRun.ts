/*
 * Holds the state of a run for the dialog and offers functions to start and to clear it. Starting
 * empties the state and hands runRobotTest a screen that writes into it; the end brings a summary
 * or a failure, and then the running flag and the phase are reset. Additions build on the present
 * state, not on the rendered one, since a run outlives the render that began it.
 */
import { useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import type { SuiteResult } from '../robotFunctions'
import { type DialogMode, type RunScreen, type RunSummary, runRobotTest } from './robotRun'

export interface LogEntry {
  /**
   * Counted from 1 within one log, which makes it a fit key for the rows of RunLog.
   */
  id: number
  time: string
  module: string
  message: string
  status: string
}

interface RunState {
  isRunning: boolean
  log: readonly LogEntry[]
  results: readonly SuiteResult[]
  phase: string
  progress: number
  summary: RunSummary | null
  /** Why the last run came to no end. */
  failure: string | null
}

const BEFORE: RunState = {
  isRunning: false,
  log: [],
  results: [],
  phase: '',
  progress: 0,
  summary: null,
  failure: null,
}

const clock = () => new Date().toLocaleTimeString('en-ZA', { hour12: false })

/** A run of the robot as the dialog shows it, line by line. */
export function useRobotRun(onComplete: () => void) {
  const [state, setState] = useState(BEFORE)
  const change = (changes: Partial<RunState>) => setState((now) => ({ ...now, ...changes }))

  // Made anew at each render, while a run keeps the one it began with. That works because the
  // setters are given functions of the present state.
  const screen: RunScreen = {
    log: (module, message, status = 'info') =>
      setState((now) => ({
        ...now,
        log: [...now.log, { id: now.log.length + 1, time: clock(), module, message, status }],
      })),
    setPhase: (phase) => change({ phase }),
    setProgress: (progress) => change({ progress }),
    addResult: (result) => setState((now) => ({ ...now, results: [...now.results, result] })),
  }

  async function start(mode: DialogMode) {
    setState({ ...BEFORE, isRunning: true })
    try {
      const summary = await runRobotTest(mode, screen)
      change({ summary })
      notify.success(`Robot Test complete — Score: ${summary.score}/100`, {
        description: `${summary.pass} passed, ${summary.fail} failed, ${summary.warn} warnings`,
      })
      // Still inside the try, so an error that this call throws is shown as a failed run.
      onComplete()
    } catch (error) {
      const failure = failureText(error)
      // Comes after the failed part's own line, so such a failure stands in the log twice: once by
      // part, once as the end of the run.
      screen.log('system', `💥 Fatal error: ${failure}`, 'fail')
      change({ failure })
      notify.error('Robot Test failed', { description: failure })
    } finally {
      // Log, results and progress stay, so that a finished run can still be read.
      change({ isRunning: false, phase: '' })
    }
  }

  return { ...state, start, clear: () => setState(BEFORE) }
}
