/*
 * Lists a branch's open orders from two separate tables, each with its own limit. Both are sorted
 * by arrival, so when a limit is reached it is the newest orders that wait outside the list.
 */
import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { terminalAction } from './action'
import { jsonRows } from './rows'

/**
 * These columns have to match the keys of json_build_object in the query below; the type alone
 * doesn't fetch a new one.
 */
type Item = Pick<
  Row<'external_order_items'>,
  'id' | 'name' | 'sku' | 'quantity' | 'unit_price' | 'line_total' | 'modifiers' | 'notes'
>

export type ListedExternalOrder = Row<'external_orders'> & { items: Item[] }

export type PendingWooOrder = Pick<
  Row<'woocommerce_orders'>,
  'id' | 'wc_order_number' | 'customer_name' | 'fulfilment_type' | 'total' | 'received_at' | 'paid_online'
>

/** What has come in from outside and isn't settled, the longest waiting first: by app and web, and by the web shop. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({}),
  async run({ sql, place }) {
    // The items are gathered in a subquery, so an order stays one row however many it has. Without
    // items, json_agg gives null, which coalesce turns into an empty list.
    const orders = await jsonRows<ListedExternalOrder>(
      sql,
      `select external_orders.*, (
         select coalesce(json_agg(json_build_object(
           'id', id, 'name', name, 'sku', sku, 'quantity', quantity, 'unit_price', unit_price,
           'line_total', line_total, 'modifiers', modifiers, 'notes', notes) order by created_at, id), '[]')
         from external_order_items where external_order_id = external_orders.id) as items
       from external_orders
       where branch_id = $1 and state in ('pending', 'accepted', 'ready')
       order by received_at limit 50`,
      [place.branchId],
    )
    // An order that already has a sale is left out, even while its state is still 'received'.
    const wooOrders = await jsonRows<PendingWooOrder>(
      sql,
      `select id, wc_order_number, customer_name, fulfilment_type, total, received_at, paid_online
       from woocommerce_orders
       where branch_id = $1 and state = 'received' and tillora_sale_id is null
       order by received_at limit 20`,
      [place.branchId],
    )
    return { orders, wooOrders }
  },
})
