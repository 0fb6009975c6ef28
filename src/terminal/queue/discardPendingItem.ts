import { offlineStorage, STORES, type StoreName } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import type { CachedSale } from '@/device/history/cachedSales'
import { lastStaffId } from '@/device/lastStaff'
import {
  type DiscardedSale,
  isQueuedSale,
  type PendingQueueItem,
  type QueuedSale,
} from '@/device/queue/queueRecords'
import type { Approver } from '@/device/staff/managerOverride'
import { newId } from '@/shared/ids'
import { readRememberedSession, rememberOpenCashSession } from '../sessions/rememberedSession'
import { readWholeQueue, removeEmergencySales } from './emergencySales'
import { discardRedemption } from './offlineLoyalty'

/**
 * Gives up an operation that never reached the backend. A sale was paid all the same: it goes up as voided, and its cash
 * stays in what the drawer must hold, so it takes the word of somebody who may void. Anything else is forgotten, with
 * everything on this device that counts with it. False when the device could not do it; the operation then waits on.
 */
export async function discardPendingItem(id: string, allowedBy?: Approver): Promise<boolean> {
  try {
    const record = (await readWholeQueue()).find((waiting) => waiting.id === id)
    if (record && isQueuedSale(record)) {
      if (!allowedBy) throw new Error('Nobody has allowed to void this sale')
      await voidQueuedSale(record, allowedBy)
      return true
    }
    // The copies go first: broken off here, the operation is sent all the same and brings them back.
    if (record) await forgetCopies(record)
    await offlineStorage.delete(STORES.PENDING_SALES, id)
    if (!record) await discardRedemption(id)
    return true
  } catch (error) {
    console.warn('[offlineQueue] not discarded', id, error)
    return false
  }
}

async function voidQueuedSale(record: QueuedSale, { userId, fullName, approvalId }: Approver): Promise<void> {
  const { id, kitchen_ticket } = record
  const discarded: DiscardedSale = {
    id: newId(),
    at: backendNow().toISOString(),
    staffId: lastStaffId(record.sale.branch_id),
    managerId: userId,
    managerName: fullName,
    approvalId: approvalId ?? null,
  }
  await offlineStorage.update<QueuedSale>(STORES.PENDING_SALES, [id], (current = record) => ({
    ...current,
    // An upload that is under way must not take it for what it sends.
    fingerprint: `discarded_${current.fingerprint}`,
    status: 'queued',
    attempts: 0,
    last_error: null,
    sale: { ...current.sale, payment_status: 'voided' },
    ...NOTHING_SOLD,
    discarded,
  }))
  removeEmergencySales([id])
  const ticket = kitchen_ticket?.client_ticket_id
  if (ticket) await offlineStorage.delete(STORES.KITCHEN_TICKETS, ticket)
  await offlineStorage.update<CachedSale>(
    STORES.SALES_HISTORY,
    [id],
    (copy) => copy && { ...copy, payment_status: 'voided', offline_sync_status: 'discarded' },
  )
}

/** What else would come of the sale when it arrives. */
const NOTHING_SOLD = {
  order_items: [],
  tip: null,
  stock_unit_ids: [],
  quote_ids: [],
  held_order_ids: [],
  woo_order_ids: [],
  open_sale_id: null,
  open_order: null,
  loyalty: null,
  kitchen_ticket: null,
} satisfies Partial<QueuedSale>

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
  }
}

/** The backend's row may stand under the same id by now. */
async function forgetOwnCopy(store: StoreName, id: string): Promise<void> {
  await offlineStorage.update<{ pending?: boolean }>(store, [id], (copy) =>
    copy?.pending ? null : undefined,
  )
}
