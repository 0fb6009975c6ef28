import { queryClient } from '@/core/routes/queryClient'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/toast'
import { normaliseCartLines } from '../cart/cartLine'
import { cartToHold, holdCart, putCartAside, takeOff } from '../till/holdCart'
import { recallHeldOrder } from '../till/saleOperations'
import type { Till } from '../till/till'
import { type HeldOrder, isKioskVoucher, removeOrder, takeOrder } from './heldOrders'
import { forgetRecall } from './unansweredRecalls'

/** For whoever changes the list from elsewhere than `holdCart`. */
function refreshLists(): void {
  for (const name of ['held-orders', 'kiosk-vouchers'])
    void queryClient.invalidateQueries({ queryKey: [name] })
}

/** Parks the sale on the screen under a label. False when it stays there. */
export async function holdCurrentOrder(till: Till, label: string): Promise<boolean> {
  const { lines } = till.cart.readCart()
  if (lines.length === 0 || till.cart.refusesChange()) return false
  try {
    const place = await holdCart(till, cartToHold(till, label.trim() || null), { keepOnDevice: true })
    notify.success(place === 'device' ? 'Order held offline — will sync' : 'Order held')
    // The next customer's goods may have been scanned meanwhile.
    takeOff(till, lines)
    return true
  } catch (error) {
    notify.error(`Failed to hold order: ${failureText(error)}`)
    return false
  }
}

/** Brings an order back to the screen, and puts aside what stands there. False when the order stays where it is. */
export async function recallOrder(till: Till, order: HeldOrder): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  const hadGoods = till.cart.readCart().lines.length > 0
  if (!branchId || !(await putCartAside(till, 'Order recalled'))) return false
  try {
    await takeOrder(branchId, order)
  } catch (error) {
    notify.error(error, {
      description: hadGoods
        ? 'The sale that was on the screen is held too: take it from the list.'
        : undefined,
    })
    refreshLists()
    return false
  }
  await recallHeldOrder(till, order.cart_data, order)
  forgetRecall(order.id)
  refreshLists()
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
  try {
    await removeOrder(branchId, order)
  } catch (error) {
    notify.error(failureText(error, 'Failed to remove'))
    return
  }
  refreshLists()
  notify.success('Removed', {
    action: isKioskVoucher(order) ? undefined : { label: 'Undo', onClick: () => void holdAgain(till, order) },
  })
}

async function holdAgain(till: Till, order: HeldOrder): Promise<void> {
  const { customer_name: label, order_type, table_id: tableId, cart_data } = order
  try {
    const lines = normaliseCartLines(cart_data)
    await holdCart(
      till,
      { label, lines, orderType: order_type ?? 'takeaway', tableId },
      { keepOnDevice: true },
    )
  } catch (error) {
    notify.error(`Failed to hold order: ${failureText(error)}`)
  }
}
