/*
 * Texts a code to the number that somebody at a till gives for himself, brought to the
 * international form before it is checked. Finding the person and refusing come first, so a
 * refused call sends nothing.
 */
import { z } from 'zod'
import { isE164Phone, maskPhone, normalizePhoneE164 } from '../../../src/shared/phone'
import { serverFunction } from '../runtime/define'
import { refuseTooManyTo, textCode } from './textedCodes'
import { checkPurposeOf, checkRequest, refuseToMove, staffAtTill } from './tillPhoneCheck'

export default serverFunction({
  access: 'anyone',
  input: checkRequest.extend({
    phone: z
      .string()
      .transform(normalizePhoneE164)
      .refine(isE164Phone, 'Enter a valid mobile number (e.g. 0791234567)'),
  }),
  async run(call) {
    const { phone } = call.input
    const person = await staffAtTill(call)
    await refuseToMove(call, person, phone)
    // Nobody keeps a colleague from his till by naming his number all day.
    if (normalizePhoneE164(person.phone) !== phone) await refuseTooManyTo(call.sql, phone)
    // The purpose is made from the person's id, which lets pin-cashier-verify-phone-otp find the
    // code without the number.
    await textCode(call, checkPurposeOf(person.id), phone)
    return { success: true, masked_phone: maskPhone(phone) }
  },
})
