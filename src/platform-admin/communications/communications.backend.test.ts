import { afterAll, expect, it, vi } from 'vitest'
import { queueEmail } from '../../../backend/outbox'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { broadcast, mailFigures, mailsSince } from './communications'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
core.backendClient = operator
afterAll(() => backend.close())

const noticesOf = async (title: string) =>
  (
    await db.query<{ user_id: string }>('select user_id from notifications where title = $1', [title])
  ).rows.map(({ user_id }) => user_id)

it('gives everybody who can sign in one notice, however often an unanswered one is sent', async () => {
  const { people } = await newTenant(backend)
  await db.query(`update auth.users set banned_until = now() + interval '1 day' where id = $1`, [
    people.waiter.id,
  ])
  const atTillOnly = await insert(db, 'profiles', { full_name: 'Nomsa, who only has a code for the till' })

  const notice = { title: 'Maintenance', body: '', type: 'warning', action_url: '' } as const
  core.backendClient = {
    functions: {
      async invoke(...request: Parameters<typeof operator.functions.invoke>) {
        await operator.functions.invoke(...request)
        return { data: null, error: new Error('The line is gone') }
      },
    },
  }
  await expect(broadcast(notice)).rejects.toThrow('The line is gone')
  core.backendClient = operator
  const first = await noticesOf(notice.title)
  expect(first).toContain(people.cashier.id)
  expect(first).not.toContain(people.waiter.id)
  expect(first).not.toContain(atTillOnly)

  const hiredSince = await newPerson(backend, 'cashier')
  expect(await broadcast(notice)).toBe(first.length)
  expect(await noticesOf(notice.title)).toEqual(first)
  // What was answered is settled: the same words a month later are another notice.
  expect(await broadcast(notice)).toBe(first.length + 1)
  expect(await noticesOf(notice.title)).toContain(hiredSince.id)
})

it('reaches the people of chosen companies alone', async () => {
  const [chosen] = [await newTenant(backend), await newTenant(backend)]
  const { rows } = await db.query(
    `select internal.notify_people(gen_random_uuid(), 'For you', null, 'announcement', null, array[$1::uuid]) as sent`,
    [chosen.id],
  )
  const told = Object.values(chosen.people).map(({ id }) => id)
  expect(rows).toEqual([{ sent: told.length }])
  expect((await noticesOf('For you')).sort()).toEqual(told.sort())
})

it('lists each mail that goes out, and none that is only kept', async () => {
  const letter = { subject: 'Your way in', template: 'invitation', text: 'Here it is.' }
  const messageId = await queueEmail(db, { ...letter, to: 'Naledi@padstal.test' })
  await queueEmail(db, { ...letter, to: 'cashier@robot.tillora.test' })
  await queueEmail(db, { ...letter, template: null, to: 'naledi@padstal.test' })
  const { rows } = await db.query(
    `select recipient_email, template_name, status, resend_id from email_audit_log where subject = $1`,
    [letter.subject],
  )
  expect(rows).toEqual([
    {
      recipient_email: 'naledi@padstal.test',
      template_name: 'invitation',
      status: 'sent',
      resend_id: messageId,
    },
  ])
})

it('counts all mails that were sent since a moment, and none that came in', async () => {
  await db.exec('truncate email_audit_log')
  await db.exec(`
    insert into email_audit_log (template_name, status, created_at)
    select template, status, now() - make_interval(days => days) from (values
      ('user_welcome', 'sent', 1), (null, 'failed', 1), ('inbound_email', 'received', 1), ('user_welcome', 'bounced', 8)
    ) as mail(template, status, days), generate_series(1, 300)`)
  const since = new Date(Date.now() - 7 * 24 * 60 * 60_000).toISOString()
  expect(await mailFigures(since).queryFn()).toEqual({ total: 600, sent: 300, failed: 300, bounced: 0 })
  const { data } = await mailsSince(since)().limit(1_000).throwOnError()
  expect(data).toHaveLength(600)
})
