/*
 * Drives the sign-up functions through a client against one test backend, then checks the rows and
 * mails that they leave. All tests here share that database, so entries gives each sign-up its own
 * random id and address, and a test that must leave nothing compares counts from before and after.
 * Timed jobs are run by hand, after the expiry has been moved into the past.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { ACCEPTED_DOCUMENTS } from '../../../src/core/site/acceptedDocuments'
import { type Backend, clientFor, messagesTo, newPerson, newTenant, startTestBackend } from '../../testing'
import { runTimedJob, TIMED_JOBS } from '../../timedJobs'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * A refusal does not throw here: data is then empty and the JSON body of the error is returned, so
 * tests compare both outcomes as plain values.
 */
async function call(name: string, body: object): Promise<Record<string, unknown>> {
  const { data, error } = await (await clientFor(backend)).functions.invoke(name, { body })
  return data ?? error.context.json()
}

const { terms, popia, indemnity, cpa, marketing } = ACCEPTED_DOCUMENTS

/**
 * A complete form that is accepted as it stands; what a test passes in replaces single fields.
 * Each call makes a new id, so to press twice a test must send the same object again. Fields left
 * out here, such as billing_cycle, take the defaults of the schema.
 */
const entries = (more: object = {}) => ({
  id: randomUUID(),
  full_name: 'Naledi Khumalo',
  email: `${randomUUID()}@padstal.example`,
  phone: '',
  password: 'koeksister',
  business_name: 'Padstal',
  country: 'ZA',
  currency: 'ZAR',
  selected_plan: 'build',
  accepted_terms: true,
  terms_version: terms.version,
  accepted_popia: true,
  popia_version: popia.version,
  accepted_indemnity: true,
  indemnity_version: indemnity.version,
  accepted_cpa: true,
  cpa_version: cpa.version,
  marketing_consent_version: marketing.version,
  ...more,
})
const signUp = (wishes: object) => call('direct-signup', wishes)

/**
 * Fails where the person has no profile, so a call to it also proves that the profile is still
 * there.
 */
const companyOf = async (userId: string) =>
  (await rows<{ id: string }>('select customer_id as id from profiles where id = $1', userId))[0]!.id

it('opens a company that lacks nothing but products, and opens it once however often the answer is lost', async () => {
  const wishes = entries({ phone: '082 555 0142', billing_cycle: 'yearly', marketing_consent: true })
  const { id, email } = wishes
  // It carries no message, so its ticket has low priority, the only kind that a finished sign-up
  // closes. That is why lead is expected to be closed below.
  await call('send-lead', { lead_type: 'partial_signup', email, company: 'Pad' })
  // Both presses carry the same id. Whichever comes second finds the sign-up done and gets the
  // same answer.
  expect(await Promise.all([1, 2].map(() => signUp(wishes)))).toEqual([{ success: true }, { success: true }])
  // More often than he may ask for mails in a day.
  for (let press = 3; press < 9; press++) expect(await signUp(wishes)).toEqual({ success: true })

  // Eight presses by now, two at once and six in turn, and still one mail.
  expect(await messagesTo(backend, email)).toHaveLength(1)
  // The joins would give more rows if a second shop, role or assignment had been made, and none if
  // one were lacking, so a single row proves one of each. The two partner events are the lead and
  // the start of the trial. The note on expected stores goes to the billing profile, so
  // admin_notes stays null.
  expect(
    await rows(
      `select c.name, b.name as shop, p.phone, role, a.branch_id, s.status, s.billing_cycle, slug,
         s.next_billing_date - internal.date_of_trial_day(s.created_at, 14) as days_until_paid, admin_notes as printed_on_invoices,
         (select count(*)::int from terminals where branch_id = b.id) as terminals,
         (select count(*)::int from branch_payment_methods where branch_id = b.id) as ways_to_pay,
         (select count(*)::int from accounts where book_id = b.book_id and account_code = '1010') as cash,
         (select status from support_tickets where email_from = $1) as lead,
         (select count(*)::int from integration_events where tenant_id = c.id) as told_to_partner
       from customers c join branches b on b.customer_id = c.id
       join profiles p on p.customer_id = c.id join user_roles r on r.user_id = p.id
       join user_assignments a on a.user_id = p.id join signup_onboarding_checklist l on l.user_id = p.id
       join tenant_subscriptions s on s.tenant_id = c.id join subscription_plans on plan_id = subscription_plans.id
       where c.contact_email = $1`,
      email,
    ),
  ).toEqual([
    {
      name: 'Padstal',
      shop: 'Padstal',
      phone: '+27825550142',
      role: 'customer_admin',
      branch_id: null,
      status: 'trial',
      billing_cycle: 'yearly',
      slug: 'build',
      // Nobody pays on the day whose mail says that the trial ends that evening.
      days_until_paid: 1,
      printed_on_invoices: null,
      terminals: 1,
      ways_to_pay: 6,
      cash: 1,
      lead: 'closed',
      told_to_partner: 2,
    },
  ])
  // Where there is no hash the match gives null, not false: the consent to marketing is recorded,
  // but without the hash of a document.
  const agreements = await rows<{ document_type: string; hashed: boolean }>(
    `select document_type, document_hash ~ '^[0-9a-f]{64}$' as hashed from legal_acceptances
     where user_id = $1 order by document_type`,
    id,
  )
  expect(agreements.map(({ document_type, hashed }) => [document_type, hashed])).toEqual([
    ['cpa', true],
    ['indemnity', true],
    ['marketing', null],
    ['popia', true],
    ['terms', true],
  ])
})

