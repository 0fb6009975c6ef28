import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { ServerFunctionError } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import { backendNow } from '@/device/backendClock'
import { notePending } from '@/device/queue/pendingHint'
import {
  HELD_ORDER_RECALL,
  type LocalHeldOrder,
  readQueue,
  type SyncCounts,
} from '@/device/queue/queueRecords'
import { isNoConnection, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import { storedJson } from '@/shared/stored'
import { newLocalHeldOrder } from './heldOrders'

/*
 * Orders that this till has asked the branch for and not had on its screen yet. When the answer is lost, the branch may
 * have given the order away, to this till: it would be in no list and on no screen. So each is noted before it is asked
 * for, and whatever turns out to be this till's own becomes an order that it holds, for all tills to take back.
 */

export type OrderOfBranch = Pick<
  Row<'held_orders'>,
  'id' | 'customer_name' | 'order_type' | 'table_id' | 'cart_data' | 'held_at'
> &
  Partial<
    Pick<Row<'held_orders'>, 'status' | 'source' | 'terminal_id' | 'voucher_code' | 'voucher_expires_at'>
  >

export interface HeldOrderRecall {
  id: string
  kind: typeof HELD_ORDER_RECALL
  branch_id: string
  order: OrderOfBranch
  /** By it the backend tells this till's request from another's. The same for every attempt. */
  recalled_at: string
  /** When somebody last wanted it, by the device's clock. */
  asked_at: number
  /** What it becomes when it doesn't get to the screen. Made once: a power cut must not make two of it. */
  held: LocalHeldOrder
  created_at: string
  attempts: 0
}

/** Somebody who got no answer tries again within this time. Until then the order isn't given to the others. */
const ANOTHER_TRY_MS = 10_000

const keyOf = (orderId: string) => `recall_${orderId}`

function newRecall(branchId: string, order: OrderOfBranch, recalledAt = newMark()): HeldOrderRecall {
  const { customer_name, order_type, table_id, cart_data, voucher_code } = order
  const held = newLocalHeldOrder({
    branch_id: branchId,
    terminal_id: readTerminalSession()?.terminal_id ?? null,
    // A voucher's customer has nothing but its code.
    customer_name: [voucher_code, customer_name].filter(Boolean).join(' · ') || null,
    order_type,
    table_id,
    cart_data: cart_data as object[],
    held_by: null,
    held_at: new Date(order.held_at).toISOString(),
  })
  return {
    id: keyOf(order.id),
    kind: HELD_ORDER_RECALL,
    branch_id: branchId,
    order,
    recalled_at: recalledAt,
    asked_at: Date.now(),
    held,
    created_at: new Date().toISOString(),
    attempts: 0,
  }
}

/** Two tills may ask in the same millisecond. */
function newMark(): string {
  const microseconds = String(crypto.getRandomValues(new Uint16Array(1))[0]! % 1000).padStart(3, '0')
  return backendNow().toISOString().replace('Z', `${microseconds}Z`)
}

/** Before the order is asked for. */
export async function noteRecall(branchId: string, order: OrderOfBranch): Promise<HeldOrderRecall> {
  const recall = newRecall(branchId, order)
  const { id, asked_at } = recall
  const again = (known?: HeldOrderRecall) => (known ? { ...known, asked_at } : recall)
  try {
    const [noted] = await offlineStorage.update(STORES.PENDING_SALES, [id], again)
    notePending()
    return noted!
  } catch (error) {
    // A device that writes nothing down still serves the customer.
    console.warn('[heldOrders] recall not noted:', error)
    return recall
  }
}

/** Resolves when the order is this till's. */
export async function askForOrder({
  branch_id: branchId,
  order,
  recalled_at,
}: HeldOrderRecall): Promise<void> {
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  const fields = { id: order.id, recalledAt: recalled_at }
  await askForBranch('recall_held_order', branchId, terminalAuth, fields, { timeoutMs: REQUEST_LIMIT_MS })
}

/** Once the order is on the screen. Whenever the power fails, there is either the note or the cart. */
export const replaceRecall = (orderId: string, cart: { id: string }): Promise<unknown> =>
  offlineStorage
    .update<object>(STORES.PENDING_SALES, [keyOf(orderId), cart.id], (_, key) =>
      key === cart.id ? cart : null,
    )
    .catch((error) => console.warn('[heldOrders] recalled cart not noted:', error))

/** For an order that the till can't have, or that is held again. */
export const forgetRecall = (orderId: string): Promise<void> =>
  offlineStorage
    .delete(STORES.PENDING_SALES, keyOf(orderId))
    .catch((error) => console.warn('[heldOrders] recall not forgotten:', error))

/** The order has become this till's, and nobody waits for it any more: it goes back to the list. */
export async function holdAgain({ id, asked_at, held }: HeldOrderRecall): Promise<void> {
  let isLeft = false
  await offlineStorage.update<HeldOrderRecall | LocalHeldOrder>(
    STORES.PENDING_SALES,
    [id, held.id],
    (known, key) => {
      if (key === held.id) return isLeft ? (known ?? held) : undefined
      // Asked for once more, it may be on its way to the screen.
      isLeft = (known as HeldOrderRecall | undefined)?.asked_at === asked_at
      return isLeft ? null : undefined
    },
  )
}

async function readRecalls(): Promise<HeldOrderRecall[]> {
  await adoptOldNotes()
  const isRecall = (record: object) => (record as HeldOrderRecall).kind === HELD_ORDER_RECALL
  return ((await readQueue()) as object[] as HeldOrderRecall[]).filter(isRecall)
}

export async function unansweredRecalls(branchId: string): Promise<OrderOfBranch[]> {
  return (await readRecalls()).filter(({ branch_id }) => branch_id === branchId).map(({ order }) => order)
}

/** Finds out what has become of the orders that got no answer. Runs under the lock of all uploads. */
export async function settleRecalls(): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  for (const recall of await readRecalls()) {
    if (Math.abs(Date.now() - recall.asked_at) < ANOTHER_TRY_MS) continue
    try {
      await askForOrder(recall)
      await holdAgain(recall)
      counts.synced++
    } catch (error) {
      if (error instanceof ServerFunctionError && error.kind === 'refused')
        await forgetRecall(recall.order.id)
      else counts.failed++
      if (isNoConnection(error)) break
    }
  }
  return counts
}

const OLD_NOTES = 'tillora.heldOrderRecalls'

/** An earlier release kept them in local storage. */
async function adoptOldNotes(): Promise<void> {
  const notes = storedJson<Record<string, { branchId: string; recalledAt: string; order: OrderOfBranch }>>(
    OLD_NOTES,
    {},
  )
  const recalls = Object.values(notes).map(({ branchId, recalledAt, order }) =>
    newRecall(branchId, order, recalledAt),
  )
  if (recalls.length === 0) return
  await offlineStorage.bulkSet(STORES.PENDING_SALES, recalls)
  localStorage.removeItem(OLD_NOTES)
}
