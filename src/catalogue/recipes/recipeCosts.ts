import { groupBy } from '@/shared/groupBy'
import { marginsOf, type PricedProduct, resolveRetailPrice } from '@/shared/prices'
import { inStockUnits, type StockedProduct } from './recipeUnits'

/*
 * What dishes cost. Nothing is rounded here: screens show cents, and a gram of salt costs less than one.
 */

export interface Ingredient extends StockedProduct {
  /** Of one stock unit, without VAT. */
  cost_excl: number | null
  /** Stands in where no cost was ever recorded. */
  base_price: number | null
}

export interface RecipeLine {
  product_id: string
  component_id: string
  /** In `unit`; of a sub-recipe in the unit in which what it makes is sold: 0.04 (kg) of sauce. */
  quantity: number | null
  unit: string | null
  /** In per cent. */
  waste_factor: number | null
  is_sub_recipe: boolean
  component: Ingredient | null
}

/** The lines of each product's recipe. */
export type Recipes<Line extends RecipeLine = RecipeLine> = ReadonlyMap<string, Line[]>

export const recipesOf = <Line extends RecipeLine>(lines: readonly Line[]): Recipes<Line> =>
  groupBy(lines, ({ product_id }) => product_id)

export function packCost({ cost_excl, base_price }: Pick<Ingredient, 'cost_excl' | 'base_price'>): number {
  return Number(cost_excl) > 0 ? Number(cost_excl) : Number(base_price) || 0
}

const withWaste = ({ quantity, waste_factor }: Pick<RecipeLine, 'quantity' | 'waste_factor'>) =>
  (Number(quantity) || 0) * (1 + (Number(waste_factor) || 0) / 100)

/** Null where the line's unit says nothing about its ingredient: `unitProblem` tells why. */
export function lineCost(line: RecipeLine, recipes: Recipes): number | null {
  if (line.is_sub_recipe) return withWaste(line) * recipeCost(line.component_id, recipes, [line.product_id])
  return ingredientCost(line)
}

function ingredientCost(line: RecipeLine): number | null {
  const taken = line.component && inStockUnits(withWaste(line), line.unit, line.component)
  return taken === null ? null : taken * packCost(line.component!)
}

/** Of one unit of what the recipe makes. A recipe within itself, from before these were refused, counts as nothing. */
export function recipeCost(productId: string, recipes: Recipes, within: readonly string[] = []): number {
  if (within.includes(productId)) return 0
  const chain = [...within, productId]
  return (recipes.get(productId) ?? []).reduce((sum, line) => {
    const cost = line.is_sub_recipe
      ? withWaste(line) * recipeCost(line.component_id, recipes, chain)
      : ingredientCost(line)
    return sum + (cost ?? 0)
  }, 0)
}

/** Whether a recipe would contain itself with this sub-recipe. The backend refuses it then. */
export function closesLoop(productId: string, subRecipeId: string, recipes: Recipes): boolean {
  const seen = new Set([subRecipeId])
  for (const id of seen) {
    for (const line of recipes.get(id) ?? []) if (line.is_sub_recipe) seen.add(line.component_id)
  }
  return seen.has(productId)
}

/** What leaves the shelf for a line, by product and in the unit in which each is stocked. */
export function stockTaken(
  line: RecipeLine,
  recipes: Recipes,
  within: readonly string[] = [],
): Map<string, number> {
  const taken = new Map<string, number>()
  const take = (id: string, quantity: number) => taken.set(id, (taken.get(id) ?? 0) + quantity)
  const parts = line.is_sub_recipe ? recipes.get(line.component_id) : undefined
  if (line.is_sub_recipe && !parts) take(line.component_id, withWaste(line))
  if (!line.is_sub_recipe && line.component) {
    const quantity = inStockUnits(withWaste(line), line.unit, line.component)
    if (quantity !== null) take(line.component_id, quantity)
  }
  const chain = [...within, line.product_id]
  if (!parts || chain.includes(line.component_id)) return taken
  for (const part of parts) {
    for (const [id, quantity] of stockTaken(part, recipes, chain)) take(id, quantity * withWaste(line))
  }
  return taken
}

export interface RecipeFigures {
  cost: number
  /** With VAT, as the till asks it. */
  sellPrice: number
  /** What the guest pays beyond the cost. */
  margin: number
  /** In per cent of what the guest pays. */
  grossProfit: number
  /** The same of the price without VAT, as on the product's own card. */
  withoutVat: number
  /** In points above the target. */
  variance: number
  /** At which the target would be met; null where it is, or can't be. */
  suggestedPrice: number | null
}

export function recipeFigures(product: PricedProduct, cost: number, target: number): RecipeFigures {
  const sellPrice = resolveRetailPrice(product)
  const grossProfit = sellPrice > 0 ? (1 - cost / sellPrice) * 100 : 0
  const isBelow = grossProfit < target && target > 0 && target < 100
  return {
    cost,
    sellPrice,
    margin: sellPrice - cost,
    grossProfit,
    withoutVat: marginsOf(cost, sellPrice, product.vat_type).grossProfit,
    variance: grossProfit - target,
    suggestedPrice: isBelow ? cost / (1 - target / 100) : null,
  }
}
