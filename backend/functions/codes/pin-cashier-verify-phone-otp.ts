/*
 * Accepts the code texted to somebody at a till, then writes the number to his profile as proved.
 */
import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { acceptCode } from './textedCodes'
import { checkPurposeOf, checkRequest, refuseToMove, staffAtTill } from './tillPhoneCheck'

export default serverFunction({
  access: 'anyone',
  input: checkRequest.extend({ otp_code: z.string().regex(/^\d{6}$/, 'Enter the 6-digit code') }),
  async run(call) {
    const person = await staffAtTill(call)
    const { id } = person
    const purpose = checkPurposeOf(id)
    const { rows } = await call.sql.query<{ phone: string }>(
      'select phone from internal.texted_codes where purpose = $1 order by id desc limit 1',
      [purpose],
    )
    // The caller names no number. The newest code's row gives it, so what is saved is where that
    // code went. Without a row, an empty string goes to the checks.
    const phone = rows[0]?.phone ?? ''
    await refuseToMove(call, person, phone)
    await acceptCode(call, purpose, phone, call.input.otp_code)
    await call.sql.query('update profiles set phone = $2, phone_mfa_verified_at = now() where id = $1', [
      id,
      phone,
    ])
    return { success: true }
  },
})
