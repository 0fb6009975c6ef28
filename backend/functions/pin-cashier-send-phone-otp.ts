import { z } from 'zod'
import { isE164Phone, maskPhone, normalizePhoneE164 } from '../../src/shared/phone'
import { refuseTooManyTo, textCode } from './codes/textedCodes'
import { checkPurposeOf, checkRequest, staffAtTill } from './codes/tillPhoneCheck'
import { Refusal, serverFunction } from './runtime/define'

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
    const known = normalizePhoneE164(person.phone)
    // The codes for the back office go to the same number: a code overheard at the till must not move it.
    if (isE164Phone(known) && known !== phone && (await call.accounts.find('id', person.id))) {
      throw new Refusal('This number also guards your back-office account. Please change it in your profile.')
    }
    // Nobody keeps a colleague from his till by naming his number all day.
    if (known !== phone) await refuseTooManyTo(call.sql, phone)
    await textCode(call, checkPurposeOf(person.id), phone)
    return { success: true, masked_phone: maskPhone(phone) }
  },
})
