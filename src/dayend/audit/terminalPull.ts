import { backendClient } from '@/core/backendClient'
import { callTerminal } from '@/core/callTerminal'

/** Terminals in use report at least every few minutes, healthy ones that nobody uses more seldom. */
export const TERMINAL_ONLINE_WINDOW_MS = 15 * 60_000

/** A till that was offline all evening needs some seconds for its sales. */
const ANSWER_LIMIT_MS = 30_000
const LOOK_EVERY_MS = 1000

export interface PullableTerminal {
  id: string
  code: string
  lastSeen: number
  online: boolean
}

/** The active terminals of a branch that have ever been heard of. */
export async function readPullableTerminals(branchId: string): Promise<PullableTerminal[]> {
  const { data } = await backendClient
    .from('terminals')
    .select('id, terminal_code, last_activity, terminal_heartbeats(updated_at)')
    .eq('branch_id', branchId)
    .eq('is_active', true)
    .order('terminal_code')
    .throwOnError()
  return data.flatMap(({ id, terminal_code, last_activity, terminal_heartbeats }) => {
    const heard = [last_activity, ...[terminal_heartbeats].flat().map((beat) => beat?.updated_at)]
    const lastSeen = Math.max(...heard.flatMap((at) => (at ? [Date.parse(at)] : [])))
    if (!Number.isFinite(lastSeen)) return []
    return [{ id, code: terminal_code, lastSeen, online: Date.now() - lastSeen < TERMINAL_ONLINE_WINDOW_MS }]
  })
}

async function lastBeat(terminalId: string): Promise<string> {
  const { data } = await backendClient
    .from('terminal_heartbeats')
    .select('updated_at')
    .eq('terminal_id', terminalId)
    .maybeSingle()
    .throwOnError()
  return data?.updated_at ?? ''
}

/** How far it is, in per cent, and what is under way. */
export interface PullStep {
  done: number
  label: string
}

/** Nobody can tell how much waits on the till. */
const replaying = (waited: number): PullStep => ({
  done: Math.min(95, 30 + Math.round(waited * 65)),
  label: 'Terminal replaying queue…',
})

/** A till or a backend of an earlier release knows only the public channel. One after the other: both have one name. */
async function askToSync(terminalId: string, onStep: (step: PullStep) => void): Promise<void> {
  onStep({ done: 5, label: 'Opening channel…' })
  await callTerminal(terminalId, 'sync-now').catch((error) =>
    console.warn('The terminal was asked on its public channel only:', error),
  )
  onStep({ done: 20, label: 'Sending pull request…' })
  await callTerminal(terminalId, 'sync-now', false)
}

/**
 * Has a terminal send at once what waits on it. It says that it is alive when it has done so: true once that sign has
 * come, false where it doesn't in time.
 */
export async function pullFromTerminal(
  terminalId: string,
  waitMs = ANSWER_LIMIT_MS,
  onStep: (step: PullStep) => void = () => {},
): Promise<boolean> {
  const before = await lastBeat(terminalId)
  await askToSync(terminalId, onStep)
  for (const began = Date.now(); Date.now() < began + waitMs; ) {
    onStep(replaying((Date.now() - began) / waitMs))
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS))
    if ((await lastBeat(terminalId)) !== before) return true
  }
  return false
}
