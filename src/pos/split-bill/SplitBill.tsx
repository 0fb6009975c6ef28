/*
 * Connects the till's `splitBill` dialog with its view: cart, total and the table's guest count go
 * in, and the amounts of the bills return as the answer.
 */
import { useTillCart, useTillDialog, useTillState } from '../till/useTill'
import { SplitBillDialog } from './SplitBillDialog'

export function SplitBill() {
  const { open, onOpenChange, answer } = useTillDialog('splitBill')
  const { cart, totals } = useTillCart(open)
  const guests = useTillState(({ sale }) => sale.selectedTable?.guest_count)
  return (
    <SplitBillDialog
      open={open}
      onOpenChange={onOpenChange}
      cart={cart}
      total={totals.total}
      guests={guests}
      onSplit={answer}
    />
  )
}
