/*
 * Reads a modifier group's active items and what branches have stored for them, lays unsaved edits
 * over that, and writes the edits back. `isGroupOn` and `itemAt` give the value in force: the edit
 * first, then the stored row, then the default. `switchGroup` and `changeItem` return the next
 * edit of one branch, or undefined once nothing differs from what is stored. They leave their
 * arguments as they were, so the caller has to put the result into its own `ModifierChanges`.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'

export const groupsQuery = (tenantId: string) =>
  queryOptions({
    queryKey: ['modifier_groups', tenantId, 'distribution'],
    // The id settles the order of groups with the same name, so that page bounds don't shift
    // between them.
    queryFn: () =>
      readAllPages((from, to) =>
        backendClient
          .from('modifier_groups')
          .select('id, name, min_select, max_select, is_required')
          .eq('tenant_id', tenantId)
          .eq('is_active', true)
          .order('name')
          .order('id')
          .range(from, to),
      ),
  })

const readItems = (groupId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('modifier_items')
      .select('id, name, price_adjustment, is_default')
      .eq('group_id', groupId)
      .eq('is_active', true)
      .order('display_order')
      .order('id')
      .range(from, to),
  )

export type ModifierItem = Awaited<ReturnType<typeof readItems>>[number]

/** What a branch has of its own for one choice. */
export interface ItemOverride {
  is_available: boolean
  /** None asks what the choice costs everywhere. */
  price_adjustment_override: number | null
}

export interface BranchModifiers {
  isEnabled: boolean
  /** By choice; without one the branch offers it as everybody does. */
  items: ReadonlyMap<string, ItemOverride>
}

/**
 * Default for a branch without any row. It is shared by all callers, so nothing may write to its
 * map.
 */
const AS_EVERYWHERE: BranchModifiers = { isEnabled: true, items: new Map() }
const OFFERED: ItemOverride = { is_available: true, price_adjustment_override: null }

export const branchModifiersQuery = (groupId: string) =>
  queryOptions({
    queryKey: ['branch_modifier_items', groupId],
    queryFn: () => readBranchModifiers(groupId),
  })

/** The choices of a group, and what branches make of them. */
export async function readBranchModifiers(groupId: string) {
  // The inner join selects no columns and serves only to filter overrides by group. It doesn't ask
  // for active items, so a branch may hold overrides for items that aren't in `items`.
  const [items, overrides, groups] = await Promise.all([
    readItems(groupId),
    readAllPages((from, to) =>
      backendClient
        .from('branch_modifier_items')
        .select(
          'branch_id, modifier_item_id, is_available, price_adjustment_override, modifier_items!inner()',
        )
        .eq('modifier_items.group_id', groupId)
        .order('id')
        .range(from, to),
    ),
    readAllPages((from, to) =>
      backendClient
        .from('branch_modifier_groups')
        .select('branch_id, is_enabled')
        .eq('modifier_group_id', groupId)
        .order('id')
        .range(from, to),
    ),
  ])
  const branches = new Map<string, { isEnabled: boolean; items: Map<string, ItemOverride> }>()
  // Finds or creates the branch's entry, so a row in either table is enough to get both fields. A
  // branch with no row in either stays out of the map.
  const at = (branchId: string) => {
    const known = branches.get(branchId) ?? { isEnabled: true, items: new Map() }
    branches.set(branchId, known)
    return known
  }
  // A stored null counts as enabled.
  for (const { branch_id, is_enabled } of groups) at(branch_id).isEnabled = is_enabled ?? true
  for (const { branch_id, modifier_item_id, is_available, price_adjustment_override } of overrides) {
    at(branch_id).items.set(modifier_item_id, {
      is_available: is_available ?? true,
      price_adjustment_override,
    })
  }
  return { items, branches: branches as ReadonlyMap<string, BranchModifiers> }
}

/** What somebody has changed at a branch and not saved yet. */
export interface ModifierChange {
  /**
   * Undefined where the switch wasn't touched; false is an edit.
   */
  isEnabled?: boolean
  items: ReadonlyMap<string, Partial<ItemOverride>>
}