it('refuses what it can’t keep, and leaves nothing behind', async () => {
  const owner = await newPerson(backend, 'customer_admin')
  await rows(
    `insert into subscription_plans (name, slug, monthly_price, is_active) values ('Old', 'old', 99, false)`,
  )
  const before = await rows('select count(*) from customers')
  // Each case spoils one field of an otherwise good form, so the refusal can come from nothing
  // else.
  const cases: [string, object][] = [
    ['accept all agreements', { accepted_indemnity: false }],
    ['agreements have changed', { popia_version: '0.9' }],
    ['in South Africa only', { country: 'KE' }],
    ['in rand only', { currency: 'USD' }],
    ['at least 6 characters', { password: 'short' }],
    // Without a price, never offered, for one client, no longer sold.
    ...['enterprise', 'franchisor', 'pilot', 'old', 'none'].map((selected_plan): [string, object] => [
      'not on offer',
      { selected_plan },
    ]),
    ['already exists in the system', { email: owner.email }],
  ]
  for (const [reason, more] of cases) {
    // The message is looked for in the whole answer as text, since a refusal by the schema and one
    // thrown by the function need not have the same shape.
    expect(JSON.stringify(await signUp(entries(more)))).toContain(reason)
  }
  // In direct-signup these checks all stand before the insert into customers. One moved below it
  // would depend on a rollback to pass here.
  expect(await rows('select count(*) from customers')).toEqual(before)
})

describe('a sign-up that nobody confirms', () => {
  // Has no condition: it also puts the sign-ups of earlier tests past their time, but none that
  // are made afterwards.
  const expire = () => rows(`update internal.sign_ups set expires_at = now() - interval '1 minute'`)
  // Runs all timed jobs one after another, so the test need not know which of them removes a
  // sign-up.
  const cleanUp = async () => {
    for (const job of TIMED_JOBS) await runTimedJob(backend.context.db, job)
  }

  it('gives way to the next one with its address, and goes without a trace when its day is over', async () => {
    const [first, second] = [entries(), entries({ password: 'melktert' })]
    await signUp(first)
    const company = await companyOf(first.id)
    // The address is still held by the first sign-up, which is unconfirmed, and so it is freed
    // instead of being refused as it is for the owner in the test above.
    expect(await signUp({ ...second, email: first.email })).toEqual({ success: true })
    await cleanUp()
    // Losing its address does not remove the first company at once. It stays until its time is
    // over.
    expect(await companyOf(first.id)).toBe(company)
    const proof = (await messagesTo(backend, first.email))[0]!.body
    await call('confirm-email', { token: /confirm=(\w+)/.exec(proof)![1] })
    const { auth } = await clientFor(backend)
    // The address now belongs to the second sign-up, so the first password is refused and the
    // second one gets in.
    expect(
      (await auth.signInWithPassword({ email: first.email, password: 'koeksister' })).error,
    ).not.toBeNull()
    expect((await auth.signInWithPassword({ email: first.email, password: 'melktert' })).error).toBeNull()

    await expire()
    await cleanUp()
    // An empty object means that nothing is left of the company.
    expect(await rows('select internal.rows_left_of_company($1) as left', company)).toEqual([{ left: {} }])
    expect(await rows('select from profiles where id = $1', first.id)).toEqual([])
    // The second sign-up went through the same clean-up and stays, because its address was
    // confirmed.
    expect(await companyOf(second.id)).toBeTruthy()
  })

  it('stays where its owner has proved his address by a new password', async () => {
    const wishes = entries()
    await signUp(wishes)
    // Sets the date straight on the user, without a call of confirm-email, so the clean-up has to
    // respect an address that was proved in another way.
    await rows('update auth.users set email_confirmed_at = now() where id = $1', wishes.id)
    await expire()
    await cleanUp()
    expect(await companyOf(wishes.id)).toBeTruthy()
  })
})

