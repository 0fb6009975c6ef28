import type { Row } from '@/core/writes'
import { groupBy } from '@/shared/groupBy'
import type { PosCatalog } from './posCatalog'

export type ModifierCatalog = PosCatalog['modifierCatalog']

/** A question that the till asks about a product, as the branch asks it. */
export interface ModifierGroup extends Row<'modifier_groups'> {
  items: Row<'modifier_items'>[]
}

/** The groups of each product. Products without any are missing in the map. */
export function modifierGroupsByProduct(catalog: ModifierCatalog): Map<string, ModifierGroup[]> {
  const groups = groupsAtBranch(catalog)
  const links = groupBy(catalog.productModifierGroups, ({ product_id }) => product_id)
  const byProduct = new Map<string, ModifierGroup[]>()
  for (const [productId, linked] of links) {
    const offered = linked
      .flatMap(({ modifier_group_id }) => groups.get(modifier_group_id) ?? [])
      // Where all choices are off there is nothing to ask.
      .filter(({ items }) => items.length > 0)
    if (offered.length > 0) byProduct.set(productId, offered.sort(inOrder))
  }
  return byProduct
}

/** As the office lists them: those that share a place go by their names. */
const inOrder = (one: Ordered, other: Ordered) =>
  (one.display_order ?? 0) - (other.display_order ?? 0) || one.name.localeCompare(other.name)
type Ordered = { display_order: number | null; name: string }

/** Products share their groups, which also lets the device store each one once. */
function groupsAtBranch(catalog: ModifierCatalog): Map<string, ModifierGroup> {
  const branchGroups = new Map(catalog.branchModifierGroups.map((row) => [row.modifier_group_id, row]))
  const branchItems = new Map(catalog.branchModifierItems.map((row) => [row.modifier_item_id, row]))
  const groups = new Map<string, ModifierGroup>()
  for (const group of catalog.modifierGroups) {
    const own = branchGroups.get(group.id)
    if (own?.is_enabled === false) continue
    const display_order = own?.display_order_override ?? group.display_order
    groups.set(group.id, { ...group, display_order, items: [] })
  }
  for (const item of catalog.modifierItems) {
    const own = branchItems.get(item.id)
    if (own?.is_available === false) continue
    const price_adjustment = own?.price_adjustment_override ?? item.price_adjustment
    groups.get(item.group_id)?.items.push({ ...item, price_adjustment })
  }
  for (const { items } of groups.values()) {
    items.sort(inOrder)
  }
  return groups
}
