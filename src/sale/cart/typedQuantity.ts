import type { Row } from '@/core/writes'

/** What one price is for where goods are weighed, poured or sold in parts. */
export type TypedUnit = 'kg' | 'litre' | 'each'

type SoldProduct = Pick<Row<'products'>, 'sold_unit' | 'allow_decimal_qty'>

/**
 * Whether nobody can know how much of a product is sold until the cashier has typed it, and in what. Undefined for goods
 * that are counted: those go onto the order one by one.
 */
export function typedUnitOf({ sold_unit, allow_decimal_qty }: SoldProduct): TypedUnit | undefined {
  // Imported lists write it as they please.
  const unit = sold_unit?.trim().toLowerCase()
  if (unit === 'kg' || unit === 'litre') return unit
  return allow_decimal_qty ? 'each' : undefined
}

/** Behind a price: "/kg". Nothing for what is sold by the piece. */
export const perUnit = (unit: TypedUnit | undefined): string => (unit && unit !== 'each' ? `/${unit}` : '')

/** As scales show it: "0.750 kg". What is sold by the piece has as many of three decimals as it needs. */
export const quantityText = (quantity: number, unit: TypedUnit | undefined): string =>
  unit && unit !== 'each' ? `${quantity.toFixed(3)} ${unit}` : String(Number(quantity.toFixed(3)))

/** Weighed goods come in grams; sums of binary fractions would show 0.30000000000000004 kg. */
export const addQuantities = (...quantities: number[]): number =>
  Number(quantities.reduce((sum, quantity) => sum + quantity, 0).toFixed(6))
