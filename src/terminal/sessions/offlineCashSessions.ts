import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import { notePending } from '@/device/queue/pendingHint'
import { type PendingQueueItem, type QueuedCashSession, readQueue } from '@/device/queue/queueRecords'
import { clientOperationId } from '@/shared/ids'
import { sastDateString, type TradingDate } from '@/shared/tradingDay'
import {
  isRecentSession,
  type RememberedSession,
  readCachedOpenSession,
  readRememberedSession,
  rememberOpenCashSession,
} from './rememberedSession'

/** The shift that a till opened for itself while nobody could be asked. It is uploaded before the sales made in it. */
export type OfflineCashSession = QueuedCashSession

/**
 * Made before an opening is first sent, and kept when that attempt gets no answer: the session that may have been
 * opened by then is found again instead of opened twice.
 */
export const newCashSessionId = (): string => clientOperationId('offline_sess')

export interface NewSession {
  branchId: string
  terminalId?: string | null
  userId?: string | null
  openingBalance: number
  /** Opens a new one although the till has one open. */
  forceNew?: boolean
  tradingDate?: TradingDate | null
  /** The id under which the backend was asked to open it, where it was asked. */
  clientSessionId?: string
}

export const isCashSession = (record: PendingQueueItem): record is OfflineCashSession =>
  record.kind === 'cash_session_open'

/** Throws when the device's store doesn't take it: a shift must not begin on a till that can't keep its sales. */
export async function createOfflineSession({
  branchId,
  terminalId = null,
  userId = null,
  openingBalance,
  forceNew = false,
  tradingDate,
  clientSessionId = newCashSessionId(),
}: NewSession): Promise<OfflineCashSession | RememberedSession> {
  const open = forceNew ? null : await findOpenLocalSession(branchId, terminalId)
  if (open) return open
  const now = backendNow().toISOString()
  const session: OfflineCashSession = {
    id: clientSessionId,
    client_session_id: clientSessionId,
    kind: 'cash_session_open',
    branch_id: branchId,
    terminal_id: terminalId || null,
    user_id: userId || null,
    opening_balance: Number(openingBalance) || 0,
    opened_at: now,
    created_at: now,
    trading_date: tradingDate || sastDateString(now),
    status: 'open',
    attempts: 0,
    last_error: null,
  }
  await offlineStorage.set(STORES.PENDING_SALES, session)
  notePending()
  rememberOpenCashSession(session)
  return session
}

/** The shift that is open at this till as far as the device knows; the newest where an older one was never closed. */
export async function findOpenLocalSession(
  branchId: string,
  terminalId?: string | null,
): Promise<OfflineCashSession | RememberedSession | null> {
  const open = (await sessionsOf(branchId, terminalId)).filter(isRecentSession)
  const newest = open.sort((a, b) => Date.parse(b.opened_at) - Date.parse(a.opened_at))[0]
  return newest ?? readCachedOpenSession(branchId, terminalId)
}

async function sessionsOf(branchId: string, terminalId?: string | null): Promise<OfflineCashSession[]> {
  return (await readQueue())
    .filter(isCashSession)
    .filter(
      (session) =>
        session.status !== 'closed' &&
        session.branch_id === branchId &&
        (!terminalId || session.terminal_id === terminalId),
    )
}

export interface SessionClose {
  closed_at?: string | null
  closing_balance?: number | null
  expected_balance?: number | null
  variance?: number | null
}

/**
 * Notes that the shift has ended, on this device alone. Shifts that were closed before keep the amounts they were
 * closed with.
 */
export async function closeCachedOpenSession(
  branchId: string | null | undefined,
  terminalId?: string | null,
  { closed_at, closing_balance, expected_balance, variance }: SessionClose = {},
): Promise<void> {
  if (!branchId) return
  const closed = <Session extends SessionClose>(session: Session) => ({
    ...session,
    status: 'closed' as const,
    closed_at: closed_at || backendNow().toISOString(),
    closing_balance: closing_balance ?? session.closing_balance ?? null,
    expected_balance: expected_balance ?? session.expected_balance ?? null,
    variance: variance ?? session.variance ?? null,
  })
  const remembered = readRememberedSession(branchId, terminalId)
  if (remembered) rememberOpenCashSession(closed(remembered))
  try {
    const open = (await sessionsOf(branchId, terminalId)).map(({ id }) => id)
    await offlineStorage.update<OfflineCashSession>(
      STORES.PENDING_SALES,
      open,
      (current) => current && closed(current),
    )
  } catch (error) {
    console.warn('[offlineCashSessions] not closed on this device', error)
  }
}
