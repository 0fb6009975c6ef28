/*
 * Plays weeks of payroll against one database and then looks for contradictions in what it stored.
 * The company made by openCompany is the state that hire, live, rest and pay share, and their
 * choices come from the random source of the seed. In each week the events are written first and
 * the runs follow, so the runs find the shifts, moves and leave of that week. Afterwards the same
 * periods are run again without cancelling, one further week is paid and the runs are posted. Only
 * then can check compare payslips with shifts, leave, run totals, accounts, returns and bank
 * files.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Database } from '../backend/db/database'
import { insert, openBook, openSchema } from '../backend/schema/openSchema'
import { type Random, randomFrom } from './random'
import { isLong, MOST_MS, seedsToPlay } from './settings'

/*
 * Two companies with a head office and three stores each pay their people by the week and by the month, while these are
 * hired, moved, dismissed, ill and late with their hours, and the office presses twice, cancels and begins anew. At the end
 * everybody was paid once for each day and each hour, and payslips, runs, books, returns and the bank say the same.
 */

const SEEDS = seedsToPlay(2)
/**
 * Twenty weeks from 2026-10-05 end on 2027-02-21, and the extra week at the end begins on
 * 2027-02-22. The year that check asks the returns for ends on 2027-02-28, so a longer drill or a
 * later first day would leave it.
 */
const WEEKS = isLong ? 20 : 8
/**
 * A Monday. The code counts days from here, so every multiple of seven is a Monday too.
 */
const FIRST_DAY = '2026-10-05'

let db: Database
beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())

const rows = async <Row = Record<string, number>>(text: string, ...params: unknown[]) =>
  (await db.query<Row>(text, params)).rows

/**
 * The id goes into customer_id of some tables and tenant_id of others; both mean the same company.
 */
interface Company {
  id: string
  book: string
  /** Null is head office. */
  places: (string | null)[]
}

async function openCompany(): Promise<Company> {
  const id = await insert(db, 'customers', { name: 'Drill' })
  const places: (string | null)[] = [null]
  for (let store = 0; store < 3; store++)
    places.push(await insert(db, 'branches', { customer_id: id, name: `Store ${store}`, code: randomUUID() }))
  const book = await openBook(db, id)
  // All three stores share one book, so check can hold the accounts of that single book against
  // the sums of the whole company.
  await db.query('update branches set book_id = $1 where customer_id = $2', [book, id])
  await db.query('select seed_payroll_defaults($1)', [id])
  await db.query('select hr_seed_default_leave_types($1)', [id])
  return { id, book, places }
}

/**
 * Counts in UTC, where a day has 86,400,000 ms, so no change of clocks shifts the date. An offset
 * of 7 gives 2026-10-12, and a negative one works as well: -7 gives 2026-09-28.
 */
const dayAfter = (days: number) =>
  new Date(Date.parse(FIRST_DAY) + days * 86_400_000).toISOString().slice(0, 10)

async function hire(random: Random, { id, places }: Company, from: string): Promise<void> {
  const user = randomUUID()
  await db.query(`insert into profiles (id, full_name) values ($1, 'Drill')`, [user])
  await db.query('insert into user_assignments (user_id, customer_id) values ($1, $2)', [user, id])
  const isHourly = random.chance(0.5)
  // The place may be null, which is head office. As 'eft' stands twice in its list, two of three
  // draws give it. Hourly people get the time source 'clock', by which live knows who has shifts;
  // the others get a basic salary, by which check picks those who are owed every day.
  const employee = await insert(db, 'hr_employees', {
    tenant_id: id,
    branch_id: random.pick(places),
    user_id: user,
    employee_number: user.slice(0, 8),
    first_name: 'P',
    last_name: user.slice(0, 4),
    date_engaged: from,
    pay_frequency: random.pick(['weekly', 'monthly']),
    pay_method: random.pick(['eft', 'eft', 'cash']),
    ...(isHourly ? { hourly_rate: 40 + random.upTo(40), time_source: 'clock' } : { basic_salary: 2100 }),
  })
  const account = { account_number: String(random.upTo(1e9)), account_holder: 'P' }
  await insert(db, 'hr_banking_details', { tenant_id: id, employee_id: employee, ...account })
}

/**
 * Plays one week for those who are active when it begins. The parameter monday is an offset in
 * days from FIRST_DAY, not a date.
 */
