/*
 * Checks the due-time arithmetic on its own first, then drives scheduled report mails through a
 * running test backend. The tests share one backend, while each gets a new tenant and starts with
 * no schedules and an empty outbox. A typical test inserts schedules straight into the database,
 * calls the sender with a fixed time, and reads the outcome from the outbox, the schedule rows or
 * the run rows. Where rights matter, it goes through a client signed in as a given person instead,
 * because direct queries would not show what that person is allowed to see or save.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { TENDER_REPORT } from '../../src/reports/sales/tendersByDay'
import type { ScheduledReport } from '../../src/reports/schedules/scheduledReports'
import { playFriday } from '../schema/reports/friday'
import { type Backend, clientFor, newPerson, newTenant, startTestBackend, type Tenant } from '../testing'
import { daysOf, lastDue } from './dueTimes'
import { sendDueReports } from './sendDueReports'

const TIMEZONE = 'Africa/Johannesburg'

// All four expressions fall due at the same moment, so only the span of days differs. The last one
// fits no daily, weekly or monthly pattern and so starts at the day of the previous mail.
it.each([
  // Due at seven on Saturday: the day before, a week, the month before, and what is new since the last one.
  ['0 7 * * *', '2026-03-06', '2026-03-06'],
  ['0 7 * * 6', '2026-02-28', '2026-03-06'],
  ['0 7 7 * *', '2026-02-01', '2026-02-28'],
  ['0 7 */2 * *', '2026-03-04', '2026-03-06'],
])('%s is about %s to %s', (cron, from, to) => {
  // The search starts a day before `now`, at 06:20Z on 6 March, because that is later than the
  // given `since`. Friday's 05:00Z run is therefore already out of reach, and the first hit is
  // Saturday's.
  const due = lastDue(
    { cron, timezone: TIMEZONE },
    new Date('2026-03-06T00:00Z'),
    new Date('2026-03-07T06:20Z'),
  )
  // Seven in the morning in Johannesburg is 05:00Z, as the zone is two hours ahead of UTC.
  expect(due?.toISOString()).toBe('2026-03-07T05:00:00.000Z')
  expect(daysOf(cron, due!, new Date('2026-03-04T05:00Z'))).toEqual({ from, to })
})

let backend: Backend
let tenant: Tenant
/**
 * The only report handed to the sender, so the `report_key` that `schedule` inserts has to match
 * this key. Its description is the same fixed one on every call.
 */
const REPORTS: ScheduledReport[] = [
  { key: 'tenders', label: 'Tenders', describe: async () => TENDER_REPORT as never },
]
/**
 * Twenty past eight in Johannesburg, 80 minutes after a schedule for seven has fallen due.
 */
const SATURDAY = new Date('2026-03-07T06:20Z')
const rows = async <Row>(query: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row>(query, values)).rows
const send = (now = SATURDAY) => sendDueReports(backend.context.db, { now, reports: REPORTS })

/**
 * The subject filter leaves out other mail in the outbox, such as notices to an administrator.
 * Ordering by id lets tests compare recipients as a plain list.
 */
const mails = () =>
  rows<{ recipient: string; subject: string; attachments: { filename: string }[] }>(
    'select recipient, subject, attachments from internal.outbox where subject like $1 order by id',
    'Tenders%',
  )

/**
 * Inserts directly, past the checks that saving through the backend function makes, so tests can
 * set up states such as a schedule without a user. `columns` is spread last and can add to the
 * defaults or replace them.
 */
