import { z } from 'zod'
import { phoneNumber } from '../people/hire'
import { serverFunction } from '../runtime/define'
import { keepPhone, phoneFor, purposeOf, tellOfNewPhone, turnOn } from './secondFactor'
import { acceptCode } from './textedCodes'
import { acceptBrowser, trustBrowser } from './trustedBrowsers'

export default serverFunction({
  access: 'arriving',
  input: z
    .object({
      otp_code: z.string().optional(),
      code: z.string().optional(),
      /** The new number that the code was sent to. */
      phone: phoneNumber.optional(),
      /** Switches the second factor on: a wrong digit in the number would else lock its owner out. */
      turn_on: z.boolean().default(false),
      trust_browser: z.boolean().default(false),
      /** What a trusted browser hands in instead of a code. */
      browser_secret: z.string().max(200).optional(),
    })
    .transform(({ otp_code, code, ...input }) => ({ ...input, code: otp_code ?? code ?? '' }))
    .refine(({ browser_secret, code }) => browser_secret || /^\d{6}$/.test(code), 'Enter the 6-digit code'),
  async run(call) {
    const { sql, caller } = call
    const { code, browser_secret, trust_browser, turn_on } = call.input
    const userId = caller.userId!
    if (browser_secret) await acceptBrowser(call, userId, browser_secret)
    else {
      const phone = await phoneFor(call, call.input.phone)
      await acceptCode(call, purposeOf(userId), phone, code)
      if (call.input.phone) await tellOfNewPhone(call, userId, phone)
      // A till then asks for no code of its own.
      await keepPhone(call, phone)
      if (turn_on) await turnOn(call, userId)
    }
    // From here on the session counts as signed in, everywhere.
    await sql.query(
      'insert into internal.second_factors (session_id, user_id) values ($1, $2) on conflict do nothing',
      [caller.claims.session_id, userId],
    )
    if (browser_secret || !trust_browser) return { success: true }
    return { success: true, browser_secret: await trustBrowser(sql, userId) }
  },
})
