import { formatMoney } from '@/shared/money'
import { cn } from '@/ui/cn'

/** What a choice adds to the price, or takes off it; nothing for one that comes with it. */
export function Adjustment({ amount }: { amount: number | null }) {
  if (!amount) return null
  return (
    <span className={cn('shrink-0 tabular-nums', amount > 0 ? 'text-warning' : 'text-success')}>
      {amount > 0 && '+'}
      {formatMoney(amount)}
    </span>
  )
}
