import type { Row } from '@/core/writes'
import { roundCents } from '@/shared/money'

/** One thing that a guest can have with a product, at the price of the branch. */
export type PosModifierItem = Pick<
  Row<'modifier_items'>,
  | 'id'
  | 'group_id'
  | 'name'
  | 'price_adjustment'
  | 'is_default'
  | 'display_order'
  | 'ask_quantity'
  | 'quantity_prompt'
  | 'quantity_min'
  | 'quantity_max'
  | 'default_quantity'
>

export interface PosModifierGroup
  extends Pick<
    Row<'modifier_groups'>,
    'id' | 'name' | 'min_select' | 'max_select' | 'is_required' | 'display_order'
  > {
  items: PosModifierItem[]
}

/** A modifier as it goes onto the order. */
export interface ModifierChoice {
  modifierItemId: string
  /** With "×3" behind it when there are several. */
  name: string
  /** For all of them together. */
  priceAdjustment: number
  groupName: string
  quantity: number
}

/** What the cashier has tapped so far: item ids by group, and how many of an item that is counted. */
export interface ModifierSelection {
  chosen: Record<string, string[]>
  quantities: Record<string, number>
}

const DEFAULT_MOST = 10

export const quantityBounds = ({ quantity_min, quantity_max }: PosModifierItem) => ({
  least: quantity_min || 1,
  most: quantity_max || DEFAULT_MOST,
})

export function defaultSelection(groups: readonly PosModifierGroup[]): ModifierSelection {
  const items = groups.flatMap((group) => group.items)
  return {
    chosen: Object.fromEntries(
      groups.map((group) => [group.id, group.items.filter((item) => item.is_default).map(({ id }) => id)]),
    ),
    quantities: Object.fromEntries(
      items
        .filter((item) => item.ask_quantity)
        .map((item) => [item.id, item.default_quantity || quantityBounds(item).least]),
    ),
  }
}

export const isChosen = ({ chosen }: ModifierSelection, item: PosModifierItem) =>
  chosen[item.group_id]?.includes(item.id) ?? false

export const quantityOf = ({ quantities }: ModifierSelection, item: PosModifierItem) =>
  item.ask_quantity ? (quantities[item.id] ?? quantityBounds(item).least) : 1

/** A tap takes a choice back, swaps the only one, or adds one while there is room. */
export function tap(
  selection: ModifierSelection,
  group: PosModifierGroup,
  item: PosModifierItem,
): ModifierSelection {
  const chosen = toggled(selection.chosen[group.id] ?? [], item.id, group.max_select)
  return { ...selection, chosen: { ...selection.chosen, [group.id]: chosen } }
}

/** Also the rule for what is picked in a combo. */
export function toggled(chosen: string[], id: string, most: number | null): string[] {
  if (chosen.includes(id)) return chosen.filter((other) => other !== id)
  if (most === 1) return [id]
  return chosen.length < (most ?? Number.POSITIVE_INFINITY) ? [...chosen, id] : chosen
}

export function step(selection: ModifierSelection, item: PosModifierItem, by: number): ModifierSelection {
  const { least, most } = quantityBounds(item)
  const quantity = Math.min(Math.max(quantityOf(selection, item) + by, least), most)
  return { ...selection, quantities: { ...selection.quantities, [item.id]: quantity } }
}

/** The groups in which the cashier has still to ask the guest. */
export const openQuestions = (groups: readonly PosModifierGroup[], { chosen }: ModifierSelection) =>
  requiredGroups(groups).filter((group) => (chosen[group.id]?.length ?? 0) < leastOf(group))

/** Without a choice in each of these nobody can make the dish. */
export const requiredGroups = (groups: readonly PosModifierGroup[]) =>
  groups.filter((group) => leastOf(group) > 0)

/** Never more than there is: a store that is out of oat milk still sells coffee. */
const leastOf = ({ is_required, min_select, max_select, items }: PosModifierGroup) =>
  is_required ? Math.min(min_select ?? 0, max_select ?? Number.POSITIVE_INFINITY, items.length) : 0

export function choicesOf(
  groups: readonly PosModifierGroup[],
  selection: ModifierSelection,
): ModifierChoice[] {
  return groups.flatMap((group) =>
    group.items
      .filter((item) => isChosen(selection, item))
      .map((item) => {
        const quantity = quantityOf(selection, item)
        return {
          modifierItemId: item.id,
          name: quantity > 1 ? `${item.name} ×${quantity}` : item.name,
          priceAdjustment: roundCents((item.price_adjustment ?? 0) * quantity),
          groupName: group.name,
          quantity,
        }
      }),
  )
}

export const sumAdjustments = (choices: readonly { priceAdjustment: number }[]) =>
  roundCents(choices.reduce((sum, { priceAdjustment }) => sum + priceAdjustment, 0))
