import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import type { Row } from '@/core/writes'
import { lineCost, type RecipeFigures, type Recipes } from './recipeCosts'
import type { BookLine } from './recipes'

/** A line of a recipe as it was when somebody saved the version. */
export interface KeptLine {
  component_id: string
  component_name: string
  quantity: number | null
  unit: string | null
  waste_factor: number | null
  is_sub_recipe: boolean
  cost: number | null
}

export interface RecipeVersion extends Omit<Row<'recipe_versions'>, 'snapshot'> {
  snapshot: KeptLine[] | null
}

export const versionsQuery = (productId: string) => ({
  queryKey: ['recipe_versions', productId],
  async queryFn() {
    const { data } = await backendClient
      .from('recipe_versions')
      .select()
      .eq('product_id', productId)
      .order('version_number', { ascending: false })
      .throwOnError()
    return data as unknown as RecipeVersion[]
  },
})

export interface NewVersion {
  /** Made before the first attempt: a repeat after a lost answer finds what it has saved. */
  id: string
  tenantId: string
  productId: string
  lines: readonly BookLine[]
  recipes: Recipes
  figures: Pick<RecipeFigures, 'cost' | 'grossProfit'>
}

const IS_TAKEN = '23505'

/** Somebody who saves in the same moment takes one number. More of them in a row mean something else. */
const ATTEMPTS = 5

/** Saves the recipe under the next number, also where somebody else takes one in the same moment. Gives the number. */
export async function saveVersion({
  id,
  tenantId,
  productId,
  lines,
  recipes,
  figures,
}: NewVersion): Promise<number> {
  const snapshot = lines.map(
    (line): KeptLine => ({
      component_id: line.component_id,
      component_name: line.component?.name ?? 'Unknown',
      quantity: line.quantity,
      unit: line.unit,
      waste_factor: line.waste_factor,
      is_sub_recipe: line.is_sub_recipe,
      cost: lineCost(line, recipes) ?? 0,
    }),
  )
  for (let attempt = 1; ; attempt += 1) {
    const versions = await versionsQuery(productId).queryFn()
    const saved = versions.find((version) => version.id === id)
    if (saved) return saved.version_number
    const number = (versions[0]?.version_number ?? 0) + 1
    const { error } = await backendClient.from('recipe_versions').insert({
      id,
      tenant_id: tenantId,
      product_id: productId,
      version_number: number,
      snapshot: snapshot as unknown as Json,
      change_summary: `Version ${number} saved — ${lines.length} components, total cost R${figures.cost.toFixed(2)}`,
      notes: `GP: ${figures.grossProfit.toFixed(1)}%`,
    })
    if (!error) return number
    if (error.code !== IS_TAKEN || attempt === ATTEMPTS) throw error
  }
}
