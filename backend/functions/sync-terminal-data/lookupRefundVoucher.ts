import { z } from 'zod'
import { terminalAction } from './action'
import { spendableVoucher } from './refundVoucher'

export default terminalAction({
  fields: z.object({ code: z.string().trim().min(1) }),
  async run({ sql, fields, place }) {
    const code = fields.code.toUpperCase()
    return { voucher: await spendableVoucher(sql, place.tenantId, 'voucher_code', code) }
  },
})
