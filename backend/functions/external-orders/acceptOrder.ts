import type { Row } from '../../../src/core/writes'
import type { OrderLine } from '../../../src/sale/openOrder'
import { modifierNames } from '../../../src/shared/modifierNames'
import { multiplyMoney, roundCents } from '../../../src/shared/money'
import type { Sql } from '../../db/database'
import type { FunctionCall } from '../runtime/define'
import { Refusal } from '../runtime/define'
import type { Place } from '../runtime/terminals'
import { jsonRows } from '../sync-terminal-data/rows'
import { completePaid } from './completePaid'
import { saveTab } from './saveTab'

export type ExternalOrder = Row<'external_orders'>

/** Another till has done something with it since this one has read it. */
export const movedMeanwhile = ({ order_number, state }: ExternalOrder) =>
  new Refusal(`Order ${order_number} is ${state} already.`, { code: 'CHANGED' })

interface OrderedItem {
  id: string
  name: string | null
  quantity: number
  unit_price: number | null
  line_total: number | null
  modifiers: unknown
  notes: string | null
  product: { id: string; vat_type: string | null; kitchen_station_id: string | null } | null
}

/**
 * The goods of an order with the products that they are. Other systems name a product by its code; where they don't, by a
 * name that only one product on sale has.
 */
const itemsOf = (sql: Sql, order: ExternalOrder, place: Place) =>
  jsonRows<OrderedItem>(
    sql,
    `select item.id, item.name, coalesce(item.quantity, 1) as quantity, unit_price, line_total, modifiers, notes,
       coalesce(by_code.product, by_name.product) as product
     from external_order_items as item
     left join lateral (
       select jsonb_build_object('id', id, 'vat_type', vat_type,
         'kitchen_station_id', internal.station_at($3, kitchen_station_id)) as product
       from products where customer_id = $2 and is_active and sku = item.sku limit 1
     ) as by_code on true
     left join lateral (
       select (array_agg(jsonb_build_object(
         'id', id, 'vat_type', vat_type,
         'kitchen_station_id', internal.station_at($3, kitchen_station_id))))[1] as product
       from products where customer_id = $2 and is_active and lower(name) = lower(trim(item.name)) having count(*) = 1
     ) as by_name on true
     where external_order_id = $1 order by item.created_at, item.id`,
    [order.id, place.tenantId, place.branchId],
  )

type AcceptCall = Pick<FunctionCall<unknown>, 'sql' | 'keep'> & { place: Place }

/**
 * Brings an order to the till: as an open tab, or as a paid sale where the customer has paid already. An open one would be
 * asked for a second time, or voided at night.
 */
export async function acceptOrder(
  { sql, keep, place }: AcceptCall,
  order: ExternalOrder,
  isRepeated: boolean,
) {
  const items = await itemsOf(sql, order, place)
  const stations = Object.fromEntries(
    items.map(({ id, product }) => [id, product?.kitchen_station_id ?? null]),
  )
  // An attempt that was refused has left the order where it was, and may succeed now.
  if (isRepeated && order.state !== 'pending') {
    return { ok: true as const, saleId: order.tillora_sale_id, stations }
  }
  if (order.state !== 'pending') throw movedMeanwhile(order)
  const unknown = items.filter(({ product }) => !product).map(({ name }) => name || 'an item without a name')
  if (unknown.length > 0 || items.length === 0) {
    await sql.query(`update external_orders set sale_handoff_status = 'blocked' where id = $1`, [order.id])
    await keep()
    const what = items.length === 0 ? 'the order has no items' : `no product is called ${unknown.join(', ')}`
    throw new Refusal(`Could not be put on the till: ${what}.`, { code: 'BLOCKED' })
  }
  const saleId = await openTab(sql, order, items.map(lineOf), place)
  // Kitchen, slips and receipt call the order as its customer does.
  await sql.query('update sales set order_number = coalesce($2, order_number) where id = $1', [
    saleId,
    order.order_number,
  ])
  await sql.query(
    `update external_orders set state = 'accepted', sale_handoff_status = 'linked', tillora_sale_id = $2 where id = $1`,
    [order.id, saleId],
  )
  // Tied to it before: what is paid online without an order is looked into.
  if (order.payment_state === 'paid') await completePaid(sql, { orderId: order.id, saleId, place })
  return { ok: true as const, saleId, stations }
}

function lineOf({ product, ...item }: OrderedItem): OrderLine {
  const { quantity } = item
  const amount = item.line_total ?? (item.unit_price ?? 0) * quantity
  // Not rounded: three for R100 are R100.
  const price = amount / quantity
  const modifiers = modifierNames(item.modifiers)
  const notes = item.notes?.trim() || undefined
  return {
    key: item.id,
    productId: product!.id,
    name: item.name ?? '',
    price,
    basePrice: price,
    quantity,
    vatType: product!.vat_type,
    kitchenStationId: product!.kitchen_station_id,
    ...(modifiers.length > 0 && { modifiers: modifiers.map((name) => ({ name, price: 0 })) }),
    specialNote: notes,
    kitchenNote: [...modifiers.map((name) => `+ ${name}`), notes].filter(Boolean).join('\n') || undefined,
  }
}

async function openTab(sql: Sql, order: ExternalOrder, goods: OrderLine[], place: Place): Promise<string> {
  const worth = roundCents(
    goods.reduce((sum, { price, quantity }) => sum + multiplyMoney(price, quantity), 0),
  )
  // The customer pays what he agreed to, with delivery and after vouchers of the shop where he ordered.
  const more = roundCents((order.total ?? worth) - worth)
  const lines = more > 0 ? [...goods, chargeOf(order, more)] : goods
  return saveTab(sql, place, {
    id: order.id,
    fulfilment: order.fulfilment_type,
    header: {
      patron_id: order.patron_id,
      customer_name: order.customer_display_name,
      ...(more < 0 && { discount_amount: -more, discount_reason: `Order ${order.order_number}` }),
    },
    lines,
    send: goods,
  })
}

/** A line without a product, as quotes have them. */
const chargeOf = (order: ExternalOrder, amount: number): OrderLine => {
  const key = crypto.randomUUID()
  return {
    key,
    productId: `quote-${key}`,
    name: order.fulfilment_type === 'delivery' ? 'Delivery' : 'Other charges',
    price: amount,
    basePrice: amount,
    quantity: 1,
  }
}
