import { formatMoney } from '@/shared/money'
import type { SaleTotals } from '../cart/totals'

/** The figure that cashier and customer look for. */
export function OrderTotalsBlock({ totals }: { totals: SaleTotals }) {
  const { itemCount, discountAmount, tipAmount, loyaltyDiscount, total } = totals
  // Weighed goods count by the kilogram.
  const items = Number(itemCount.toFixed(3))
  return (
    <div className="grid gap-1 text-sm">
      <Row label={`${items} ${items === 1 ? 'item' : 'items'}`} amount="VAT incl." isMuted />
      {discountAmount > 0 && <Row label="Discount" amount={`-${formatMoney(discountAmount)}`} isDiscount />}
      {tipAmount > 0 && <Row label="Tip" amount={formatMoney(tipAmount)} />}
      {loyaltyDiscount > 0 && (
        <Row label="Loyalty Discount" amount={`-${formatMoney(loyaltyDiscount)}`} isDiscount />
      )}
      <div className="flex items-baseline justify-between border-t pt-1">
        <span className="font-semibold text-lg">Total</span>
        <output className="font-bold text-4xl tabular-nums leading-10">{formatMoney(total)}</output>
      </div>
    </div>
  )
}

interface RowProps {
  label: string
  amount: string
  isMuted?: boolean
  isDiscount?: boolean
}

function Row({ label, amount, isMuted, isDiscount }: RowProps) {
  const colour = isDiscount ? 'text-success' : isMuted ? 'text-muted-foreground' : ''
  return (
    <p className={`flex justify-between tabular-nums ${colour}`}>
      <span>{label}</span>
      <span>{amount}</span>
    </p>
  )
}
