import { useSyncExternalStore } from 'react'
import { probeConnectivity } from './connectivity'

const PROBE_EVERY_MS = 30_000
const PROBE_LIMIT_MS = 8_000

/** One answer for all: a sign that says "connected" beside one that says "offline" is believed by nobody. */
let online = true
let isProbing = false
let timer: ReturnType<typeof setInterval> | undefined
const listeners = new Set<() => void>()

async function update(): Promise<void> {
  if (isProbing) return
  isProbing = true
  const answer = await probeConnectivity({ timeoutMs: PROBE_LIMIT_MS }).finally(() => {
    isProbing = false
  })
  // The line may have gone while the probe ran.
  const isOnline = answer && navigator.onLine
  if (isOnline === online) return
  online = isOnline
  for (const listener of listeners) listener()
}

function watch(listener: () => void): () => void {
  if (listeners.size === 0) {
    timer = setInterval(update, PROBE_EVERY_MS)
    window.addEventListener('online', update)
    window.addEventListener('offline', update)
  }
  listeners.add(listener)
  void update()
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    clearInterval(timer)
    window.removeEventListener('online', update)
    window.removeEventListener('offline', update)
  }
}

/** Whether the device has a line, found out anew every half minute and whenever the browser notices a change. */
export const useOnline = (): boolean => useSyncExternalStore(watch, () => online)
