import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import { jsonRows } from '../sync-terminal-data/rows'

export type WebOrder = Row<'woocommerce_orders'> & {
  /** As people call it, such as "#1042". */
  name: string
  /** Where it was loaded. */
  till: string | null
  /** On the shop's clock, whatever that of the server says. */
  loadedClock: string | null
  readySlug: string | null
  /** A till has taken its kitchen slip upon itself. */
  isPrinting: boolean
}

/** Locks an order of the branch's web shop. */
export async function lockWebOrder(sql: Sql, orderId: string, branchId: string): Promise<WebOrder> {
  const rows = await jsonRows<WebOrder>(
    sql,
    `select orders.*, internal.web_order_name(orders) as name, ready_status_slug as "readySlug",
       coalesce(internal.is_web_slip_coming(orders), false) as "isPrinting",
       terminals.name as till,
       to_char(loaded_at at time zone interval '2 hours', 'HH24:MI') as "loadedClock"
     from (select * from woocommerce_orders where id = $1 and branch_id = $2 for no key update) as orders
     left join woocommerce_stores as store on store.id = store_id
     left join terminals on terminals.id = loaded_terminal_id`,
    [orderId, branchId],
  )
  if (!rows[0]) throw new Refusal('This order is not here any more.', { code: 'NOT_FOUND' })
  return rows[0]
}

export interface WebOrderLine {
  id: string
  name: string
  quantity: number
  /** What the customer paid, or pays, for the whole line: with VAT, after coupons. */
  amount: number
  choices: string[]
  /** Delivery and fees are no goods, and what no product is linked to is sold by its name. */
  isCharge: boolean
  productId: string | null
  vatType: string | null
  kitchenStationId: string | null
  trackingMode: string | null
  imageUrl: string | null
}

/** The lines of an order. What was linked since it came in counts too. */
export const linesOf = (
  sql: Sql,
  { id, store_id, branch_id }: Pick<WebOrder, 'id' | 'store_id' | 'branch_id'>,
) =>
  jsonRows<WebOrderLine>(
    sql,
    `select item.id, coalesce(item.name, 'Item') as name, coalesce(nullif(quantity, 0), 1) as quantity,
       coalesce(line_total, 0) as amount, choices, is_charge as "isCharge", products.id as "productId",
       vat_type as "vatType",
       internal.station_at($3, kitchen_station_id) as "kitchenStationId", tracking_mode as "trackingMode",
       image_url as "imageUrl"
     from woocommerce_order_items as item
     left join products on products.id = coalesce(
       product_id, internal.linked_product($2, item.wc_product_id, item.wc_variation_id))
     where order_id = $1 order by position, item.id`,
    [id, store_id, branch_id],
  )
