/*
 * Sets out the sums of an order, each taken ready-made from `SaleTotals`; nothing is added up
 * here, so the rows agree only as far as the totals do.
 */
import type { SaleTotals } from '@/sale/cart/totals'
import { formatMoney } from '@/shared/money'

export function OrderTotals({ totals, name = 'Total' }: { totals: SaleTotals; name?: string }) {
  // At a rate of 15 three rows appear, at 0 the total alone.
  const { subtotal, vatRate, taxAmount, total } = totals
  return (
    <dl className="grid gap-1 text-muted-foreground tabular-nums">
      {vatRate > 0 && (
        <>
          <div className="flex justify-between">
            <dt>Subtotal (excl. VAT)</dt>
            <dd>{formatMoney(subtotal)}</dd>
          </div>
          <div className="flex justify-between">
            <dt>VAT ({vatRate}%)</dt>
            <dd>{formatMoney(taxAmount)}</dd>
          </div>
        </>
      )}
      <div className="flex items-baseline justify-between font-semibold text-foreground">
        <dt className="text-xl">{name}</dt>
        <dd className="text-4xl">{formatMoney(total)}</dd>
      </div>
    </dl>
  )
}
