import { roundCents } from '@/shared/money'
import type { ChargedTender } from './cart/cart'
import type { SaleTotals } from './cart/totals'
import type { WalletApproval } from './chargeSale'
import type { Tender } from './tender'

/** A sale that several people pay. It stays one sale, with the payments of all of them. */
export interface SplitSale {
  /** What each pays, in the order in which they are asked. */
  amounts: number[]
  paid: PaidBill[]
  /**
   * The bill for which account and wallet were charged, or may have been. The backend knows their charge by the sale: for
   * a second bill it would take it for the first, and charge nothing.
   */
  charged: { [Charged in ChargedTender]?: number }
}

export interface PaidBill {
  tender: Tender
  approval: WalletApproval | null
}

export const splitInto = (amounts: number[]): SplitSale => ({ amounts, paid: [], charged: {} })

export const isLastBill = ({ amounts, paid }: SplitSale) => paid.length === amounts.length - 1

export const mayCharge = ({ charged, paid }: SplitSale, tender: ChargedTender): boolean =>
  (charged[tender] ?? paid.length) === paid.length

/** What is asked for now: the next bill of a sale that was split, else all of it. */
export function dueNow(totals: SaleTotals, split: SplitSale | null | undefined): SaleTotals {
  const amount = split?.amounts[split.paid.length]
  return amount === undefined ? totals : { ...totals, total: amount, tipAmount: 0 }
}

/** Whether the bills still add up to what the goods cost. */
export const isWhole = ({ amounts }: SplitSale, { total }: SaleTotals) =>
  roundCents(amounts.reduce((sum, amount) => sum + amount, 0)) === total

/** The payments of all bills, as those of their one sale. */
export function joinTenders(tenders: readonly Tender[]): Tender {
  const methods = new Set(tenders.map(({ method }) => method))
  return {
    method: methods.size === 1 ? tenders[0]!.method : 'split',
    parts: tenders.flatMap(({ parts }) => parts),
    tipAmount: roundCents(tenders.reduce((sum, { tipAmount }) => sum + tipAmount, 0)),
  }
}
