/*
 * Takes two kinds of lead, told apart by lead_type, and writes each down as a ticket through
 * noteEnquiry, whose number goes back to the page. Both kinds draw on the same two daily limits,
 * by e-mail address and by network address. signUp and question shape the ticket, and their
 * priority and source decide whether closeEnquiries may close it later.
 */
import { z } from 'zod'
import { isE164Phone, normalizePhoneE164 } from '../../../src/shared/phone'
import { ENQUIRIES, type EnquiryKind } from '../../../src/site/content/enquiries'
import { Refusal, serverFunction } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'
import { noteEnquiry } from './enquiries'

/** Nobody begins as often in a day; more would bury what others ask. */
const LEADS_A_DAY = 5
/** All of an office shares one network address. */
const FROM_ONE_PLACE = 30

/**
 * Trims before it measures, and gives '' for a field that is left out.
 */
const text = (longest: number) => z.string().trim().max(longest).default('')
/**
 * Lower case matters: the limit is kept by this spelling, and closeEnquiries compares it exactly
 * with the address of the sign-up.
 */
const email = z.email('Invalid email').max(254).toLowerCase()

const begunSignUp = z.object({
  lead_type: z.literal('partial_signup'),
  name: text(100),
  email,
  phone: text(40),
  company: text(100),
  business_type: text(50),
  message: text(500),
})

/**
 * Here the phone is required. It is normalized before it is checked, so 0825550142 passes as
 * +27825550142.
 */
const contactForm = z.object({
  lead_type: z.literal('contact_form'),
  name: text(100),
  surname: text(100),
  company: text(100),
  email,
  phone: z.string().max(40).transform(normalizePhoneE164).refine(isE164Phone, 'Invalid phone number'),
  message: text(5000),
  enquiry: z.enum(['', ...(Object.keys(ENQUIRIES) as EnquiryKind[])]).default(''),
})

/** Tells the sales team of somebody who has begun to sign up, or who asks them something. */
export default serverFunction({
  access: 'anyone',
  input: z.discriminatedUnion('lead_type', [begunSignUp, contactForm]),
  async run({ sql, address, input }) {
    const isAccepted =
      (await isWithinLimit(sql, `leads of ${input.email}`, aDay(LEADS_A_DAY))) &&
      (await isWithinLimit(sql, `leads from ${address}`, aDay(FROM_ONE_PLACE)))
    if (!isAccepted) throw new Refusal('Too many messages were sent today. Please try again tomorrow.')
    const ticket_number = await noteEnquiry(
      sql,
      input.lead_type === 'contact_form' ? question(input) : signUp(input),
    )
    return { success: true, ticket: { ticket_number } }
  },
})

type Enquiry = Parameters<typeof noteEnquiry>[1]

/**
 * Without a message the ticket is low and closes once the same address signs up. With one it is
 * medium and stays open.
 */
function signUp(lead: z.infer<typeof begunSignUp>): Enquiry {
  const { name, email, phone, company, business_type, message } = lead
  return {
    subject: `Sign-up begun: ${company || name || email}`,
    lines: { Name: name, 'E-mail': email, Phone: phone, 'Business type': business_type, Message: message },
    email,
    priority: message ? 'medium' : 'low',
  }
}

/**
 * An empty enquiry gives the heading "Website enquiry". The source "email" also keeps
 * closeEnquiries away from it.
 */
function question(lead: z.infer<typeof contactForm>): Enquiry {
  const { name, surname, company, email, phone, message, enquiry } = lead
  const fullName = `${name} ${surname}`.trim()
  return {
    subject: `${enquiry ? ENQUIRIES[enquiry] : 'Website enquiry'}: ${company || fullName || email}`,
    lines: { Name: fullName, Company: company, 'E-mail': email, Phone: phone, Message: message },
    email,
    priority: 'medium',
    source: 'email',
  }
}