async function schedule(userId: string | null, recipients: string[], columns = {}) {
  const row = {
    customer_id: tenant.id,
    user_id: userId,
    report_key: 'tenders',
    schedule_cron: '0 7 * * *',
    recipients,
    created_at: '2026-03-01T00:00Z',
    ...columns,
  }
  // Names and values come from the same object in the same order, so the placeholders line up: six
  // defaults give $1 to $6, and an added `recipient_group_ids` becomes $7. The names go into the
  // SQL as text and must stay literals of these tests; only the values are bound.
  const names = Object.keys(row)
  const [made] = await rows<{ id: string }>(
    `insert into bi_report_schedules (${names}) values (${names.map((_, at) => `$${at + 1}`)}) returning id`,
    ...Object.values(row),
  )
  return made!.id
}

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// The backend outlives each test, so leftover schedules would fall due again in the next one and
// old mails would be counted with the new.
beforeEach(async () => {
  await backend.context.db.exec('delete from bi_report_schedules; delete from internal.outbox')
  tenant = await newTenant(backend)
  await playFriday(backend.context.db, tenant)
})

it('mails yesterday once to each address, whoever else is at it and wherever it was cut off', async () => {
  const [group] = await rows<{ id: string }>(
    `insert into bi_report_recipient_groups (customer_id, name, emails) values ($1, 'Office', '{A@one.test,d@one.test}')
     returning id`,
    tenant.id,
  )
  const addresses = ['a@one.test', 'b@one.test', 'nobody@one.invalid']
  const id = await schedule(tenant.people.customer_admin.id, addresses, { recipient_group_ids: [group!.id] })
  // Two senders at once compete for the same due time; together they must produce one mail per
  // address.
  await Promise.all([send(), send()])
  expect((await mails()).map(({ recipient, subject }) => [recipient, subject])).toEqual([
    ['a@one.test', 'Tenders — 6 Mar 2026'],
    ['b@one.test', 'Tenders — 6 Mar 2026'],
    ['d@one.test', 'Tenders — 6 Mar 2026'],
  ])
  expect(await rows('select last_status, last_error from bi_report_schedules where id = $1', id)).toEqual([
    { last_status: 'partial', last_error: 'No mail can reach nobody@one.invalid' },
  ])

  // As a backend leaves it that was killed after the first mail.
  await rows(
    `update bi_report_schedule_runs set status = 'running', claimed_at = now() - interval '5 minutes',
       recipient_results = jsonb_path_query_array(recipient_results, '$[0]')`,
  )
  await backend.context.db.exec('delete from internal.outbox')
  await send()
  expect((await mails()).map(({ recipient }) => recipient)).toEqual(['b@one.test', 'd@one.test'])
})

it('shows what its maker may see, and nothing once he has left', async () => {
  const manager = await newPerson(backend, 'branch_manager', {
    tenantId: tenant.id,
    branchId: tenant.branchId,
  })
  await rows(`insert into user_mfa_settings (user_id, sms_mfa_enabled) values ($1, true)`, manager.id)
  await schedule(manager.id, ['own@one.test'], { branch_id: tenant.branchId })
  await send()
  expect(await mails()).toMatchObject([{ recipient: 'own@one.test' }])

  await rows('delete from user_assignments where user_id = $1', manager.id)
  // A day later, so that a new time has fallen due, at 05:00Z on Sunday.
  await send(new Date('2026-03-08T06:20Z'))
  // The one mail is Saturday's, which was never cleared; Sunday's run adds none and marks the
  // schedule as failed.
  expect(await mails()).toHaveLength(1)
  expect(await rows('select last_status from bi_report_schedules')).toEqual([{ last_status: 'failed' }])
})

