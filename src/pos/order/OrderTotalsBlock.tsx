import { X } from 'lucide-react'
import { itemsText } from '@/sale/cart/itemsText'
import type { SaleTotals } from '@/sale/cart/totals'
import type { SplitSale } from '@/sale/splitSale'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { LargeAmount } from '@/ui/figures/LargeAmount'

interface OrderTotalsBlockProps {
  totals: SaleTotals
  split?: SplitSale | null
  onRemoveDiscount: () => void
}

/** The figure that cashier and customer look for. */
export function OrderTotalsBlock({ totals, split, onRemoveDiscount }: OrderTotalsBlockProps) {
  const { itemCount, vatRate, discountAmount, tipAmount, loyaltyDiscount, total } = totals
  return (
    <div className="tillora-order-totals grid border-t pt-1.5 text-sm leading-5">
      <Row label={itemsText(itemCount)} amount={vatRate > 0 ? 'VAT incl.' : ''} isMuted />
      {discountAmount > 0 && (
        <div className="flex items-center justify-between tabular-nums">
          <Button
            variant="outline"
            className="h-11 px-2.5"
            aria-label="Remove discount"
            onClick={onRemoveDiscount}
          >
            <X aria-hidden />
            Discount
          </Button>
          {money(-discountAmount)}
        </div>
      )}
      {tipAmount > 0 && <Row label="Tip" amount={money(tipAmount)} />}
      {loyaltyDiscount > 0 && <Row label="Loyalty Discount" amount={money(-loyaltyDiscount)} />}
      {split && split.paid.length > 0 && <PaidBills split={split} />}
      <div className="flex items-baseline gap-2">
        <span className="font-semibold text-lg">Total</span>
        <output className="contents">
          <LargeAmount className="text-5xl leading-12 tracking-tight">{money(total)}</LargeAmount>
        </output>
      </div>
    </div>
  )
}

/** Whoever comes back to the till must not ask the next guest for all of it. */
function PaidBills({ split: { amounts, paid } }: { split: SplitSale }) {
  const due = roundCents(amounts.slice(paid.length).reduce((sum, amount) => sum + amount, 0))
  return (
    <p className="flex justify-between font-semibold text-base tabular-nums">
      <span>
        {paid.length} of {amounts.length} bills paid
      </span>
      <span>{money(due)} left</span>
    </p>
  )
}

interface RowProps {
  label: string
  amount: string
  isMuted?: boolean
}

function Row({ label, amount, isMuted }: RowProps) {
  const colour = isMuted ? 'text-muted-foreground' : ''
  return (
    <p className={`flex justify-between tabular-nums ${colour}`}>
      <span>{label}</span>
      <span>{amount}</span>
    </p>
  )
}
