import { roundCents } from './money'

/** South Africa's standard rate, as a fraction. */
export const STANDARD_VAT_RATE = 0.15

export function vatRateOf(vatType: string | null | undefined): number {
  const type = (vatType ?? '').trim().toLowerCase()
  const untaxed = type === 'none' || type === 'no_vat' || type.includes('zero') || type.includes('exempt')
  return untaxed ? 0 : STANDARD_VAT_RATE
}

export function withVat(amountExcl: number, vatType: string | null | undefined): number {
  return roundCents(amountExcl * (1 + vatRateOf(vatType)))
}

export function withoutVat(amountIncl: number, vatType: string | null | undefined): number {
  return roundCents(amountIncl / (1 + vatRateOf(vatType)))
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

/** What the till asks for one unit, VAT included, before price levels and discounts. */
export function resolveRetailPrice(product: PricedProduct, branchPrice?: number | string | null): number {
  const retail = Number(product.retail_incl) || 0
  const base = Number(product.base_price) || 0
  const branch = Number(branchPrice) || 0
  const repeats = (price: number) =>
    price > 0 && roundCents(Math.abs(branch - price)) <= REPEATED_PRICE_TOLERANCE
  if (branch > 0 && !repeats(retail) && !repeats(base)) return branch
  if (retail > 0) return retail
  if (base > 0) return withVat(base, product.vat_type)
  return branch
}
