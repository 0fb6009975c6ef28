import { money } from '../../../src/shared/officeText'
import { planOffer } from '../../../src/shared/planOffer'
import { FAQ_ITEMS } from '../../../src/site/content/faq'
import { PLAN_BULLETS } from '../../../src/site/content/plans'
import type { Sql } from '../../db/database'
import type { AskCall } from '../runtime/define'
import { aDay, isWithinLimit } from '../runtime/limits'
import { type Message, textOf } from './conversation'
import { answering, isSmallTalk, type Passage } from './help'
import type { Found } from './model'

type ListedPlan = Parameters<typeof planOffer>[0] & { name: string }

const PRICES =
  'price, pricing, price list, cost, fee, subscription, plan, package, pay, expensive, cheap, discount, vat included, yearly, annual, year, till, terminal'

function priceOf(plan: ListedPlan): string {
  const offers = [planOffer(plan, 'monthly'), planOffer(plan, 'yearly')]
  if (!offers[0]) return 'on request'
  const said = offers.map(
    (offer) =>
      offer &&
      (offer.price ? `${money(offer.price)} a ${offer.cycle === 'monthly' ? 'month' : 'year'}` : 'free'),
  )
  return [...new Set(said)].filter(Boolean).join(' or ')
}

async function prices(read: AskCall<unknown>['read']): Promise<Passage[]> {
  const plans = await read<ListedPlan>(
    `select name, slug, monthly_price::float8, yearly_price::float8 from subscription_plans
     where is_active and not is_hidden order by sort_order, name`,
  )
  const lines = plans.map((plan) => {
    const includes = PLAN_BULLETS[plan.slug ?? '']?.[0]
    return `${plan.name}: ${priceOf(plan)}${includes ? ` (${includes})` : ''}`
  })
  if (!lines.length) return []
  return [
    {
      title: 'Prices',
      words: [PRICES, ...plans.map(({ name }) => name)].join(', '),
      text: `Our plans, without VAT:\n${lines.map((line) => `- ${line}`).join('\n')}`,
    },
  ]
}

export const WHAT_VISITORS_ASK = FAQ_ITEMS.map(({ q, a, words }): Passage => ({ title: q, text: a, words }))

/** How many, and for how long, changes no answer. */
const AMOUNTS = /\b(per|a|each|every) (month|year|store|shop|till)\b|\bmonthly\b|\b\d{1,3}\b/gi

/** Elsewhere the shops may be what the question is about. */
const ASKS_OUR_PRICE = /\bhow much\b|\bwhat\b[^.?!]*\b(cost|price|fee|charge|pay)|\b(a|which) plan\b/i
/** The list is the same for every kind and number of them. */
const FOR_WHICH_SHOP =
  /\b(for|to run|with) (\w+ ){0,3}(shop|store|branch|restaurant|outlet|business|company|cafe|bakery|butchery)(e?s)?\b/gi

/** Answers a visitor from the frequent questions and the price list. */
export async function findForVisitor(read: AskCall<unknown>['read'], question: string): Promise<Found> {
  if (isSmallTalk(question)) {
    return { text: 'Ask me what Tillora does, for whom, and what it costs.', source: 'Small talk' }
  }
  // "How much" alone asks for a price, and what follows says for what.
  const asked = (ASKS_OUR_PRICE.test(question) ? question.replace(FOR_WHICH_SHOP, ' ') : question)
    .replace(/\bhow much\b/gi, 'price')
    .replace(AMOUNTS, ' ')
  const [passage] = await answering(read, asked, [...WHAT_VISITORS_ASK, ...(await prices(read))])
  if (passage) return { text: passage.text, source: passage.title }
  return {
    text: 'That I don’t know. I have passed your question on to our team: they answer at the e-mail address that you gave.',
    source: null,
  }
}

export interface Visitor {
  name: string
  email: string
  phone: string
}

/** The same as for other messages from the public pages. */
const LEADS_A_DAY = 5
const FROM_ONE_PLACE = 30
/** A ticket is read by people. */
const LONGEST_DESCRIPTION = 20_000

/**
 * One ticket for a conversation, which grows with it. Its id is that of the conversation: nobody else knows it, and a
 * visitor who names another ticket changes nothing. False where too many came today.
 */
export async function noteVisitor(
  sql: Sql,
  {
    id,
    visitor,
    conversation,
    address,
  }: { id: string; visitor: Visitor; conversation: readonly Message[]; address: string },
): Promise<boolean> {
  const { name, email, phone } = visitor
  const said = conversation.map(
    (message) => `${message.role === 'user' ? name : 'Zippi'}: ${textOf(message)}`,
  )
  const description = [`Name: ${name}\nE-mail: ${email}\nPhone: ${phone}`, ...said]
    .join('\n\n')
    .slice(0, LONGEST_DESCRIPTION)
  const known = await sql.query(
    `update support_tickets set description = $3 where id = $1 and source = 'email' and email_from = $2 and ticket_number like 'WEB-%'
     returning id`,
    [id, email, description],
  )
  if (known.rows.length) return true
  const isAccepted =
    (await isWithinLimit(sql, `leads of ${email}`, aDay(LEADS_A_DAY))) &&
    (await isWithinLimit(sql, `leads from ${address}`, aDay(FROM_ONE_PLACE)))
  if (!isAccepted) return false
  // Tickets that came by mail are answered by mail.
  await sql.query(
    `insert into support_tickets (id, ticket_number, subject, description, priority, status, category, source, email_from)
     values ($1, 'WEB-' || internal.padded(internal.next_number('enquiry'), 6), $2, $3, 'medium', 'open', 'other', 'email', $4)
     on conflict (id) do nothing`,
    [id, `Chat on the website: ${name}`, description, email],
  )
  return true
}
