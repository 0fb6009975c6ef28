/*
 * Turns what a guest has picked into cart lines, with names, prices and VAT types from the
 * database and none from the request. Products are read once for the whole order, along with the
 * modifiers of the branch; then each pick is checked against them and priced. A single pick that
 * doesn't fit refuses the whole order with the code CHANGED, so no shortened order comes back.
 */
import { z } from 'zod'
import { roundCents } from '../../../src/shared/money'
import { resolveRetailPrice } from '../../../src/shared/prices'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import type { Place } from '../runtime/terminals'
import { type ModifierCatalogue, modifierCatalogue } from '../terminals/modifierCatalogue'
import { ORDERED_ALONE } from './goods'

/** What a guest has chosen. What it is called and what it costs is the branch's to say. */
export const chosenGoods = z.object({
  productId: z.uuid(),
  quantity: z.int().min(1).max(99),
  modifiers: z.array(z.object({ id: z.uuid(), quantity: z.int().min(1).max(99) })).max(50),
  removedIngredients: z.array(z.string().max(100)).max(50),
  note: z.string().trim().max(200).nullish(),
})
type ChosenGoods = z.output<typeof chosenGoods>

interface Product {
  id: string
  name: string
  category: string | null
  image_url: string | null
  barcode: string | null
  vat_type: string | null
  kitchen_station_id: string | null
  removable_ingredients: string[] | null
  retail_incl: string | null
  base_price: string | null
  branch_price: string | null
}

/** A line as a till's cart keeps it. */
export interface OrderedLine {
  key: string
  productId: string
  name: string
  /** Of one, with its modifiers and with VAT. */
  price: number
  basePrice: number
  quantity: number
  vatType: string | null
  kitchenStationId: string | null
  barcode?: string
  category?: string
  imageUrl?: string
  modifiers?: {
    modifierItemId: string
    name: string
    price: number
    priceAdjustment: number
    groupName: string
  }[]
  removedIngredients?: string[]
  specialNote?: string
}

const notOffered = () => {
  const error = 'Something in this order is not on the menu any more. Please choose again.'
  return new Refusal(error, { code: 'CHANGED' })
}

/** The goods as the branch's tills would sell them now. */
export async function orderLines(sql: Sql, place: Place, goods: ChosenGoods[]): Promise<OrderedLine[]> {
  // The same product may be picked twice with different modifiers. It is read once, yet each pick
  // keeps a line of its own, in the order of the request.
  const ids = [...new Set(goods.map(({ productId }) => productId))]
  const { rows } = await sql.query<Product>(
    `select p.id, p.name, p.category, p.image_url, p.barcode, p.vat_type,
       internal.station_at(l.branch_id, p.kitchen_station_id) as kitchen_station_id,
       p.removable_ingredients, p.retail_incl, p.base_price, l.price as branch_price
     from branch_products l join products p on p.id = l.product_id
     where l.branch_id = $1 and p.id = any ($2) and l.is_available and p.is_active and ${ORDERED_ALONE}`,
    [place.branchId, ids],
  )
  const products = new Map(rows.map((product) => [product.id, product]))
  const catalogue = await modifierCatalogue(sql, place.tenantId, place.branchId, ids)
  return goods.map((chosen) => {
    // Missing here is whatever the query has left out: unknown, inactive, not available in this
    // branch or not for guests to order alone.
    const product = products.get(chosen.productId)
    if (!product) throw notOffered()
    return lineOf(product, chosen, chosenModifiers(catalogue, chosen))
  })
}

