import { callServerFunction, type FunctionInput, ServerFunctionError } from '@/core/serverFunctions'
import type { OwnLine } from '@/core/support/ownLine'

type Request = FunctionInput<'support-session'>

const ANSWER_LIMIT_MS = 10_000
const TRY_AGAIN_MS = 10_000
/** Stands while a session runs: a page that begins with it was closed in the middle of one. */
const RUNNING_KEY = 'tillora.supportSession'

const ask = (line: OwnLine, request: Omit<Request, keyof OwnLine['identity']>) =>
  callServerFunction(
    'support-session',
    { ...line.identity, ...request },
    { timeoutMs: ANSWER_LIMIT_MS, mustConfirm: true },
  )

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
  remember(true)
  return true
}

export function endSession(
  line: OwnLine,
  sessionId: string,
  outcome: Request['outcome'],
  reason: string,
): void {
  remember(false)
  void tell(line, { sessionId, step: 'end', outcome, reason })
}

/** What a page that was closed has left open. */
export function endLeftOver(line: OwnLine): void {
  try {
    if (!localStorage.getItem(RUNNING_KEY)) return
  } catch {
    return
  }
  remember(false)
  void tell(line, { step: 'restart' })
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

function remember(isRunning: boolean): void {
  try {
    if (isRunning) localStorage.setItem(RUNNING_KEY, '1')
    else localStorage.removeItem(RUNNING_KEY)
  } catch {
    // The agent's side ends a session too when this one stays away.
  }
}
