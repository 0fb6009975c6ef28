import { formatMoney } from '@/shared/money'
import type { SaleTotals } from '../cart/totals'

/** The figure that cashier and customer look for. */
export function OrderTotalsBlock({ totals }: { totals: SaleTotals }) {
  const { itemCount, discountAmount, tipAmount, loyaltyDiscount, total } = totals
  // Weighed goods count by the kilogram.
  const items = Number(itemCount.toFixed(3))
  return (
    <div className="grid border-t pt-1.5 text-sm leading-5">
      <Row label={`${items} ${items === 1 ? 'item' : 'items'}`} amount="VAT incl." isMuted />
      {discountAmount > 0 && <Row label="Discount" amount={`-${formatMoney(discountAmount)}`} />}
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
