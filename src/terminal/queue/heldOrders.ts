import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import { type LocalHeldOrder, readQueue } from '@/device/queue/queueRecords'
import { isNoConnection, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { newId, randomText } from '@/shared/ids'

export const HELD_ORDER_KIND = 'held_order'

type NewHeldOrder = Pick<
  LocalHeldOrder,
  'branch_id' | 'terminal_id' | 'customer_name' | 'order_type' | 'table_id' | 'cart_data' | 'held_by'
> &
  /** The id is given for an order that may be held already. */
  Partial<Pick<LocalHeldOrder, 'server_id' | 'held_at' | 'client_sale_id' | 'open_order' | 'save'>>

export function newLocalHeldOrder(order: NewHeldOrder): LocalHeldOrder {
  // The oldest comes first in the store. One that two windows hold is one.
  const id = order.server_id ?? `${Date.now().toString(36)}_${randomText(4)}`
  return {
    held_at: backendNow().toISOString(),
    ...order,
    // Tills know such orders by the beginning.
    id: `offline_held_${id}`,
    // An open order is known by its own request, and never in the branch's list.
    server_id: order.save ? undefined : (order.server_id ?? newId()),
    kind: HELD_ORDER_KIND,
    status: 'held',
    created_at: new Date().toISOString(),
    attempts: 0,
  }
}

export async function storeHeldOrder(order: LocalHeldOrder): Promise<void> {
  await offlineStorage.update<LocalHeldOrder>(STORES.PENDING_SALES, [order.id], (known) => known ?? order)
  notePending()
}

/** Parks an order on this device. */
export async function holdOrderLocal(order: NewHeldOrder): Promise<LocalHeldOrder> {
  const held = newLocalHeldOrder(order)
  await storeHeldOrder(held)
  return held
}

type SaveRequest = NonNullable<LocalHeldOrder['save']>

const isHeldOrder = (record: { kind?: string }): record is LocalHeldOrder => record.kind === HELD_ORDER_KIND

export async function listLocalHeldOrders(branchId: string): Promise<LocalHeldOrder[]> {
  const records = await offlineStorage.getByIndex<LocalHeldOrder>(STORES.PENDING_SALES, 'branch_id', branchId)
  return records.filter((record) => isHeldOrder(record) && record.status === 'held')
}

/** Changes an order as it stands now: while it is on its way, the till may take it back. */
async function change(
  id: string,
  changes: (order: LocalHeldOrder) => Partial<LocalHeldOrder>,
): Promise<void> {
  await offlineStorage.update<LocalHeldOrder>(
    STORES.PENDING_SALES,
    [id],
    (order) => order && { ...order, ...changes(order), updated_at: new Date().toISOString() },
  )
}

/** The order as it was. Null when it isn't here any more: it has been uploaded, and then another till may have it. */
export async function markLocalHeldRecalled(id: string): Promise<LocalHeldOrder | null> {
  let held: LocalHeldOrder | null = null
  await change(id, (order) => {
    if (order.status === 'held') held = order
    return { status: 'recalled' }
  })
  return held
}

export const deleteLocalHeldOrder = (id: string): Promise<void> =>
  offlineStorage.delete(STORES.PENDING_SALES, id)

/** Runs under the lock that all uploads of a device share. */
export async function syncLocalHeldOrders(): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  for (const order of (await readQueue()).filter(isHeldOrder)) {
    try {
      await uploadHeldOrder(order)
      counts.synced++
    } catch (error) {
      counts.failed++
      const last_error = (error as Error).message || 'sync failed'
      await change(order.id, ({ attempts }) => ({ attempts: attempts + 1, last_error }))
      // Without a line each of the others would wait for its time limit.
      if (isNoConnection(error)) break
    }
  }
  return counts
}

/** Several attempts may be under way at once: the branch knows the order by its id. */
export async function uploadHeldOrder(order: LocalHeldOrder): Promise<void> {
  if (!order.sent && !order.save) {
    const noted = change(order.id, () => ({ sent: true }))
    await noted.catch((error) => console.warn('[heldOrders] upload not noted:', error))
  }
  await (order.save ? uploadSave(order, order.save) : sendHeldOrder(order))
  const [changed] = await offlineStorage.update<LocalHeldOrder>(
    STORES.PENDING_SALES,
    [order.id],
    (current) => (current?.status === order.status ? null : undefined),
  )
  // Taken back while it was on its way, it goes from the backend at once: another till would bill it too.
  if (changed) await uploadHeldOrder(changed)
}

/** Taken back, it is saved or paid by the till that has it on its screen. */
async function uploadSave(
  { status, branch_id: branchId, terminal_id: terminalId }: LocalHeldOrder,
  save: SaveRequest,
) {
  if (status === 'recalled') return
  const terminalAuth = getTerminalAuth({ madeAt: { terminalId, branchId } })
  const options = { fallback: 'sync failed', timeoutMs: REQUEST_LIMIT_MS }
  const saved = await askForBranch('save_order', branchId, terminalAuth, save, options)
  if (saved.sent.length === 0) return
  // Loaded only here: every start of a till waits for what the queue imports.
  const { printLate } = await import('@/pos/kitchen/lateSlips')
  printLate(saved)
}

/** Tells the branch of an order, which need not stand on this device. */
export async function sendHeldOrder(order: LocalHeldOrder): Promise<void> {
  const serverId = order.server_id ?? newId()
  // Orders of an older till have none, and the next attempt must know it.
  if (!order.server_id) await change(order.id, () => ({ server_id: serverId }))
  const { branch_id: branchId, terminal_id: terminalId } = order
  const { customer_name, order_type, table_id, cart_data, held_by, held_at } = order
  const recalled = order.status === 'recalled'
  await askForBranch(
    'sync_held_order',
    branchId,
    getTerminalAuth({ madeAt: { terminalId, branchId } }),
    {
      order: { id: serverId, customer_name, order_type, table_id, cart_data, held_by, held_at },
      // Told also of an order that was never uploaded: an attempt may have landed without an answer.
      recalled,
    },
    { fallback: 'sync failed', timeoutMs: REQUEST_LIMIT_MS },
  )
}

/** Brings what waits here of a table or a tab to its order. Throws when that can't be done now. */
export async function uploadOpenOrders(orders: readonly LocalHeldOrder[]): Promise<void> {
  for (const order of orders) await uploadHeldOrder(order)
}
