import { useQueryClient } from '@tanstack/react-query'
import { useSyncExternalStore } from 'react'
import { reportError } from '@/core/errors/errorReporter'
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { REFRESH } from './academyAdmin'

export type RefreshMode = 'rewrite' | 'missing'
type Reply = FunctionReply<'academy-bulk-refresh'>
export type RefreshResult = Reply['results'][number]

const RUNS = {
  rewrite: { call: 'academy-bulk-refresh', done: 'All articles rewritten' },
  missing: { call: 'academy-add-missing', done: 'Missing articles added' },
} as const

const BATCH = 5
/** Whatever the backend answers, a run ends. */
const MOST_CALLS = 100
const PAUSE_MS = 800
/** A model writes some articles at once, for a minute or two. */
const PATIENCE_MS = 120_000

export interface RefreshRun {
  /** Null when it has ended. */
  mode: RefreshMode | null
  processed: number
  total: number
  results: readonly RefreshResult[]
}

/** Outside React: a run goes on while its operator looks at another page, and there is never a second one. */
let run: RefreshRun = { mode: null, processed: 0, total: 0, results: [] }
const listeners = new Set<() => void>()

function show(changes: Partial<RefreshRun>) {
  run = { ...run, ...changes }
  for (const listener of listeners) listener()
}

export const useRefreshRun = (): RefreshRun =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    () => run,
  )

export const countOf = (results: readonly RefreshResult[], ...wanted: RefreshResult['status'][]): number =>
  results.filter(({ status }) => wanted.includes(status)).length

/** Has articles written until none is left. True when all that the run covers was looked at. */
async function refreshAll(mode: RefreshMode, pauseMs: number): Promise<boolean> {
  let offset = 0
  for (let calls = 1; ; calls++) {
    const reply: Partial<Reply> = await callServerFunction(
      RUNS[mode].call,
      { batch_size: BATCH, offset },
      { timeoutMs: PATIENCE_MS, fallback: 'Refresh failed' },
    )
    const { total = run.total, results = [], done, next_offset: next } = reply
    show({ total, processed: offset + results.length, results: [...run.results, ...results] })
    if (done || next == null) return true
    if (calls === MOST_CALLS) return false
    offset = next
    await new Promise((resume) => setTimeout(resume, pauseMs))
  }
}

export async function refreshContent(mode: RefreshMode, pauseMs = PAUSE_MS): Promise<void> {
  if (run.mode) return
  show({ mode, processed: 0, total: 0, results: [] })
  try {
    const isWhole = await refreshAll(mode, pauseMs)
    const failed = countOf(run.results, 'error')
    if (isWhole && failed === 0) notify.success(RUNS[mode].done)
    else {
      const done = countOf(run.results, 'ok', 'created')
      notify.warning('Not all articles were written', {
        description: `${done} of ${run.total} written, ${failed} failed.`,
      })
    }
  } catch (error) {
    void reportError(error, 'ACADEMY_REFRESH', { mode }, 'medium')
    notify.error(failureText(error, 'Refresh failed'))
  } finally {
    show({ mode: null })
  }
}

/** The lists are read again also after a run that broke off: what it had written by then stays. */
export function useContentRefresh() {
  const client = useQueryClient()
  return async (mode: RefreshMode) => {
    await refreshContent(mode)
    for (const key of REFRESH) void client.invalidateQueries({ queryKey: [key] })
  }
}
