import { money } from '@/shared/officeText'

/** What a choice adds to the price, or takes off it; nothing for one that comes with it. */
export function Adjustment({ amount }: { amount: number | null }) {
  if (!amount) return null
  return (
    <span className="shrink-0 text-muted-foreground tabular-nums">
      {amount > 0 && '+'}
      {money(amount)}
    </span>
  )
}
