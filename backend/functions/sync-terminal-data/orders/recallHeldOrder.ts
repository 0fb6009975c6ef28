import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

/** Two tills that take an order back at the same moment would both bill it: only the first one gets it. */
export default terminalAction({
  fields: z.object({
    id: z.uuid(),
    /**
     * Made before the first attempt, to the microsecond: by it a till that got no answer is known again, and every
     * other one refused.
     */
    recalledAt: z.iso.datetime(),
  }),
  async run({ sql, fields: { id, recalledAt }, place }) {
    const { rows } = await sql.query(
      `update held_orders set status = 'recalled', recalled_at = $3
       where id = $1 and branch_id = $2 and (
         recalled_at = $3
         or status <> 'recalled' and internal.can_be_paid(held_orders))
       returning id`,
      [id, place.branchId, recalledAt],
    )
    const [order] = await jsonRows<Row<'held_orders'>>(
      sql,
      'select * from held_orders where id = $1 and branch_id = $2',
      [id, place.branchId],
    )
    if (!order) throw new Refusal('This order is no longer held.', { code: 'NOT_HELD' })
    if (order.status !== 'recalled' && rows.length === 0) {
      throw new Refusal('This voucher was good for the day on which it was ordered.', { code: 'NOT_HELD' })
    }
    if (rows.length === 0) throw new Refusal('This order was taken back on another till.', { code: 'TAKEN' })
    return { order }
  },
})