it("names to a store who gets its reports and the company's, and nobody who gets those of other stores", async () => {
  const { customer_admin: owner, branch_manager: manager } = tenant.people
  const [airport] = await rows<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Airport', 'AIR') returning id`,
    tenant.id,
  )
  // One schedule for the whole company, without a branch, and one for each of two stores. An
  // Airport person should see the first two and not the third.
  await schedule(owner.id, ['all@one.test'])
  await schedule(owner.id, ['airport@one.test'], { branch_id: airport!.id })
  await schedule(manager.id, ['other@one.test'], { branch_id: tenant.branchId })
  await send()
  const byHand = { to: 'friend@one.test', reportTitle: 'Tenders', pdfBase64: 'JVBERi0x' }
  const { data } = await (await clientFor(backend, manager)).functions.invoke('send-report-email', {
    body: byHand,
  })
  expect(data).toEqual({ ok: true })

  // Reads as a newly made person of the given role, so the result is what that role may see. The
  // lists are sorted because the queries set no order.
  const seenBy = async (role: string, branchId: string | null) => {
    const client = await clientFor(backend, await newPerson(backend, role, { tenantId: tenant.id, branchId }))
    const runs = await client.from('bi_report_schedule_runs').select('recipients').throwOnError()
    const log = await client.from('email_audit_log').select('recipient_email').throwOnError()
    return {
      runs: runs.data.flatMap(({ recipients }) => recipients).sort(),
      log: log.data.map(({ recipient_email }) => recipient_email).sort(),
    }
  }
  const seen = ['airport@one.test', 'all@one.test']
  expect(await seenBy('franchisee_admin', airport!.id)).toEqual({ runs: seen, log: seen })
  expect(await seenBy('customer_admin', null)).toEqual({
    runs: [...seen, 'other@one.test'],
    log: [...seen, 'friend@one.test', 'other@one.test'],
  })
})

it('does without a group that was deleted, and says so where nobody is left', async () => {
  const { customer_admin } = tenant.people
  const [group] = await rows<{ id: string }>(
    `insert into bi_report_recipient_groups (customer_id, name, emails) values ($1, 'Office', '{d@one.test}') returning id`,
    tenant.id,
  )
  // Without addresses of its own, the schedule depends wholly on the group that is deleted next.
  const id = await schedule(customer_admin.id, [], { recipient_group_ids: [group!.id] })
  await rows('delete from bi_report_recipient_groups where id = $1', group!.id)
  await send()
  expect(await rows('select last_status, last_error from bi_report_schedules')).toEqual([
    { last_status: 'failed', last_error: 'Nobody is left to send it to: its groups were deleted.' },
  ])

  const client = await clientFor(backend, customer_admin)
  const form = {
    id,
    isNew: false,
    customerId: tenant.id,
    branchId: null,
    name: null,
    reportKey: 'vat-detail',
  }
  const times = { cron: '0 7 * * *', timezone: TIMEZONE }
  const save = async (recipients: string[]) => {
    // The form keeps naming the deleted group, as one opened before the deletion would. That group
    // must not count as a recipient, and a successful save drops its id from the row.
    const body = { ...form, ...times, recipients, groupIds: [group!.id] }
    return (await client.functions.invoke('save-report-schedule', { body })).data
  }
  expect(await save([])).toMatchObject({ error: 'Add at least one recipient or recipient group' })
  expect(await save(['a@one.test'])).toMatchObject({ ok: true })
  expect(await rows('select recipients, recipient_group_ids from bi_report_schedules')).toEqual([
    { recipients: ['a@one.test'], recipient_group_ids: [] },
  ])
})

it('gives a schedule to another place only for who keeps both', async () => {
  const { customer_admin, branch_manager } = tenant.people
  const id = await schedule(customer_admin.id, ['a@one.test'])
  // `seenBranchId` is the place the form claims the schedule had when it was opened. Left
  // undefined, it drops out of the JSON body, which differs from null, the value for the whole
  // company.
  const save = async (
    person: typeof customer_admin,
    branchId: string | null,
    seenBranchId?: string | null,
  ) => {
    const client = await clientFor(backend, person)
    const body = { id, isNew: false, customerId: tenant.id, branchId, seenBranchId, name: null, groupIds: [] }
    const rest = {
      reportKey: 'vat-detail',
      cron: '0 7 * * *',
      timezone: TIMEZONE,
      recipients: ['a@one.test'],
    }
    return (await client.functions.invoke('save-report-schedule', { body: { ...body, ...rest } })).data
  }
  const place = async () =>
    (await rows<{ branch_id: string }>('select branch_id from bi_report_schedules'))[0]

  // The company's report isn't narrowed to a store by its manager, whatever he says that he has seen.
  expect(await save(branch_manager, tenant.branchId, null)).not.toMatchObject({ ok: true })
  expect(await save(branch_manager, tenant.branchId)).not.toMatchObject({ ok: true })
  // The refusals must also leave the row as it was, not merely answer with an error.
  expect(await place()).toEqual({ branch_id: null })

  expect(await save(customer_admin, tenant.branchId, null)).toMatchObject({ ok: true })
  expect(await place()).toEqual({ branch_id: tenant.branchId })
  // The same once more, after an answer that was lost.
  expect(await save(customer_admin, tenant.branchId, null)).toMatchObject({ ok: true })
})

