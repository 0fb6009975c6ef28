import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { z } from '@/shared/zod'
import { nameField, orElse, TOO_MANY } from './fields'

const readGroups = (tenantId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('modifier_groups')
      .select('id, name, is_required, min_select, max_select, display_order')
      .eq('tenant_id', tenantId)
      .order('display_order')
      .order('name')
      .order('id')
      .range(from, to),
  )

export type ModifierGroup = Awaited<ReturnType<typeof readGroups>>[number]

export const groupsQuery = (tenantId: string) => ({
  queryKey: ['modifier_groups', tenantId, 'page'],
  queryFn: () => readGroups(tenantId),
})

const readItems = (groupId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('modifier_items')
      .select('*, stock_item:products (name, sold_unit, is_active)')
      .eq('group_id', groupId)
      .order('display_order')
      .order('name')
      .order('id')
      .range(from, to),
  )

export type ModifierItem = Awaited<ReturnType<typeof readItems>>[number]

export const itemsQuery = (groupId: string) => ({
  queryKey: ['modifier_items', groupId],
  queryFn: () => readItems(groupId),
})

export const groupSchema = z
  .object({ name: nameField, is_required: z.boolean(), min_select: orElse(0), max_select: orElse(0) })
  .check(
    z.refine(({ is_required, min_select, max_select }) => !is_required || min_select <= max_select, {
      path: ['min_select'],
      message: TOO_MANY,
    }),
  )

export const NEW_GROUP = { name: '', is_required: false, min_select: 0, max_select: 1 }

export const itemSchema = z.object({
  name: nameField,
  price_adjustment: orElse(0),
  ask_quantity: z.boolean(),
  quantity_prompt: z.string().check(z.trim()),
  quantity_min: orElse(1),
  quantity_max: orElse(10),
  default_quantity: orElse(1),
  stock_item_id: z.string(),
  stock_qty_per_unit: orElse(1),
})

export const NEW_ITEM = {
  name: '',
  price_adjustment: 0,
  ask_quantity: false,
  quantity_prompt: '',
  quantity_min: 1,
  quantity_max: 10,
  default_quantity: 1,
  stock_item_id: '',
  stock_qty_per_unit: 1,
}

const readAssignable = async (tenantId: string) => {
  const [departments, categories, products] = await Promise.all([
    readAllPages((from, to) =>
      backendClient
        .from('department_groups')
        .select('id, name, parent_id')
        .eq('tenant_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
    readAllPages((from, to) =>
      backendClient
        .from('product_categories')
        .select('id, name')
        .eq('customer_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
    readAllPages((from, to) =>
      backendClient
        .from('products')
        .select('id, name, sku, category')
        .eq('customer_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
  ])
  return { departments, categories, products }
}

export type Assignable = Awaited<ReturnType<typeof readAssignable>>

export const assignableQuery = (tenantId: string) => ({
  queryKey: ['products', tenantId, 'assignable'],
  queryFn: () => readAssignable(tenantId),
})

export const assignmentSchema = z.object({
  departments: z.array(z.string()),
  categories: z.array(z.string()),
  products: z.array(z.string()),
  replaces: z.boolean(),
})

export type Assignment = z.output<typeof assignmentSchema>

export const NEW_ASSIGNMENT: Assignment = { departments: [], categories: [], products: [], replaces: false }

const assigned = (groupId: string, { departments, categories, products }: Assignment) => ({
  _modifier_group_id: groupId,
  _department_group_ids: departments,
  _category_ids: categories,
  _product_ids: products,
})

/** Returns how many products ask the question anew. */
export async function assignGroup(groupId: string, assignment: Assignment): Promise<number> {
  const { data } = await backendClient
    .rpc('assign_modifier_group_bulk', { ...assigned(groupId, assignment), _replace: assignment.replaces })
    .throwOnError()
  return data
}

/** From how many products the group would be taken. */
export async function countReplaced(groupId: string, assignment: Assignment): Promise<number> {
  const { data } = await backendClient
    .rpc('count_replaced_modifier_links', assigned(groupId, assignment))
    .throwOnError()
  return data
}
