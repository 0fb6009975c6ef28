import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { readOfflineSale } from '@/pos/sale/offlineSale'
import { lastStaffId } from '../lastStaff'
import { getTerminalAuth, isTerminalProxyTrustRevoked } from '../terminalAuth'
import { askTerminalProxy } from '../terminalProxy'
import { writeSaleDirectly } from './directSale'
import { readWholeQueue, removeEmergencySales } from './emergencySales'
import {
  clearSyncedPendingItem,
  isQueuedSale,
  type PendingQueueItem,
  type QueuedSale,
  sanitiseHdcIds,
  updateQueueRecordStatus,
} from './queueRecords'
import {
  isNoConnection,
  isProxyEligibleSyncError,
  isRecoverableNeedsReviewSale,
  isUnanswered,
  isUnsendable,
  REQUEST_LIMIT_MS,
  UnsendableError,
} from './uploadErrors'

export interface SaleSyncCounts {
  synced: number
  failed: number
  needsReview: number
}

/** On a bad line every third request may get lost; this many in a row are no bad line but none. */
const UNANSWERED_IN_A_ROW = 5

/** Sends the sales that wait, also those that are rung up meanwhile. Runs under the lock of all uploads. */
export async function uploadQueuedSales(): Promise<SaleSyncCounts> {
  const counts: SaleSyncCounts = { synced: 0, failed: 0, needsReview: 0 }
  const tried = new Set<string>()
  let unanswered = 0
  for (;;) {
    const queue = await readWholeQueue()
    const sessions = sessionsOf(queue)
    const due = queue.filter(isQueuedSale).filter((sale) => !tried.has(sale.id) && isDue(sale, sessions))
    if (due.length === 0) return counts
    for (const sale of due) {
      tried.add(sale.id)
      const outcome = await upload(sale, sessions)
      counts[outcome.counted]++
      unanswered = outcome.unanswered ? unanswered + 1 : 0
      if (unanswered === UNANSWERED_IN_A_ROW) return counts
    }
  }
}

type Sessions = Map<string, string | null>

/** The backend's id of each cash session that was opened on this device; null while the backend has none. */
function sessionsOf(queue: PendingQueueItem[]): Sessions {
  return new Map(
    queue.flatMap((record) =>
      record.kind === 'cash_session_open'
        ? [[record.client_session_id, record.server_session_id ?? null] as const]
        : [],
    ),
  )
}

function isDue(record: QueuedSale, sessions: Sessions): boolean {
  if (record.synced || record.status === 'synced') return false
  // A session that is still on its way takes its sales along when it has arrived.
  if (sessions.get(record.sale.cash_session_id ?? '') === null) return false
  return (
    record.status !== 'needs_review' ||
    isRecoverableNeedsReviewSale(record) ||
    sanitiseHdcIds(record.sale).hdc_session_id !== record.sale.hdc_session_id ||
    sanitiseHdcIds(record.sale).hdc_activated_by !== record.sale.hdc_activated_by
  )
}

interface Outcome {
  counted: keyof SaleSyncCounts
  unanswered?: boolean
}

async function upload(queued: QueuedSale, sessions: Sessions): Promise<Outcome> {
  let record = queued.status === 'needs_review' ? { ...queued, attempts: 0 } : queued
  try {
    record = prepareQueuedSaleForSync(record, sessions)
    const noted = updateQueueRecordStatus(record, 'retrying')
    // Rows of an old record got their ids just now, and the next attempt must know them. Apart from that a store
    // that takes nothing is no reason to keep a sale from being sent.
    await (record.format === queued.format ? noted.catch(() => {}) : noted)
    await sendSale(record)
  } catch (error) {
    return noteFailure(record, error)
  }
  await clearSyncedPendingItem(record)
  removeEmergencySales([record.id])
  const ticket = record.kitchen_ticket?.client_ticket_id
  // The kitchen's screens read the backend's rows from now on.
  if (ticket) await offlineStorage.delete(STORES.KITCHEN_TICKETS, ticket).catch(() => {})
  return { counted: 'synced' }
}

async function noteFailure(record: QueuedSale, error: unknown): Promise<Outcome> {
  const message = (error as Error | null)?.message || 'Sync failed'
  console.warn('[offlineQueue] sale not uploaded', record.id, message)
  // A line that breaks is no fault of the sale, and isn't counted against it.
  const status = isNoConnection(error) ? 'queued' : isUnsendable(error) ? 'needs_review' : 'failed'
  const noted = await updateQueueRecordStatus(record, status, message).catch(() => record)
  return {
    counted: noted.status === 'needs_review' ? 'needsReview' : 'failed',
    unanswered: isUnanswered(error),
  }
}

/** Who made a sale, else who signed in last at the till of its branch. */
export const resolveSaleStaffId = (
  branchId: string | null | undefined,
  userId: string | null | undefined,
): string | null => userId || lastStaffId(branchId)

/** The sale as the backend takes it, with ids of its own in place of the device's. */
export function prepareQueuedSaleForSync(record: QueuedSale, sessions: Sessions): QueuedSale {
  if (record.sale_items.length === 0) {
    throw new UnsendableError(
      'Refused to sync sale with zero line items — item payload missing (needs review).',
    )
  }
  const current = readOfflineSale(record)
  const staffId = resolveSaleStaffId(current.sale.branch_id, current.sale.user_id)
  if (!staffId) throw new Error('Staff PIN required before syncing sale')
  const { cash_session_id: session } = current.sale
  const isOfDevice = session?.startsWith('offline_')
  return {
    ...current,
    sale: {
      ...sanitiseHdcIds(current.sale),
      user_id: staffId,
      waiter_id: current.sale.waiter_id || staffId,
      // Without its record nobody knows any more which session it was, and the takings count all the same.
      cash_session_id: isOfDevice ? (sessions.get(session!) ?? null) : session,
    },
    tip: current.tip && { ...current.tip, waiter_id: current.tip.waiter_id || staffId },
  }
}

/**
 * The terminal's own function takes the whole sale in one request, or nothing of it. Where the device has no such
 * standing, whoever is signed in writes the tables.
 */
async function sendSale(record: QueuedSale): Promise<void> {
  const { data } = await backendClient.auth.getSession()
  const isSignedIn = data.session !== null
  const terminalAuth = terminalOf(record)
  if (terminalAuth && !(isSignedIn && isTerminalProxyTrustRevoked())) {
    try {
      await syncQueuedSaleViaProxy(record)
      return
    } catch (error) {
      if (!isSignedIn || isNoConnection(error) || !isProxyEligibleSyncError(error)) throw error
    }
  }
  if (!isSignedIn) throw new Error(TRUST_MISSING)
  await writeSaleDirectly(record)
}

const TRUST_MISSING =
  'Terminal trust missing — sign in to this terminal online once, then run Complete Sync again'

const terminalOf = ({ sale }: QueuedSale) =>
  getTerminalAuth({ madeAt: { terminalId: sale.terminal_id, branchId: sale.branch_id } })

export async function syncQueuedSaleViaProxy(record: QueuedSale): Promise<string> {
  const terminalAuth = terminalOf(record)
  if (!terminalAuth) throw new Error(TRUST_MISSING)
  const { saleId } = await askTerminalProxy<{ saleId: string }>(
    'sync_sale',
    terminalAuth,
    { terminalId: record.sale.terminal_id ?? null, item: record },
    { fallback: 'Trusted terminal sale sync failed', timeoutMs: REQUEST_LIMIT_MS },
  )
  return saleId
}
