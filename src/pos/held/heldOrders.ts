import { backendClient } from '@/core/backendClient'
import { ServerFunctionError } from '@/core/serverFunctions'
import type { Row } from '@/core/writes'
import { backendNow } from '@/terminal/backendClock'
import { deleteLocalHeldOrder, listLocalHeldOrders, markLocalHeldRecalled } from '@/terminal/queue/heldOrders'
import { getTerminalAuth } from '@/terminal/terminalAuth'
import { askForBranch, selectWithProxyFallback } from '@/terminal/terminalProxy'
import type { OpenOrder } from '../sale/openOrder'
import { forgetRecall, recallOf, unansweredRecalls } from './unansweredRecalls'

/** An order that waits for its customer: on the backend, or on this device alone. */
export type HeldOrder = Pick<
  Row<'held_orders'>,
  'id' | 'customer_name' | 'order_type' | 'table_id' | 'cart_data' | 'held_at'
> &
  Partial<Pick<Row<'held_orders'>, 'status' | 'source' | 'voucher_code' | 'voucher_expires_at'>> & {
    /** Of an order on this device: the id that it has, or will have, on the backend. */
    server_id?: string
    /** Lines of a stored order wait here until they can be saved to it. */
    open_order?: OpenOrder
  }

export const isKioskVoucher = ({ source }: HeldOrder) => source === 'kiosk'

const isOnDevice = ({ id }: HeldOrder) => id.startsWith('offline_held_')

export const readOrdersOnDevice = (branchId: string): Promise<HeldOrder[]> =>
  listLocalHeldOrders(branchId) as Promise<unknown[]> as Promise<HeldOrder[]>

const WAITING = ['held', 'awaiting_cashier_payment']

/** Held orders and kiosk vouchers of all tills of the branch, the newest first. */
export async function readOrdersOfBranch(branchId: string): Promise<HeldOrder[]> {
  const rows: HeldOrder[] = await selectWithProxyFallback('held_orders', branchId, () =>
    backendClient
      .from('held_orders')
      .select('*')
      .eq('branch_id', branchId)
      .in('status', WAITING)
      .order('held_at', { ascending: false }),
  )
  const known = new Set(rows.map(({ id }) => id))
  return [...unansweredRecalls(branchId).filter(({ id }) => !known.has(id)), ...rows]
}

/** A customer waits while an order is put aside or taken back. */
export const ANSWER_LIMIT_MS = 6000

/**
 * Takes an order out of the list, so that no other till can bill it too. Throws when it can't be had. The caller calls
 * `forgetRecall` once the order is on the screen.
 */
export async function takeOrder(branchId: string, order: HeldOrder): Promise<void> {
  if (!isOnDevice(order)) return takeFromBranch(branchId, order)
  const isTaken = await isTakenFromBranch(branchId, order)
  const isHere = await markLocalHeldRecalled(order.id)
  if (!isTaken && !isHere)
    throw new Error('This order is no longer on this till. Look for it in the list again.')
}

async function takeFromBranch(branchId: string, order: HeldOrder): Promise<void> {
  if (!navigator.onLine)
    throw new Error('This order is held by the branch. Taking it back needs a connection.')
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  const fields = { id: order.id, recalledAt: recallOf(branchId, order, backendNow()) }
  try {
    await askForBranch('recall_held_order', branchId, terminalAuth, fields, { timeoutMs: ANSWER_LIMIT_MS })
  } catch (error) {
    const isSettled = error instanceof ServerFunctionError && error.kind === 'refused'
    if (isSettled) forgetRecall(order.id)
    throw isSettled
      ? error
      : new Error('The server did not answer. The order is safe: try again.', { cause: error })
  }
}

/** An order on this device may have been uploaded by an attempt that got no answer, and been taken by another till. */
async function isTakenFromBranch(branchId: string, order: HeldOrder): Promise<boolean> {
  const { id, server_id: serverId } = order
  if (!navigator.onLine || !serverId) return false
  try {
    await takeFromBranch(branchId, { ...order, id: serverId })
    return true
  } catch (error) {
    if (!(error instanceof ServerFunctionError) || error.reply.code !== 'TAKEN') return false
    await deleteLocalHeldOrder(id)
    throw error
  } finally {
    forgetRecall(serverId)
  }
}

/** Throws when the order is still there. */
export async function removeOrder(branchId: string, order: HeldOrder): Promise<void> {
  if (isOnDevice(order)) {
    // Not deleted at once: an attempt to upload it may have landed, and the next one takes it away there too.
    await markLocalHeldRecalled(order.id)
    return
  }
  if (!navigator.onLine) throw new Error('Cannot remove a synced held order while offline')
  const { id, cart_data, held_at } = order
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  const removed = { id, cart_data: cart_data as object[], held_at: new Date(held_at).toISOString() }
  await askForBranch(
    'sync_held_order',
    branchId,
    terminalAuth,
    { order: removed, recalled: true },
    { fallback: 'Failed to remove', timeoutMs: ANSWER_LIMIT_MS },
  )
  forgetRecall(id)
}
