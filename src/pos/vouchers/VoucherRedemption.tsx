/*
 * Connects the voucher dialog to the till: the amount still left to pay becomes its sale total,
 * lookups and redemptions run against this till, and the cart is followed only while the dialog is
 * open.
 */
import { amountLeft, paidInWebShop } from '@/sale/tender'
import { useTill, useTillCart, useTillDialog } from '../till/useTill'
import { RedeemVoucherDialog } from './RedeemVoucherDialog'
import { findVoucher, payWithVoucher } from './redeemVoucher'

export default function VoucherRedemption() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('redeemVoucher')
  const { cart, totals } = useTillCart(open)
  return (
    <RedeemVoucherDialog
      open={open}
      onOpenChange={onOpenChange}
      saleTotal={amountLeft(totals, paidInWebShop(cart))}
      onFind={(code) => findVoucher(till, code)}
      onApply={(voucher) => payWithVoucher(till, voucher)}
    />
  )
}
