import { backendClient } from '@/core/backendClient'
import { deleteRow, type Row, saveRow } from '@/core/writes'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { closesLoop, type Ingredient, type RecipeLine, type Recipes, recipesOf } from './recipeCosts'
import { normalizeUnit, unitProblem } from './recipeUnits'

export type RecipeProduct = Ingredient &
  Pick<
    Row<'products'>,
    | 'id'
    | 'name'
    | 'sku'
    | 'barcode'
    | 'plu_code'
    | 'category_id'
    | 'department_group_id'
    | 'is_active'
    | 'retail_incl'
    | 'vat_type'
  >

type StoredLine = Row<'recipe_items'>

export type BookLine = StoredLine & RecipeLine & { component: RecipeProduct | null }

/** Everything that a company cooks. It is read whole: a changed ingredient changes the cost of dishes at any distance. */
export interface RecipeBook {
  products: ReadonlyMap<string, RecipeProduct>
  recipes: Recipes<BookLine>
}

export const recipeProductsQuery = (tenantId: string) => ({
  queryKey: ['products', tenantId, 'recipes'],
  async queryFn() {
    const { data } = await backendClient.rpc('recipe_products', { _customer_id: tenantId }).throwOnError()
    return data as unknown as RecipeProduct[]
  },
})

export const recipeLinesQuery = (tenantId: string) => ({
  queryKey: ['recipe_items', tenantId, 'all'],
  async queryFn() {
    const { data } = await backendClient.rpc('recipe_lines', { _customer_id: tenantId }).throwOnError()
    return data as unknown as StoredLine[]
  },
})

export function recipeBook(products: readonly RecipeProduct[], lines: readonly StoredLine[]): RecipeBook {
  const byId = new Map(products.map((product) => [product.id, product]))
  const joined = lines.map((line) => ({ ...line, component: byId.get(line.component_id) ?? null }))
  return { products: byId, recipes: recipesOf(joined) }
}

/** The book as it would be with a line that is still being typed. */
export function withDraft({ products, recipes }: RecipeBook, draft: BookLine | null): RecipeBook {
  const lines = draft && recipes.get(draft.product_id)
  if (!lines) return { products, recipes }
  const typed = lines.map((line) => (line.id === draft.id ? draft : line))
  return { products, recipes: new Map(recipes).set(draft.product_id, typed) }
}

/** The unit in which a line of a sub-recipe is counted, and the others may be. */
export const soldUnitOf = (product: Pick<RecipeProduct, 'sold_unit'> | null | undefined) =>
  normalizeUnit(product?.sold_unit)

const nextPlace = (lines: readonly StoredLine[]): number =>
  Math.max(0, ...lines.map(({ display_order }) => display_order ?? 0)) + 1

/** Why a line can't stand in a recipe, in words for the cook; null where it can. */
export function lineProblem(
  line: Pick<RecipeLine, 'product_id' | 'component_id' | 'unit' | 'is_sub_recipe'>,
  component: RecipeProduct,
  recipes: Recipes,
): string | null {
  if (!line.is_sub_recipe) return unitProblem(component, line.unit)
  return closesLoop(line.product_id, line.component_id, recipes)
    ? `"${component.name}" contains this product itself, so it can't be part of its recipe.`
    : null
}

/** What one stock unit of an ingredient holds. */
export type Yield = Pick<RecipeProduct, 'base_unit' | 'pack_qty_base'>

/** What was typed, where it says something that isn't known yet. An empty field says nothing. */
export function yieldChange(known: Yield, { base_unit, pack_qty_base }: Yield): Yield | null {
  const isSame =
    normalizeUnit(base_unit) === normalizeUnit(known.base_unit) &&
    pack_qty_base === (known.pack_qty_base ?? 1)
  return isSame || !pack_qty_base ? null : { base_unit, pack_qty_base }
}

/** Unit and number in one: in between, every recipe with the ingredient would be wrong. */
export const saveYield = ({ id, base_unit, pack_qty_base }: RecipeProduct, next: Yield) =>
  saveRow('products')({ id, isNew: false, changes: next, seen: { base_unit, pack_qty_base } })

/** What stands in the form of a new line. */
export interface ComponentValues extends Yield {
  component_id: string
  is_sub_recipe: boolean
  quantity: number
  unit: string
  waste_factor: number | null
  notes: string
}

/** Saves a new line, and before it what one of its ingredient holds: without that the line would cost nothing. */
export const addComponent =
  (productId: string, { products, recipes }: RecipeBook) =>
  async ({ id, isNew, values }: Pick<RecordChange<ComponentValues>, 'id' | 'isNew' | 'values'>) => {
    const { base_unit, pack_qty_base, ...line } = values
    const component = products.get(line.component_id)
    const newYield = component && !line.is_sub_recipe && yieldChange(component, { base_unit, pack_qty_base })
    if (newYield) await saveYield(component, newYield)
    const changes = {
      ...line,
      unit: line.is_sub_recipe ? soldUnitOf(component) : line.unit,
      notes: line.notes || null,
      waste_factor: line.waste_factor ?? 0,
    }
    const display_order = nextPlace(recipes.get(productId) ?? [])
    return saveRow('recipe_items', { product_id: productId, display_order })({ id, isNew, changes, seen: {} })
  }

export const removeLine = (id: string) => deleteRow('recipe_items', id)

/** Adds the lines to another product's own. All of them arrive, or none. */
export async function cloneRecipe(lines: readonly BookLine[], productId: string): Promise<void> {
  const copies = lines.map(
    ({ component_id, quantity, unit, notes, waste_factor, is_sub_recipe, display_order }) => ({
      ...{ product_id: productId, component_id, quantity, unit },
      ...{ notes, waste_factor, is_sub_recipe, display_order },
    }),
  )
  await backendClient.from('recipe_items').insert(copies).throwOnError()
}
