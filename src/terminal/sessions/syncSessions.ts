import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import {
  callServerFunction,
  type FunctionInput,
  type FunctionReply,
  ServerFunctionError,
} from '@/core/serverFunctions'
import { lastStaffId } from '@/device/lastStaff'
import type { SyncCounts } from '@/device/queue/queueRecords'
import { readQueue } from '@/device/queue/queueRecords'
import { isNoConnection, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askTerminalProxy } from '@/device/terminalProxy'
import { safeTradingDate } from '@/shared/tradingDay'
import { isCashSession, type OfflineCashSession } from './offlineCashSessions'
import { isRecentSession, readRememberedSession, rememberOpenCashSession } from './rememberedSession'

/**
 * Opens on the backend what was opened offline, closed shifts too: their sales name them. Runs under the lock of all
 * uploads, before the sales.
 */
export async function syncPendingSessions(): Promise<SyncCounts> {
  const counts: SyncCounts = { synced: 0, failed: 0 }
  if (!navigator.onLine) return counts
  const sessions = (await readQueue()).filter(isCashSession)
  for (const session of sessions.filter(({ synced }) => !synced)) {
    try {
      await upload(session)
      counts.synced++
    } catch (error) {
      counts.failed++
      await noteFailure(session, error)
    }
  }
  await forgetSettledSessions()
  return counts
}

async function upload(session: OfflineCashSession): Promise<void> {
  const staffId = session.user_id || lastStaffId(session.branch_id)
  if (!staffId) throw new Error('Staff PIN required before syncing opening shift')
  const { sessionId, openedAt, tradingDate } = await open(session, staffId)
  const [uploaded] = await offlineStorage.update<OfflineCashSession>(
    STORES.PENDING_SALES,
    [session.id],
    // The shift may have been closed while it was on its way.
    (current) => ({
      ...(current ?? session),
      synced: true,
      user_id: staffId,
      server_session_id: sessionId,
      opened_at: openedAt || session.opened_at,
      created_at: openedAt || session.created_at,
      trading_date: tradingDate ?? session.trading_date,
      last_error: null,
    }),
  )
  const remembered = readRememberedSession(session.branch_id, session.terminal_id)
  // By now the till may be in a later shift, which must not be replaced by this one.
  if (uploaded && remembered?.id === session.id) {
    rememberOpenCashSession({ ...uploaded, id: sessionId, server_session_id: sessionId })
  }
}

async function open(
  session: OfflineCashSession,
  userId: string,
): Promise<FunctionReply<'open-cash-session'>> {
  const { branch_id: branchId, terminal_id: terminalId, opening_balance: openingBalance } = session
  const options = { timeoutMs: REQUEST_LIMIT_MS }
  const fields = {
    branchId,
    terminalId,
    userId,
    openingBalance,
    tradingDate: session.trading_date || safeTradingDate(session.opened_at),
    clientSessionId: session.client_session_id,
    openedAt: session.opened_at,
    closing: closingOf(session),
  }
  const terminalAuth = terminalId && getTerminalAuth({ madeAt: { terminalId, branchId } })
  if (terminalAuth) {
    const { branchId: _, ...own } = fields
    try {
      return await askTerminalProxy(
        'open_terminal_float',
        terminalAuth,
        { ...own, amount: openingBalance },
        { ...options, fallback: 'trusted terminal session sync failed' },
      )
    } catch (error) {
      // A device that is no longer trusted still has the person who is signed in on it.
      const isStranger = error instanceof ServerFunctionError && error.kind === 'identity'
      if (!isStranger || !(await isSignedIn())) throw error
    }
  }
  return callServerFunction('open-cash-session', fields, {
    ...options,
    mustConfirm: true,
    fallback: 'sync failed',
  })
}

const closingOf = ({
  status,
  closed_at,
  ...session
}: OfflineCashSession): FunctionInput<'open-cash-session'>['closing'] =>
  status === 'closed' && closed_at
    ? {
        closed_at,
        closing_balance: session.closing_balance,
        expected_balance: session.expected_balance,
        variance: session.variance,
      }
    : null

async function isSignedIn(): Promise<boolean> {
  const { data } = await backendClient.auth.getSession()
  return data.session !== null
}

async function noteFailure(session: OfflineCashSession, error: unknown): Promise<void> {
  const message = (error as Error | null)?.message || 'sync failed'
  console.warn('[offlineCashSessions] session not uploaded', session.id, message)
  // A line that breaks is no fault of the session, and isn't counted against it.
  const attempts = isNoConnection(error) ? 0 : 1
  await offlineStorage
    .update<OfflineCashSession>(
      STORES.PENDING_SALES,
      [session.id],
      (current) => current && { ...current, attempts: current.attempts + attempts, last_error: message },
    )
    .catch(() => {})
}

/** An uploaded session is kept for the sales that still name it by the device's id, and no longer. */
async function forgetSettledSessions(): Promise<void> {
  const queue = await readQueue()
  const old = queue.filter(isCashSession).filter((session) => session.synced && !isRecentSession(session))
  if (old.length === 0) return
  const others = JSON.stringify(queue.filter((record) => !isCashSession(record)))
  const settled = old.map(({ id }) => id).filter((id) => !others.includes(id))
  await offlineStorage.update(STORES.PENDING_SALES, settled, () => null)
}
