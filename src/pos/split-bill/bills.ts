import { roundCents } from '@/shared/money'
import type { CartLine } from '../cart/cartLine'
import { lineAmount, spreadDiscount } from '../cart/totals'

const sumOf = (amounts: readonly number[]) => roundCents(amounts.reduce((sum, amount) => sum + amount, 0))

/** The first bill takes the cents that can't be shared. */
export function equalBills(total: number, people: number): number[] {
  const cents = Math.round(total * 100)
  const share = Math.floor(cents / people)
  return Array.from({ length: people }, (_, at) => (at === 0 ? cents - share * (people - 1) : share) / 100)
}

export interface ItemBill {
  number: number
  amount: number
}

/**
 * What each bill comes to when every line is on one of them. What the goods cost less as a whole is shared out by the
 * size of the bills, so that they add up to the total.
 */
export function billsByItem(
  lines: readonly CartLine[],
  billOf: (line: CartLine) => number,
  total: number,
): ItemBill[] {
  const numbers = [...new Set(lines.map(billOf))].sort((one, other) => one - other)
  const goods = numbers.map((number) =>
    sumOf(lines.filter((line) => billOf(line) === number).map(lineAmount)),
  )
  const less = spreadDiscount(goods, roundCents(sumOf(goods) - total))
  return numbers.map((number, at) => ({ number, amount: roundCents(goods[at]! - less[at]!) }))
}

/** What is still to be given to somebody; below zero when it is too much. */
export const amountOpen = (total: number, amounts: readonly number[]) => roundCents(total - sumOf(amounts))

/** Nobody looks for a single cent. */
export const isShared = (total: number, amounts: readonly number[]) =>
  Math.abs(amountOpen(total, amounts)) <= 0.01 && amounts.some((amount) => amount > 0)

/** The bills that were typed in. A cent too much or too little goes to the first, for they have to add up. */
export function typedBills(total: number, amounts: readonly number[]): number[] {
  const bills = amounts.filter((amount) => amount > 0)
  return bills.map((amount, at) => (at === 0 ? roundCents(amount + amountOpen(total, bills)) : amount))
}