it('shows a stranger only the company that he can be reached at, and lets him into none', async () => {
  const { id, people } = await newTenant(backend)
  // Capitals, brackets and dashes are there on purpose, to show that spelling does not prevent a
  // match.
  await rows(
    `update customers set name = 'Karoo Deli', contact_email = 'Office@karoo.example', contact_phone = '(082) 555-0199'
     where id = $1`,
    id,
  )
  // The name of the company is sent along although the function does not read it: a right name
  // alone must find nothing.
  const ask = async (email: string, mobile = '') =>
    (await call('check-signup-match', { email, mobile, business_name: 'Karoo Deli' })).possible_matches
  // 12 is no full phone number, so the query gets null for its digits and hasPhone is false.
  expect(await ask('stranger@example.org', '12')).toEqual([])
  const match = { company_name: 'Karoo Deli', email: 'O****@karoo.example', mobile: '+27****0199' }
  // Both numbers end in the nine digits 825550199, which is what is compared. The masked address
  // keeps the capital O of the stored one, not the spelling that was typed.
  expect(await ask('office@karoo.example', '+27825550199')).toEqual([
    {
      ...match,
      confidence_level: 'very_high',
      match_evidence: ['Same e-mail address', 'Same mobile number'],
    },
  ])
  expect(await ask('x@example.org', '27 82 555 0199')).toMatchObject([match])

  // The address is new, so only the phone leads to Karoo Deli. Any decision but create_new then
  // writes a ticket for support.
  const wishes = entries({ phone: '0825550199', match_decision: 'use_existing', match_notes: 'My brother’s' })
  await signUp(wishes)
  expect(await companyOf(wishes.id)).not.toBe(id)
  // As many assignments as people that newTenant made: the stranger was not added.
  expect(await rows('select from user_assignments where customer_id = $1', id)).toHaveLength(
    Object.keys(people).length,
  )
  // The ticket is found by created_by, which noteEnquiry fills with the id of the new user.
  const [claim] = await rows<{ subject: string; description: string }>(
    'select subject, description from support_tickets where created_by = $1',
    wishes.id,
  )
  expect(claim!.subject).toBe('Padstal may belong to Karoo Deli')
  expect(claim!.description).toContain('Notes: My brother’s')
})

it('passes a question from the contact form on as a ticket that is answered by mail', async () => {
  const email = `${randomUUID()}@padstal.example`
  // The blank before the name is trimmed and the surname is left out, so the subject ends in plain
  // "Naledi". The empty company gets no line in the description.
  const lead = { lead_type: 'contact_form', name: ' Naledi', email, phone: '0825550142', enquiry: 'pricing' }
  // One digit short of a full number, so the schema refuses it and no ticket is written.
  expect(await call('send-lead', { ...lead, phone: '2782555014' })).toMatchObject({ ok: false })
  const { ticket } = await call('send-lead', { ...lead, message: 'For three shops?' })
  // Whoever signs up meanwhile has still asked.
  await signUp(entries({ email }))
  // The sign-up with the same address ran closeEnquiries, which closes only low tickets from the
  // website. This one is medium and has the source "email", so it is still open.
  expect(
    await rows(
      'select ticket_number, subject, description, source, status from support_tickets where email_from = $1',
      email,
    ),
  ).toContainEqual({
    ticket_number: (ticket as { ticket_number: string }).ticket_number,
    subject: 'Pricing Enquiry: Naledi',
    description: `Name: Naledi\nE-mail: ${email}\nPhone: +27825550142\nMessage: For three shops?`,
    source: 'email',
    status: 'open',
  })
})
