/*
 * Checks payroll as the database works it out, on the bare schema in memory and without a backend.
 * All tests share the database, but each gets a company of its own with one branch and the seeded
 * payroll defaults. A test first writes the facts with hire, item, leave and clock, then opens a
 * pay run, processes it with run and reads the outcome with slipOf or from the tables. Facts that
 * change after a run count only once a run is processed again, and several tests depend on that
 * order.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { insert, openBook, openSchema, value } from './openSchema'

let db: Database
let tenant: string
let branch: string

beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())
// The seeded defaults hold the earning types, deduction types and pay frequencies that item and
// openRun look up by code, so they must be there before either is called.
beforeEach(async () => {
  tenant = await insert(db, 'customers', { name: 'Karoo Coffee' })
  branch = await insert(db, 'branches', { customer_id: tenant, name: 'Main', code: randomUUID().slice(0, 8) })
  await db.query('select seed_payroll_defaults($1)', [tenant])
})

type Columns = Record<string, unknown>

/**
 * Counts on through all tests, which keeps employee numbers and last names apart in the shared
 * database.
 */
let hired = 0
/**
 * The columns come last and override what stands before them: a branch_id of null, say, makes
 * somebody whom no store's run pays.
 */
const hire = (columns: Columns = {}) => {
  hired += 1
  const name = { employee_number: `E${hired}`, first_name: 'Thandi', last_name: `Nkosi ${hired}` }
  return insert(db, 'hr_employees', { tenant_id: tenant, branch_id: branch, ...name, ...columns })
}

/**
 * The code decides the table: PENSION and LOAN are looked up among the deductions, any other code
 * among the earnings. A further deduction has to join this list, or its type isn't found.
 */
const item = async (employee_id: string, code: string, amount: number, columns: Columns = {}) => {
  const kind = ['PENSION', 'LOAN'].includes(code) ? 'deduction' : 'earning'
  const type = await value(
    db,
    `select id from hr_${kind}_types where tenant_id = $1 and code = $2`,
    tenant,
    code,
  )
  await insert(db, 'hr_recurring_items', {
    tenant_id: tenant,
    employee_id,
    [`${kind}_type_id`]: type,
    amount,
    ...columns,
  })
}

/**
 * The start also serves as the pay date, hence $5 twice. A branch of null opens the run of head
 * office, for people without a branch. The run has no payslips until it is processed.
 */
async function openRun(start: string, frequency = 'monthly', at: string | null = branch): Promise<string> {
  const id = randomUUID()
  await db.query(
    `select create_pay_run($1, $2, $3, (select id from hr_pay_frequencies where tenant_id = $2 and code = $4), $5, $5, '')`,
    [id, tenant, at, frequency, start],
  )
  return id
}

interface Processed {
  payslip_count: number
  remarks: { name: string; text: string }[]
}
const run = async (id: string) => (await value(db, 'select internal.process_pay_run($1)', id)) as Processed

/**
 * Takes the payslip of the latest period and passes over cancelled ones; without any it gives
 * undefined. After a run of February it no longer shows January.
 */
const slipOf = async (employee: string) =>
  (
    await db.query(
      `select gross_earnings as gross, paye, uif_employee as uif, net_pay as net from hr_payslips
       where employee_id = $1 and status <> 'cancelled' order by period_start desc limit 1`,
      [employee],
    )
  ).rows[0]

