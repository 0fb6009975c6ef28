import { backendClient } from '@/core/backendClient'
import type { Place } from '@/core/place'
import { reachedRow } from '@/core/writes'
import { newId } from '@/shared/ids'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'

export const PREP_SHEET_TYPES = [
  { value: 'prep', label: 'Prep Sheet (Daily)' },
  { value: 'bulk', label: 'Bulk/Yield Sheet' },
  { value: 'fresh', label: 'Fruit & Veg Sheet' },
  { value: 'dry', label: 'Dry Stock Sheet' },
]

const quantity = z.nullable(z.number())

export const prepLinesSchema = z.object({
  items: z.array(
    z.object({
      id: z.string(),
      product_id: z.string().check(z.minLength(1, 'Choose the product')),
      opening_qty: quantity,
      prepared_qty: quantity,
      issued_qty: quantity,
      wasted_qty: quantity,
      closing_qty: quantity,
      unit_cost: z.number(),
      group_code: z.string(),
      is_pcon: z.boolean(),
      is_bstk: z.boolean(),
      usage_factor: quantity,
      hourly_estimate: quantity,
    }),
  ),
})

export type PrepLine = z.output<typeof prepLinesSchema>['items'][number]

export const EMPTY_PREP_LINE: Omit<PrepLine, 'id'> = {
  product_id: '',
  group_code: 'FOOD',
  is_pcon: true,
  is_bstk: false,
  usage_factor: 1,
  opening_qty: null,
  prepared_qty: null,
  issued_qty: null,
  wasted_qty: null,
  closing_qty: null,
  hourly_estimate: null,
  unit_cost: 0,
}

/** Above nought more should be there than was counted at closing. */
export function varianceOf(
  line: Pick<PrepLine, `${'opening' | 'prepared' | 'issued' | 'wasted' | 'closing'}_qty`>,
): number {
  const { opening_qty, prepared_qty, issued_qty, wasted_qty, closing_qty } = line
  const variance =
    (opening_qty ?? 0) + (prepared_qty ?? 0) - (issued_qty ?? 0) - (wasted_qty ?? 0) - (closing_qty ?? 0)
  // Grams added up as fractions of a kilogram leave a trace behind the last digit that anybody typed.
  return Number(variance.toFixed(3))
}

export const varianceCost = (line: PrepLine): number => Math.abs(varianceOf(line)) * line.unit_cost

type KitchenPlace = Pick<Place, 'tenantId' | 'branchId'>

export async function createPrepSheet({ tenantId, branchId }: KitchenPlace, type: string): Promise<string> {
  const id = newId()
  await backendClient
    .from('prep_sheets')
    .insert({ id, tenant_id: tenantId, branch_id: branchId, sheet_type: type })
    .throwOnError()
  return id
}

export const prepSheetsOf = (branchId: string) => () =>
  backendClient
    .from('prep_sheets')
    .select('id, sheet_type, created_at, items:prep_sheet_items(count)')
    .eq('branch_id', branchId)

export type PrepSheet = RowOf<ReturnType<typeof prepSheetsOf>>

export const sheetTypeLabel = (type: string | null) =>
  PREP_SHEET_TYPES.find(({ value }) => value === type)?.label ?? type ?? 'Sheet'

const LINE_COLUMNS =
  'id, product_id, opening_qty, prepared_qty, issued_qty, wasted_qty, closing_qty, unit_cost, group_code, is_pcon, is_bstk, usage_factor, hourly_estimate' as const

/** With its lines by the name of their products. Null where there is none, or none that is one's own. */
export async function readPrepSheet(id: string) {
  const { data } = await backendClient
    .from('prep_sheets')
    .select(`id, sheet_type, created_at, items:prep_sheet_items(${LINE_COLUMNS}, products(name))`)
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  if (!data) return null
  const items = data.items
    .toSorted((one, other) => (one.products?.name ?? '').localeCompare(other.products?.name ?? ''))
    .map(
      ({ products: _, ...line }): PrepLine => ({
        ...line,
        unit_cost: line.unit_cost ?? 0,
        // Older lines know nothing of these.
        group_code: line.group_code ?? EMPTY_PREP_LINE.group_code,
        is_pcon: line.is_pcon ?? EMPTY_PREP_LINE.is_pcon,
        is_bstk: line.is_bstk ?? EMPTY_PREP_LINE.is_bstk,
        usage_factor: line.usage_factor ?? EMPTY_PREP_LINE.usage_factor,
      }),
    )
  return { ...data, items }
}

export type OpenPrepSheet = NonNullable<Awaited<ReturnType<typeof readPrepSheet>>>

const rowOf = (sheetId: string, line: PrepLine) => ({
  id: line.id,
  prep_sheet_id: sheetId,
  product_id: line.product_id,
  opening_qty: line.opening_qty ?? 0,
  prepared_qty: line.prepared_qty ?? 0,
  issued_qty: line.issued_qty ?? 0,
  wasted_qty: line.wasted_qty ?? 0,
  closing_qty: line.closing_qty ?? 0,
  unit_cost: line.unit_cost,
  group_code: line.group_code,
  is_pcon: line.is_pcon,
  is_bstk: line.is_bstk,
  usage_factor: line.usage_factor,
  hourly_estimate: line.hourly_estimate,
})

/**
 * One opens a sheet in the morning and another closes it at night, or both have it open: what this one has left as it was
 * isn't written, so that the other's lines stay.
 */
export async function savePrepLines(
  sheetId: string,
  lines: readonly PrepLine[],
  before: readonly PrepLine[],
): Promise<void> {
  const textOf = (line: PrepLine) => JSON.stringify(rowOf(sheetId, line))
  const known = new Set(before.map(textOf))
  const changed = lines.filter((line) => !known.has(textOf(line)))
  if (changed.length > 0) {
    const { data } = await backendClient
      .from('prep_sheet_items')
      .upsert(changed.map((line) => rowOf(sheetId, line)))
      .select('id')
      .throwOnError()
    reachedRow(data)
  }
  const kept = new Set(lines.map(({ id }) => id))
  const removed = before.flatMap(({ id }) => (kept.has(id) ? [] : [id]))
  if (removed.length > 0) {
    // Somebody else may have taken them off already.
    await backendClient.from('prep_sheet_items').delete().in('id', removed).select('id').throwOnError()
  }
}
