/*
 * Checks the trial calendar in the database, then the mailing that relies on it. Both tests share
 * one backend and database, closed once at the end. The second puts companies at a chosen day of
 * their trial, sends through the scheduled function and the operator's endpoint, and reads what
 * reached each address.
 */
import { afterAll, expect, it } from 'vitest'
import { insert, value } from '../schema/openSchema'
import { clientFor, messagesTo, newPerson, startTestBackend } from '../testing'
import { sendTrialMails } from './trialMails'

const backend = await startTestBackend()
const { db } = backend.context
afterAll(() => backend.close())

it.each([
  // Who joins, the morning of day 1, the morning of day 14
  ['2027-01-04 15:30', '2027-01-05', '2027-01-18'],
  ['2027-01-04 08:59', '2027-01-04', '2027-01-17'],
  ['2027-01-04 23:30', '2027-01-05', '2027-01-18'],
])('counts the days of a trial that began at %s from the next nine o’clock', async (began, first, last) => {
  // Both moments are read at +02, so the result doesn't depend on the time zone of the machine.
  const dayAt = (moment: string) =>
    value(db, 'select internal.trial_day($1::timestamptz, $2::timestamptz)', `${began}+02`, `${moment}+02`)
  // Day 1 starts at nine sharp: who joins at 15:30 on the 4th is on day 0 until 09:00 on the 5th,
  // and on day 14 thirteen days later, the 18th.
  expect(await dayAt(`${first} 08:59`)).toBe(0)
  expect(await dayAt(`${first} 09:00`)).toBe(1)
  expect(await dayAt(`${last} 09:00`)).toBe(14)
  expect(await value(db, 'select internal.date_of_trial_day($1, 14)::text', `${began}+02`)).toBe(last)
})

let companies = 0

/** Somebody who has tried the system out for so many days. */
async function newTrial(
  days: number,
  company: object = {},
  status = 'trial',
): Promise<{ id: string; email: string }> {
  const email = `trial-${++companies}@example.co.za`
  const id = await insert(db, 'customers', { name: email, contact_email: email, ...company })
  await insert(db, 'tenant_subscriptions', { tenant_id: id, status })
  // Moving the start back by whole days gives that same day number at any hour: begun three days
  // ago at 10:00, day 1 came the next morning, and today is day 3.
  await db.query(
    `update tenant_subscriptions set current_period_start = now() - make_interval(days => $2) where tenant_id = $1`,
    [id, days],
  )
  return { id, email }
}

it('mails each template once to each trial in its day, whoever sends it and however often', async () => {
  await db.exec('delete from marketing_email_templates')
  const template = await insert(db, 'marketing_email_templates', {
    name: 'Third day',
    subject: 'Salt & pepper',
    body_html: '<p>Salt &amp; pepper</p><ul><li>One</li><li>Two</li></ul>',
    trial_day: 3,
  })
  const third = await newTrial(3)
  const unconfirmed = await newTrial(3)
  await db.query(
    `insert into internal.sign_ups (user_id, customer_id, email, digest, expires_at)
     values (gen_random_uuid(), $1, $2, 'x', now() + interval '1 day')`,
    [unconfirmed.id, unconfirmed.email],
  )
  // Each differs from `third` in one respect that must keep the mail away.
  const others = [
    unconfirmed,
    await newTrial(2),
    await newTrial(4),
    await newTrial(3, { is_demo: true }),
    await newTrial(3, { is_active: false }),
    await newTrial(3, {}, 'active'),
  ]
  const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
  const sendNow = async (template_id: string) =>
    (await operator.functions.invoke('run-trial-drip-emails', { body: { template_id } })).data

  // Three senders compete for the same trial. The unique entry in the mail log lets one of them
  // queue the message.
  await Promise.all([sendTrialMails(db), sendTrialMails(db), sendNow(template)])
  expect(await sendNow(template)).toEqual({ ok: true, processed: 0 })
  expect(await messagesTo(backend, third.email)).toMatchObject([
    {
      subject: 'Salt & pepper',
      body: expect.stringMatching(/^Salt & pepper\n\n- One\n- Two\n\nYou get this/),
    },
  ])
  for (const { email } of others) expect(await messagesTo(backend, email)).toEqual([])

  // What is paused waits for somebody who sends it.
  const paused = await insert(db, 'marketing_email_templates', {
    name: 'By hand',
    subject: 'Paused',
    body_html: 'Hello',
    trial_day: 3,
    is_active: false,
  })
  // The schedule skips inactive templates, so the count stays at one until the operator asks for
  // this one by its id.
  await sendTrialMails(db)
  expect(await messagesTo(backend, third.email)).toHaveLength(1)
  expect(await sendNow(paused)).toEqual({ ok: true, processed: 1 })
  await db.query('delete from marketing_email_templates where id = $1', [paused])
  expect(await sendNow(paused)).toMatchObject({ ok: false })
})
