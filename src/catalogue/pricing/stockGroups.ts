import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, readRow, saveRow, updateEach } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** Products of one brand or family. */
export type StockGroup = Row<'product_groups'>

/** Each with the number of its products, on sale or not. */
export const stockGroupsQuery = (tenantId: string) => ({
  queryKey: ['product_groups', tenantId, 'page'],
  queryFn: async () => {
    const groups = await readAllPages((from, to) =>
      backendClient
        .from('product_groups')
        .select('*, products(count)')
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    )
    return groups.map(({ products, ...group }) => ({ ...group, product_count: products[0]?.count ?? 0 }))
  },
})

export type ListedStockGroup = Awaited<ReturnType<ReturnType<typeof stockGroupsQuery>['queryFn']>>[number]

/** Null for that of another company. */
export async function readStockGroup(tenantId: string, id: string): Promise<StockGroup | null> {
  const group = await readRow('product_groups', id)
  return group?.tenant_id === tenantId ? group : null
}

export const stockGroupSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  description: z.string().check(z.trim()),
  is_active: z.boolean(),
  // Only the ticks that differ from what is stored: the rest of the list follows what others do to it.
  ticks: z.array(z.object({ id: z.string(), isHere: z.boolean() })),
})

async function readMembers(groupId: string): Promise<string[]> {
  const products = await readAllPages((from, to) =>
    backendClient.from('products').select('id').eq('product_group_id', groupId).order('id').range(from, to),
  )
  return products.map(({ id }) => id)
}

/** Products may come out of another group: each is in one at most. */
export const saveStockGroup =
  (tenantId: string) =>
  async (change: RecordChange<z.output<typeof stockGroupSchema>>): Promise<StockGroup> => {
    const { ticks = [], ...changes } = change.changes
    const { ticks: _, ...seen } = change.seen
    const hasFields = Object.keys(changes).length > 0
    const group = hasFields
      ? await saveRow('product_groups', { tenant_id: tenantId })({ ...change, changes, seen })
      : await readRow('product_groups', change.id)
    const here = { product_group_id: change.id }
    const idsOf = (isHere: boolean) => ticks.filter((tick) => tick.isHere === isHere).map(({ id }) => id)
    await updateEach('products', idsOf(true), {}, here)
    // Whoever has moved one elsewhere meanwhile keeps it there, and a first try may have taken some out already.
    const members = new Set(await readMembers(change.id))
    const leaving = idsOf(false).filter((id) => members.has(id))
    await updateEach('products', leaving, here, { product_group_id: null })
    return group!
  }
