import { multiplyMoney, roundCents } from '@/shared/money'
import { type CartLine, isRefundLine } from './cart/cartLine'
import { lineAmount } from './cart/totals'
import { addQuantities } from './cart/typedQuantity'
import { isDebtor, type LoyaltySettings, type SaleSnapshot } from './saleSnapshot'
import { amountDue } from './tender'

/** The points that a queued sale earns, worked out by the settings of the day on which it was made. */
export interface LoyaltyAward {
  patron_id: string
  settings: LoyaltySettings | null
  program_type: string
  points_to_award: number
  /** Stamps for a card: one for each item. */
  stamps?: number
  /** Null while the sale has no number: the backend then names it. */
  description: string | null
}

const itemsSold = (lines: readonly CartLine[]) =>
  addQuantities(...lines.map((line) => (isRefundLine(line) ? 0 : line.quantity)))

/** Stamp cards and spend tiers earn no points. */
export function pointsEarned(due: number, lines: readonly CartLine[], settings: LoyaltySettings): number {
  if (settings.program_type === 'item_points') {
    return Number((itemsSold(lines) * (settings.item_points_earn || 1)).toFixed(6))
  }
  if ((settings.program_type || 'points_per_rand') !== 'points_per_rand') return 0
  // Goods that came back have paid for a part of it. What they had earned went with their refund.
  const returned = lines.reduce((sum, line) => sum + Math.min(lineAmount(line), 0), 0)
  return Math.max(0, Math.floor(multiplyMoney(roundCents(due - returned), settings.points_per_dollar || 1)))
}

/** Debtors are no members, and a programme that was switched off gives nobody anything. */
export function loyaltyAward(snapshot: SaleSnapshot, orderNumber: string | null): LoyaltyAward | null {
  const { selectedPatron, loyaltySettings, cart, totals } = snapshot
  if (!selectedPatron || isDebtor(selectedPatron) || loyaltySettings?.is_enabled === false) return null
  const program = loyaltySettings?.program_type || 'points_per_rand'
  const points = loyaltySettings ? pointsEarned(amountDue(totals), cart, loyaltySettings) : 0
  return {
    patron_id: selectedPatron.id,
    settings: loyaltySettings,
    program_type: program,
    points_to_award: points,
    ...(program === 'stamp_card' && { stamps: Math.floor(itemsSold(cart)) }),
    description:
      orderNumber &&
      `${program === 'item_points' ? `${points} item points — ` : ''}Offline sale ${orderNumber}`,
  }
}
