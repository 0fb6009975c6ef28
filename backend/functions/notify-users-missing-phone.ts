import { z } from 'zod'
import { isE164Phone } from '../../src/shared/phone'
import { serverFunction } from './runtime/define'

/** Asks everybody whom the caller administers, and who reads e-mail, for a number that codes can be texted to. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({}),
  async run({ sql, sendEmail }) {
    const { rows } = await sql.query<{ name: string | null; email: string; phone: string | null }>(
      `select full_name as name, email, phone from profiles
       where id = any (access.people()) and email not like '%.internal' order by email`,
    )
    const people = rows.filter(({ phone }) => !isE164Phone(phone))
    for (const { name, email } of people) {
      await sendEmail({
        to: email,
        subject: 'Please add your mobile number to Tillora',
        text: [
          name ? `Hello ${name},` : 'Hello,',
          'Tillora has no mobile number of yours that it can text sign-in codes to.',
          'Sign in, open your profile and enter your number, or ask the person who manages Tillora in your company to do it.',
        ].join('\n\n'),
      })
    }
    // They wait in the outbox: whether one arrives isn't known yet.
    return { success: true, sent: people.length, failed: 0 }
  },
})
