import { z } from 'zod'
import { phoneOf, purposeOf } from './codes/secondFactor'
import { acceptCode } from './codes/textedCodes'
import { serverFunction } from './runtime/define'

export default serverFunction({
  access: 'signed-in',
  input: z
    .object({ otp_code: z.string().optional(), code: z.string().optional() })
    .transform(({ otp_code, code }) => otp_code ?? code ?? '')
    .refine((code) => /^\d{6}$/.test(code), 'Enter the 6-digit code'),
  async run(call) {
    const userId = call.caller.userId!
    await acceptCode(call, purposeOf(userId), await phoneOf(call.sql, userId), call.input)
    return { success: true }
  },
})
