import { z } from 'zod'
import type { StoredOrder } from '../../../../src/sale/openOrder'
import { terminalAction } from '../action'

interface ReadOrder {
  /** Null when there is none to pay. */
  order: StoredOrder | null
  /** What became of the order that was asked for by its id: "pending" while it is open, null when it is gone. */
  status: string | null
}

/** One open order, or that of a table. Where a table has several, the oldest: the next shows when that one is paid. */
export default terminalAction({
  fields: z.object({ orderId: z.uuid().nullish(), tableId: z.uuid().nullish() }),
  async run({ sql, fields: { orderId, tableId }, place }): Promise<ReadOrder> {
    const { rows } = await sql.query<ReadOrder>(
      `select internal.open_order(id) as order, payment_status as status from ${
        orderId
          ? 'sales where id = $1 and branch_id = $2'
          : `(select open.* from pos_tables as place, internal.orders_at(place) as open
              where place.id = $1 and place.branch_id = $2 limit 1) as open`
      }`,
      [orderId ?? tableId ?? null, place.branchId],
    )
    return rows[0] ?? { order: null, status: null }
  },
})