describe('what a payslip comes to', () => {
  it('follows the tables of the tax year in which its period ends', async () => {
    // Each case holds the start of the month, the employee, the recurring items and the figures to
    // look for. A salary of 18,500 shows the change of tables: 1893.75 of PAYE in February 2026,
    // where those of January 2027 would take 1845. The pension case is taxed on 17,500, as the
    // 1000 comes off first. A bonus counts once in the year's income: 32,000 adds 9920, which is
    // 31% of it.
    const cases: [string, Columns, [string, number][], Columns][] = [
      ['2027-01-01', { basic_salary: 32_000 }, [], { paye: 5204.75, uif: 177.12, net: 26_618.13 }],
      ['2027-01-01', { basic_salary: 32_000 }, [['BONUS', 32_000]], { paye: 15_124.75 }],
      ['2027-01-01', { basic_salary: 32_000, medical_members: 2 }, [], { paye: 4452.75 }],
      ['2027-01-01', { basic_salary: 14_800, date_of_birth: '1960-06-01' }, [], { paye: 365.25 }],
      ['2027-01-01', { basic_salary: 14_800, id_number: '6006015800085' }, [], { paye: 365.25 }],
      ['2027-01-01', { basic_salary: 18_500 }, [['PENSION', 1000]], { paye: 1665, net: 15_657.88 }],
      ['2027-01-01', { basic_salary: 7500 }, [['BONUS', 7500]], { paye: 0 }],
      ['2026-02-01', { basic_salary: 18_500 }, [], { paye: 1893.75 }],
      // Commission bears no UIF, and what is paid back no tax either.
      ['2027-01-01', { basic_salary: 10_000 }, [['COMMISSION', 500]], { gross: 10_500, uif: 100 }],
      ['2027-01-01', { basic_salary: 7500 }, [['REIMBURSEMENT', 9000]], { paye: 0, uif: 75, net: 16_425 }],
      [
        '2027-01-01',
        { basic_salary: 10_000, tax_status: 'directive', directive_percent: 25 },
        [],
        { paye: 2500 },
      ],
      // Ten of 21 weekdays.
      ['2027-01-01', { basic_salary: 21_000, date_engaged: '2027-01-18' }, [], { gross: 10_000 }],
    ]
    const people = []
    for (const [start, columns, items, expected] of cases) {
      const employee = await hire(columns)
      for (const [code, amount] of items) await item(employee, code, amount)
      people.push({ employee, start, expected, columns: { ...columns, items } })
    }
    for (const start of ['2027-01-01', '2026-02-01']) {
      // Everybody would have a payslip of the other month too.
      const others = people.filter((person) => person.start !== start).map(({ employee }) => employee)
      // Without a branch they are left out of this run. Otherwise somebody meant for February 2026
      // would also get a payslip of January 2027, and slipOf would read that later one.
      await db.query('update hr_employees set branch_id = null where id = any ($1)', [others])
      await run(await openRun(start))
      // Back to the branch, or the second round would find nobody of its own month there.
      await db.query('update hr_employees set branch_id = $2 where id = any ($1)', [others, branch])
    }
    for (const { employee, expected, columns } of people)
      expect(await slipOf(employee), JSON.stringify(columns)).toMatchObject(expected)
  })

  // Calls the calculation by itself with made-up facts: nobody is hired and no run is opened. Each
  // case names only what differs from the zeros below.
  it('follows from what is known of somebody, without a look at anything else', async () => {
    const person = {
      name: 'Thandi',
      basic_salary: 0,
      hourly_rate: 0,
      works_sundays: false,
      medical_members: 0,
    }
    // The hours worked include the special ones. Of 60 hours with 4 of overtime, 8 on a Sunday and
    // 8 on a public holiday, 40 are left as ordinary hours.
    const hours = { worked: 0, overtime: 0, sundays: 0, holidays: 0, average_day: 0 }
    const items = { lines: [], earned: 0, taxable: 0, yearly: 0, commission: 0, deducted: 0, pension: 0 }
    const leave = { paid: 0, unpaid: 0 }
    // The calculation gets the sum and the lines separately, so both are made from the same
    // amount.
    const loan = (amount: number) => ({
      deducted: amount,
      lines: [{ line_kind: 'deduction', label: 'Staff Loan', amount }],
    })
    // January 2027 has 21 weekdays.
    const cases: Record<string, [Record<string, Columns>, Columns, Record<string, number>]> = {
      'a salary for a whole month': [
        { person: { basic_salary: 21_000 } },
        { gross: 21_000, net: 18_481.88, hours: null },
        { 'Basic Salary': 21_000, PAYE: 2341, 'UIF (Employee)': 177.12, 'UIF (Employer)': 177.12, SDL: 210 },
      ],
      'engaged in the middle of it, with more unpaid leave than days': [
        {
          person: { basic_salary: 21_000, date_engaged: '2027-01-18' },
          leave: { unpaid: 12 },
          items: { earned: 50 },
        },
        { gross: 50, net: 50, unpaid_leave: 10 },
        { 'Basic Salary: 10 of 21 days': 10_000, 'Unpaid leave: 10 days': -10_000 },
      ],
      'unpaid leave': [
        { person: { basic_salary: 5250 }, leave: { unpaid: 2 } },
        { gross: 4750, net: 4702.5 },
        {
          'Basic Salary': 5250,
          'Unpaid leave: 2 days': -500,
          'UIF (Employee)': 47.5,
          'UIF (Employer)': 47.5,
          SDL: 47.5,
        },
      ],
      'hours with overtime, a Sunday and a public holiday, and paid leave': [
        {
          person: { hourly_rate: 50 },
          hours: { worked: 60, overtime: 4, sundays: 8, holidays: 8, average_day: 8 },
          leave: { paid: 1 },
        },
        { gross: 4300, hours: 68, net: 4257 },
        {
          'Ordinary hours: 40 h × R 50,00': 2000,
          'Leave, 1 days: 8 h × R 50,00': 400,
          'Overtime: 4 h × R 75,00': 300,
          'Sundays: 8 h × R 100,00': 800,
          'Public holidays: 8 h × R 100,00': 800,
          'UIF (Employee)': 43,
          'UIF (Employer)': 43,
          SDL: 43,
        },
      ],
      'leave taken back from fewer hours than it had': [
        { person: { hourly_rate: 50 }, hours: { worked: 20, average_day: 8 }, leave: { paid: -5 } },
        { gross: 200, hours: 4, paid_leave: -2 },
        {
          'Ordinary hours: 20 h × R 50,00': 1000,
          'Leave, -2 days: -16 h × R 50,00': -800,
          'UIF (Employee)': 2,
          'UIF (Employer)': 2,
          SDL: 2,
        },
      ],
      'a directive, exempt from UIF and SDL, with a loan': [
        {
          person: {
            basic_salary: 10_000,
            tax_status: 'directive',
            directive_percent: 25,
            uif_status: 'exempt',
            sdl_status: 'exempt',
          },
          items: loan(500),
        },
        { net: 7000, deducted: 500 },
        { 'Basic Salary': 10_000, 'Staff Loan': 500, PAYE: 2500 },
      ],
      'nothing to pay': [{ person: { hourly_rate: 50 } }, { net: null }, {}],
    }
    // Lays each part of the case over its defaults. Leaving a field out of the defaults would hand
    // the calculation a null in place of a zero.
    const workOut = async (known: Record<string, Columns>) => {
      const facts = {
        person: { ...person, ...known.person },
        hours: { ...hours, ...known.hours },
        items: { ...items, ...known.items },
        leave: { ...leave, ...known.leave },
      }
      const { rows } = await db.query<{ lines: { label: string; amount: number }[] | null }>(
        `select slip.* from hr_tax_years as year
         cross join internal.work_out_payslip(
           jsonb_populate_record(null::internal.pay_facts, $1),
           jsonb_populate_record(null::hr_pay_periods, '{"period_start": "2027-01-01", "period_end": "2027-01-31"}'),
           12, year) as slip
         where tax_year = 2027`,
        [JSON.stringify(facts)],
      )
      return rows[0]!
    }
    for (const [name, [known, figures, lines]] of Object.entries(cases)) {
      const slip = await workOut(known)
      // The figures are a selection, but the lines must be complete: a line too many fails as
      // well. Unpaid leave comes off by the weekday, so two days of a 5250 salary cost 2 × 5250 /
      // 21 = 500. Leave never takes more than there is: 12 unpaid days shrink to the 10 since the
      // engagement, and 5 days taken back from 20 hours to 2 days of 8.
      expect(slip, name).toMatchObject(figures)
      // Keyed by label, so of two lines with the same label only the last would be seen. With
      // nothing to pay the lines are null, which compares as an empty object.
      expect(
        Object.fromEntries((slip.lines ?? []).map(({ label, amount }) => [label, amount])),
        name,
      ).toEqual(lines)
    }
    // No PAYE is due on 1000, but 10 of UIF is. With the loan of 1200 that makes 1210, which is
    // 210 more than the pay.
    await expect(workOut({ person: { basic_salary: 1000 }, items: loan(1200) })).rejects.toThrow(
      'The deductions of Thandi exceed the pay by R210',
    )
    await expect(workOut({ person: { basic_salary: 1000, tax_status: 'directive' } })).rejects.toThrow(
      'without its percentage',
    )
  })

  it('pays night shifts by the day on which they began, and Sundays by who ordinarily works them', async () => {
    const employee = await hire({
      ...(await clocked()),
      pay_frequency: 'weekly',
      hourly_rate: 50,
      works_sundays: true,
    })
    // Five nights from Tuesday to Saturday, 8 hours each. The last one ends on Sunday morning and
    // still counts as ordinary hours, as it began on the Saturday.
    for (const day of ['12', '13', '14', '15', '16'])
      await clock(employee, `2027-01-${day}T18:00+02`, `2027-01-${Number(day) + 1}T02:00+02`)
    // Sunday from 16:00 until half past midnight is 8.5 hours, all paid as Sunday. Somebody who
    // ordinarily works Sundays gets one and a half times the rate: 8.5 × 75 = 637.50 beside 40 ×
    // 50 = 2000.
    await clock(employee, '2027-01-17T16:00+02', '2027-01-18T00:30+02')
    await run(await openRun('2027-01-11', 'weekly'))
    expect(await slipOf(employee)).toEqual({ gross: 2637.5, paye: 132.06, uif: 26.38, net: 2479.06 })
    // Reads the earnings of everybody in the shared database, also of earlier tests, so the check
    // asks only that the two labels are among them.
    const lines = await db.query(
      `select label from hr_payslip_lines where line_kind = 'earning' order by sort_order`,
    )
    expect(lines.rows.map(({ label }) => label)).toEqual(
      expect.arrayContaining(['Ordinary hours: 40 h × R 50,00', 'Sundays: 8,5 h × R 75,00']),
    )

    // A shift across the end of the month, on a Sunday. It belongs to January, in which it began,
    // and pays 8 hours at double the rate of 50, as works_sundays isn't set.
    const monthly = await hire({ ...(await clocked()), hourly_rate: 50 })
    await clock(monthly, '2027-01-31T18:00+02', '2027-02-01T02:00+02')
    await run(await openRun('2027-01-01'))
    expect(await slipOf(monthly)).toMatchObject({ gross: 800 })
  })

  it('pays a rate beside a salary only for what the salary does not hold', async () => {
    const hours = { worked_hours: 8, source: 'manual', status: 'approved', tenant_id: tenant }
    // The last number is what comes on top of the salary of 20,000 at a rate of 100. The salary
    // holds the 8 ordinary hours. A public holiday adds the hours once more, an ordinary Sunday
    // half of them, a Sunday of somebody who never works them double, and overtime one and a half
    // times.
    const cases: [Columns, Columns, number][] = [
      // New Year's Day, an ordinary Sunday, and one of somebody who never works them.
      [{}, { work_date: '2027-01-01', public_holiday_hours: 8 }, 800],
      [{ works_sundays: true }, { work_date: '2027-01-10', sunday_hours: 8 }, 400],
      [{}, { work_date: '2027-01-10', sunday_hours: 8 }, 1600],
      [{}, { work_date: '2027-01-11', overtime_hours: 2 }, 300],
    ]
    const employees = []
    for (const [columns, sheet] of cases) {
      const employee_id = await hire({ basic_salary: 20_000, hourly_rate: 100, ...columns })
      await insert(db, 'hr_timesheets', { ...hours, employee_id, ...sheet })
      employees.push(employee_id)
    }
    await run(await openRun('2027-01-01'))
    // The employees stand in the order of the cases, so the position finds the extra pay that
    // belongs to each.
    for (const [at, employee] of employees.entries())
      expect(await slipOf(employee), String(at)).toMatchObject({ gross: 20_000 + cases[at]![2] })
  })

  it('takes unpaid leave off a salary, and pays leave by the hour as an average day', async () => {
    const salaried = await hire({ basic_salary: 21_000 })
    // From Thursday to the Wednesday after, across the end of the month. January bears two of the
    // five weekdays, at 21,000 / 21 = 1000 each.
    await leave(salaried, false, '2027-01-28', '2027-02-03')
    const hourly = await hire({ hourly_rate: 50 })
    // Forty hours in two weeks of December give the average: 20 a week, or 4 a day. Five days of
    // leave then pay 5 × 4 × 50 = 1000.
    for (const [work_date, worked_hours] of [
      ['2026-12-07', 10],
      ['2026-12-08', 10],
      ['2026-12-15', 20],
    ])
      await insert(db, 'hr_timesheets', { tenant_id: tenant, employee_id: hourly, work_date, worked_hours })
    await leave(hourly, true, '2027-01-04', '2027-01-08')
    await run(await openRun('2027-01-01'))
    expect(await slipOf(salaried)).toMatchObject({ gross: 19_000 })
    // Twenty hours a week.
    expect(await slipOf(hourly)).toMatchObject({ gross: 1000 })

    // Decided after the month was paid, as one day of unpaid leave was taken back: February has two days left of it.
    await leave(hourly, true, '2027-01-28', '2027-01-29')
    // The leave now counts four weekdays, 29 January to 3 February, of which January has settled
    // two. February takes off the other two at 21,000 / 20 = 1050 each, which leaves 18,900.
    await db.query(`update hr_leave_requests set start_date = '2027-01-29' where employee_id = $1`, [
      salaried,
    ])
    await run(await openRun('2027-02-01'))
    // The two January days that were decided late, at 4 hours and a rate of 50.
    expect(await slipOf(hourly)).toMatchObject({ gross: 400 })
    expect(await slipOf(salaried)).toMatchObject({ gross: 18_900 })
  })

  it('leaves settled leave as it was, whatever becomes of its type', async () => {
    const salaried = await hire({ basic_salary: 21_000 })
    // Monday to Wednesday, three of the 21 weekdays of November, so 3000 comes off.
    await leave(salaried, false, '2026-11-02', '2026-11-04')
    await run(await openRun('2026-11-01'))
    expect(await slipOf(salaried)).toMatchObject({ gross: 18_000 })
    // Read afresh, the leave would now count as paid, and December would give the 3000 back. The
    // full salary and nothing more shows that settled days stay settled, and so does January after
    // the type is deleted.
    await db.query('update hr_leave_types set is_paid = true where tenant_id = $1', [tenant])
    await run(await openRun('2026-12-01'))
    expect(await slipOf(salaried)).toMatchObject({ gross: 21_000 })
    await db.query('delete from hr_leave_types where tenant_id = $1', [tenant])
    await run(await openRun('2027-01-01'))
    expect(await slipOf(salaried)).toMatchObject({ gross: 21_000 })
  })
})

