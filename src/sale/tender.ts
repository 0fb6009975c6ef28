import { roundCents } from '@/shared/money'
import type { CartLine } from './cart/cartLine'
import { lineAmount, type SaleTotals } from './cart/totals'
import { paidBack } from './payingBack'

/** One way in which a part of the sale was paid; amounts without the tip. */
export interface TenderPart {
  method: string
  amount: number
  /** The cash that was handed over, when it was counted. */
  tendered?: number | null
  /** What was given on top of it. */
  tip?: number
}

export interface Tender {
  /** "cash", "card", "zapper", "yoco", "account", "wallet", "voucher", "paid_online", or "split" for several. */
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
  /** What a refund voucher has paid already. The rest is paid as the others say. */
  voucherAmount?: number
}

/** What the customer owes for the goods. Tips are written beside it, never in it. */
export const amountDue = (totals: SaleTotals) => roundCents(totals.total - totals.tipAmount)

/** What the customer has paid in the web shop, of the lines that are still on the sale. */
export const paidInWebShop = (
  lines: readonly Pick<CartLine, 'price' | 'quantity' | 'paidOnline'>[],
): number =>
  roundCents(
    lines.reduce((sum, line) => sum + (line.paidOnline ? Math.min(line.paidOnline, lineAmount(line)) : 0), 0),
  )

/** What is left to pay once a voucher has been redeemed, or the web shop been paid. */
export const amountLeft = (totals: SaleTotals, paidBefore = 0) =>
  paidBefore > 0 ? Math.max(0, roundCents(amountDue(totals) - paidBefore)) : amountDue(totals)

/** Of a sale below zero the lines say what goes back to where it came from; the choice is for the rest. */
export function tenderOf(
  totals: SaleTotals,
  choice: PaymentChoice,
  lines: readonly Pick<CartLine, 'refund' | 'price' | 'quantity' | 'paidOnline'>[] = [],
): Tender {
  if (amountDue(totals) < 0) return tenderBack(-amountDue(totals), choice.paymentMethod, lines)
  const { paymentMethod, cashTendered, splitCash, splitCard, voucherAmount } = choice
  const tipAmount = choice.tipAmount || totals.tipAmount
  const online = Math.min(paidInWebShop(lines), amountDue(totals))
  const left = amountLeft(totals, (voucherAmount ?? 0) + online)
  const parts: TenderPart[] =
    splitCash === undefined
      ? [{ method: paymentMethod, amount: left, tendered: cashTendered }]
      : [
          { method: 'cash', amount: splitCash, tendered: cashTendered ?? splitCash },
          { method: 'card', amount: splitCard ?? 0 },
        ]
  if (tipAmount > 0) parts.at(-1)!.tip = tipAmount
  if (voucherAmount)
    parts.unshift({ method: 'voucher', amount: roundCents(amountDue(totals) - online - left) })
  if (online) parts.unshift({ method: 'paid_online', amount: online })
  if (parts.length === 1) return { method: paymentMethod, parts, tipAmount }
  const paid = parts.filter((part) => part.amount > 0)
  const isSplit = splitCash !== undefined || paid.length > 1
  return { method: isSplit ? 'split' : (paid[0]?.method ?? paymentMethod), parts: paid, tipAmount }
}

/** Nobody tips with money that he gets. */
function tenderBack(amount: number, method: string, lines: readonly Pick<CartLine, 'refund'>[]): Tender {
  const { rest, ...credits } = paidBack(lines, amount)
  const parts = Object.entries({ ...credits, [method]: rest })
    .filter(([, part]) => part > 0)
    .map(([name, part]) => ({ method: name, amount: -part }))
  return { method: parts.length > 1 ? 'split' : parts[0]!.method, parts, tipAmount: 0 }
}
