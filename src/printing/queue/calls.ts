import { backendClient } from '@/core/backendClient'

/** A client has one channel of each name, whoever of the page listens to it. */
const listeners = new Map<string, Set<() => void>>()

/**
 * Calls the listener when slips of the branch failed, were begun again or were cancelled, and when his line is back: nobody
 * repeats what was said meanwhile. Returns what ends it.
 */
export function onPrintJobsChanged(branchId: string, listener: () => void): () => void {
  const topic = `print-jobs:${branchId}`
  const own = listeners.get(topic) ?? new Set()
  own.add(listener)
  const channel = backendClient.channel(topic)
  if (!listeners.has(topic)) {
    listeners.set(topic, own)
    const changed = () => {
      for (const tell of own) tell()
    }
    channel
      .on('broadcast', { event: 'changed' }, changed)
      .subscribe((status) => status === 'SUBSCRIBED' && changed())
  }
  return () => {
    own.delete(listener)
    if (own.size > 0 || listeners.get(topic) !== own) return
    listeners.delete(topic)
    void backendClient.removeChannel(channel)
  }
}