/**
 * Each request gets a leave type of its own under a random code, so paid and unpaid leave can
 * stand side by side in a company. It is approved from the start, and the next run takes it up.
 */
async function leave(employee_id: string, is_paid: boolean, start_date: string, end_date: string) {
  const type = { tenant_id: tenant, code: randomUUID(), name: 'Leave', is_paid }
  const leave_type_id = await insert(db, 'hr_leave_types', type)
  const days = { start_date, end_date, status: 'approved' }
  await insert(db, 'hr_leave_requests', { tenant_id: tenant, employee_id, leave_type_id, ...days })
}

/** Somebody who clocks in at the till. */
async function clocked(): Promise<Columns> {
  const user_id = randomUUID()
  // The user has to exist before hire stores the id with the employee. The till knows people by
  // user, and that id is what ties a shift to an employee.
  await db.query('insert into profiles (id, full_name) values ($1, $2)', [user_id, 'Somebody'])
  await db.query('insert into user_assignments (user_id, customer_id) values ($1, $2)', [user_id, tenant])
  return { user_id, time_source: 'clock' }
}

/**
 * Takes the employee but writes the shift under that person's user, so the employee must have been
 * hired with what clocked gives. Shifts are entered for the branch of the current test.
 */
const clock = (employee: string, clockIn: string, clockOut: string, notes: string | null = null) =>
  db.query(
    `insert into staff_attendance (branch_id, user_id, clock_in, clock_out, notes)
     select $2, user_id, $3, $4, $5 from hr_employees where id = $1`,
    [employee, branch, clockIn, clockOut, notes],
  )

