import { multiplyMoney, roundCents } from '@/shared/money'
import { vatRateOf } from '@/shared/prices'
import type { CartLine } from './cartLine'
import { addQuantities } from './typedQuantity'

/** What is given or taken on the whole sale; amounts with VAT. */
export interface SaleAdjustments {
  tipAmount: number
  loyaltyDiscount: number
  discountAmount: number
}

export interface SaleTotals extends SaleAdjustments {
  /** Without VAT, after the discount. */
  subtotal: number
  /** In per cent, of standard-rated goods; 0 where the shop charges no VAT. */
  vatRate: number
  /** The VAT in the amount after the discount. Subtotal and VAT make up that amount to the cent. */
  taxAmount: number
  /** After the discount, plus the tip, less the loyalty discount. */
  total: number
  itemCount: number
}

/** What the customer pays for the line, in whole cents: what is written, printed and summed up everywhere. */
export const lineAmount = (line: Pick<CartLine, 'price' | 'quantity'>) =>
  multiplyMoney(line.price, line.quantity)

/** What the lines cost together, less what came back. */
export const goodsAmount = (lines: readonly CartLine[]) =>
  roundCents(lines.reduce((sum, line) => sum + lineAmount(line), 0))

/** What discounts are taken of. Who exchanges goods gets 10% off the new ones, not off what he pays on top. */
export const goodsBeforeDiscount = (lines: readonly CartLine[]) =>
  goodsAmount(lines.filter(({ price }) => price > 0))

/** What anybody may give, in parts of the goods, VAT included, before any discount. */
export const DISCOUNT_CAP = 0.2

/**
 * What is left of a discount when the goods change. Given on a full cart, it would else come down to a gift when most
 * of that is taken off again, and nobody would have allowed it.
 */
export function discountKept(
  discount: number,
  before: readonly CartLine[],
  after: readonly CartLine[],
): number {
  const goods = discount > 0 ? goodsBeforeDiscount(before) : 0
  if (goods <= 0) return discount
  const share = Math.max(DISCOUNT_CAP, discount / goods)
  return Math.min(discount, Math.max(0, multiplyMoney(goodsBeforeDiscount(after), share)))
}

/**
 * Shares a discount out over the amounts, by their size, so that the shares add up to it to the cent and none is
 * larger than its amount. Goods that come back carry none of it.
 */
export function spreadDiscount(amounts: number[], discount: number): number[] {
  const whole = amounts.reduce((sum, amount) => sum + Math.max(amount, 0), 0)
  let passed = 0
  let given = 0
  return amounts.map((amount) => {
    if (amount <= 0) return 0
    passed += amount
    // Each share ends where the discount of all amounts up to here does, so a rest never piles up on one line.
    const upToHere = roundCents((discount * passed) / whole)
    const share = roundCents(upToHere - given)
    given = upToHere
    return share
  })
}

/**
 * VAT is worked out by line, because bread and milk carry none, and rounded once for the whole sale: rounded on
 * each line, ten sweets would carry another VAT than the same ten on one line.
 */
export function saleTotals(
  lines: readonly CartLine[],
  { tipAmount, loyaltyDiscount, discountAmount: discountWanted }: SaleAdjustments,
  vatRate: number,
): SaleTotals {
  const amounts = lines.map(lineAmount)
  // A discount stays when lines are taken off again. More than the goods cost would have the till pay out.
  const discountAmount = Math.min(roundCents(discountWanted), goodsBeforeDiscount(lines))
  const discounts = spreadDiscount(amounts, discountAmount)

  let gross = 0
  let net = 0
  for (const [at, line] of lines.entries()) {
    const amount = amounts[at]! - discounts[at]!
    gross += amount
    net += amount / (1 + (vatRateOf(line.vatType) === 0 ? 0 : vatRate / 100))
  }
  gross = roundCents(gross)
  const subtotal = roundCents(net)
  return {
    subtotal,
    vatRate,
    taxAmount: roundCents(gross - subtotal),
    tipAmount,
    loyaltyDiscount,
    discountAmount,
    total: roundCents(gross + tipAmount - loyaltyDiscount),
    // A bag of mince is one thing to carry, whatever it weighs.
    itemCount: addQuantities(...lines.map(({ quantity, typedUnit }) => (typedUnit ? 1 : quantity))),
  }
}
