/*
 * Turns the loyalty outcome of a sale into messages for the cashier. Points come from the sale's
 * own record, while stamps and spend come from the backend's answer, so one sale can give two
 * messages. Stamps end the function before the spend tiers are looked at.
 */
import { amountDue } from '@/sale/tender'
import { notify } from '@/ui/layers/toast'
import type { AcceptedSale, SaleResult } from './acceptedSale'

interface SpendTier {
  spend: number
  discount_pct: number
}

/** What the cashier can tell the member. The backend has given it together with the sale. */
export function tellLoyalty({ record, snapshot }: AcceptedSale, { loyalty }: SaleResult): void {
  const points = record.loyalty?.points_to_award ?? 0
  if (points > 0) {
    const isByItem = record.loyalty?.program_type === 'item_points'
    notify.success(`${points} ${isByItem ? 'item' : 'loyalty'} points earned!`)
  }
  if (!loyalty) return
  if ('stamps' in loyalty) {
    const { stamps, collected, required } = loyalty
    const isFull = required !== null && collected >= required
    notify.success(
      isFull
        ? 'Stamp card completed! Reward earned!'
        : `${stamps} stamp(s) added! (${collected}/${required})`,
    )
    return
  }
  const total = amountDue(snapshot.totals)
  const tiers = (snapshot.loyaltySettings?.bucket_tiers ?? []) as unknown as SpendTier[]
  // Takes the last match, so the tiers must stand in ascending order of `spend`.
  const tierAt = (spent: number) => tiers.findLast(({ spend }) => spend <= spent)
  const reached = tierAt(loyalty.spent)
  // Compares the tier after the sale with the one before it. With 5% from 500 and 10% from 1000, a
  // sale of 100 that brings the total to 1050 started at 950: 10 > 5, so it is new.
  const isNew = reached && reached.discount_pct > (tierAt(loyalty.spent - total)?.discount_pct ?? -1)
  notify.success(
    isNew
      ? `New spend tier unlocked! ${reached.discount_pct}% discount!`
      : `R${total.toFixed(0)} added to spend total (R${loyalty.spent.toFixed(0)})`,
  )
}
