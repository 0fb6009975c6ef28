/*
 * Reads in one query the modifiers of some products at one branch. Each step narrows the next: the
 * tenant's products give the links, these the active groups, these the active items, and last come
 * the branch's own rows for both.
 */
import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'

export interface ModifierCatalogue {
  productModifierGroups: Row<'product_modifier_groups'>[]
  modifierGroups: Row<'modifier_groups'>[]
  modifierItems: Row<'modifier_items'>[]
  branchModifierGroups: Row<'branch_modifier_groups'>[]
  branchModifierItems: Row<'branch_modifier_items'>[]
}

interface ModifiersOfProducts extends ModifierCatalogue {
  products: Pick<Row<'products'>, 'id' | 'removable_ingredients'>[]
}

/** The choices that belong to products, as a branch offers them, in the lists that tills put together themselves. */
export async function modifierCatalogue(sql: Sql, tenantId: string, branchId: string, productIds: string[]) {
  // A link stays in the list even when its group is inactive: a product linked to one active and
  // one inactive group comes with two links but one group. Only the links have a fixed order.
  const { rows } = await sql.query<ModifiersOfProducts>(
    `with wanted as (select id, removable_ingredients from products where customer_id = $1 and id = any ($3)),
       links as (select l.* from product_modifier_groups l join wanted on wanted.id = l.product_id),
       groups as (select g.* from modifier_groups g
         where g.tenant_id = $1 and g.is_active and g.id in (select modifier_group_id from links)),
       items as (select i.* from modifier_items i join groups on groups.id = i.group_id where i.is_active)
     select
       (select coalesce(jsonb_agg(wanted), '[]') from wanted) as products,
       (select coalesce(jsonb_agg(links order by links.created_at, links.id), '[]') from links)
         as "productModifierGroups",
       (select coalesce(jsonb_agg(groups), '[]') from groups) as "modifierGroups",
       (select coalesce(jsonb_agg(items), '[]') from items) as "modifierItems",
       (select coalesce(jsonb_agg(o), '[]') from branch_modifier_groups o
         where o.branch_id = $2 and o.modifier_group_id in (select id from groups)) as "branchModifierGroups",
       (select coalesce(jsonb_agg(o), '[]') from branch_modifier_items o
         where o.branch_id = $2 and o.modifier_item_id in (select id from items)) as "branchModifierItems"`,
    [tenantId, branchId, productIds],
  )
  // A select without a from gives one row even when no product matches; its lists are then empty.
  return rows[0]!
}