function lineOf(
  product: Product,
  { quantity, removedIngredients, note }: ChosenGoods,
  modifiers: NonNullable<OrderedLine['modifiers']>,
): OrderedLine {
  const removable = product.removable_ingredients ?? []
  // Only ingredients that the product names as removable pass, so the guest's own words can't get
  // to the kitchen this way.
  if (!removedIngredients.every((name) => removable.includes(name))) throw notOffered()
  // The price is for one piece, and `quantity` isn't in it. A product at 45 with an extra of 3.50
  // taken twice costs 45 + 7 = 52, whether one or three are ordered.
  const price = roundCents(
    modifiers.reduce(
      (sum, modifier) => sum + modifier.priceAdjustment,
      resolveRetailPrice(product, product.branch_price),
    ),
  )
  return {
    key: crypto.randomUUID(),
    productId: product.id,
    name: product.name,
    price,
    basePrice: price,
    quantity,
    vatType: product.vat_type,
    kitchenStationId: product.kitchen_station_id,
    barcode: product.barcode || undefined,
    category: product.category || undefined,
    imageUrl: product.image_url || undefined,
    ...(modifiers.length > 0 && { modifiers }),
    ...(removedIngredients.length > 0 && { removedIngredients }),
    ...(note && { specialNote: note }),
  }
}

/**
 * Checks the chosen modifiers against what the branch offers for this product and prices them. The
 * groups decide at the end whether too few or too many were taken.
 */
function chosenModifiers(
  catalogue: ModifierCatalogue,
  { productId, modifiers }: ChosenGoods,
): NonNullable<OrderedLine['modifiers']> {
  // Only an explicit false turns a group off. One that the branch has no row for stays on, and
  // items below follow the same rule.
  const isOff = new Set(
    catalogue.branchModifierGroups.flatMap((own) =>
      own.is_enabled === false ? [own.modifier_group_id] : [],
    ),
  )
  const linked = catalogue.productModifierGroups.flatMap((link) =>
    link.product_id === productId && !isOff.has(link.modifier_group_id) ? [link.modifier_group_id] : [],
  )
  const ofBranch = new Map(catalogue.branchModifierItems.map((own) => [own.modifier_item_id, own]))
  const offered = catalogue.modifierItems.filter(
    ({ id, group_id }) => linked.includes(group_id) && ofBranch.get(id)?.is_available !== false,
  )
  const groups = catalogue.modifierGroups.filter(({ id }) => linked.includes(id))

  const chosen = modifiers.map(({ id, quantity }) => {
    const item = offered.find((one) => one.id === id)
    // Without `ask_quantity` an item can be taken once. With it the limit is `quantity_max`, or 10
    // where that is null or zero.
    const most = item?.ask_quantity ? item.quantity_max || 10 : 1
    if (!item || quantity > most) throw notOffered()
    // The branch's own price goes first, and an override of 0 counts, as `??` passes over null and
    // undefined alone. The result covers the whole quantity of the modifier.
    const adjustment = ofBranch.get(id)?.price_adjustment_override ?? item.price_adjustment ?? 0
    const priceAdjustment = roundCents(Number(adjustment) * quantity)
    return {
      groupId: item.group_id,
      modifierItemId: id,
      name: quantity > 1 ? `${item.name} ×${quantity}` : item.name,
      price: priceAdjustment,
      priceAdjustment,
      groupName: groups.find((group) => group.id === item.group_id)!.name,
    }
  })
  // More of one item has to come as its quantity, not as a second entry, which would get round the
  // limit for each item. A repeated item belongs to one of the groups below, so the loop meets it
  // and refuses.
  const isTwice = new Set(modifiers.map(({ id }) => id)).size < modifiers.length
  for (const { id, is_required, min_select, max_select } of groups) {
    // Counts different items, not pieces: one item taken three times fills one place of
    // `max_select`.
    const count = chosen.filter(({ groupId }) => groupId === id).length
    const most = max_select ?? Number.POSITIVE_INFINITY
    // As at a till: no more than there is.
    const least = Math.min(min_select ?? 0, most, offered.filter(({ group_id }) => group_id === id).length)
    if (is_required && count < least) throw notOffered()
    if (isTwice || count > most) throw notOffered()
  }
  // The group's id was needed for counting alone and isn't part of a cart line.
  return chosen.map(({ groupId: _, ...modifier }) => modifier)
}
