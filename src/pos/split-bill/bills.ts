import type { CartLine } from '@/sale/cart/cartLine'
import { lineAmount, spreadDiscount } from '@/sale/cart/totals'
import { roundCents } from '@/shared/money'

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

/** By the line's key: the bill that the line is on, or, once it was divided, that of each of its items. */
export type BillsOfLines = Record<string, number[]>

export const canDivide = ({ quantity, typedUnit }: CartLine) =>
  !typedUnit && Number.isInteger(quantity) && quantity > 1

/** The bills of a line. Where it has other items than when it was divided, it is whole again. */
export function partsOf(line: CartLine, of: BillsOfLines): number[] {
  const bills = of[line.key] ?? [1]
  return bills.length === 1 || bills.length === line.quantity ? bills : [bills[0]!]
}

/** Each item of the line for itself. */
export const divided = (line: CartLine, of: BillsOfLines): number[] =>
  Array(line.quantity).fill(partsOf(line, of)[0])

/**
 * What each bill comes to when everything is on one of them. What the goods cost less as a whole is shared out by the
 * size of the bills, so that they add up to the total.
 */
export function billsByItem(lines: readonly CartLine[], of: BillsOfLines, total: number): ItemBill[] {
  const items = lines.flatMap((line) => {
    const bills = partsOf(line, of)
    const amount = lineAmount(bills.length > 1 ? { ...line, quantity: 1 } : line)
    return bills.map((bill) => ({ bill, amount }))
  })
  const numbers = [...new Set(items.map(({ bill }) => bill))].sort((one, other) => one - other)
  const goods = numbers.map((number) =>
    sumOf(items.filter(({ bill }) => bill === number).map(({ amount }) => amount)),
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
