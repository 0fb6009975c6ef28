import { isRefundLine, normaliseCartLines } from '@/sale/cart/cartLine'
import { REFUND_STAYS } from '@/sale/cart/cartStore'
import { failureText } from '@/shared/failures/failures'
import { forgetRecall, replaceRecall } from '@/terminal/queue/heldOrderRecalls'
import { notify } from '@/ui/layers/toast'
import { claimWebOrders } from '../external-orders/webOrders'
import { recalledCart } from '../till/selling/autosave'
import { cartToHold, holdCart, takeOff } from '../till/selling/holdCart'
import { recallHeldOrder } from '../till/selling/saleOperations'
import type { Till } from '../till/till'
import {
  type HeldOrder,
  idAtBranch,
  isKioskVoucher,
  recallOf,
  refreshHeldOrders,
  removeOrder,
  takeOrder,
  voucherCodeOf,
} from './heldOrders'

/** Parks the sale on the screen under a label. False when it stays there. */
export async function holdCurrentOrder(till: Till, label: string): Promise<boolean> {
  const { lines } = till.cart.readCart()
  if (lines.length === 0 || till.cart.refusesChange()) return false
  try {
    const arrival = await holdCart(till, cartToHold(till, label.trim() || null))
    // The next customer's goods may have been scanned meanwhile.
    takeOff(till, lines)
    notify.success((await arrival()) === 'device' ? 'Order held offline — will sync' : 'Order held', {
      description: 'Cart cleared',
    })
    return true
  } catch (error) {
    notify.error(`Failed to hold order: ${failureText(error)}`)
    return false
  }
}

/** Brings an order back to the screen, and puts aside what stands there. False when the order stays where it is. */
export async function recallOrder(till: Till, order: HeldOrder): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId || till.cart.refusesChange()) return false
  let isOurs: Awaited<ReturnType<typeof takeOrder>>
  try {
    isOurs = await takeOrder(branchId, order)
  } catch (error) {
    notify.error(error)
    refreshHeldOrders()
    return false
  }
  const heldOrderId = idAtBranch(order)
  const voucherCode = voucherCodeOf(order)
  // One that was held before keeps the name that other tills know it by.
  const lines = normaliseCartLines(order.cart_data).map((line) => ({ heldOrderId, voucherCode, ...line }))
  if (!(await recallHeldOrder(till, lines, order))) {
    // The present sale keeps the screen when there is no other place for it.
    await holdAgain(till, order)
    await forgetRecall(recallOf(order))
    refreshHeldOrders()
    return false
  }
  await replaceRecall(recallOf(order), recalledCart(till))
  refreshHeldOrders()
  await claimWebOrders(till, order.terminal_id)
  if (isOurs === 'perhaps') {
    notify.warning(`${order.customer_name ?? 'This order'} may be on another till too`, {
      description: 'The server does not answer. Ask there before the guest pays.',
    })
    return true
  }
  notify.success(
    isKioskVoucher(order)
      ? `Kiosk voucher ${order.voucher_code} loaded — take payment now`
      : 'Order recalled',
  )
  return true
}

/** A bin is easily hit: what was held comes back with one more tap. */
export async function removeHeldOrder(till: Till, order: HeldOrder): Promise<void> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return
  if (normaliseCartLines(order.cart_data).some(isRefundLine)) {
    notify.error(REFUND_STAYS)
    return
  }
  try {
    await removeOrder(branchId, order)
  } catch (error) {
    notify.error(failureText(error, 'Failed to remove'))
    return
  }
  refreshHeldOrders()
  notify.success('Removed', {
    action: isKioskVoucher(order) ? undefined : { label: 'Undo', onClick: () => void holdAgain(till, order) },
  })
}

async function holdAgain(till: Till, order: HeldOrder): Promise<void> {
  const { customer_name: label, order_type, table_id: tableId, cart_data, open_order: openOrder } = order
  const table = openOrder && tableId ? { id: tableId, table_number: openOrder.tableNumber } : null
  try {
    const lines = normaliseCartLines(cart_data)
    await holdCart(till, { label, lines, orderType: order_type ?? 'takeaway', tableId, openOrder, table })
  } catch (error) {
    notify.error(`Failed to hold order: ${failureText(error)}`)
  }
}
