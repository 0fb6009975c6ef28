import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { reachedRow } from '@/core/writes'

const readGroups = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('modifier_groups')
      .select('id, name, is_required, min_select, max_select, is_active')
      .eq('tenant_id', tenantId)
      .order('display_order')
      .order('name')
      .order('id')
      .range(from, to),
  )

export type OfferedGroup = Awaited<ReturnType<typeof readGroups>>[number]

export const modifierGroupsQuery = (tenantId: string) => ({
  queryKey: ['modifier_groups', tenantId, 'product'],
  queryFn: () => readGroups(tenantId),
})

export const attachedGroupsQuery = (productId: string) => ({
  queryKey: ['product_modifier_groups', productId],
  async queryFn(): Promise<string[]> {
    const { data } = await backendClient
      .from('product_modifier_groups')
      .select('modifier_group_id')
      .eq('product_id', productId)
      .throwOnError()
    return data.map(({ modifier_group_id }) => modifier_group_id)
  },
})

const DUPLICATE = '23505'

/** Somebody else may have attached the group since the list was read. */
export async function attachGroup(productId: string, groupId: string): Promise<void> {
  const { error } = await backendClient
    .from('product_modifier_groups')
    .insert({ product_id: productId, modifier_group_id: groupId })
  if (error && error.code !== DUPLICATE) throw error
}

export async function detachGroup(productId: string, groupId: string): Promise<void> {
  const { data } = await backendClient
    .from('product_modifier_groups')
    .delete()
    .eq('product_id', productId)
    .eq('modifier_group_id', groupId)
    .select('id')
    .throwOnError()
  reachedRow(data)
}
