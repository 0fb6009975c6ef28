import { roundCents } from '@/shared/money'
import type { SaleTotals } from '../cart/totals'

/** One way in which a part of the sale was paid; amounts without the tip. */
export interface TenderPart {
  method: string
  amount: number
  /** The cash that was handed over, when it was counted. */
  tendered?: number | null
}

export interface Tender {
  /** "cash", "card", "zapper", "yoco", "account", "wallet", "voucher", or "split" for several. */
  method: string
  parts: TenderPart[]
  tipAmount: number
}

/** What the payment dialog reports. */
export interface PaymentChoice {
  paymentMethod: string
  cashTendered?: number
  /** Both are set for a payment that is part cash, part card. */
  splitCash?: number
  splitCard?: number
  tipAmount?: number
}

/** What the customer owes for the goods. Tips are written beside it, never in it. */
export const amountDue = (totals: SaleTotals) => roundCents(totals.total - totals.tipAmount)

export function tenderOf(totals: SaleTotals, choice: PaymentChoice): Tender {
  const { paymentMethod, cashTendered, splitCash, splitCard } = choice
  const tipAmount = choice.tipAmount || totals.tipAmount
  if (splitCash === undefined) {
    const whole = { method: paymentMethod, amount: amountDue(totals), tendered: cashTendered }
    return { method: paymentMethod, parts: [whole], tipAmount }
  }
  const parts: TenderPart[] = [
    { method: 'cash', amount: splitCash, tendered: cashTendered ?? splitCash },
    { method: 'card', amount: splitCard ?? 0 },
  ]
  return { method: 'split', parts: parts.filter((part) => part.amount > 0), tipAmount }
}
