/*
 * Notes a run for each active schedule that fell due, then claims open runs one at a time until
 * none is left to claim. A claimed run becomes one letter, which is sent address by address, and
 * the run is closed with a status. The state lives in bi_report_schedule_runs: claimed_at is a
 * lease on the run, and recipient_results lists the addresses already dealt with. So a later call
 * can take up a run that was abandoned halfway. The figures are read as the schedule's maker, in a
 * transaction that is rolled back.
 */
import { readReport } from '../../src/reports/report/readReport'
import type { AskReport, Report, ReportScope } from '../../src/reports/report/report'
import { SCHEDULED_REPORTS, type ScheduledReport } from '../../src/reports/schedules/scheduledReports'
import type { Database, Sql } from '../db/database'
import { isWithinLimit } from '../functions/runtime/limits'
import { actAs } from '../identity'
import { type Attachment, queueEmail } from '../outbox'
import { type Clock, daysOf, lastDue } from './dueTimes'
import { attachReport, periodText } from './reportPaper'

/** Whoever has begun a run is given up after so long without a word: the backend may have been killed in the middle. */
const LEASE = '2 minutes'

/** What one person's schedules mail. More than that is somebody who uses our name for his own letters. */
const MAILS_PER_HOUR = { most: 1000, minutes: 60 }

/** A schedule may fall due every minute, and fail as often. */
const FAILURES_TOLD = { most: 1, minutes: 20 * 60 }

/**
 * The given time only decides what is due. Leases are measured by the database's own clock.
 */
interface Options {
  now?: Date
  reports?: readonly ScheduledReport[]
}

/**
 * Mails the reports that fell due. Each run is written down before its first mail, and each address with its mail, so that
 * nobody gets one twice: not when two of these run at once, and not after a power cut, when the rest follows.
 */
export async function sendDueReports(
  db: Database,
  { now = new Date(), reports = SCHEDULED_REPORTS }: Options = {},
): Promise<void> {
  await noteDueRuns(db, now)
  // An error that gets past carryOut ends the whole call. Its run stays 'running' and can be
  // claimed again once the lease has lapsed.
  for (;;) {
    const run = await claimRun(db)
    if (!run) return
    await carryOut(db, run, reports)
  }
}

/**
 * Looks from the last scheduled run, or from the schedule's creation if there was none, up to now.
 * However many due times have passed in between, one call notes at most one run for a schedule.
 */
async function noteDueRuns(db: Database, now: Date): Promise<void> {
  const { rows } = await db.query<Clock & { id: string; since: Date | string }>(
    `select id, schedule_cron as cron, timezone, coalesce(
       (select max(due_at) from bi_report_schedule_runs where schedule_id = schedule.id and triggered_by = 'schedule'),
       created_at) as since
     from bi_report_schedules as schedule where is_active`,
  )
  for (const schedule of rows) {
    let due: Date | null
    try {
      due = lastDue(schedule, new Date(schedule.since), now)
    } catch (error) {
      // One that can't be read stops no other.
      await db.query(`update bi_report_schedules set last_status = 'failed', last_error = $2 where id = $1`, [
        schedule.id,
        (error as Error).message,
      ])
      continue
    }
    if (!due) continue
    // The values are selected from the schedule itself, so one that was deleted meanwhile adds no
    // row. A run that a unique key rejects is dropped silently, so two calls that find the same
    // due time needn't agree beforehand.
    await db.query(
      `insert into bi_report_schedule_runs (schedule_id, customer_id, branch_id, report_key, due_at, triggered_by)
       select id, customer_id, branch_id, report_key, $2, 'schedule' from bi_report_schedules where id = $1
       on conflict do nothing`,
      [schedule.id, due.toISOString()],
    )
  }
}

interface Run {
  id: string
  scheduleId: string
  dueAt: string
  /** The days of the last run before this one end where this one's begin. */
  before: string | null
}

/**
 * Takes the run that has been due longest among those still 'running' and not claimed within the
 * lease. One that was never claimed counts as claimed at -infinity, so it is free at once; one
 * claimed at 12:00:00 is free again just after 12:02:00. "Skip locked" makes two callers at the
 * same moment take different runs instead of waiting for each other.
 */
