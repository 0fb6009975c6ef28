import { answerInTime, isLineHanging } from '@/core/connectivity/patience'
import { askAtTill } from '@/device/terminalProxy'
import type { Till } from '../till/till'

/**
 * For "Complete Sale" with goods that came back: another till may have found their refund on its sale and paid it out.
 * Throws then, and takes them off the cart. Null for any other sale; without a line the cart is believed.
 */
export function refundsToPay(till: Till): Promise<void> | null {
  const { lines, chargedTender } = till.cart.readCart()
  const branchId = till.read().place.session?.branch_id
  const refundIds = [...new Set(lines.flatMap(({ refund }) => refund?.id ?? []))]
  // What was charged has to become a sale, whatever is in it.
  if (refundIds.length === 0 || !branchId || chargedTender) return null
  return navigator.onLine && !isLineHanging() ? dropPaid(till, branchId, refundIds) : null
}

async function dropPaid(till: Till, branchId: string, refundIds: string[]): Promise<void> {
  const asking = askAtTill('paid_refunds', branchId, { refundIds })
  const { refunds } = await answerInTime(asking).catch((error) => {
    console.warn('[POS] refunds not checked:', error)
    return { refunds: [] }
  })
  if (refunds.length === 0) return
  const paid = new Set(refunds.map(({ id }) => id))
  till.cart.setCart((cart) => cart.filter(({ refund }) => !refund || !paid.has(refund.id)))
  // Nothing is left that a payment could complete.
  if (till.cart.readCart().lines.length === 0) till.close('payment')
  const numbers = refunds.map(({ refund_number }) => refund_number).join(', ')
  throw new Error(`${numbers} was paid out on another till, and is no longer on this order.`)
}
