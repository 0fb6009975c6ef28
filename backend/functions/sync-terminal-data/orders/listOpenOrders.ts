import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

export interface OpenOrderEntry
  extends Pick<
    Row<'sales'>,
    | 'id'
    | 'order_number'
    | 'customer_name'
    | 'table_id'
    | 'table_number'
    | 'total_amount'
    | 'subtotal'
    | 'created_at'
    | 'order_type'
    | 'order_status'
  > {
  isExternal: boolean
  /** Of an order from the app or the web shop. */
  source: string | null
}

/** All unpaid orders of the branch, the newest first; tabs are those without a table. */
export default terminalAction({
  fields: z.object({}),
  async run({ sql, place }) {
    const orders = await jsonRows<OpenOrderEntry>(
      sql,
      `select sales.id, sales.order_number, customer_name, table_id, table_number, total_amount, subtotal,
         sales.created_at, order_type, order_status, from_outside.id is not null as "isExternal", source
       from sales
       left join lateral (
         select id, source from external_orders where tillora_sale_id = sales.id order by created_at limit 1
       ) as from_outside on true
       where branch_id = $1 and payment_status = 'pending'
       order by sales.created_at desc`,
      [place.branchId],
    )
    return { orders }
  },
})
