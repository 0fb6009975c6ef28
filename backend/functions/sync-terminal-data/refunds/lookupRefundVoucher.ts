import { z } from 'zod'
import { terminalAction } from '../action'
import { noteShown, spendableVoucher } from './refundVoucher'

export default terminalAction({
  fields: z.object({ code: z.string().trim().min(1) }),
  async run({ sql, fields, place }) {
    // The keyboard on a till's screen has no hyphen, and tills of an earlier release know of one kind only.
    const code = fields.code.toUpperCase().replace(/^(VCH|EMP) ?(?=[0-9A-F]{12}$)/, '$1-')
    const voucher = await spendableVoucher(sql, place.tenantId, 'voucher_code', code)
    await noteShown(sql, place, voucher.id)
    return { voucher }
  },
})
