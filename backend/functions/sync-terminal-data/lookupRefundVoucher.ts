/*
 * Finds a voucher of the terminal's company by its code, in capitals whatever was typed, and notes
 * the showing before it replies.
 */
import { z } from 'zod'
import { terminalAction } from './action'
import { noteShown, spendableVoucher } from './refundVoucher'

export default terminalAction({
  fields: z.object({ code: z.string().trim().min(1) }),
  async run({ sql, fields, place }) {
    const code = fields.code.toUpperCase()
    const voucher = await spendableVoucher(sql, place.tenantId, 'voucher_code', code)
    await noteShown(sql, place, voucher.id)
    return { voucher }
  },
})
