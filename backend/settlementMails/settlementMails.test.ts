/*
 * Checks when statements fall due and that the mailing reaches each recipient once. The first test
 * calls lastStatements alone, with instants on either side of seven o'clock; the second gives a
 * new tenant redemptions and settings and reads what sendDueStatements leaves in internal.outbox.
 * One backend, started in beforeAll and closed in afterAll, serves the file.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, newTenant, startTestBackend } from '../testing'
import { lastStatements, sendDueStatements } from './sendDueStatements'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async <Row extends object>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

it('falls due at seven, for the week and the month that are over', () => {
  const at = (now: string) => lastStatements(new Date(now)).map(({ from, to }) => `${from} ${to}`)
  const [february, march] = ['2026-01-01 2026-01-31', '2026-02-01 2026-02-28']
  // Sunday 1 March; on Monday the week follows.
  expect(at('2026-03-01T04:59Z')).toEqual(['2026-02-16 2026-02-22', february])
  // Seven o'clock in South Africa is 05:00Z. Seven hours before that is 22:00Z on 28 February,
  // midnight there, so the day counts as 1 March and February is over; a minute earlier it is
  // still 28 February and January stands.
  expect(at('2026-03-01T05:00Z')).toEqual(['2026-02-16 2026-02-22', march])
  expect(at('2026-03-02T04:59Z')).toEqual(['2026-02-16 2026-02-22', march])
  expect(at('2026-03-02T05:00Z')).toEqual(['2026-02-23 2026-03-01', march])
})

it('mails each store what it is owed, once a period and not for those before somebody asked for it', async () => {
  const tenant = await newTenant(backend)
  await rows(`update branches set contact_email = 'first@shop.test' where id = $1`, tenant.branchId)
  const [far] = await rows<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Far away', 'FAR' || random()) returning id`,
    tenant.id,
  )
  const [member] = await rows<{ id: string }>(
    `insert into patrons (customer_id, name, phone_number) values ($1, 'Thandi Nkosi', '+27821234567') returning id`,
    tenant.id,
  )
  // The first two payments lie on either side of midnight between Sunday and Monday in South
  // Africa: R100 half a second before 22:00Z belongs to the week of 16 February, R30 on the stroke
  // to the next.
  await rows(
    `insert into internal.app_redemptions (customer_id, branch_id, kind, source_id, patron_id, amount, occurred_at)
     select $1, store, 'wallet', gen_random_uuid(), $4, amount, at::timestamptz
     from (values
       ($2::uuid, 100, '2026-02-22T21:59:59.5Z'), ($2, 30, '2026-02-22T22:00Z'), ($3::uuid, 5, '2026-02-25T10:00Z')
     ) as paid (store, amount, at)`,
    tenant.id,
    tenant.branchId,
    far!.id,
    member!.id,
  )
  // January's statement fell due on 1 February, before emails_since, so the first run sends only
  // the weekly one.
  await rows(
    `insert into internal.settlement_settings
       (customer_id, fee_percent, fee_fixed, auto_email_enabled, extra_recipient, emails_since)
     values ($1, 2.5, 1, true, 'office@shop.test', '2026-02-20')`,
    tenant.id,
  )
  const mails = () =>
    rows<{ recipient: string; subject: string; body: string; attachments: { filename: string }[] }>(
      `select recipient, subject, body, attachments from internal.outbox where recipient like '%@shop.test' order by id`,
    )
  const monday = new Date('2026-02-23T05:10Z')
  await Promise.all([
    sendDueStatements(backend.context.db, monday),
    sendDueStatements(backend.context.db, monday),
  ])
  const [first, copy, ...more] = await mails()
  expect(more).toEqual([])
  // Only the R100 counts: 2.5% is R2.50 and the fixed fee R1, which leaves R96.50.
  expect(first).toMatchObject({
    recipient: 'first@shop.test',
    subject: expect.stringMatching(/^Weekly summary: .*16 Feb 2026 – 22 Feb 2026$/),
    body: expect.stringContaining('Net payable: R96.50'),
    attachments: [{ filename: expect.stringContaining('weekly_summary') }],
  })
  expect(copy!.recipient).toBe('office@shop.test')

  // A store without an address holds up no other.
  await sendDueStatements(backend.context.db, new Date('2026-03-02T05:10Z'))
  // The first two mails are those of the earlier run. Weekly comes before monthly because
  // lastStatements lists it first, and the copy follows the stores.
  expect(
    (await mails()).slice(2).map(({ recipient, subject }) => [recipient, subject.split(':')[0]]),
  ).toEqual([
    ['first@shop.test', 'Weekly summary'],
    ['office@shop.test', 'Weekly summary'],
    ['first@shop.test', 'Monthly statement'],
    ['office@shop.test', 'Monthly statement'],
  ])
})
