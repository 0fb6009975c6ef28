import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { journalAppend } from '@/core/shell/desktopBridge'
import { broadcastKdsTicket } from '@/device/kitchen/kdsRelay'
import { notePending } from '@/device/queue/pendingHint'
import { isWaiting, type QueuedSale } from '@/device/queue/queueRecords'
import { pendingAccountCharges } from '@/sale/offlineAccountCharges'
import type { OfflineSaleRecord } from '@/sale/offlineSale'
import { sha256Hex, stableStringify } from '@/shared/stableJson'
import { withTimeout } from '@/shared/withTimeout'
import { drainAll } from './drainAll'
import { addEmergencySale, readWholeQueue } from './emergencySales'
import { waitingVouchers } from './offlineLoyalty'
import type { SaleSyncCounts } from './uploadSales'

/** The customer stands at the till: a store that takes longer than this counts as broken. */
const STORE_LIMIT_MS = 2500

/** A sale as the queue keeps it. One without an id of its own is known by its content. */
async function queuedSale(record: OfflineSaleRecord, { isOnItsWay }: Keeping = {}): Promise<QueuedSale> {
  const { client_sale_id: ownId } = record.sale
  // Most of these are gone again in a second, and the till waits for the record.
  if (isOnItsWay && ownId) return queuedAs(ownId, record, ownId)
  const fingerprint = await sha256Hex(stableStringify(record))
  return queuedAs(ownId || `offline_${fingerprint.slice(0, 32)}`, record, fingerprint)
}

function queuedAs(id: string, record: OfflineSaleRecord, fingerprint: string): QueuedSale {
  const now = new Date().toISOString()
  return {
    ...record,
    id,
    client_sale_id: id,
    fingerprint,
    status: 'queued',
    attempts: 0,
    created_at: now,
    updated_at: now,
    sale: { ...record.sale, client_sale_id: id, offline_sync_status: 'retrying' },
    kitchen_ticket: record.kitchen_ticket && { ...record.kitchen_ticket, client_sale_id: id, saleId: id },
  }
}

interface Keeping {
  /** It goes to the backend at once: the kitchen hears of it when it is known how that went. */
  isOnItsWay?: boolean
  /** Its slips are printed behind it. Should the page end before, the next one does it. */
  isKitchenOwed?: boolean
}

/** Keeps a sale until the backend holds all of it. Throws when the device's store does not take it. */
export async function queueOfflineSale(record: OfflineSaleRecord, keeping?: Keeping): Promise<QueuedSale> {
  const sale = await queuedSale(record, keeping)
  // What is entered for a past day was eaten long ago.
  const isOwed = keeping?.isKitchenOwed && sale.kitchen_ticket && !sale.sale.is_historical_capture
  const queued: QueuedSale = isOwed ? { ...sale, kitchen_owed: true } : sale
  const storing = offlineStorage.set(STORES.PENDING_SALES, queued)
  // While the disk works. It may well be noted for nothing.
  notePending()
  await storing
  afterQueueing(queued, keeping)
  return queued
}

function afterQueueing(queued: QueuedSale, { isOnItsWay = false }: Keeping = {}): void {
  void journalAppend({ kind: 'offline_sale_queued', client_sale_id: queued.id, queued })
  if (!isOnItsWay) showQueuedTicket(queued)
}

/** Shows the kitchen's screens on this device what to make, before the backend can. */
export function showQueuedTicket(queued: QueuedSale): void {
  if (!queued.kitchen_ticket) return
  offlineStorage.set(STORES.KITCHEN_TICKETS, queued.kitchen_ticket).catch((error) => {
    console.warn('[offlineQueue] kitchen ticket not kept', error)
  })
  broadcastKdsTicket(queued.kitchen_ticket)
}

/**
 * Keeps a sale also on a device whose store is full, damaged or held by another window. Throws only when no place
 * is left at all: the sale must then stay on the screen.
 */
export async function keepOfflineSale(record: OfflineSaleRecord, keeping?: Keeping): Promise<QueuedSale> {
  try {
    return await withTimeout(queueOfflineSale(record, keeping), STORE_LIMIT_MS, 'offline sale queue')
  } catch (error) {
    console.error('[POS] IndexedDB offline queue stalled — using emergency local queue:', error)
  }
  const queued = await queuedSale(record, keeping)
  try {
    // The store may still take it later. Both copies have the same id, and count as one sale.
    addEmergencySale(queued)
  } catch (error) {
    console.error('[POS] Emergency local queue failed:', error)
    throw new Error('Offline queue unavailable — sale kept on screen. Please retry.', { cause: error })
  }
  afterQueueing(queued, keeping)
  return queued
}

export interface OfflineSyncSummary {
  queued: number
  retrying: number
  failed: number
  needsReview: number
  /** Everything that waits, also what has no state of its own. */
  total: number
}

export async function getOfflineSyncSummary(): Promise<OfflineSyncSummary> {
  const waiting = (await readWholeQueue()).filter(isWaiting)
  const count = (status: string) => waiting.filter((record) => record.status === status).length
  const failed = waiting.filter(({ kind, status, last_error }) => status === 'failed' || (kind && last_error))
  const charges = pendingAccountCharges()
  const refusedCharges = charges.filter(({ last_error }) => last_error)
  const vouchers = await waitingVouchers()
  const refusedVouchers = vouchers.filter(({ is_refused }) => is_refused)
  return {
    queued:
      count('queued') + (charges.length - refusedCharges.length) + (vouchers.length - refusedVouchers.length),
    retrying: count('retrying'),
    failed: failed.length + refusedCharges.length + refusedVouchers.length,
    needsReview: count('needs_review'),
    total: waiting.length + charges.length + vouchers.length,
  }
}

/** Sends everything that waits, and tells how the sales fared. */
export async function syncOfflineSales(): Promise<SaleSyncCounts> {
  return (await drainAll()).sales
}