/**
 * The condition goes into the query as text, with its values as $1 and on.
 */
const count = async (table: string, where: string, ...params: unknown[]) =>
  Number(await value(db, `select count(*) from ${table} where ${where}`, ...params))

describe('pay runs', () => {
  it('pay everybody once for each day, whoever presses again or moves between stores', async () => {
    const employee = await hire({ basic_salary: 10_000 })
    const loyal = await hire({ basic_salary: 5000 })
    const january = await openRun('2027-01-01')
    await run(january)
    const before = await db.query(
      'select id, payslip_number, net_pay from hr_payslips where pay_run_id = $1',
      [january],
    )
    // Processing a run again must leave the payslips as they are: same ids, same numbers, same
    // pay.
    await run(january)
    const after = await db.query(
      'select id, payslip_number, net_pay from hr_payslips where pay_run_id = $1',
      [january],
    )
    expect(after.rows).toEqual(before.rows)

    // Without a branch he falls to head office. Its run still can't pay him, as the store's run
    // holds a payslip for the same days, and it names that run in its remark.
    await db.query('update hr_employees set branch_id = null where id = $1', [employee])
    const { payslip_count, remarks } = await run(await openRun('2027-01-01', 'monthly', null))
    expect(payslip_count).toBe(0)
    expect(remarks).toEqual([
      expect.objectContaining({ text: expect.stringContaining('has a payslip in PR-BR-2027-001') }),
    ])

    // He has left the store before it paid him: its run forgets him, and head office pays.
    await run(january)
    expect(await count('hr_payslips', `employee_id = $1 and status <> 'cancelled'`, employee)).toBe(0)
    // The store's run had to be processed again before this. Only then is his January free for
    // another run to pay.
    await run(await openRun('2027-01-01', 'monthly', null))
    for (const person of [employee, loyal])
      expect(await count('hr_payslips', `employee_id = $1 and status <> 'cancelled'`, person)).toBe(1)
  })

  it('pay hours once, also those that come to light later, and none that nobody has looked at', async () => {
    const employee = await hire({ ...(await clocked()), pay_frequency: 'weekly', hourly_rate: 100 })
    await clock(employee, '2027-01-04T08:00+02', '2027-01-04T16:00+02')
    // Fifteen hours with a note of the automatic day end. Such a shift waits in review, so the
    // first run pays only the 8 hours of Monday and names the day.
    await clock(employee, '2027-01-05T08:00+02', '2027-01-05T23:00+02', 'AUTO_DAYEND')
    const first = await run(await openRun('2027-01-04', 'weekly'))
    expect(await slipOf(employee)).toMatchObject({ gross: 800 })
    expect(first.remarks).toContainEqual(
      expect.objectContaining({ text: expect.stringContaining('looked at them: 2027-01-05') }),
    )

    const second = await openRun('2027-01-11', 'weekly')
    // The Tuesday has still not been looked at, so the next week's run repeats the same remark.
    expect((await run(second)).remarks).toContainEqual(first.remarks[0])

    // A till that was offline tells of the Monday evening, and the manager has corrected the Tuesday.
    await clock(employee, '2027-01-04T18:00+02', '2027-01-04T20:00+02')
    // Only the Tuesday is in review, so the status is enough to find it. Its 15 hours become 9 and
    // may now be paid.
    await db.query(
      `update hr_timesheets set worked_hours = 9, source = 'manual', status = 'approved' where employee_id = $1 and status = 'review'`,
      [employee],
    )
    await clock(employee, '2027-01-11T08:00+02', '2027-01-11T12:00+02')
    // Processed again after the changes, and it pays what the first week missed: 2 hours of Monday
    // evening, 9 of Tuesday and 4 of its own Monday, 15 × 100 = 1500. With the 800 of before that
    // makes 23 hours, each paid once.
    await run(second)
    expect(await slipOf(employee)).toMatchObject({ gross: 1500 })
    expect(
      await value(db, 'select sum(worked_hours) from hr_timesheets where employee_id = $1', employee),
    ).toBe(23)
  })

  it('name who gets nothing for want of a salary, a rate or hours, and who may be paid too much', async () => {
    // One person with nothing to reckon by, one with a rate but no hours, and one with a salary.
    // Only the third is paid, and the last two remarks are both about that person.
    for (const columns of [{}, { hourly_rate: 50 }, { basic_salary: 5000 }]) await hire(columns)
    const { remarks } = await run(await openRun('2027-01-01'))
    expect(remarks.map(({ text }) => text)).toEqual([
      'Not paid: has neither a salary nor an hourly rate',
      'Not paid: no hours',
      'Paid for the whole period: no date engaged on record',
      'Has no bank account on record',
    ])

    // Hired when the month was paid already.
    await hire({ basic_salary: 5000, date_engaged: '2027-01-18', pay_method: 'cash' })
    const february = await run(await openRun('2027-02-01'))
    expect(february.remarks.map(({ text }) => text)).toContain(
      'Has no payslip for the period before: another run of it pays those days',
    )
    // A second run of January finds only the newcomer to pay: the other salary has its payslip
    // from the first, and the rest still have nothing to be paid.
    expect((await run(await openRun('2027-01-01'))).payslip_count).toBe(1)
  })

  it("are refused without the year's tables, and where deductions exceed the pay", async () => {
    const employee = await hire({ basic_salary: 1000 })
    // The year is named after the March in which it begins, and the schema holds no tables for
    // this one. The run is refused as a whole, before the loan comes into play.
    await expect(run(await openRun('2033-03-01'))).rejects.toThrow('tax tables of 2033/34')
    await item(employee, 'LOAN', 2000)
    await expect(run(await openRun('2027-01-01'))).rejects.toThrow(/deductions of Thandi .* exceed/)
  })

  it('share the pay date of their period, until the ones that had it are cancelled', async () => {
    // Gives back the pay date the run was stored with, which need not be the one asked for.
    const open = async (payDate: string) => {
      const { pay_date } = (await value(
        db,
        `select create_pay_run($1, $2, $3, (select id from hr_pay_frequencies where tenant_id = $2 and code = 'monthly'),
           '2027-01-01', $4, '')`,
        ...[randomUUID(), tenant, branch, payDate],
      )) as { pay_date: string }
      return pay_date
    }
    // A date far off the mark. The second run asks for 2027 and still gets this one, as the runs
    // of a period share the date of those before.
    await open('2072-01-25')
    expect(await open('2027-01-25')).toBe('2072-01-25')
    // Cancels both runs. The second one had taken over the date as well and would pass it on.
    await db.query('select cancel_pay_run(id, false) from hr_pay_runs where tenant_id = $1', [tenant])
    expect(await open('2027-01-25')).toBe('2027-01-25')
  })

  // Three people with 43,000 in all: one with a loan and a bank account, one paid in cash, and one
  // whose bank account is not on record yet. The same month is posted, cancelled and posted again,
  // and each total must come out as if it had happened once.
  it('stand in the books, the returns and the bank file once, also when one was cancelled and run anew', async () => {
    const book = await openBook(db, tenant, branch)
    const employee = await hire({ basic_salary: 32_000 })
    await hire({ basic_salary: 5000, pay_method: 'cash' })
    const poor = await hire({ basic_salary: 6000 })
    await item(employee, 'LOAN', 500)
    const account = { account_number: '62000111', bank_name: 'fnb', account_holder: 'T' }
    await insert(db, 'hr_banking_details', { tenant_id: tenant, employee_id: employee, ...account })

    // Accounts at zero are left out, so an empty object means that a cancelled run has been taken
    // back in full.
    const balances = async () => {
      const { rows } = await db.query<{ code: string; balance: number }>(
        `select account_code as code, balance from accounts where book_id = $1 and balance <> 0`,
        [book],
      )
      return Object.fromEntries(rows.map(({ code, balance }) => [code, balance]))
    }
    const post = (id: string) => value(db, 'select post_pay_run_to_gl($1)', id)
    const cancel = (id: string, hasBankPaid: boolean) =>
      db.query('select cancel_pay_run($1, $2)', [id, hasBankPaid])
    const sums = async () => {
      const people = (await value(db, `select payroll_sums($1, '2027-01-01', '2027-01-31')`, tenant)) as {
        gross: number
      }[]
      return people.reduce((total, { gross }) => total + gross, 0)
    }

    const first = await openRun('2027-01-01')
    await run(first)
    // Posting twice gives the same answer, and the balances below show that it was booked only
    // once.
    expect(await post(first)).toBe(await post(first))
    const posted = await balances()
    // Gross 43,000 with 287.12 of UIF and 430 of SDL.
    expect(posted).toEqual({ 6100: 43_717.12, 2300: 6208.99, 2400: 500, 2310: 37_008.13 })
    await expect(run(first)).rejects.toThrow('is posted')
    // An item for a single day. In January it would change a month that has been paid, so it is
    // refused; from 1 February it is allowed.
    const bonusOn = (day: string) => item(employee, 'BONUS', 100, { start_date: day, end_date: day })
    await expect(bonusOn('2027-01-27')).rejects.toThrow('The days until 31 January 2027 are paid')
    await bonusOn('2027-02-01')
    // Once the bank has paid, a run can't be cancelled. The refusal must leave it as it was, for
    // the next line cancels the same run.
    await expect(cancel(first, true)).rejects.toThrow('The bank has paid')
    await cancel(first, false)
    expect(await balances()).toEqual({})
    expect(await sums()).toBe(0)

    const again = await openRun('2027-01-01')
    await run(again)
    await post(again)
    const status = () => value(db, 'select status from hr_pay_runs where id = $1', again)
    // The books know of it, and its people still wait for their money.
    expect(await status()).toBe('processed')
    expect(await balances()).toEqual(posted)
    expect(await sums()).toBe(43_000)
    // The year so far holds January once. Had the cancelled payslip counted too, this would be
    // 64,000.
    expect(
      await value(
        db,
        'select ytd_gross from hr_payslips where pay_run_id = $1 and employee_id = $2',
        again,
        employee,
      ),
    ).toBe(32_000)

    // An ordinary take hands out each payment only once, while isAgain asks for those already
    // taken as well.
    const take = (isAgain = false) => value(db, 'select internal.take_bank_file($1, $2)', again, isAgain)
    const { net } = (await slipOf(employee))!
    // Only the person with a bank account is in the file. The one without is named as missing, and
    // the one paid in cash is in neither list.
    expect(await take()).toMatchObject({
      rows: [{ account_number: '62000111', amount: net }],
      missing: [expect.any(String)],
    })
    expect(await status()).toBe('paid')
    expect(await take()).toMatchObject({ rows: [] })
    // With an account on record the payment that was missing goes into the next file, alone. Taken
    // again, the file holds both.
    await insert(db, 'hr_banking_details', { tenant_id: tenant, employee_id: poor, ...account })
    expect(await take()).toMatchObject({ rows: [{ amount: (await slipOf(poor))!.net }], missing: [] })
    expect(await take(true)).toMatchObject({ rows: [{}, {}] })

    // The bank's line is offered what the staff are owed.
    const bank_account_id = await insert(db, 'bank_accounts', {
      book_id: book,
      name: 'Cheque',
      linked_gl_account_id: await value(
        db,
        `select id from accounts where book_id = $1 and account_code = '1100'`,
        book,
      ),
    })
    // Money that leaves the bank is negative. The amount is the net pay of all three, which is
    // what the books show as owed to the staff.
    const line = {
      bank_account_id,
      transaction_date: '2027-01-26',
      description: 'Salaries',
      amount: -37_008.13,
    }
    const paid = await insert(db, 'bank_transactions', line)
    expect(await value(db, 'select bank_line_matches($1)', paid)).toMatchObject({
      clearing: [{ branch_id: branch, open: 37_008.13, gross: -37_008.13 }],
    })

    const month = { period_start: '2027-01-01', period_end: '2027-01-31' }
    await insert(db, 'hr_statutory_filings', {
      tenant_id: tenant,
      filing_type: 'EMP201',
      status: 'submitted',
      ...month,
    })
    // A submitted return for the month keeps its run from being cancelled, and its own figures
    // from being changed.
    await expect(cancel(again, false)).rejects.toThrow('EMP201 of January 2027')
    await expect(db.query('update hr_statutory_filings set paye_total = 1')).rejects.toThrow('is submitted')
  })
})

