import { callServerFunction, type FunctionInput, ServerFunctionError } from '@/core/serverFunctions'
import type { OwnLine } from '@/core/support/ownLine'

type Request = FunctionInput<'support-session'>

const ANSWER_LIMIT_MS = 10_000
const TRY_AGAIN_MS = 10_000
/**
 * Each session that runs has an entry in the browser's store, with its screen, and its window holds a lock of that name. An
 * entry that nobody holds was left by a page that was closed in the middle.
 */
const RUNNING = 'tillora.supportSession.'
/** By session, of this window. */
const releases = new Map<string, () => void>()

const ask = (line: OwnLine, request: Omit<Request, keyof OwnLine['identity']>) => {
  const { forSupport: _, ...identity } = line.identity
  return callServerFunction(
    'support-session',
    { ...identity, ...request },
    { timeoutMs: ANSWER_LIMIT_MS, mustConfirm: true },
  )
}

/** What has just been asked of this screen. Null when it is over, or was never asked of it. */
export async function lookAtRequest(line: OwnLine, sessionId: string) {
  try {
    return (await ask(line, { sessionId, step: 'look' })).session
  } catch (error) {
    console.warn('[remote support] a request is left alone:', (error as Error).message)
    return null
  }
}

/**
 * False when the agent has left or has waited for too long, and when another window of this screen was faster: then there
 * is nothing to end.
 */
export async function startSession(line: OwnLine, sessionId: string): Promise<boolean> {
  try {
    await ask(line, { sessionId, step: 'start' })
  } catch (error) {
    if (error instanceof ServerFunctionError && error.reply.code === 'CHANGED') return false
    throw error
  }
  remember(line, sessionId)
  return true
}

export function endSession(
  line: OwnLine,
  sessionId: string,
  outcome: Request['outcome'],
  reason: string,
): void {
  forget(sessionId)
  void tell(line, { sessionId, step: 'end', outcome, reason })
}

/** What a page that was closed has left open. Another window of this screen may still be seen. */
export async function endLeftOver(line: OwnLine): Promise<void> {
  for (const name of entriesOf(line)) {
    const endIt = () => endSession(line, name.slice(RUNNING.length), 'ended', 'device_restarted')
    if (navigator.locks) await navigator.locks.request(name, { ifAvailable: true }, (lock) => lock && endIt())
    else endIt()
  }
}

/** An end is told as soon as there is a line again. */
async function tell(line: OwnLine, request: Parameters<typeof ask>[1]): Promise<void> {
  try {
    await ask(line, request)
  } catch (error) {
    const mayHelp = error instanceof ServerFunctionError && error.kind === 'connection'
    if (mayHelp) setTimeout(tell, TRY_AGAIN_MS, line, request)
    else console.warn('[remote support] the end of a session was refused:', (error as Error).message)
  }
}

function entriesOf(line: OwnLine): string[] {
  try {
    const names = Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at)!)
    return names.filter(
      (name) => name.startsWith(RUNNING) && localStorage.getItem(name) === line.screenRequests,
    )
  } catch {
    return []
  }
}

function remember(line: OwnLine, sessionId: string): void {
  const name = RUNNING + sessionId
  const held = new Promise<void>((release) => releases.set(sessionId, release))
  void navigator.locks?.request(name, () => held)
  try {
    localStorage.setItem(name, line.screenRequests)
  } catch {
    // The agent's side ends a session too when this one stays away.
  }
}

function forget(sessionId: string): void {
  releases.get(sessionId)?.()
  releases.delete(sessionId)
  try {
    localStorage.removeItem(RUNNING + sessionId)
  } catch {
    // Nothing was written there either.
  }
}
