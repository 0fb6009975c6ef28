import { z } from 'zod'
import { allowedBy, personAllowing } from '../runtime/approvals'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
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
    await personAllowing(call, fields.allowed, 'return_item')
    return refund
  },
})
