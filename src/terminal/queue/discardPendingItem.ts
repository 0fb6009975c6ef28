import { offlineStorage, STORES, type StoreName } from '@/core/offline/offlineStorage'
import { readRememberedSession, rememberOpenCashSession } from '../sessions/rememberedSession'
import { readWholeQueue, removeEmergencySales } from './emergencySales'
import type { PendingQueueItem } from './queueRecords'

/**
 * Forgets an operation that never reached the backend, and everything on this device that counts with it: the drawer
 * would still be held to a sale that exists nowhere else. False when the device could not do it; the operation then
 * waits on.
 */
export async function discardPendingItem(id: string): Promise<boolean> {
  try {
    const record = (await readWholeQueue()).find((waiting) => waiting.id === id)
    // The copies go first: broken off here, the operation is sent all the same and brings them back.
    if (record) await forgetCopies(record)
    removeEmergencySales([id])
    await offlineStorage.delete(STORES.PENDING_SALES, id)
    return true
  } catch (error) {
    console.warn('[offlineQueue] not discarded', id, error)
    return false
  }
}

async function forgetCopies(record: PendingQueueItem): Promise<void> {
  const { id } = record
  switch (record.kind) {
    case 'drawer_payout':
      return forgetOwnCopy(STORES.DRAWER_PAYOUTS_CACHE, id)
    case 'cash_reconciliation':
      return forgetOwnCopy(STORES.CASH_RECON_CACHE, id)
    case 'day_end_closure':
      return forgetOwnCopy(STORES.DAY_END_CLOSURES_CACHE, id)
    case 'cash_session_open': {
      const open = readRememberedSession(record.branch_id, record.terminal_id)
      // The till then asks for a new shift, and doesn't sell in one that nobody knows.
      if (open?.id === id) rememberOpenCashSession({ ...open, status: 'closed' })
      return
    }
    case 'held_order':
    case 'new_member':
      return
    default: {
      const ticket = record.kitchen_ticket?.client_ticket_id
      if (ticket) await offlineStorage.delete(STORES.KITCHEN_TICKETS, ticket)
      await offlineStorage.deleteByIndex(STORES.PAYMENT_LEGS, 'sale_id', id)
      await offlineStorage.delete(STORES.SALE_ITEMS_HISTORY, id)
      await offlineStorage.delete(STORES.SALES_HISTORY, id)
    }
  }
}

/** The backend's row may stand under the same id by now. */
async function forgetOwnCopy(store: StoreName, id: string): Promise<void> {
  await offlineStorage.update<{ pending?: boolean }>(store, [id], (copy) =>
    copy?.pending ? null : undefined,
  )
}
