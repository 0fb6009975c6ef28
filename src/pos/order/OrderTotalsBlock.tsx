import { X } from 'lucide-react'
import { formatMoney } from '@/shared/money'
import { Button } from '@/ui/Button'
import { itemsText } from '../cart/itemsText'
import type { SaleTotals } from '../cart/totals'

interface OrderTotalsBlockProps {
  totals: SaleTotals
  onRemoveDiscount: () => void
}

/** The figure that cashier and customer look for. */
export function OrderTotalsBlock({ totals, onRemoveDiscount }: OrderTotalsBlockProps) {
  const { itemCount, discountAmount, tipAmount, loyaltyDiscount, total } = totals
  return (
    <div className="grid border-t pt-1.5 text-sm leading-5">
      <Row label={itemsText(itemCount)} amount="VAT incl." isMuted />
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
          -{formatMoney(discountAmount)}
        </div>
      )}
      {tipAmount > 0 && <Row label="Tip" amount={formatMoney(tipAmount)} />}
      {loyaltyDiscount > 0 && <Row label="Loyalty Discount" amount={`-${formatMoney(loyaltyDiscount)}`} />}
      <div className="flex items-baseline justify-between">
        <span className="font-semibold text-lg">Total</span>
        <output className="font-semibold text-5xl tabular-nums leading-12 tracking-tight">
          {formatMoney(total)}
        </output>
      </div>
    </div>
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
