import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { CHANGED_UNDER_FORM, type Row, RowChangedError, reachedRow } from '@/core/writes'

export type LevelValues = Pick<
  Row<'reorder_levels'>,
  'min_level' | 'max_level' | 'reorder_qty' | 'lead_days' | 'auto_po'
>

export interface ReorderLevel extends LevelValues {
  /** The product's: a branch has one row of levels for each. */
  id: string
  name: string
  stock: number
}

const USUAL_LEAD_DAYS = 1

export const isBelowMinimum = ({ stock, min_level }: Pick<ReorderLevel, 'stock' | 'min_level'>) =>
  Boolean(min_level) && stock <= min_level!

export function levelStatus(level: Pick<ReorderLevel, 'stock' | 'min_level'>) {
  if (isBelowMinimum(level)) return 'Below Min'
  return level.min_level ? 'OK' : 'Not set'
}

/** What the branch keeps stock of, with what is short first. */
export const reorderLevels = (branchId: string) => ({
  queryKey: ['reorder_levels', branchId],
  async queryFn(): Promise<ReorderLevel[]> {
    const [shelves, stored] = await Promise.all([
      readAllPages((from, to) =>
        backendClient
          .rpc('stock_list', undefined, { get: true })
          .select('product_id, product_name, quantity, min_quantity')
          .eq('branch_id', branchId)
          .order('product_name')
          .order('product_id')
          .range(from, to),
      ),
      readAllPages((from, to) =>
        backendClient
          .from('reorder_levels')
          .select('product_id, max_level, reorder_qty, lead_days, auto_po')
          .eq('branch_id', branchId)
          .order('id')
          .range(from, to),
      ),
    ])
    const levels = new Map(stored.map((level) => [level.product_id, level]))
    const rows = shelves.map(({ product_id, product_name, quantity, min_quantity }) => {
      const level = levels.get(product_id)
      return {
        id: product_id,
        name: product_name ?? 'Unknown',
        stock: quantity,
        // Kept equal to the one of the levels, and set on the stock page, too.
        min_level: min_quantity ?? 0,
        max_level: level?.max_level ?? 0,
        reorder_qty: level?.reorder_qty ?? 0,
        lead_days: level?.lead_days || USUAL_LEAD_DAYS,
        auto_po: level?.auto_po ?? false,
      }
    })
    return rows.toSorted((one, other) => Number(isBelowMinimum(other)) - Number(isBelowMinimum(one)))
  },
})

export type LevelChanges = ReadonlyMap<string, Partial<LevelValues>>

/** As they are by now, with what was changed on the page; refuses what somebody else has changed since it was read. */
function levelsToSave(
  seen: ReorderLevel,
  change: Partial<LevelValues>,
  now: ReorderLevel = seen,
): LevelValues {
  const names = Object.keys(change) as (keyof LevelValues)[]
  if (names.some((name) => ![seen[name], change[name] ?? 0].includes(now[name]))) {
    throw new RowChangedError(`${seen.name}: ${CHANGED_UNDER_FORM}`)
  }
  const { min_level, max_level, reorder_qty, lead_days, auto_po } = { ...now, ...change }
  return {
    min_level: min_level ?? 0,
    max_level: max_level ?? 0,
    reorder_qty: reorder_qty ?? 0,
    lead_days: lead_days || USUAL_LEAD_DAYS,
    auto_po,
  }
}

/** All changed levels at once, or none. What was not changed stays as others may have set it meanwhile. */
export async function saveLevels(
  place: { tenantId: string; branchId: string },
  rows: readonly ReorderLevel[],
  changes: LevelChanges,
): Promise<void> {
  const now = new Map((await reorderLevels(place.branchId).queryFn()).map((level) => [level.id, level]))
  const changed = rows
    .filter(({ id }) => changes.has(id))
    .map((row) => ({
      ...levelsToSave(row, changes.get(row.id)!, now.get(row.id)),
      tenant_id: place.tenantId,
      branch_id: place.branchId,
      product_id: row.id,
    }))
  const { data } = await backendClient
    .from('reorder_levels')
    .upsert(changed, { onConflict: 'branch_id,product_id' })
    .select('id')
    .throwOnError()
  reachedRow(data)
}