async function claimRun(db: Database): Promise<Run | undefined> {
  const { rows } = await db.query<Run>(
    `update bi_report_schedule_runs as run set claimed_at = clock_timestamp()
     where id = (
       select id from bi_report_schedule_runs
       where status = 'running' and coalesce(claimed_at, '-infinity') < clock_timestamp() - $1::interval
       order by due_at limit 1 for update skip locked)
     returning id, schedule_id as "scheduleId", due_at as "dueAt", (
       select max(due_at) from bi_report_schedule_runs as earlier
       where schedule_id = run.schedule_id and due_at < run.due_at and triggered_by = 'schedule') as before`,
    [LEASE],
  )
  return rows[0]
}

interface Order {
  name: string | null
  reportKey: string
  cron: string
  customerId: string
  organisation: string
  branchId: string | null
  branch: string | null
  makerId: string | null
  makerEmail: string | null
  recipients: string[]
}

/**
 * Reads the schedule as it stands now, not as it was when the run was noted. Addresses from the
 * list and from the customer's own groups are trimmed, put in lower case and made distinct, so
 * somebody named in both gets one mail. The lower case matters to sendTo too, which compares
 * addresses exactly.
 */
async function orderOf(db: Database, { scheduleId }: Run): Promise<Order | undefined> {
  const { rows } = await db.query<Order>(
    `select
       schedule.name, report_key as "reportKey", schedule_cron as cron, customers.id as "customerId",
       customers.name as organisation, schedule.branch_id as "branchId", branches.name as branch, schedule.user_id as "makerId",
       profiles.email as "makerEmail", array(
         select distinct lower(trim(address)) from (
           select unnest(recipients)
           union all
           select unnest(emails) from bi_report_recipient_groups
           where id = any (recipient_group_ids) and customer_id = schedule.customer_id
         ) as named (address) where address <> '' order by 1
       ) as recipients
     from bi_report_schedules as schedule
     join customers on customers.id = schedule.customer_id
     left join branches on branches.id = schedule.branch_id
     left join profiles on profiles.id = schedule.user_id
     where schedule.id = $1`,
    [scheduleId],
  )
  return rows[0]
}

/** Asks as whoever has made the schedule: what he may no longer see, his mails don't show either. */
const askAs =
  (db: Database, userId: string): AskReport =>
  async (report, { customerId, branchId, from, to }, options) => {
    let reply: unknown
    // Thrown on purpose after the reply is in hand, so that the transaction rolls back and the
    // session row below never stays. It is recognised by identity, so a real error still reaches
    // the caller.
    const undo = new Error('undo')
    await db
      .transaction(async (sql) => {
        // The claims carry this same id, which ties them to the row in second_factors. The row has
        // to be written before actAs changes whom the transaction acts as.
        const sessionId = crypto.randomUUID()
        // His second factor guards against others who know his password. Nobody signs in here.
        await sql.query('insert into internal.second_factors (session_id, user_id) values ($1, $2)', [
          sessionId,
          userId,
        ])
        const claims = { sub: userId, role: 'authenticated', session_id: sessionId }
        await actAs(sql, { role: 'authenticated', userId, claims })
        // An empty branch is passed as null, which stands for no single branch.
        const { rows } = await sql.query<{ reply: unknown }>(
          'select run_report($1, $2, $3, $4, $5, $6) as reply',
          [report, customerId, from, to, branchId || null, JSON.stringify(options)],
        )
        reply = rows[0]!.reply
        throw undo
      })
      .catch((error) => {
        if (error !== undo) throw error
      })
    return reply
  }

/** Whose sales may be missing: they were not heard of since. */
async function silentTills(db: Database, { customerId, branchId, to }: ReportScope): Promise<string[]> {
  const { rows } = await db.query<{ note: string }>(
    `select terminal_code || ' (' || branches.name || ')' as note
     from terminals join branches on branches.id = terminals.branch_id
     join terminal_trusted_devices as device on device.terminal_id = terminals.id and revoked_at is null
     where customer_id = $1 and (branches.id = $2 or $2 is null) and terminals.is_active and not branches.is_demo
     group by terminals.id, branches.id
     having max(last_seen_at) < ($3::date + 1 - interval '2 hours') at time zone 'UTC'
       and max(last_seen_at) > ($3::date - 31)::timestamptz
     order by 1`,
    [customerId, branchId || null, to],
  )
  return rows.map(({ note }) => note)
}

