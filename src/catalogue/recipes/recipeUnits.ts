/*
 * How much of an ingredient a recipe's quantity is: the twin of internal.in_stock_units. What a dish costs and what leaves the
 * shelf for it would else be two things.
 */

export type UnitFamily = 'mass' | 'volume' | 'count'

/** The factor leads to grams, millilitres or single items. */
const UNITS: Record<string, { family: UnitFamily; factor: number }> = {
  mg: { family: 'mass', factor: 0.001 },
  g: { family: 'mass', factor: 1 },
  oz: { family: 'mass', factor: 28.3495 },
  lb: { family: 'mass', factor: 453.592 },
  kg: { family: 'mass', factor: 1000 },
  ml: { family: 'volume', factor: 1 },
  tsp: { family: 'volume', factor: 5 },
  tbsp: { family: 'volume', factor: 15 },
  cup: { family: 'volume', factor: 240 },
  l: { family: 'volume', factor: 1000 },
  litre: { family: 'volume', factor: 1000 },
  each: { family: 'count', factor: 1 },
  unit: { family: 'count', factor: 1 },
  portion: { family: 'count', factor: 1 },
  slice: { family: 'count', factor: 1 },
  head: { family: 'count', factor: 1 },
  piece: { family: 'count', factor: 1 },
}

/** Offered for a line of a recipe. */
export const RECIPE_UNITS = {
  g: 'Grams (g)',
  kg: 'Kilograms (kg)',
  mg: 'Milligrams (mg)',
  oz: 'Ounces (oz)',
  lb: 'Pounds (lb)',
  ml: 'Millilitres (ml)',
  l: 'Litres (l)',
  tsp: 'Teaspoon',
  tbsp: 'Tablespoon',
  cup: 'Cup',
  each: 'Each',
  unit: 'Unit',
  portion: 'Portion',
  slice: 'Slice',
}

/** Offered for what one stock unit of an ingredient holds. */
export const BASE_UNITS = { g: 'Grams (g)', ml: 'Millilitres (ml)', each: 'Each' }

type Unit = string | null | undefined

export const normalizeUnit = (unit: Unit) => unit?.trim().toLowerCase() || 'each'

export const unitFamilyOf = (unit: Unit): UnitFamily | null => UNITS[normalizeUnit(unit)]?.family ?? null

export interface StockedProduct {
  /** In which it is bought, counted and costed. */
  sold_unit: string | null
  /** With the yield: what one stock unit holds, such as 500 g in a head of lettuce. */
  base_unit: string | null
  pack_qty_base: number | null
}

export interface Contents {
  unit: string
  quantity: number
}

/** What one stock unit holds, as far as a recipe that measures in `unit` is concerned. Null where nothing tells. */
export function contentsOf(product: StockedProduct, unit: Unit): Contents | null {
  const used = UNITS[normalizeUnit(unit)]
  const sold = UNITS[normalizeUnit(product.sold_unit)]
  const base = UNITS[normalizeUnit(product.base_unit)]
  // A kilogram holds 1,000 g, whatever stands in the other fields.
  if (used && used.family !== 'count' && used.family === sold?.family) {
    return { unit: used.family === 'mass' ? 'g' : 'ml', quantity: sold.factor }
  }
  const quantity = Number(product.pack_qty_base) > 0 ? Number(product.pack_qty_base) : 1
  // Nothing that is counted by the piece weighs one gram: there the yield was never set.
  if (used && used.family === base?.family && (used.family === 'count' || quantity > 1)) {
    return { unit: normalizeUnit(product.base_unit), quantity }
  }
  return normalizeUnit(unit) === normalizeUnit(product.sold_unit)
    ? { unit: normalizeUnit(unit), quantity: 1 }
    : null
}

const factorOf = (unit: string) => UNITS[unit]?.factor ?? 1

/** Null where the product doesn't tell: then nothing leaves the shelf either. */
export function inStockUnits(quantity: number, unit: Unit, product: StockedProduct): number | null {
  const contents = contentsOf(product, unit)
  return contents && (quantity * factorOf(normalizeUnit(unit))) / factorOf(contents.unit) / contents.quantity
}

/** A kilogram needs nobody to say what it holds, and a head of lettuce does. */
export const isWeighed = ({ sold_unit }: Pick<StockedProduct, 'sold_unit'>) =>
  ['mass', 'volume'].includes(unitFamilyOf(sold_unit) ?? '')

/** What a recipe is likely to measure an ingredient in: the chosen unit where it says something about it. */
export function fittingUnit(product: StockedProduct, chosen: string): string {
  const family = unitFamilyOf(product.sold_unit)
  // One "unit" of what is sold by the kilogram would be all of it.
  if (isWeighed(product) && unitFamilyOf(chosen) !== family) return family === 'mass' ? 'g' : 'ml'
  return [chosen, 'g', 'ml'].find((unit) => contentsOf(product, unit)) ?? chosen
}

/** Why an ingredient can't be used in this unit, in words for the cook; null where it can. */
export function unitProblem(product: StockedProduct & { name: string }, unit: Unit): string | null {
  if (contentsOf(product, unit)) return null
  const used = normalizeUnit(unit)
  const family = unitFamilyOf(used)
  const isMeasured = unitFamilyOf(product.sold_unit) !== 'count' && unitFamilyOf(product.sold_unit) !== null
  const isYieldSet = unitFamilyOf(product.base_unit) !== 'count' && Number(product.pack_qty_base) > 1
  if (!family || family === 'count' || isMeasured || isYieldSet) {
    const known = normalizeUnit(isMeasured || !isYieldSet ? product.sold_unit : product.base_unit)
    return `Stock unit is "${known}", recipe uses "${used}" — align the product's unit first (Products → Stock → base unit).`
  }
  return `Yield not set for ${product.name}. Set base units per pack in Products → Stock, or in the Add-Component dialog. Until it is, this line costs nothing and takes nothing from stock.`
}
