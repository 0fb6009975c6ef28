import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

type Item = Pick<
  Row<'external_order_items'>,
  'id' | 'name' | 'sku' | 'quantity' | 'unit_price' | 'line_total' | 'modifiers' | 'notes'
>

export type ListedExternalOrder = Row<'external_orders'> & { items: Item[] }

export interface PendingWooOrder
  extends Pick<
    Row<'woocommerce_orders'>,
    | 'id'
    | 'wc_order_number'
    | 'customer_name'
    | 'customer_note'
    | 'fulfilment_type'
    | 'total'
    | 'received_at'
    | 'paid_online'
    | 'state'
    | 'loaded_at'
    | 'loaded_terminal_id'
  > {
  /** The till that has it. */
  till: string | null
  /**
   * It is too old for a slip of its own, the kitchen has no printer, or a till has it: the kitchen hears of the order when that
   * is rung up.
   */
  isLate: boolean
}

/** What has come in from outside and isn't settled, the longest waiting first: by app and web, and by the web shop. */
export default terminalAction({
  fields: z.object({}),
  async run({ sql, place }) {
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
    const wooOrders = await jsonRows<PendingWooOrder>(
      sql,
      `select orders.id, wc_order_number, customer_name, customer_note, fulfilment_type, total, received_at, paid_online, state,
         loaded_at, loaded_terminal_id, terminals.name as till,
         case state
           when 'received' then kitchen_slips = 0 or due_since <= internal.web_slip_limit()
             and exists (select from internal.due_web_orders($1) as due where due.id = orders.id)
           -- Its cart may be gone, and no slip of its own comes out any more.
           else kitchen_claimed_at is null and loaded_at < now() - interval '10 minutes' and exists (
             select from woocommerce_stores where id = store_id and auto_print_kitchen)
         end as "isLate"
       from woocommerce_orders as orders left join terminals on terminals.id = loaded_terminal_id
       where orders.branch_id = $1 and state in ('received', 'loaded_at_pos') and tillora_sale_id is null
       order by received_at limit 50`,
      [place.branchId],
    )
    const { rows } = await sql.query<{ slipsDue: boolean; cancelled: string[]; sold: string[] }>(
      `select
         exists (select from internal.due_web_orders($1) where due_since > internal.web_slip_limit())
           or exists (select from internal.due_web_cancellations($1)) as "slipsDue",
         array(
           select id::text from woocommerce_orders
           where branch_id = $1 and loaded_terminal_id = $2 and state in ('cancelled', 'failed')
             and cancelled_at > now() - interval '1 day' and tillora_sale_id is null) as cancelled,
         array(
           select id::text from woocommerce_orders
           where branch_id = $1 and tillora_sale_id is not null and loaded_at > now() - interval '1 day') as sold`,
      [place.branchId, place.terminalId],
    )
    return {
      orders,
      wooOrders,
      /** The kitchen is still to be told of some: `claim_web_slip`. */
      slipsDue: rows[0]!.slipsDue,
      /** Web orders that this till has loaded and that were cancelled since. */
      cancelledWooOrders: rows[0]!.cancelled,
      /** Rung up since yesterday, at whichever till. */
      soldWooOrders: rows[0]!.sold,
    }
  },
})
