import { lineCost, type RecipeLine, recipesOf } from '@/catalogue/recipes/recipeCosts'
import { normalizeUnit } from '@/catalogue/recipes/recipeUnits'
import { backendClient } from '@/core/backendClient'
import type { Place } from '@/core/place'
import { insertWithLines, updateExpected } from '@/core/writes'
import { newId } from '@/shared/ids'
import { roundCents } from '@/shared/money'
import { difference } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const PRODUCTION_STATUSES = [
  { value: 'in_progress', label: 'In Progress' },
  { value: 'quality_check', label: 'Quality Check' },
  { value: 'completed', label: 'Completed' },
  { value: 'rejected', label: 'Rejected' },
]

export const statusLabel = (status: string) =>
  PRODUCTION_STATUSES.find(({ value }) => value === status)?.label ?? status

export const productionBatchesOf = (branchId: string) => () =>
  backendClient
    .from('production_batches')
    .select('*, products(name, sku), profiles(full_name)')
    .eq('branch_id', branchId)

export type ProductionBatch = RowOf<ReturnType<typeof productionBatchesOf>>

export const productionTotalsQuery = (branchId: string) => ({
  queryKey: ['production_batches', 'totals', branchId],
  queryFn: async () => {
    const { data } = await backendClient.rpc('production_totals', { _branch_id: branchId }).throwOnError()
    return data[0]!
  },
})

export const batchIngredientsQuery = (batchId: string) => ({
  queryKey: ['production_batch_ingredients', batchId],
  queryFn: async () => {
    const { data } = await backendClient
      .from('production_batch_ingredients')
      .select('*, products(name, sku)')
      .eq('batch_id', batchId)
      .order('created_at')
      .order('id')
      .throwOnError()
    return data
  },
})

const COMPONENT = 'name, cost_excl, base_price, sold_unit, base_unit, pack_qty_base' as const

type BatchLine = RecipeLine & { component: { name: string } | null }

async function readLinesOf(productIds: readonly string[]): Promise<BatchLine[]> {
  const { data } = await backendClient
    .from('recipe_items')
    .select(
      `product_id, component_id, quantity, unit, waste_factor, is_sub_recipe, component:products!recipe_items_component_id_fkey(${COMPONENT})`,
    )
    .in('product_id', productIds)
    .order('display_order')
    .order('id')
    .throwOnError()
  return data as unknown as BatchLine[]
}

export interface BatchIngredient {
  id: string
  product_id: string
  name: string
  unit: string
  unit_cost: number
  /** For one unit made: the quantity typed for the batch multiplies them, also after its field was empty. */
  expected: number
  actual: number
}

/** What one unit of a product takes, each ingredient at what the recipe says that it costs. */
export async function readBatchRecipe(productId: string) {
  const { data: product } = await backendClient
    .from('products')
    .select('sold_unit')
    .eq('id', productId)
    .single()
    .throwOnError()
  const lines = await readLinesOf([productId])
  const read = new Set([productId])
  for (let next = lines; next.length > 0; ) {
    const made = next.filter((line) => line.is_sub_recipe && !read.has(line.component_id))
    const ids = [...new Set(made.map(({ component_id }) => component_id))]
    for (const id of ids) read.add(id)
    next = ids.length > 0 ? await readLinesOf(ids) : []
    lines.push(...next)
  }
  const recipes = recipesOf(lines)
  const ingredients = (recipes.get(productId) ?? []).map((line): BatchIngredient => {
    const quantity = line.quantity ?? 0
    return {
      id: newId(),
      product_id: line.component_id,
      name: line.component?.name ?? 'Unknown',
      unit: line.unit || 'unit',
      unit_cost: quantity > 0 ? (lineCost(line, recipes) ?? 0) / quantity : 0,
      expected: quantity,
      actual: quantity,
    }
  })
  return {
    unit: normalizeUnit(product.sold_unit),
    ingredients,
    cost: roundCents(ingredients.reduce((sum, { unit_cost, expected }) => sum + unit_cost * expected, 0)),
  }
}

const amount = z.nullable(z.number().check(z.gte(0, 'Enter 0 or more')))

export const batchSchema = z.object({
  product_id: z.string(),
  quantity_produced: z.number().check(z.gt(0, 'Enter more than 0')),
  unit: z.string(),
  cost_per_unit: amount,
  expected_yield: amount,
  actual_yield: amount,
  expiry_date: z.string(),
  notes: z.string(),
  ingredients: z.array(
    z.object({
      id: z.string(),
      product_id: z.string(),
      name: z.string(),
      unit: z.string(),
      unit_cost: z.number(),
      expected: z.number(),
      actual: amount,
    }),
  ),
})

/** In per cent of what was expected. */
export const yieldVariance = (expected: number, actual: number): number =>
  expected > 0 ? ((actual - expected) / expected) * 100 : 0

/** Of what came out as expected nothing is said. */
export const varianceText = (percent: number | null): string => difference(percent || null)

export const QUANTITY_DECIMALS = 4

export const forBatch = (perUnit: number | null, quantity: number | null): number =>
  Number(((perUnit ?? 0) * (quantity ?? 0)).toFixed(QUANTITY_DECIMALS))

const batchNumber = () => {
  const mark = Math.random().toString(36).slice(2, 8).toUpperCase()
  return `BATCH-${sastDateString().replaceAll('-', '')}-${mark}`
}

/** Nothing leaves a shelf yet: the backend moves the goods when the batch is completed. */
export const createProductionBatch =
  ({ tenantId, branchId }: Pick<Place, 'tenantId' | 'branchId'>, userId: string | undefined) =>
  ({ id, values }: RecordChange<z.output<typeof batchSchema>>) => {
    const { ingredients, ...batch } = values
    const quantity = batch.quantity_produced
    const expected = batch.expected_yield || quantity
    const actual = batch.actual_yield || quantity
    const rows = ingredients.map((line) => ({
      id: line.id,
      batch_id: id,
      product_id: line.product_id,
      expected_qty: forBatch(line.expected, quantity),
      actual_qty: forBatch(line.actual, quantity),
      unit: line.unit,
      unit_cost: line.unit_cost,
    }))
    return insertWithLines(
      {
        table: 'production_batches',
        row: {
          ...batch,
          id,
          tenant_id: tenantId,
          branch_id: branchId,
          produced_by: userId,
          batch_number: batchNumber(),
          status: 'in_progress',
          cost_per_unit: batch.cost_per_unit ?? 0,
          expected_yield: expected,
          actual_yield: actual,
          yield_variance_pct: yieldVariance(expected, actual),
          total_ingredient_cost: rows.reduce((sum, row) => sum + row.actual_qty * row.unit_cost, 0),
          expiry_date: batch.expiry_date || null,
          notes: batch.notes || null,
        },
      },
      { table: 'production_batch_ingredients', rows },
    )
  }

/** "Completed" takes the ingredients out of stock and brings what was made, "rejected" only takes them. Others undo that. */
export const setProductionBatchStatus = ({ batch, status }: { batch: ProductionBatch; status: string }) =>
  updateExpected('production_batches', batch.id, { status: batch.status }, { status })
