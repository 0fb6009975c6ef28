/*
 * Freezes cart, totals, patron, split and session into one object, from which charging, recording
 * and the receipt then work. The payment is started first, so the snapshot carries the sale's id.
 */
import { CHARGE_MESSAGE } from '@/sale/cart/cart'
import type { SaleSnapshot } from '@/sale/saleSnapshot'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'

/** What is being paid, as it stands now. Throws when there is nothing to pay. */
export function takeSnapshot(till: Till, voucherAmount?: number): SaleSnapshot {
  const { place, sale, staff, shift } = till.read()
  const clientSaleId = till.cart.startPayment()
  const { lines, discountReason, voucher } = till.cart.readCart()
  // An empty cart and a session without a branch are refused alike. acceptPayment calls this
  // outside its try blocks, so the cashier has to be told here, before the throw.
  if (lines.length === 0 || !place.session?.branch_id) {
    notify.error('Sale failed: Invalid sale data', { id: CHARGE_MESSAGE })
    throw new Error('Invalid sale data')
  }
  const { terminal_id, branch_id, customer_id = null, user_id } = place.session
  // Totals are read in the same synchronous run as the lines, so the two belong together.
  return {
    clientSaleId,
    cashSessionId: shift.cashSessionId,
    cart: lines,
    totals: till.readTotals(),
    discountReason,
    selectedTable: sale.selectedTable,
    orderType: sale.orderType,
    selectedPatron: sale.selectedPatron,
    patronAccount: sale.patronAccount,
    priceLevel: sale.priceLevel,
    activeWaiter: staff.activeWaiter,
    loyaltySettings: place.loyaltySettings,
    openOrder: sale.openOrder,
    split: sale.split,
    voucherAmount,
    voucher,
    session: { terminal_id, branch_id, customer_id, user_id },
  }
}
