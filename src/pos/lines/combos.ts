import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { readExtras } from '@/device/storedExtras'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import type { ComboSelection } from '@/sale/cart/cartLine'
import { COMBO_PRODUCTS, type ProductName, readProductNames } from '@/terminal/catalogue/productsByIds'
import { readStoredCatalogue } from '@/terminal/catalogue/storedCatalogue'
import { useTillRows } from './useTillRows'

export interface ComboItem extends Pick<Row<'combo_group_items'>, 'id' | 'product_id'> {
  name: string
  price_adjustment: number
  /** Other stores sell it, this one doesn't. */
  isOff: boolean
}

export interface ComboGroup extends Pick<Row<'combo_groups'>, 'id'> {
  name: string
  min_select: number
  max_select: number
  items: ComboItem[]
}

export interface ComboPick
  extends Required<Omit<ComboSelection, 'isWhole'>>,
    Pick<ComboSelection, 'isWhole'> {
  groupId: string
}

/** Picked products by group. */
export type ComboPicks = Record<string, string[]>

export const useComboGroups = (comboId: string) =>
  useTillRows<ComboGroup>(['combo-groups', comboId], {
    kept: () => readKeptGroups(comboId),
    live: () => readComboGroups(comboId),
  })

type GroupRow = Row<'combo_groups'>
type ItemRow = Row<'combo_group_items'>

export async function readKeptGroups(comboId: string, readListed = listedNames): Promise<ComboGroup[]> {
  const [groups, items, products] = await Promise.all([
    readExtras<GroupRow>('combo_groups'),
    readExtras<ItemRow>('combo_group_items'),
    readExtras<ProductName>(COMBO_PRODUCTS),
  ])
  const own = groups.filter((group) => group.combo_id === comboId)
  return joinGroups(own, items, await readListed(), products)
}

export async function readComboGroups(comboId: string, readListed = listedNames): Promise<ComboGroup[]> {
  const branchId = readTerminalSession()?.branch_id ?? ''
  const groups = await selectWithProxyFallback('combo_groups', branchId, () =>
    backendClient.from('combo_groups').select('*').eq('combo_id', comboId),
  )
  const own = groups.filter((group) => group.combo_id === comboId)
  if (own.length === 0) return []
  const ids = own.map(({ id }) => id)
  const items = await selectWithProxyFallback('combo_group_items', branchId, () =>
    backendClient.from('combo_group_items').select('*').in('group_id', ids),
  )
  const listed = await readListed()
  // A combo may hold what the branch doesn't sell by itself.
  const unlisted = items.filter((item) => ids.includes(item.group_id) && !listed.has(item.product_id))
  const others = await readProductNames(unlisted.map(({ product_id }) => product_id))
  return joinGroups(own, items, listed, others)
}

async function listedNames(): Promise<Map<string, string>> {
  const branchId = readTerminalSession()?.branch_id
  const rows = branchId ? await readStoredCatalogue(branchId).catch(() => []) : []
  return new Map(rows.map(({ product_id, product }) => [product_id, product.name]))
}

const byOrder = (one: { display_order: number | null }, other: { display_order: number | null }) =>
  (one.display_order ?? 0) - (other.display_order ?? 0)

function joinGroups(
  groups: GroupRow[],
  items: ItemRow[],
  listed: Map<string, string>,
  others: readonly ProductName[],
): ComboGroup[] {
  const known = new Map(others.map((product) => [product.id, product]))
  // Without a list of its own the device can't say what the branch doesn't sell.
  const isOff = (id: string) => listed.size > 0 && !listed.has(id) && known.get(id)?.needs_listing === true
  return groups.sort(byOrder).map((group) => ({
    id: group.id,
    name: group.name ?? '',
    min_select: group.min_select ?? 1,
    max_select: group.max_select ?? 1,
    items: items
      .filter((item) => item.group_id === group.id)
      .sort(byOrder)
      .map((item) => ({
        id: item.id,
        product_id: item.product_id,
        name: listed.get(item.product_id) ?? known.get(item.product_id)?.name ?? 'Unknown',
        price_adjustment: item.price_adjustment ?? 0,
        isOff: isOff(item.product_id),
      })),
  }))
}

export const hasEnough = (group: ComboGroup, picks: ComboPicks) =>
  (picks[group.id]?.length ?? 0) >= group.min_select

/** A combo with one product in one group, such as a burger's meal, leaves nothing to ask. */
const isOneProduct = (groups: readonly Pick<ComboGroup, 'items'>[]) =>
  groups.length === 1 && groups[0]!.items.length === 1

/** What is chosen before anybody has chosen. */
export const picksAtFirst = (groups: readonly ComboGroup[]): ComboPicks =>
  isOneProduct(groups) ? { [groups[0]!.id]: [groups[0]!.items[0]!.product_id] } : {}

/** What a combo of one product holds, as far as the device knows; undefined where somebody has to choose. */
export async function onlyPick(comboId: string): Promise<ComboPick[] | undefined> {
  // The branch needn't sell it by itself, so its name isn't looked for in the large list of what it sells.
  const groups = await readKeptGroups(comboId, async () => new Map())
  return isOneProduct(groups) ? picksOf(groups, picksAtFirst(groups)) : undefined
}

/** In the order in which they are shown. */
export const picksOf = (groups: readonly ComboGroup[], picks: ComboPicks): ComboPick[] =>
  groups.flatMap((group) =>
    group.items
      .filter((item) => picks[group.id]?.includes(item.product_id))
      .map((item) => ({
        groupId: group.id,
        groupName: group.name,
        productId: item.product_id,
        productName: item.name,
        priceAdjustment: item.price_adjustment,
        ...(isOneProduct(groups) && { isWhole: true as const }),
      })),
  )
