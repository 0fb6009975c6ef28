import { backendClient } from '@/core/backendClient'
import { answerInTime } from '@/core/connectivity/patience'
import { queryClient } from '@/core/routes/queryClient'
import { ServerFunctionError } from '@/core/serverFunctions'
import { REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch, selectWithProxyFallback } from '@/device/terminalProxy'
import { normaliseCartLines } from '@/sale/cart/cartLine'
import type { OpenOrder } from '@/sale/openOrder'
import { backendNow } from '@/shared/backendClock'
import { nextMorning } from '@/terminal/cashup/dayUnderWay'
import {
  askForOrder,
  forgetRecall,
  holdAgain,
  noteRecall,
  type OrderOfBranch,
  unansweredRecalls,
} from '@/terminal/queue/heldOrderRecalls'
import { deleteLocalHeldOrder, listLocalHeldOrders, markLocalHeldRecalled } from '@/terminal/queue/heldOrders'

/** An order that waits for its customer: on the backend, or on this device alone. */
export interface HeldOrder extends OrderOfBranch {
  /** Of an order on this device: the id that it has, or will have, on the backend. */
  server_id?: string
  /** Lines of a stored order wait here until they can be saved to it. */
  open_order?: OpenOrder
}

export const isKioskVoucher = ({ source }: HeldOrder) => source === 'kiosk'

/** Also of an order that a till had on its screen already, and has put aside. */
export const voucherCodeOf = ({ voucher_code, cart_data }: HeldOrder): string | undefined =>
  voucher_code ?? normaliseCartLines(cart_data).find((line) => line.voucherCode)?.voucherCode

const isOnDevice = ({ id }: HeldOrder) => id.startsWith('offline_held_')

export const readOrdersOnDevice = (branchId: string): Promise<HeldOrder[]> =>
  listLocalHeldOrders(branchId) as Promise<unknown[]> as Promise<HeldOrder[]>

const DAY_MS = 24 * 60 * 60 * 1000
const WAITING = ['held', 'awaiting_cashier_payment']

/** Held orders and kiosk vouchers of all tills of the branch, the newest first. */
export async function readOrdersOfBranch(branchId: string): Promise<HeldOrder[]> {
  const now = backendNow()
  // A voucher that is past its time can be paid for as long as the night in which it was ordered goes on.
  const tonight = new Date(nextMorning(now) - DAY_MS).toISOString()
  const rows: HeldOrder[] = await selectWithProxyFallback('held_orders', branchId, () =>
    backendClient
      .from('held_orders')
      .select('*')
      .eq('branch_id', branchId)
      .in('status', WAITING)
      .or(`voucher_expires_at.is.null,voucher_expires_at.gt.${now.toISOString()},held_at.gt.${tonight}`)
      .order('held_at', { ascending: false }),
  )
  const known = new Set(rows.map(({ id }) => id))
  const unanswered = await unansweredRecalls(branchId)
  return [...unanswered.filter(({ id }) => !known.has(id)), ...rows]
}

/** For whoever changes them. */
export function refreshHeldOrders(): void {
  for (const name of ['held-orders', 'kiosk-vouchers'])
    void queryClient.invalidateQueries({ queryKey: [name] })
}

/**
 * Takes an order out of the list, so that no other till can bill it too. Throws when it can't be had. The caller settles
 * `recallOf` it once the order has found its place. Gives "perhaps" for an order of this till that had reached the branch
 * before the line failed: another one may have taken it, and the guest can't wait for the line.
 */
export async function takeOrder(branchId: string, order: HeldOrder): Promise<'alone' | 'perhaps'> {
  if (!isOnDevice(order)) {
    await takeFromBranch(branchId, order)
    return 'alone'
  }
  const answer = await askBranchToo(branchId, order)
  const held = await markLocalHeldRecalled(order.id)
  if (answer === 'taken') return 'alone'
  if (!held) throw new Error('This order is no longer on this till. Look for it in the list again.')
  return answer === 'none' && held.sent ? 'perhaps' : 'alone'
}

/** Under which other tills may have the order too. Lines of an open order have none: that is paid once. */
export const idAtBranch = (order: HeldOrder): string | undefined =>
  order.server_id ?? (isOnDevice(order) ? undefined : order.id)

/** By which the till knows that it has asked for the order. */
export const recallOf = ({ id, server_id }: HeldOrder): string => server_id ?? id

async function takeFromBranch(branchId: string, order: HeldOrder, { isHereToo = false } = {}): Promise<void> {
  if (!navigator.onLine)
    throw new Error('This order is held by the branch. Taking it back needs a connection.')
  const recall = await noteRecall(branchId, order)
  const asking = askForOrder(recall)
  try {
    await answerInTime(asking)
  } catch (error) {
    if (error instanceof ServerFunctionError && error.kind === 'refused') {
      await forgetRecall(order.id)
      throw error
    }
    // When the answer comes late, the next try finds the order on this till.
    if (!isHereToo) asking.then(() => holdAgain(recall)).then(refreshHeldOrders, () => {})
    throw new Error('The server did not answer. The order is safe: try again.', { cause: error })
  }
}

/** An order on this device may have been uploaded by an attempt that got no answer, and been taken by another till. */
async function askBranchToo(branchId: string, order: HeldOrder): Promise<'taken' | 'not there' | 'none'> {
  const { id, server_id: serverId } = order
  if (!navigator.onLine || !serverId) return 'none'
  try {
    await takeFromBranch(branchId, { ...order, id: serverId }, { isHereToo: true })
    return 'taken'
  } catch (error) {
    if (!(error instanceof ServerFunctionError)) return 'none'
    if (error.reply.code !== 'TAKEN') return 'not there'
    await deleteLocalHeldOrder(id)
    throw error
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
  const removing = askForBranch(
    'sync_held_order',
    branchId,
    terminalAuth,
    { order: removed, recalled: true },
    { fallback: 'Failed to remove', timeoutMs: REQUEST_LIMIT_MS },
  )
  await answerInTime(removing)
  await forgetRecall(id)
}
