import { z } from 'zod'
import { readBillPaper } from '../../billing/papers'
import { Refusal, serverFunction } from '../runtime/define'
import { OPERATORS } from './operators'

/** What a company is billed, for the printer: the same sheet as in its mail. */
export default serverFunction({
  access: OPERATORS,
  input: z.object({ invoice_id: z.uuid() }),
  async run({ sql, input, setting }) {
    const paper = await readBillPaper(sql, setting, input.invoice_id)
    if (!paper) throw new Refusal('Invoice not found')
    return { paper }
  },
})