async function live(random: Random, company: Company, monday: number): Promise<void> {
  const staff = await rows<{ id: string; user_id: string; time_source: string }>(
    'select id, user_id, time_source from hr_employees where tenant_id = $1 and is_active order by employee_number',
    company.id,
  )
  // Head office tidies up the kinds of leave.
  if (random.chance(0.2)) {
    // Seeding has to follow the deletion, because rest looks a kind of leave up by its code, and
    // its insert from a select adds nothing when no row has that code.
    await db.query(`delete from hr_leave_types where tenant_id = $1 and code = 'UNPAID'`, [company.id])
    await db.query('select hr_seed_default_leave_types($1)', [company.id])
  }
  for (const { id, user_id, time_source } of staff) {
    for (let day = monday; day < monday + 7; day++) {
      if (time_source !== 'clock' || random.chance(0.3)) continue
      // Some tills tell of it weeks later.
      const [from, hours] = [random.upTo(20), 1 + random.upTo(11)]
      // A late shift lies whole weeks back: day 21 with a draw of 2 is told for day 7, 2026-10-12.
      // A draw of 0 leaves it on time. Late shifts begin at half past, so they don't share their
      // start with one that was told on time for the same day.
      const told = random.chance(0.1) ? day - 7 * random.upTo(3) : day
      // The condition on date_engaged drops a late shift from before the person was hired, since
      // the select then yields no row. All shifts are clocked at the first store, wherever the
      // person belongs, so the hours have to be found by person and not by branch.
      await db.query(
        `insert into staff_attendance (branch_id, user_id, clock_in, clock_out)
         select $1, $2, at, at + $4 * interval '1 hour' from (select $3::timestamptz as at) as began
         where (select date_engaged from hr_employees where id = $5) <= $6`,
        [
          company.places[1],
          user_id,
          `${dayAfter(told)}T${String(from).padStart(2, '0')}:${told === day ? '00' : '30'}+02`,
          hours,
          id,
          dayAfter(told),
        ],
      )
    }
    await rest(random, company, id, monday)
    // One draw allows at most one event per person and week: 0 dismisses, 1 to 3 move, 4 changes
    // the bank account, and anything higher does nothing. The dismissal takes effect on the
    // Sunday, so the week just played still counts in full.
    const what = random.upTo(30)
    if (what === 0) {
      await db.query(
        `update hr_employees set employment_status = 'terminated', date_terminated = $2 where id = $1`,
        [id, dayAfter(monday + 6)],
      )
    } else if (what < 4) {
      await db.query('update hr_employees set branch_id = $2 where id = $1', [
        id,
        random.pick(company.places),
      ])
    } else if (what === 4) {
      await db.query('update hr_banking_details set account_number = $2 where employee_id = $1', [id, '1'])
    }
  }
}

/** Leave is decided before it begins, or weeks after it was paid, and sometimes taken back. */
async function rest(random: Random, { id }: Company, employee: string, monday: number): Promise<void> {
  if (random.chance(0.1)) {
    // A draw of 0 begins two weeks back, 2 on this Monday and 3 on the next. Both ends count, so
    // paid leave lasts three days and unpaid leave one. Requests may overlap or begin before the
    // person was hired, and check allows for both.
    const start = monday + 7 * (random.upTo(4) - 2)
    const isPaid = random.chance(0.7)
    await db.query(
      `insert into hr_leave_requests (tenant_id, employee_id, leave_type_id, start_date, end_date, status)
       select $1, $2, id, $3, $4, 'approved' from hr_leave_types where tenant_id = $1 and code = $5`,
      [id, employee, dayAfter(start), dayAfter(start + (isPaid ? 2 : 0)), isPaid ? 'ANNUAL' : 'UNPAID'],
    )
  }
  // Takes back all requests of the person, also those that a payslip has settled. As check counts
  // approved leave only, the settled days of a weekly salaried person must then add up to zero
  // again over his valid payslips.
  if (random.chance(0.03))
    await db.query(`update hr_leave_requests set status = 'cancelled' where employee_id = $1`, [employee])
}

/** The office works a run out, once or more often, and goes some way with it. */
async function pay(random: Random, company: Company, frequency: string, start: string, isLast = false) {
  for (const place of company.places) {
    // The id is chosen here and not by the database, so the steps below all speak of the same run,
    // also when it is worked out a second time.
    const id = randomUUID()
    await db.query(
      `select create_pay_run($1, $2, $3, (select id from hr_pay_frequencies where tenant_id = $2 and code = $4), $5, $5, '')`,
      [id, company.id, place, frequency, start],
    )
    const process = () => db.query('select internal.process_pay_run($1)', [id])
    // The first attempt has to succeed. Only the repetition may be refused, and only for the one
    // reason given.
    await process()
    // The answer was lost, or a colleague was as fast.
    if (random.chance(0.4)) await process().catch(allow('has a later payslip'))
    if (random.chance(0.3)) await db.query('select internal.take_bank_file($1, false)', [id])
    // Runs posted here are posted once more at the end of the drill if they still stand, so a
    // second posting must leave the balances as they are.
    if (random.chance(0.5))
      await db.query('select post_pay_run_to_gl($1)', [id]).catch(allow('nothing to post'))
    // Cancelling comes last, so it also meets runs whose bank file was taken or which are in the
    // books already. The closing rounds pass isLast, or else they would open new gaps that no
    // later round fills.
    if (!isLast && random.chance(0.3)) {
      await db.query('select cancel_pay_run($1, false)', [id]).catch(allow('has a later payslip'))
    }
  }
}

