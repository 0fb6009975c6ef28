/*
 * Mounts the dialogs of the sale side by side. None of them is given props here, so each has to
 * find its state for itself.
 */
import { DiscountDialog } from '../payment/DiscountDialog'
import { Payment } from './Payment'
import { ClearSaleQuestion } from './questions'
import { SerialPicking } from './SerialPicking'
import { applyCartDiscount, goodsBeforeDiscount } from './saleOperations'
import { TerminalDialogs } from './TerminalDialogs'
import { useTill, useTillCart, useTillDialog } from './useTill'

/** The dialogs around the sale on the screen. */
export function SaleDialogs() {
  return (
    <>
      <Payment />
      <Discount />
      <SerialPicking />
      <ClearSaleQuestion />
      <TerminalDialogs />
    </>
  )
}

/**
 * The dialog also reports the type and value that were entered, but only the resulting amount and
 * the reason go on to applyCartDiscount.
 */
function Discount() {
  const till = useTill()
  const { cart } = useTillCart()
  const { open, onOpenChange } = useTillDialog('discount')
  return (
    <DiscountDialog
      open={open}
      onOpenChange={onOpenChange}
      subtotal={goodsBeforeDiscount(cart)}
      onApply={(amount, _type, _value, reason) => void applyCartDiscount(till, amount, reason)}
    />
  )
}
