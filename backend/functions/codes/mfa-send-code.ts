import { z } from 'zod'
import { owesCode } from '../../identity'
import { phoneNumber } from '../people/hire'
import { serverFunction } from '../runtime/define'
import { phoneFor, purposeOf } from './secondFactor'
import { hasGoodCode, refuseTooManyTo, textCode } from './textedCodes'

const masked = (phone: string) => `${phone.slice(0, 3)}•••••${phone.slice(-3)}`

export default serverFunction({
  access: 'arriving',
  input: z.object({
    /** For a page that was opened again: the code that its owner is just reading must not be replaced. */
    unless_good: z.boolean().default(false),
    /** A new number, which takes the place of the old one once the code was entered. */
    phone: phoneNumber.optional(),
  }),
  async run(call) {
    const userId = call.caller.userId!
    const phone = await phoneFor(call, call.input.phone)
    const purpose = purposeOf(userId)
    const isSent = !(call.input.unless_good && (await hasGoodCode(call.sql, purpose, phone)))
    if (isSent) {
      // Who owes a code has proved his number, and must not be kept out by what others send there.
      if (!(await owesCode(call.sql, call.caller))) await refuseTooManyTo(call.sql, phone)
      await textCode(call, purpose, phone)
    }
    return { success: true, sent: isSent, masked_phone: masked(phone) }
  },
})
