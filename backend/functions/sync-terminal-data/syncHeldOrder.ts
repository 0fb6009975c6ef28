/*
 * Keeps the branch's `held_orders` in step with a till: a recalled order is deleted, any other is
 * inserted under the id it came with. Both can be repeated, since a missing row deletes nothing
 * and a known id inserts nothing.
 */
import { z } from 'zod'
import { terminalAction } from './action'

export const syncHeldOrder = terminalAction<'sync_held_order'>({
  fields: z.object({
    order: z.object({
      id: z.uuid(),
      customer_name: z.string().nullish(),
      order_type: z.string().nullish(),
      table_id: z.uuid().nullish(),
      cart_data: z.array(z.looseObject({})),
      held_by: z.uuid().nullish(),
      held_at: z.iso.datetime(),
    }),
    recalled: z.boolean(),
  }),
  async run({ sql, fields: { order, recalled }, place }) {
    if (recalled) {
      await sql.query('delete from held_orders where id = $1 and branch_id = $2', [order.id, place.branchId])
      return {}
    }
    // A table of another branch becomes null and doesn't stop the order. `least` cuts a time in
    // the future: 12:10, sent at 12:00, is stored as 12:00.
    await sql.query(
      `insert into held_orders
         (id, branch_id, terminal_id, customer_name, order_type, table_id, cart_data, held_by, held_at)
       values ($1, $2, $3, $4, $5, (select id from pos_tables where id = $6 and branch_id = $2), $7,
         internal.known_person($8, $9), least($10::timestamptz, now()))
       on conflict (id) do nothing`,
      [
        order.id,
        place.branchId,
        place.terminalId,
        order.customer_name ?? null,
        order.order_type ?? null,
        order.table_id ?? null,
        JSON.stringify(order.cart_data),
        order.held_by ?? null,
        place.customerId,
        order.held_at,
      ],
    )
    return {}
  },
})