/**
 * Swallows an error whose message contains the reason and throws any other again, so an unexpected
 * failure of the database still ends the drill.
 */
const allow = (reason: string) => (error: Error) => {
  if (!error.message.includes(reason)) throw error
}

it.each(SEEDS)(
  'pays everybody once for each day and hour (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    // Both companies exist before the first is played, and the second is played among the rows
    // that the first left behind.
    const companies = [await openCompany(), await openCompany()]
    for (const company of companies) {
      for (let person = 0; person < 12; person++) await hire(random, company, FIRST_DAY)
      const periods: [string, string][] = []
      for (let week = 0; week < WEEKS; week++) {
        const monday = 7 * week
        // Hiring comes before live, so the newcomer already has shifts in his first week, from the
        // day he was engaged.
        if (random.chance(0.4)) await hire(random, company, dayAfter(monday + random.upTo(5)))
        await live(random, company, monday)
        periods.push(['weekly', dayAfter(monday)])
        await pay(random, company, 'weekly', dayAfter(monday))
        // A month of its own, from a Monday on.
        if (week % 5 === 4) {
          // The first month begins on FIRST_DAY and each later one a calendar month after the one
          // before: week 4 pays from 2026-10-05, week 9 from 2026-11-05. Postgres does the adding,
          // since months differ in length.
          const start = periods.filter(([kind]) => kind === 'monthly').at(-1)?.[1]
          const [next] = await rows<{ next: string }>(
            `select ($1::date + case when $2 then interval '1 month' else interval '0' end)::date::text as next`,
            start ?? FIRST_DAY,
            start !== undefined,
          )
          periods.push(['monthly', next!.next])
          await pay(random, company, 'monthly', next!.next)
        }
      }
      // Whoever was left out, since he moved or his run was cancelled, comes with another run of the same days.
      for (const [kind, start] of periods) await pay(random, company, kind, start, true)
      // A week without new shifts. It gives a further payslip to those whose hours or leave became
      // known after their own week was paid.
      await pay(random, company, 'weekly', dayAfter(7 * WEEKS), true)
      // Nothing is caught here, so runs without any gross are left out beforehand; posting may
      // refuse those. The balances in check are only complete once this is done.
      await db.query(
        `select post_pay_run_to_gl(id) from hr_pay_runs where tenant_id = $1 and status in ('processed', 'paid') and total_gross > 0`,
        [company.id],
      )
      await check(company)
    }
  },
  MOST_MS,
)

