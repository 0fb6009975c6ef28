import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { SyncCounts } from '@/dayend/offlineCashUp'
import { newId, randomText } from '@/shared/ids'
import { type LocalHeldOrder, readQueue } from './queueRecords'
import { dataOf, isDuplicateSyncError, once } from './uploadErrors'

export const HELD_ORDER_KIND = 'held_order'

type NewHeldOrder = Pick<
  LocalHeldOrder,
  'branch_id' | 'terminal_id' | 'customer_name' | 'order_type' | 'table_id' | 'cart_data' | 'held_by'
>

/** Parks an order on this device. Tills know such orders by the beginning of their id. */
export async function holdOrderLocal(order: NewHeldOrder): Promise<LocalHeldOrder> {
  const now = new Date().toISOString()
  const record: LocalHeldOrder = {
    ...order,
    id: `offline_held_${Date.now().toString(36)}_${randomText(4)}`,
    server_id: newId(),
    kind: HELD_ORDER_KIND,
    held_at: now,
    created_at: now,
    status: 'held',
    attempts: 0,
  }
  await offlineStorage.set(STORES.PENDING_SALES, record)
  return record
}

const isHeldOrder = (record: { kind?: string }): record is LocalHeldOrder => record.kind === HELD_ORDER_KIND

export async function listLocalHeldOrders(branchId: string): Promise<LocalHeldOrder[]> {
  const records = await offlineStorage.getByIndex<LocalHeldOrder>(STORES.PENDING_SALES, 'branch_id', branchId)
  return records.filter((record) => isHeldOrder(record) && record.status === 'held')
}

export async function markLocalHeldRecalled(id: string): Promise<void> {
  await offlineStorage.update<LocalHeldOrder>(
    STORES.PENDING_SALES,
    [id],
    (order) => order && { ...order, status: 'recalled' },
  )
}

export const deleteLocalHeldOrder = (id: string): Promise<void> =>
  offlineStorage.delete(STORES.PENDING_SALES, id)

/** Runs under the lock that all uploads of a device share. */
export async function syncLocalHeldOrders(): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  for (const order of (await readQueue()).filter(isHeldOrder)) {
    if (order.synced) continue
    try {
      await settle(order)
      counts.synced++
    } catch (error) {
      counts.failed++
      await noteFailure(order, error)
    }
  }
  return counts
}

async function settle(order: LocalHeldOrder): Promise<void> {
  if (order.status === 'recalled') {
    // An earlier upload may have landed without an answer, and the order would be there for a second till to take.
    await removeHeldOrder(order)
    return deleteLocalHeldOrder(order.id)
  }
  await insertHeldOrder(order)
  // Kept until the next upload: a till that still shows it may recall it, and is then heard above.
  await offlineStorage.update<LocalHeldOrder>(STORES.PENDING_SALES, [order.id], (current) =>
    current?.status === 'held' ? { ...current, synced: true } : undefined,
  )
}

async function insertHeldOrder(order: LocalHeldOrder): Promise<void> {
  const { branch_id, terminal_id, customer_name, order_type, table_id, held_by, held_at } = order
  const reply = await once(
    backendClient.from('held_orders').insert({
      id: order.server_id,
      branch_id,
      terminal_id,
      customer_name,
      order_type,
      table_id,
      cart_data: order.cart_data as Json,
      held_by,
      held_at,
    }),
  )
  if (!isDuplicateSyncError(reply.error)) dataOf(reply)
}

async function removeHeldOrder(order: LocalHeldOrder): Promise<void> {
  const reply = await once(backendClient.from('held_orders').delete().eq('id', order.server_id))
  dataOf(reply)
}

async function noteFailure(order: LocalHeldOrder, error: unknown): Promise<void> {
  const last_error = (error as Error | null)?.message || 'sync failed'
  await offlineStorage
    .update<LocalHeldOrder>(
      STORES.PENDING_SALES,
      [order.id],
      (current) => current && { ...current, attempts: current.attempts + 1, last_error },
    )
    .catch((failure) => console.warn('[localHeldOrders] the failure could not be noted', failure))
}