it('is no way to send letters without end', async () => {
  const { customer_admin } = tenant.people
  // Mails go to who has signed in before.
  await rows('update auth.users set last_sign_in_at = now() where id = $1', customer_admin.id)
  // Belongs to no user and falls due every minute, so the two sends below each meet a new due
  // time.
  await schedule(null, ['one@one.test'], { schedule_cron: '* * * * *' })
  await send(new Date('2026-03-07T06:20Z'))
  await send(new Date('2026-03-07T06:21Z'))
  const told = await rows('select from internal.outbox where recipient = $1', customer_admin.email)
  // Two failing minutes lead to a single notice. The query selects no columns, but its rows still
  // count.
  expect(told).toHaveLength(1)

  await schedule(customer_admin.id, ['one@one.test', 'two@one.test'])
  await rows(
    `insert into internal.counted_requests (key) select 'scheduled reports of ' || $1 from generate_series(1, 999)`,
    customer_admin.id,
  )
  // With 999 requests already counted for this person, the first of the two addresses still gets
  // its mail and the second does not.
  await send()
  expect(await mails()).toHaveLength(1)
})

it('tells the operator once of a mail that is called sent and stands in no log', async () => {
  const look = () => rows('select internal.note_unproven_mails() as runs')
  // Filtered by tenant, since `beforeEach` does not empty `error_logs`.
  const told = () =>
    rows(
      `select occurrences, jsonb_path_query_array(context, '$.mails.email') as emails from error_logs where tenant_id = $1`,
      tenant.id,
    )
  await schedule(tenant.people.customer_admin.id, ['lost@one.test', 'kept@one.test', 'nobody@one.invalid'])
  await send()
  await rows(`delete from email_audit_log where recipient_email = 'lost@one.test'`)
  await look()
  // The run has only just finished, so its missing log entry is not reported yet.
  expect(await told()).toEqual([])

  await rows(`update bi_report_schedule_runs set finished_at = now() - interval '20 minutes'`)
  await look()
  // Once the run is 20 minutes old, only the address whose log entry was removed is named. The one
  // no mail can reach was never called sent, so it is absent.
  expect(await told()).toEqual([{ occurrences: 1, emails: ['lost@one.test'] }])

  // Another run of the same day.
  await rows(
    `insert into bi_report_schedule_runs (customer_id, report_key, finished_at, recipient_results)
     select customer_id, report_key, finished_at, '[{"status": "sent", "email": "too@one.test", "message_id": "lost"}]'
     from bi_report_schedule_runs where customer_id = $1`,
    tenant.id,
  )
  // The copied run takes over the old `finished_at`, so it is reported at once. It joins the
  // existing entry, raising its count to 2 and adding its address.
  await look()
  expect(await told()).toEqual([{ occurrences: 2, emails: ['lost@one.test', 'too@one.test'] }])

  await rows('delete from error_logs')
  // Even with the error entries gone, runs that were already reported are not picked up again.
  expect(await look()).toEqual([{ runs: 0 }])
  expect(await told()).toEqual([])
})
