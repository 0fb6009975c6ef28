import { z } from 'zod'
import { terminalAction } from './action'
import { readOpenOrder } from './openOrders'

/**
 * The open order with this id, or the one on this table. Null when there is none, or it was settled meanwhile. Where a
 * table has several, the oldest: the next shows when that one is paid.
 */
export default terminalAction({
  fields: z.object({ orderId: z.uuid().nullish(), tableId: z.uuid().nullish() }),
  async run({ sql, fields: { orderId, tableId }, place }) {
    const { rows } = await sql.query<{ id: string }>(
      orderId
        ? `select id from sales where id = $1 and branch_id = $2 and payment_status = 'pending'`
        : `select open.id from pos_tables as place, internal.orders_at(place) as open
           where place.id = $1 and place.branch_id = $2 limit 1`,
      [orderId ?? tableId ?? null, place.branchId],
    )
    return { order: await readOpenOrder(sql, rows[0]?.id) }
  },
})
