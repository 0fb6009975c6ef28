import { z } from 'zod'
import { isE164Phone } from '../../../src/shared/phone'
import { Refusal, serverFunction } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'

/** Asks everybody whom the caller administers, and who reads e-mail, for a number that codes can be texted to. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({}),
  async run({ sql, sendEmail }) {
    const { rows } = await sql.query<{
      id: string
      name: string | null
      email: string
      phone: string | null
    }>(
      `select id, full_name as name, email, phone from profiles
       where id = any (access.people()) and email not like '%.internal' order by email`,
    )
    const people = rows.filter(({ phone }) => !isE164Phone(phone))
    let sent = 0
    for (const { id, name, email } of people) {
      // Whoever administers him may press again, and so may others who do.
      if (!(await isWithinLimit(sql, `asking ${id} for his phone`, aDay(1)))) continue
      sent++
      await sendEmail({
        to: email,
        template: 'missing_phone',
        subject: 'Please add your mobile number to Tillora',
        text: [
          name ? `Hello ${name},` : 'Hello,',
          'Tillora has no mobile number of yours that it can text sign-in codes to.',
          'Sign in, open your profile and enter your number, or ask the person who manages Tillora in your company to do it.',
        ].join('\n\n'),
      })
    }
    if (people.length > 0 && sent === 0)
      throw new Refusal('They were all e-mailed today. Please try again tomorrow.')
    // They wait in the outbox: whether one arrives isn't known yet.
    return { success: true, sent, failed: 0 }
  },
})
