import { backendClient } from '@/core/backendClient'
import { isCallerRefused } from '@/shared/failures/failures'
import { storedJson, storedList } from '@/shared/stored'
import type { HDCSession } from './historicalDayCapture'
import type { SyncCounts } from './queue/queueRecords'
import { getTerminalAuth } from './terminalAuth'
import { askTerminalProxy } from './terminalProxy'

/*
 * The backend's row of each capture session. Capturing never waits for it: what could not be written is kept here
 * and sent with everything else that waits on the device.
 */

const PENDING_KEY = 'tillora.hdc.pending.v1'
const LAST_ERROR_KEY = 'tillora.hdc.lastError.v1'

/** A manager waits for it at the till. What takes longer is sent later. */
const ANSWER_LIMIT_MS = 5_000

type AuditOp = 'start' | 'end'

export interface HDCPendingOp {
  op: AuditOp
  /** Failed so far. */
  attempts: number
  last_error: string
  enqueued_at_iso: string
  session: HDCSession
}

/** Writes the start or the end of a session now, or keeps it for later. */
export async function auditCapture(op: AuditOp, session: HDCSession): Promise<void> {
  try {
    await push(op, session)
    localStorage.removeItem(LAST_ERROR_KEY)
  } catch (error) {
    const { message } = error as Error
    console.warn(`[HDC] ${op} sync deferred:`, message)
    noteError(message)
    const pending = {
      op,
      attempts: 1,
      last_error: message,
      enqueued_at_iso: new Date().toISOString(),
      session,
    }
    changePending((ops) => [...ops.filter((other) => !isSameOp(other, pending)), pending])
  }
}

export async function syncPendingHDCSessions(): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  if (!navigator.onLine) return counts
  for (const pending of readPending()) {
    try {
      await push(pending.op, pending.session)
      counts.synced++
      localStorage.removeItem(LAST_ERROR_KEY)
      changePending((ops) => ops.filter((other) => !isSameOp(other, pending)))
    } catch (error) {
      const { message } = error as Error
      counts.failed++
      noteError(message)
      const failed = { ...pending, attempts: pending.attempts + 1, last_error: message }
      changePending((ops) => ops.map((other) => (isSameOp(other, pending) ? failed : other)))
    }
  }
  return counts
}

export const getPendingHDCSyncCount = (): number => readPending().length

export const getLastHDCSyncError = () =>
  storedJson<{ at: string; error: string } | null>(LAST_ERROR_KEY, null)

const push = (op: AuditOp, session: HDCSession) =>
  op === 'start' ? pushHDCSessionStart(session) : pushHDCSessionEnd(session)

async function pushHDCSessionStart(session: HDCSession): Promise<void> {
  const { activated_at_iso, expires_at_iso, sales_count, sales_total, ended_at_iso, end_reason, ...row } =
    session
  const { error } = await backendClient
    .from('hdc_sessions')
    .insert({ ...row, activated_at: activated_at_iso, expires_at: expires_at_iso })
    .abortSignal(AbortSignal.timeout(ANSWER_LIMIT_MS))
  // The row is there already when only the answer to an earlier attempt was lost.
  if (!error || error.code === '23505') return
  if (!isCallerRefused(error)) throw new Error(error.message)
  await pushAsTerminal('sync_hdc_session_start', session, {
    stranger: 'Trusted terminal not registered — HDC session could not be saved to cloud',
    fallback: 'HDC session proxy push failed',
  })
}

async function pushHDCSessionEnd(session: HDCSession): Promise<void> {
  const { ended_at_iso, end_reason, sales_count, sales_total, client_session_id } = session
  const { data, error } = await backendClient
    .from('hdc_sessions')
    .update({ ended_at: ended_at_iso, end_reason, sales_count, sales_total })
    .eq('client_session_id', client_session_id)
    .select('id')
    .abortSignal(AbortSignal.timeout(ANSWER_LIMIT_MS))
  if (error && !isCallerRefused(error)) throw new Error(error.message)
  if (data?.length) return
  // Who may not see the row is told of no error: the update just changes nothing.
  await pushAsTerminal('sync_hdc_session_end', session, {
    stranger: 'Trusted terminal not registered — HDC end could not be saved to cloud',
    fallback: 'HDC end proxy push failed',
  })
}

async function pushAsTerminal(
  action: 'sync_hdc_session_start' | 'sync_hdc_session_end',
  session: HDCSession,
  { stranger, fallback }: { stranger: string; fallback: string },
): Promise<void> {
  const { terminal_id: terminalId, branch_id: branchId, tenant_id: tenantId } = session
  const terminalAuth = terminalId && getTerminalAuth({ madeAt: { terminalId, branchId, tenantId } })
  if (!terminalAuth) throw new Error(stranger)
  await askTerminalProxy(action, terminalAuth, { session }, { fallback, timeoutMs: ANSWER_LIMIT_MS })
}

const isSameOp = (one: HDCPendingOp, other: HDCPendingOp) =>
  one.op === other.op && one.session.client_session_id === other.session.client_session_id

const readPending = (): HDCPendingOp[] => storedList(PENDING_KEY)

/** Reads the list anew each time: sessions start and end while others are being sent. */
function changePending(change: (ops: HDCPendingOp[]) => HDCPendingOp[]): void {
  const ops = change(readPending())
  if (ops.length > 0) store(PENDING_KEY, ops)
  else localStorage.removeItem(PENDING_KEY)
}

const noteError = (error: string) => store(LAST_ERROR_KEY, { at: new Date().toISOString(), error })

function store(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch (error) {
    console.error('[HDC] the device could not keep', key, error)
  }
}