async function check({ id, book }: Company): Promise<void> {
  // A piece of SQL shared by three queries below. It takes the company as $1, so each of them has
  // to pass the id first.
  const valid = `from hr_payslips as slip where tenant_id = $1 and slip.status <> 'cancelled'`
  // Two periods share a day when each begins no later than the other ends, so a single common day
  // is enough to be found.
  expect(
    await rows(
      `select slip.payslip_number ${valid} and exists (
         select from hr_payslips as other where other.employee_id = slip.employee_id and other.id <> slip.id
           and other.status <> 'cancelled' and other.period_start <= slip.period_end and other.period_end >= slip.period_start)`,
      id,
    ),
    'two payslips for one day',
  ).toEqual([])
  // In Postgres least passes over null, so people still employed are owed every day up to the last
  // week played. The extra week is not demanded.
  expect(
    await rows(
      `select employee_number, day::date::text
       from hr_employees as employee
       cross join generate_series(date_engaged::timestamp, least(date_terminated, $2::date), interval '1 day') as day
       where tenant_id = $1 and basic_salary > 0 and pay_frequency = 'weekly' and not exists (
         select from hr_payslips where employee_id = employee.id and status <> 'cancelled' and day between period_start and period_end)`,
      id,
      dayAfter(7 * WEEKS - 1),
    ),
    'a day without pay',
  ).toEqual([])
  // Without coalesce a person with shifts but no paid hours would compare a number with null, and
  // the row would silently drop out of the result. Hours on cancelled payslips don't count as
  // paid.
  expect(
    await rows(
      `select employee_number, clocked, paid
       from hr_employees as employee
       cross join lateral (select coalesce(sum(hours_worked), 0) as clocked from staff_attendance as shift
         where shift.user_id = employee.user_id and internal.day_of(clock_in) <= coalesce(date_terminated, 'infinity')) as clock
       cross join lateral (select coalesce(sum(worked_hours), 0) as paid from hr_timesheets as sheet
         join hr_payslips as slip on slip.id = payslip_id and slip.status <> 'cancelled' where sheet.employee_id = employee.id) as sheets
       where tenant_id = $1 and pay_frequency = 'weekly' and clocked <> paid`,
      id,
    ),
    'hours that were paid not at all or twice',
  ).toEqual([])

  // Counts distinct days, so a request for 12 to 14 October and another for the 12th make three
  // days and not four. Only days within a valid payslip are expected to be settled.
  expect(
    await rows(
      `select employee_number, taken, settled
       from hr_employees as employee
       cross join lateral (
         select count(distinct day)::integer as taken
         from hr_leave_requests as request
         cross join generate_series(greatest(start_date, date_engaged)::timestamp, end_date, interval '1 day') as day
         where request.employee_id = employee.id and request.status = 'approved' and exists (
           select from hr_payslips where employee_id = employee.id and status <> 'cancelled' and day between period_start and period_end)
       ) as leave
       cross join lateral (select coalesce(sum(paid_leave + unpaid_leave), 0) as settled from hr_payslips
         where employee_id = employee.id and status <> 'cancelled') as slips
       where tenant_id = $1 and pay_frequency = 'weekly' and basic_salary > 0 and date_terminated is null and taken <> settled`,
      id,
    ),
    'leave that was settled not at all or twice',
  ).toEqual([])

  const [sums] = await rows<Record<string, number>>(
    `select sum(gross_earnings) as gross, sum(paye) as paye, sum(net_pay) as net,
       sum(paye + uif_employee + uif_employer + sdl) as state ${valid}`,
    id,
  )
  const [runs] = await rows(
    `select sum(total_gross) as gross, sum(total_paye) as paye, sum(total_net) as net from hr_pay_runs
     where tenant_id = $1 and status <> 'cancelled'`,
    id,
  )
  expect(runs).toEqual({ gross: sums!.gross, paye: sums!.paye, net: sums!.net })
  // Sorted by code, so the first balance is what the state is owed and the second the net pay. The
  // sums leave cancelled payslips out, so a run that was posted and then cancelled must have left
  // nothing on either account.
  const accounts = await rows<{ code: string; balance: number }>(
    `select account_code as code, balance from accounts where book_id = $1 and account_code in ('2300', '2310') order by 1`,
    book,
  )
  expect(accounts.map(({ balance }) => balance)).toEqual([sums!.state, sums!.net])

  const returned = async (from: string, to: string) => {
    const [found] = await rows<{ people: { gross: number }[] }>(
      'select payroll_sums($1, $2, $3) as people',
      id,
      from,
      to,
    )
    // Each person is rounded to whole cents before adding, so that fractions of floating point
    // numbers don't pile up.
    return found!.people.reduce((total, { gross }) => total + Math.round(gross * 100), 0)
  }
  let months = 0
  // Months past 12 run into the next year, and day 0 is the last day of the month before: month 14
  // gives 2027-02-01 to 2027-02-28. The twelve months together and the year asked at once must
  // both equal the payslips.
  for (let month = 3; month < 15; month++) {
    const first = new Date(Date.UTC(2026, month - 1, 1)).toISOString().slice(0, 10)
    months += await returned(first, new Date(Date.UTC(2026, month, 0)).toISOString().slice(0, 10))
  }
  expect([months, await returned('2026-03-01', '2027-02-28')]).toEqual([
    Math.round(sums!.gross! * 100),
    Math.round(sums!.gross! * 100),
  ])

  // Takes the file of every standing run, also where pay took it before, and the payments must add
  // up to the net pay of the valid 'eft' payslips.
  const [bank] = await rows<{ taken: number; due: number }>(
    `select sum((payment ->> 'amount')::numeric) as taken,
       (select sum(net_pay) ${valid} and pay_method = 'eft') as due
     from hr_pay_runs
     cross join jsonb_array_elements(internal.take_bank_file(id, true) -> 'rows') as payment
     where tenant_id = $1 and status in ('processed', 'paid')`,
    id,
  )
  expect(bank!.taken).toBe(bank!.due)
}