it('sets the incentive off against PAYE alone, and carries the rest on until August or February', async () => {
  // Ten people at 6000 pay no PAYE, but each brings 1125 of incentive a month, 11,250 together.
  for (let waiter = 0; waiter < 10; waiter++) {
    const employee_id = await hire({ basic_salary: 6000 })
    const row = { tenant_id: tenant, employee_id, eti_amount: 1125 }
    for (const month of ['2026-12', '2027-01', '2027-02'])
      await insert(db, 'hr_eti_calculations', {
        ...row,
        period_start: `${month}-01`,
        period_end: `${month}-28`,
      })
  }
  // The only one who pays PAYE, 5204.75 a month, and not before January. December therefore has
  // nothing to set the incentive off against.
  await hire({ basic_salary: 32_000, date_engaged: '2027-01-01' })
  for (const month of ['2026-12-01', '2027-01-01', '2027-02-01']) await run(await openRun(month))
  const declared = (month: string) => value(db, 'select save_emp201($1, $2)', tenant, month)
  // The 1800 is UIF and SDL: ten times 60 + 60 + 60. The incentive leaves that alone, and all
  // 11,250 moves on.
  expect(await declared('2026-12-01')).toMatchObject({ eti_total: 0, eti_left: 11_250, total_payable: 1800 })
  // January has 11,250 brought in and as much of its own. Less the 5204.75 of PAYE, 17,295.25 is
  // left.
  expect(await declared('2027-01-01')).toMatchObject({ eti_total: 5204.75, eti_left: 17_295.25 })
  // Any day of the month will do. February would have 23,340.50 over, but the half-year ends here,
  // so nothing is left and March brings nothing in.
  expect(await declared('2027-02-10')).toMatchObject({
    eti_brought_in: 17_295.25,
    eti_total: 5204.75,
    eti_left: 0,
  })
  expect(await declared('2027-03-01')).toMatchObject({ eti_brought_in: 0 })
  await db.query(`update hr_statutory_filings set status = 'submitted' where period_start = '2027-01-01'`)
  await expect(declared('2027-01-01')).rejects.toThrow('is submitted')
})

