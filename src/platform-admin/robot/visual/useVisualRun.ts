/*
 * Holds the state of a visual run and gives `runVisually` a screen whose setters write into it.
 * `start` resets everything, waits for the whole replay and then stores the outcome or goes back
 * to the beginning. Leaving the page aborts the signal, which cuts the pauses short.
 */
import { useEffect, useRef, useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { runVisually, type VisualOutcome, type VisualResult, type VisualScreen } from './visualRun'

interface VisualState {
  isRunning: boolean
  phase: string
  route: string
  progress: number
  /** Null until the robot is back. */
  total: number | null
  results: readonly VisualResult[]
  outcome: VisualOutcome | null
}

/**
 * Start, failure and `clear` all go back to this, so a new field needs its first value here and
 * nowhere else.
 */
const BEFORE: VisualState = {
  isRunning: false,
  phase: '',
  route: '/dashboard',
  progress: 0,
  total: null,
  results: [],
  outcome: null,
}

const clock = () => new Date().toLocaleTimeString('en-ZA', { hour12: false })

export function useVisualRun(onComplete: () => void) {
  const [state, setState] = useState(BEFORE)
  // Builds on the newest state and not on the one from the render. The replay keeps calling the
  // setters of the render it was started in, and would otherwise undo its own earlier changes.
  const change = (changes: Partial<VisualState>) => setState((now) => ({ ...now, ...changes }))
  const watched = useRef<AbortController>(undefined)
  // Reads the ref at the moment of leaving, so it reaches the controller of the latest run.
  useEffect(() => () => watched.current?.abort(), [])

  const screen: VisualScreen = {
    setPhase: (phase) => change({ phase }),
    setRoute: (route) => change({ route }),
    setProgress: (progress) => change({ progress }),
    setTotal: (total) => change({ total }),
    // The time is that of showing the result, not of the test on the server.
    addResult: (result) =>
      setState((now) => ({ ...now, results: [...now.results, { ...result, time: clock() }] })),
  }

  async function start() {
    watched.current = new AbortController()
    setState({ ...BEFORE, isRunning: true })
    try {
      const outcome = await runVisually(screen, watched.current.signal)
      const { score, pass, fail } = outcome.summary
      change({ isRunning: false, phase: '', outcome })
      notify.success(`Full Simulation complete — Score: ${score}/100`, {
        description: `${pass} passed, ${fail} failed, ${outcome.defects.length} defects`,
      })
      onComplete()
    } catch (error) {
      setState(BEFORE)
      notify.error('Simulation failed to start', { description: failureText(error, 'Backend test failed') })
    }
  }

  return { ...state, start, clear: () => setState(BEFORE) }
}
