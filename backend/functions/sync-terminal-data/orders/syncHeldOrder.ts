import { z } from 'zod'
import { terminalAction } from '../action'

/** The tills' own affair. */
const line = z.looseObject({}) as unknown as z.ZodType<object, object>

/** Taken back or removed, an order is in no list any more, whichever attempt to hold it arrives last. */
export default terminalAction({
  fields: z.object({
    order: z.object({
      id: z.uuid(),
      customer_name: z.string().nullish(),
      order_type: z.string().nullish(),
      table_id: z.uuid().nullish(),
      cart_data: z.array(line),
      held_by: z.uuid().nullish(),
      held_at: z.iso.datetime(),
    }),
    recalled: z.boolean(),
  }),
  async run({ sql, fields: { order, recalled }, place }) {
    // One that was taken back leaves its row: the first attempt to hold it may still be on its way.
    await sql.query(
      `insert into held_orders
         (id, branch_id, terminal_id, customer_name, order_type, table_id, cart_data, held_by, held_at, status, recalled_at)
       values ($1, $2, $3, $4, $5, (select id from pos_tables where id = $6 and branch_id = $2), $7,
         internal.known_person($8, $9), least($10::timestamptz, now()),
         case when $11 then 'recalled' else 'held' end, case when $11 then now() end)
       on conflict (id) do update set status = 'recalled', recalled_at = now()
       where $11 and held_orders.branch_id = $2 and held_orders.status <> 'recalled'`,
      [
        order.id,
        place.branchId,
        place.terminalId,
        order.customer_name ?? null,
        order.order_type ?? null,
        order.table_id ?? null,
        JSON.stringify(order.cart_data),
        order.held_by ?? null,
        place.tenantId,
        order.held_at,
        recalled,
      ],
    )
    return {}
  },
})
