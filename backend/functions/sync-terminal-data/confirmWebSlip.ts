import { z } from 'zod'
import { terminalAction } from './action'

/** The kitchen has been told of a web order, or that it was cancelled. */
export default terminalAction({
  fields: z.object({
    orderId: z.uuid(),
    isCancelled: z.boolean(),
    /** On paper or safe in the print queue. A kitchen without printers has none, and hears of the order when it is rung up. */
    slips: z.number().int().min(0),
  }),
  async run({ sql, fields, place }) {
    await sql.query(
      fields.isCancelled
        ? `update woocommerce_orders set kitchen_cancel_printed_at = now()
           where id = $1 and branch_id = $2 and kitchen_cancel_printed_at is null and kitchen_cancel_claimed_at is not null`
        : `update woocommerce_orders set kitchen_printed_at = now(), kitchen_slips = $3::integer
           where id = $1 and branch_id = $2 and kitchen_printed_at is null and kitchen_claimed_at is not null`,
      fields.isCancelled ? [fields.orderId, place.branchId] : [fields.orderId, place.branchId, fields.slips],
    )
    return { ok: true as const }
  },
})
