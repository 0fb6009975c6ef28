import { useTillCart, useTillDialog } from '../till/useTill'
import { SplitBillDialog } from './SplitBillDialog'

export function SplitBill() {
  const { open, onOpenChange, answer } = useTillDialog('splitBill')
  const { cart, totals } = useTillCart(open)
  return (
    <SplitBillDialog
      open={open}
      onOpenChange={onOpenChange}
      cart={cart}
      total={totals.total}
      onSplit={answer}
    />
  )
}