it('counts the incentive of who comes back from the first day in the company', async () => {
  // The same number on two records makes them one person, whose first day is that of the earlier,
  // terminated one. A blank number is no match, or everybody without one would share the first day
  // of 2020.
  const id_number = '0303149005082'
  await hire({ id_number, date_engaged: '2024-03-01', employment_status: 'terminated' })
  await hire({ id_number: '', date_engaged: '2020-01-01' })
  const firstDay = async (columns: Columns) =>
    value(db, 'select eti_first_employed_date::text from hr_employees where id = $1', await hire(columns))
  expect(await firstDay({ id_number, date_engaged: '2027-01-04' })).toBe('2024-03-01')
  expect(await firstDay({ id_number: '', date_engaged: '2027-01-04' })).toBeNull()
})

describe('leave', () => {
  it('grows by full months, moves on at the end of a cycle, and again after a late decision', async () => {
    const employee_id = await hire({ date_engaged: '2025-01-01' })
    // Adds the leave types, among them ANNUAL, whose id the next query needs.
    await db.query('select hr_seed_default_leave_types($1)', [tenant])
    const leave_type_id = await value(
      db,
      `select id from hr_leave_types where tenant_id = $1 and code = 'ANNUAL'`,
      tenant,
    )
    const accrue = (day: string) => value(db, 'select internal.accrue_leave($1, $2)', tenant, day)
    // One number for each cycle, the oldest first.
    const balances = async () =>
      (
        await db.query(
          `select balance_days from hr_leave_balances where employee_id = $1 and leave_type_id = $2 order by cycle_start_date`,
          [employee_id, leave_type_id],
        )
      ).rows.map(({ balance_days }) => Number(balance_days))
    // On 31 March the third month isn't full yet, so there are two months at 1.25 days. Asking
    // again for the same day adds nothing.
    await accrue('2025-03-31')
    expect(await balances()).toEqual([2.5])
    await accrue('2025-03-31')
    expect(await balances()).toEqual([2.5])
    // Nobody has pressed since.
    await accrue('2026-02-01')
    // Ten months are caught up at once. The first cycle's 12 × 1.25 = 15 days move on and leave 0
    // behind, and January adds 1.25 to them.
    expect(await balances()).toEqual([0, 16.25])

    // The total of -10 has no say: approval takes the nine weekdays between the dates. They lie in
    // the first cycle, whose days have moved on, so the second drops from 16.25 to 7.25, and
    // cancelling gives them back.
    const december = { start_date: '2025-12-15', end_date: '2025-12-25', total_days: -10 }
    const request = await insert(db, 'hr_leave_requests', {
      tenant_id: tenant,
      employee_id,
      leave_type_id,
      ...december,
    })
    await db.query(`update hr_leave_requests set status = 'approved' where id = $1`, [request])
    expect(await balances()).toEqual([0, 7.25])
    await db.query(`update hr_leave_requests set status = 'cancelled' where id = $1`, [request])
    expect(await balances()).toEqual([0, 16.25])
    // A Saturday and a Sunday hold no weekday to take, so the request is refused when it is
    // entered.
    const weekend = { start_date: '2027-01-09', end_date: '2027-01-10' }
    await expect(
      insert(db, 'hr_leave_requests', { tenant_id: tenant, employee_id, leave_type_id, ...weekend }),
    ).rejects.toThrow('Invalid date range')
  })
})
