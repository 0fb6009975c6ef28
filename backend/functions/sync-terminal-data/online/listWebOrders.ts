import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

/** An evening of a busy shop; what is older is looked up in its web shop. */
const SHOWN = 200

type Item = Pick<
  Row<'woocommerce_order_items'>,
  'id' | 'name' | 'sku' | 'quantity' | 'line_total' | 'choices'
>

export type ListedWebOrder = Pick<
  Row<'woocommerce_orders'>,
  | 'id'
  | 'wc_order_id'
  | 'wc_order_number'
  | 'wc_status'
  | 'state'
  | 'fulfilment_type'
  | 'payment_method'
  | 'paid_online'
  | 'currency'
  | 'total'
  | 'customer_name'
  | 'customer_email'
  | 'customer_phone'
  | 'customer_note'
  | 'received_at'
  | 'loaded_at'
  | 'ready_at'
  | 'completed_at'
  | 'loaded_terminal_id'
  | 'cancel_reason'
  | 'signed_by_name'
  | 'tillora_sale_id'
> & {
  /** The till that has it. */
  till: string | null
  /** As it was rung up. */
  sale_number: string | null
  items: Item[]
}

/**
 * The branch's orders from its web shop, the newest first: what nobody has rung up yet, however old, and then the latest. Few
 * stores mark each order as collected that they have rung up.
 */
export default terminalAction({
  openToStaff: true,
  fields: z.object({}),
  async run({ sql, place }) {
    const orders = await jsonRows<ListedWebOrder>(
      sql,
      `select orders.id, wc_order_id, wc_order_number, wc_status, state, fulfilment_type, orders.payment_method, paid_online,
         currency, total, orders.customer_name, customer_email, customer_phone, customer_note, received_at, loaded_at, ready_at,
         completed_at, loaded_terminal_id, cancel_reason, signed_by_name, tillora_sale_id, terminals.name as till,
         sales.order_number as sale_number, (
           select coalesce(json_agg(json_build_object(
             'id', id, 'name', name, 'sku', sku, 'quantity', quantity, 'line_total', line_total, 'choices', choices)
             order by position, id), '[]')
           from woocommerce_order_items where order_id = orders.id) as items
       from (
         select * from woocommerce_orders where branch_id = $1
         order by tillora_sale_id is not null or state in ('completed', 'cancelled', 'failed'), received_at desc
         limit ${SHOWN}) as orders
       left join terminals on terminals.id = loaded_terminal_id
       left join sales on sales.id = tillora_sale_id
       order by received_at desc`,
      [place.branchId],
    )
    return { orders }
  },
})
