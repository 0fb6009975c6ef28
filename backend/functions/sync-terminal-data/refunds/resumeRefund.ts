import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { allowedBy, personAllowing } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { terminalAction } from '../action'
import { refundDetails } from './refundDetails'

/**
 * A refund whose answer was lost, or whose cart is gone: what the customer still has to get, or his voucher to be printed
 * again. What was paid out in cash is no longer given.
 */
export default terminalAction({
  fields: z.object({ refundId: z.uuid(), allowed: allowedBy }),
  async run(call) {
    const { sql, fields, place } = call
    const refund = await refundDetails(sql, place, fields.refundId)
    if (!refund) throw new Refusal('This refund is not known at this branch.', { code: 'INVALID' })
    if (refund.paidSaleId && refund.voucher?.status !== 'active') {
      throw new Refusal(`Refund ${refund.refundNumber} was paid out.`, { code: 'NOTHING_LEFT' })
    }
    if (!refund.paidSaleId) {
      const order = await orderWith(call, refund.refundId)
      if (order) {
        const error = `Refund ${refund.refundNumber} is in ${order}. Recall it to give the money back.`
        throw new Refusal(error, { code: 'HELD' })
      }
    }
    await personAllowing(call, fields.allowed, 'return_item')
    return refund
  },
})

/** The cart with the refund was put aside, perhaps by another till: given once more, the money would leave twice. */
async function orderWith(
  { sql, place }: { sql: Sql; place: Pick<Place, 'branchId'> },
  refundId: string,
): Promise<string | null> {
  const line = { refund: { id: refundId } }
  const { rows } = await sql.query<{ name: string }>(
    `select 'the held order ' || coalesce(customer_name, 'without a name') as name
     from held_orders where branch_id = $1 and status = 'held' and cart_data @> $2
     union all
     select 'the open order ' || coalesce(order_number, '') from sales
     where branch_id = $1 and payment_status = 'pending'
       and exists (select from sale_items where sale_id = sales.id and cart_line @> $3)
     limit 1`,
    [place.branchId, JSON.stringify([line]), JSON.stringify(line)],
  )
  return rows[0]?.name ?? null
}
