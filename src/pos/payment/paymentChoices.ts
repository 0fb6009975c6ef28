import type { ChargedTender } from '@/sale/cart/cart'

/** What the cashier presses for them. */
export const CHARGED_TENDERS: Record<ChargedTender, string> = {
  account: 'Charge to Account',
  wallet: 'Pay with APP',
  voucher: 'Redeem Voucher',
}

/** In rand; three to a row. */
export const QUICK_CASH_AMOUNTS = [10, 20, 50, 100, 200, 500] as const

export const DISCOUNT_REASONS = [
  'Staff discount',
  'Manager override',
  'Loyalty reward',
  'Damaged item',
  'Price match',
  'Promotional',
  'Other',
] as const
