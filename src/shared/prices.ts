import { roundCents } from './money'

/** South Africa's standard rate, as a fraction. */
export const STANDARD_VAT_RATE = 0.15

export function vatRateOf(vatType: string | null | undefined): number {
  const type = (vatType ?? '').trim().toLowerCase()
  const untaxed = type === 'none' || type === 'no_vat' || type.includes('zero') || type.includes('exempt')
  return untaxed ? 0 : STANDARD_VAT_RATE
}

/**
 * Two prices with VAT can lead to the same one without, such as R10.00 and R10.01 to R8.70. An exact half goes down, for
 * the round one of them is what a shop asks.
 */
export function withVat(amountExcl: number, vatType: string | null | undefined): number {
  const exact = amountExcl * (1 + vatRateOf(vatType))
  return roundCents(exact - Math.sign(exact) * HALF_GOES_DOWN)
}

/** Far more than a computer loses when it multiplies, and far less than a price can mean. */
const HALF_GOES_DOWN = 1e-7

export function withoutVat(amountIncl: number, vatType: string | null | undefined): number {
  return roundCents(amountIncl / (1 + vatRateOf(vatType)))
}

/** To four places: from two, R45.50 would come back as R45.51. For who writes the price without VAT alone. */
export function priceToStore(priceIncl: number, vatType: string | null | undefined): number {
  return Math.round((priceIncl / (1 + vatRateOf(vatType))) * 10_000) / 10_000
}

/** The VAT that an amount contains. */
export function vatWithin(amountIncl: number, vatType: string | null | undefined): number {
  return roundCents(amountIncl - amountIncl / (1 + vatRateOf(vatType)))
}

export interface PricedProduct {
  /** With VAT. */
  retail_incl?: number | string | null
  /** Without VAT. */
  base_price?: number | string | null
  vat_type?: string | null
}

/**
 * Listings made in bulk repeat the product's own price, with VAT or without; two cents cover the rounding
 * between the two. Only a price that is neither was set for the branch.
 */
const REPEATED_PRICE_TOLERANCE = 0.02

const amountOf = (price: number | string | null | undefined) => Number(price) || 0

/** What a new listing of the product asks, VAT included: the price as it was typed, to the cent. */
export function listingPrice({ retail_incl, base_price, vat_type }: PricedProduct): number {
  const retail = roundCents(amountOf(retail_incl))
  if (base_price === null || base_price === undefined || base_price === '') return retail
  const base = roundCents(amountOf(base_price))
  // Set by hand, the price without VAT counts.
  return retail > 0 && base === withoutVat(retail, vat_type)
    ? retail
    : withVat(amountOf(base_price), vat_type)
}

const isRepeated = (branchPrice: number, price: number) =>
  price > 0 && roundCents(Math.abs(branchPrice - price)) <= REPEATED_PRICE_TOLERANCE

/** What the till asks for one unit, VAT included, before price levels and discounts. */
export function resolveRetailPrice(product: PricedProduct, branchPrice?: number | string | null): number {
  const retail = amountOf(product.retail_incl)
  const base = amountOf(product.base_price)
  const branch = amountOf(branchPrice)
  if (branch > 0 && !isRepeated(branch, retail) && !isRepeated(branch, base)) return branch
  if (retail > 0) return retail
  return base > 0 ? withVat(base, product.vat_type) : branch
}

/** Whether the branch has a price of its own. Any other follows the product's. */
export function isOwnPrice(product: PricedProduct, branchPrice?: number | string | null): boolean {
  const branch = amountOf(branchPrice)
  const { retail_incl, base_price } = product
  const known = [amountOf(retail_incl), amountOf(base_price), listingPrice(product)]
  return branch > 0 && !known.some((price) => isRepeated(branch, price))
}

export interface Margins {
  /** The selling price without VAT. */
  sellExcl: number
  profit: number
  /** Of the selling price without VAT, in per cent. */
  grossProfit: number
  /** On the cost, in per cent. */
  markup: number
}

/** What a selling price with VAT leaves over a cost without it. Nothing is rounded: screens show cents and tenths. */
export function marginsOf(costExcl: number, sellIncl: number, vatType: string | null | undefined): Margins {
  const sellExcl = sellIncl > 0 ? sellIncl / (1 + vatRateOf(vatType)) : 0
  const profit = sellExcl > 0 ? sellExcl - costExcl : 0
  return {
    sellExcl,
    profit,
    grossProfit: sellExcl > 0 ? (profit / sellExcl) * 100 : 0,
    markup: costExcl > 0 ? ((sellExcl - costExcl) / costExcl) * 100 : 0,
  }
}
