import { backendClient } from '@/core/backendClient'

/*
 * How devices tell each other of the branch's print jobs. Nothing depends on it: whoever heard nothing finds out when he
 * next looks. The channels are open to everybody who knows an id, so they carry none but those of printers.
 */

const CALL_LIMIT_MS = 3000

/** Tells tills that a printer which one of them reaches has been given jobs. */
export async function callTills(terminalIds: readonly string[], printerId: string): Promise<void> {
  await Promise.all(terminalIds.map((id) => send(`pos-cmd:${id}`, 'print-now', { printerId })))
}

const jobsOf = (branchId: string) => `print-jobs:${branchId}`

/** Tells the screens that show the branch's print jobs to read them again. */
export const tellJobsChanged = (branchId: string): Promise<void> => send(jobsOf(branchId), 'changed', {})

async function send(topic: string, event: string, payload: object): Promise<void> {
  const channel = backendClient.channel(topic)
  try {
    await channel.httpSend(event, payload, { timeout: CALL_LIMIT_MS })
  } catch (error) {
    console.warn(`[printQueue] nobody heard "${event}"`, error)
  } finally {
    if (!listeners.has(topic)) void backendClient.removeChannel(channel)
  }
}

/** A client has one channel of each name, whoever of the page listens to it. */
const listeners = new Map<string, Set<() => void>>()

/** Calls the listener when slips of the branch failed, were begun again or were cancelled. Returns what ends it. */
export function onPrintJobsChanged(branchId: string, listener: () => void): () => void {
  const topic = jobsOf(branchId)
  const own = listeners.get(topic) ?? new Set()
  own.add(listener)
  const channel = backendClient.channel(topic)
  if (!listeners.has(topic)) {
    listeners.set(topic, own)
    channel
      .on('broadcast', { event: 'changed' }, () => {
        for (const tell of own) tell()
      })
      .subscribe()
  }
  return () => {
    own.delete(listener)
    if (own.size > 0 || listeners.get(topic) !== own) return
    listeners.delete(topic)
    void backendClient.removeChannel(channel)
  }
}