interface Letter {
  subject: string
  text: string
  attachments: Attachment[]
}

/**
 * Everything that can fail for the run as a whole happens in write, before the first mail. After
 * that, a failure belongs to one address and is counted, not thrown.
 */
async function carryOut(db: Database, run: Run, reports: readonly ScheduledReport[]): Promise<void> {
  const order = await orderOf(db, run)
  if (!order) return void (await finish(db, run, 'failed', 'The schedule was deleted.'))
  let letter: Letter
  try {
    letter = await write(db, run, order, reports)
  } catch (error) {
    console.error(`[report mails] ${order.reportKey}:`, error)
    // Without a maker the reason is worded for the administrators, whichever check in write failed
    // first.
    const reason = order.makerId ? (error as Error).message : 'Whoever has made this schedule has left.'
    await tellAdministrators(db, run, order, reason)
    return void (await finish(db, run, 'failed', reason))
  }
  for (const address of order.recipients) await sendTo(db, run, order, address, letter)
  // Counted from what is stored, not from this call, because an earlier claimant may have sent
  // some of the mails. Two sent and one failed makes 'partial'. The list is never empty, since
  // write refuses that, so no failures means that mails were sent.
  const { rows } = await db.query<{ sent: number; failed: number; error: string | null }>(
    `select count(*) filter (where result ->> 'status' = 'sent')::integer as sent,
       count(*) filter (where result ->> 'status' <> 'sent')::integer as failed, max(result ->> 'error') as error
     from bi_report_schedule_runs, jsonb_array_elements(recipient_results) as result where id = $1`,
    [run.id],
  )
  const { sent, failed, error } = rows[0]!
  await finish(db, run, failed === 0 ? 'success' : sent === 0 ? 'failed' : 'partial', error)
}

async function write(
  db: Database,
  run: Run,
  order: Order,
  reports: readonly ScheduledReport[],
): Promise<Letter> {
  const known = reports.find(({ key }) => key === order.reportKey)
  if (!known) throw new Error(`There is no report "${order.reportKey}" any more.`)
  if (!order.makerId) throw new Error('Nobody stands for this schedule.')
  if (!order.recipients.length) throw new Error('Nobody is left to send it to: its groups were deleted.')
  // The previous scheduled run goes in as well, or null for a first run, so that the days can join
  // on to those already reported.
  const days = daysOf(order.cron, new Date(run.dueAt), run.before ? new Date(run.before) : null)
  const scope: ReportScope = { customerId: order.customerId, branchId: order.branchId ?? '', ...days }
  const report = (await known.describe()) as unknown as Report<object>
  const reply = await readReport(report, scope, askAs(db, order.makerId))
  const silent = await silentTills(db, scope)
  const notes = [
    ...(silent.length > 0 ? [`Not heard of since, so sales may be missing: ${silent.join(', ')}.`] : []),
    ...(reply.undecided > 0
      ? [`${reply.undecided} late sales wait for a decision and are counted here.`]
      : []),
  ]
  const title = order.name ?? known.label
  const attachments = attachReport(report, reply, {
    title,
    organisation: order.organisation,
    branch: order.branch ?? undefined,
    generatedBy: order.makerEmail ?? '',
    scope,
    notes,
  })
  // Base64 writes 3 bytes as 4 characters, so 4,000 characters are about 3,000 bytes; padding can
  // make it one or two too many.
  await db.query('update bi_report_schedule_runs set pdf_bytes = $2, recipients = $3 where id = $1', [
    run.id,
    Math.round(attachments[0]!.content.length * 0.75),
    order.recipients,
  ])
  const period = periodText(scope)
  const whose = order.branch ?? order.organisation
  return {
    subject: `${title} — ${period}`,
    text: [`${title} of ${whose}, ${period}.`, ...notes, 'The figures are in the attached file.'].join(
      '\n\n',
    ),
    attachments,
  }
}