export type ModifierChanges = ReadonlyMap<string, ModifierChange>

export const NO_CHANGES: ModifierChanges = new Map()

export const isGroupOn = (stored: BranchModifiers = AS_EVERYWHERE, change?: ModifierChange): boolean =>
  change?.isEnabled ?? stored.isEnabled

/**
 * The later spread wins column by column: stored { true, 12 } under the edit { is_available: false
 * } gives { false, 12 }. A null price in an edit wins too, and so takes the branch's own price
 * back.
 */
export const itemAt = (
  itemId: string,
  stored: BranchModifiers = AS_EVERYWHERE,
  change?: ModifierChange,
): ItemOverride => ({ ...OFFERED, ...stored.items.get(itemId), ...change?.items.get(itemId) })

/** What then stands as it is stored is no change. */
export function switchGroup(
  stored: BranchModifiers | undefined,
  change: ModifierChange | undefined,
  isEnabled: boolean,
): ModifierChange | undefined {
  const items = change?.items ?? new Map()
  // Compared with the stored state, not the last edit: off and on again drops `isEnabled` and
  // keeps the item edits.
  if (isEnabled !== isGroupOn(stored)) return { isEnabled, items }
  return items.size > 0 ? { items } : undefined
}

export function changeItem(
  itemId: string,
  stored: BranchModifiers | undefined,
  change: ModifierChange | undefined,
  wanted: Partial<ItemOverride>,
): ModifierChange | undefined {
  // Read without the edit, for the same reason. With 12 stored, an edit to 15 and then back to 12
  // leaves no column, and the item goes out of the map.
  const before = itemAt(itemId, stored)
  const left = Object.entries({ ...change?.items.get(itemId), ...wanted }).filter(
    ([column, value]) => value !== before[column as keyof ItemOverride],
  )
  const items = new Map(change?.items)
  if (left.length > 0) items.set(itemId, Object.fromEntries(left))
  else items.delete(itemId)
  return items.size > 0 || change?.isEnabled !== undefined ? { ...change, items } : undefined
}

interface AskedGroup {
  min_select: number | null
  is_required: boolean
}

/** The branches whose tills would stop asking what they have to ask, for no choice is left. */
export function leftWithoutChoice<Branch extends { id: string }>(
  group: AskedGroup,
  items: readonly ModifierItem[],
  branches: readonly Branch[],
  stored: ReadonlyMap<string, BranchModifiers>,
  changes: ModifierChanges,
): Branch[] {
  // A `min_select` of null or 0 asks for nothing by itself.
  if (!group.is_required && !group.min_select) return []
  return branches.filter(({ id }) => {
    const change = changes.get(id)
    // Only branches with an edit are named, even if others have no choice left either. Where
    // `items` is empty, each edited branch with the group on is named.
    return (
      change &&
      isGroupOn(stored.get(id), change) &&
      !items.some((item) => itemAt(item.id, stored.get(id), change).is_available)
    )
  })
}

/** Only what was changed, and all of it or nothing. */
export async function saveBranchModifiers(groupId: string, changes: ModifierChanges): Promise<void> {
  // Untouched columns are absent from the row, whereas a price taken back is sent as null.
  const items = [...changes].flatMap(([branch_id, change]) =>
    Array.from(change.items, ([modifier_item_id, item]) => ({ branch_id, modifier_item_id, ...item })),
  )
  const groups = [...changes].flatMap(([branch_id, { isEnabled }]) =>
    isEnabled === undefined ? [] : [{ branch_id, is_enabled: isEnabled }],
  )
  await backendClient
    .rpc('change_branch_modifiers', {
      _modifier_group_id: groupId,
      _items: items as unknown as Json,
      _groups: groups,
    })
    .throwOnError()
}

/** The branch offers the choice as everybody does. Done already where nobody finds a row. */
export async function resetItem(branchId: string, itemId: string): Promise<void> {
  // Removes the item's row alone; the group's switch is in another table and stays.
  await backendClient
    .from('branch_modifier_items')
    .delete()
    .eq('branch_id', branchId)
    .eq('modifier_item_id', itemId)
    .select('id')
    .throwOnError()
}
