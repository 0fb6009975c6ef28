import { z } from 'zod'
import { Refusal, serverFunction } from './runtime/define'
import { aDay, isWithinLimit } from './runtime/limits'
import { noteEnquiry } from './sign-up/enquiries'

/** Nobody begins as often in a day; more would bury what others ask. */
const LEADS_A_DAY = 5
/** All of an office shares one network address. */
const FROM_ONE_PLACE = 30

const text = (longest: number) => z.string().trim().max(longest).default('')

/** Tells the sales team of somebody who has begun to sign up. */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    lead_type: z.literal('partial_signup'),
    name: text(100),
    email: z.email('Invalid email').max(254).toLowerCase(),
    phone: text(40),
    company: text(100),
    business_type: text(50),
    message: text(500),
  }),
  async run({ sql, address, input }) {
    const { name, email, phone, company, business_type, message } = input
    const isAccepted =
      (await isWithinLimit(sql, `leads of ${email}`, aDay(LEADS_A_DAY))) &&
      (await isWithinLimit(sql, `leads from ${address}`, aDay(FROM_ONE_PLACE)))
    if (!isAccepted) throw new Refusal('Too many messages were sent today. Please try again tomorrow.')
    await noteEnquiry(sql, {
      subject: `Sign-up begun: ${company || name || email}`,
      lines: { Name: name, 'E-mail': email, Phone: phone, 'Business type': business_type, Message: message },
      email,
      priority: message ? 'medium' : 'low',
    })
    return { success: true }
  },
})
