import { z } from 'zod'
import { terminalAction } from '../action'

/** What became of a slip that this till has claimed: the kitchen has been told of a web order, or that it was cancelled. */
export default terminalAction({
  fields: z.object({
    orderId: z.uuid(),
    isCancelled: z.boolean(),
    /**
     * On paper or safe in the print queue. A kitchen without printers has none, and hears of the order when it is rung up.
     * Null when it could not be printed: another till tries in a minute.
     */
    slips: z.number().int().min(0).nullable(),
  }),
  async run({ sql, fields, place }) {
    if (fields.slips === null) {
      await sql.query(
        `update woocommerce_orders set kitchen_failed = true
         where id = $1 and branch_id = $2 and not $3 and kitchen_printed_at is null`,
        [fields.orderId, place.branchId, fields.isCancelled],
      )
      return { ok: true as const }
    }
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
