/*
 * Voids a sale through the backend and tidies up the till afterwards. A missing branch, a lost
 * connection or a refused permission each end it with false before anything is sent. Once the
 * backend has voided the sale, the vouchers it returns are printed and the order leaves the screen
 * if it was the open one.
 */
import { askAtTill } from '@/device/terminalProxy'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { refreshOrders } from '../open-orders/saveOrder'
import { emptyCart } from '../till/selling/holdCart'
import type { Till, TillDialogs } from '../till/till'
import { allowAtTill, wordOf } from '../till/tillRights'
import { printVoucher } from '../vouchers/printVoucher'

export type SaleToVoid = TillDialogs['voidSale']['input']

export const OTHER_REASON = 'Other'

/**
 * Offered reasons, not a limit: voidSale takes any string and sends it on unchanged.
 */
export const VOID_REASONS = [
  'Customer changed mind',
  'Incorrect order',
  'Duplicate transaction',
  'System error',
  'Manager override',
  OTHER_REASON,
] as const

/** False when the order stays as it is. Asked again after a lost answer, it is voided once. */
export async function voidSale(
  till: Till,
  { saleId, orderNumber }: SaleToVoid,
  reason: string,
): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  if (!navigator.onLine) {
    notify.error('Offline', {
      description:
        'Voids need an internet connection — they roll back ledger entries and require server validation.',
    })
    return false
  }
  const allowance = await allowAtTill(till, 'void_transactions', {
    description: "You don't have void permission. Enter a manager's PIN to authorize.",
    action: 'Verify & Void',
    onlineOnly: true,
  })
  if (!allowance) return false
  try {
    const fields = { saleId, reason, allowed: wordOf(allowance) }
    const { vouchers } = await askAtTill('void_sale', branchId, fields)
    // Another till had begun to take the payment.
    for (const { voucher_code: code, remaining_balance: amount, expires_at } of vouchers) {
      // A voucher without expiry must stay null, since new Date(null) would be a day in 1970.
      const expiresAt = expires_at ? new Date(expires_at) : null
      await printVoucher(till.read().place, { kind: 'refund', code, amount, expiresAt })
    }
  } catch (error) {
    console.error('Void error:', error)
    notify.error('Failed to void sale', { description: failureText(error) })
    return false
  } finally {
    // Runs after a failure too: when just the answer was lost, the order may be voided already and
    // the list on the till out of date.
    refreshOrders()
  }
  // Left on the screen, it would be saved again.
  if (till.read().sale.openOrder?.id === saleId && !till.cart.refusesChange()) emptyCart(till)
  notify.success('Sale Voided', { description: `${orderNumber} has been voided` })
  return true
}
