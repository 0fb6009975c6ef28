import { z } from 'zod'
import { centreAction } from './action'
import { requestOf, vouchersOf } from './settlementVouchers'

/** The vouchers that a member got for his wallet when he asked to be forgotten. Their codes are his alone. */
export default centreAction({
  right: 'administrator',
  fields: z.object({ deletionRequestId: z.uuid() }),
  async run(call) {
    const { id } = await requestOf(call, call.fields.deletionRequestId)
    return { vouchers: await vouchersOf(call.sql, id) }
  },
})