/** The mail, its proof and its result are written together. Asked again it does nothing. */
async function sendTo(db: Database, run: Run, order: Order, address: string, letter: Letter): Promise<void> {
  await db.transaction(async (sql) => {
    // Three things in one statement: it renews the lease, locks the run's row until the
    // transaction ends, and finds no row if the address already has a result. A second worker on
    // the same run waits at the lock and then sees that result. The containment test looks at the
    // email alone, whatever else the entry holds.
    const { rows } = await sql.query(
      `update bi_report_schedule_runs set claimed_at = clock_timestamp()
       where id = $1 and not coalesce(recipient_results, '[]') @> jsonb_build_array(jsonb_build_object('email', $2::text))
       returning id`,
      [run.id, address],
    )
    if (!rows[0]) return
    // In Postgres a failed statement spoils the whole transaction. Going back to this point drops
    // what the attempt wrote and still lets the failure be recorded below.
    await sql.query('savepoint mail')
    let result: { status: string; message_id?: string; error?: string }
    try {
      // Counted for the maker, over all his schedules. Past the limit, the address is recorded as
      // failed like one whose mail couldn't be queued.
      if (!(await isWithinLimit(sql, `scheduled reports of ${order.makerId}`, MAILS_PER_HOUR)))
        throw new Error('The schedules of one person mail no more than 1,000 reports an hour')
      result = {
        status: 'sent',
        message_id: await queueEmail(sql, {
          to: address,
          template: null,
          companyId: order.customerId,
          ...letter,
        }),
      }
    } catch (error) {
      await sql.query('rollback to savepoint mail')
      result = { status: 'failed', error: (error as Error).message }
    }
    await sql.query(
      `insert into email_audit_log
         (tenant_id, branch_id, recipient_email, template_name, subject, status, resend_id, error_message)
       values ($1, $2, $3, 'report-email', $4, $5, $6, $7)`,
      [
        order.customerId,
        order.branchId,
        address,
        letter.subject,
        result.status,
        result.message_id ?? null,
        result.error ?? null,
      ],
    )
    // A failed address is listed as well, so it isn't tried again when the run is taken up anew.
    await sql.query(
      `update bi_report_schedule_runs set recipient_results = coalesce(recipient_results, '[]') || $2::jsonb where id = $1`,
      [run.id, JSON.stringify([{ email: address, ...result }])],
    )
  })
}

async function tellAdministrators(
  db: Database,
  { scheduleId }: Run,
  order: Order,
  reason: string,
): Promise<void> {
  // Told once per schedule in 20 hours, however often it fails; as that is less than a day, a
  // daily schedule can be told of each time. The limit is used up before any mail is queued.
  const isNews = await db.transaction((sql) =>
    isWithinLimit(sql, `failures told of the schedule ${scheduleId}`, FAILURES_TOLD),
  )
  if (!isNews) return
  const { rows } = await db.query<{ email: string }>(
    `select email from internal.administrators join profiles on profiles.id = user_id
     where administrators.customer_id = $1 and email is not null`,
    [order.customerId],
  )
  const name = order.name ?? order.reportKey
  for (const { email } of rows) {
    await queueEmail(db as Sql, {
      to: email,
      template: 'report_failure',
      subject: `A scheduled report was not sent: ${name}`,
      text: `The report "${name}" was due and was not sent.\n\n${reason}\n\nOpen Reports, "Views & Schedules", to change it or to make it anew.`,
    })
  }
}

/**
 * Closes the run and updates its schedule in one statement. The run is closed even if the schedule
 * is gone, because a writing "with" part runs in any case. Anything but 'success' raises
 * failure_count, 'partial' too: after 3 failures a partial run makes it 4, a success 0.
 */
async function finish(db: Database, { id }: Run, status: string, error: string | null): Promise<void> {
  await db.query(
    `with run as (
       update bi_report_schedule_runs set status = $2, error = $3, finished_at = clock_timestamp()
       where id = $1 returning schedule_id, started_at
     )
     update bi_report_schedules set
       last_run_at = run.started_at, last_status = $2, last_error = $3,
       failure_count = case $2 when 'success' then 0 else failure_count + 1 end
     from run where bi_report_schedules.id = schedule_id`,
    [id, status, error],
  )
}
