/*
 * Accepts a texted six-digit code for an arriving user and then records the session in
 * internal.second_factors.
 */
import { z } from 'zod'
import { phoneOf, purposeOf } from './codes/secondFactor'
import { acceptCode } from './codes/textedCodes'
import { serverFunction } from './runtime/define'

export default serverFunction({
  access: 'arriving',
  input: z
    .object({ otp_code: z.string().optional(), code: z.string().optional() })
    .transform(({ otp_code, code }) => otp_code ?? code ?? '')
    .refine((code) => /^\d{6}$/.test(code), 'Enter the 6-digit code'),
  // Purpose and phone come from the same helpers as in mfa-send-code. The insert is reached only
  // if acceptCode doesn't throw, and a session that is already recorded stays as it is.
  async run(call) {
    const userId = call.caller.userId!
    await acceptCode(call, purposeOf(userId), await phoneOf(call.sql, userId), call.input)
    // From here on the session counts as signed in, everywhere.
    await call.sql.query(
      'insert into internal.second_factors (session_id, user_id) values ($1, $2) on conflict do nothing',
      [call.caller.claims.session_id, userId],
    )
    return { success: true }
  },
})
