/*
 * Fills the demonstration company's payroll with banking details, recurring items, leave, hours
 * and pay runs, all dated relative to today. The two functions for default settings run first,
 * because later steps look up pay frequencies, earning and deduction types and leave types by
 * their codes. Items, leave and hours are written before the loop that creates and processes the
 * runs. People are found through staffOf, so employees and attendance must be in the database
 * before seedPayroll is called.
 */
import type { Sql } from '../db/database'
import { DEMO_TENANT_ID, RESTAURANT, SHOP } from './company'
import { staffOf } from './people'
import { at, day, idOf, insertRows } from './rows'

const tenant_id = DEMO_TENANT_ID
/**
 * Rebuilds an employee's id from the person's id instead of querying for it. The place counts from
 * 0 in the order of SEEDED_PEOPLE, so reordering that list picks other people, and a place that
 * nobody fills throws here.
 */
const employeeOf = (branch: typeof RESTAURANT, role: string, place = 0) =>
  idOf('employee', staffOf(branch, role)[place]!.id)

/** The first day of a month, counted from the one that today is in. */
function firstOfMonth(offset: number): string {
  // Date.UTC counts months from 0 and rolls over the turn of the year: in January an offset of -2
  // gives 1 - 1 - 2 = -2, which is November of the year before. Staying in UTC keeps toISOString
  // from slipping to the previous day.
  const [year, month] = day(0).split('-').map(Number) as [number, number]
  return new Date(Date.UTC(year, month - 1 + offset, 1)).toISOString().slice(0, 10)
}

/** Two months of pay, leave and hours, so that every page of them has something to show. */
export async function seedPayroll(sql: Sql): Promise<void> {
  await sql.query('select seed_payroll_defaults($1)', [tenant_id])
  await sql.query('select hr_seed_default_leave_types($1)', [tenant_id])
  await sql.query(
    `update customers set paye_reference = '7000000000', uif_reference = 'U700000000' where id = $1`,
    [tenant_id],
  )
  // The account number is a fixed prefix and the last three characters of the employee number,
  // padded to six: E007 gives 62000000007. One employee is left without banking details.
  await sql.query(
    `insert into hr_banking_details (tenant_id, employee_id, account_holder, bank_name, account_type, branch_code, account_number)
     select $1, id, concat_ws(' ', first_name, last_name), 'fnb', 'cheque', '250655', '62000' || lpad(right(employee_number, 3), 6, '0')
     from hr_employees where tenant_id = $1 and employee_number <> 'E012'`,
    [tenant_id],
  )
  await seedItems(sql)
  await seedLeave(sql)
  await seedHours(sql)

  // Oldest month first. The two past months get a run each for head office, restaurant and shop,
  // the current month only one, so seven are created. The oldest go as far as the bank file, last
  // month's stop after processing, and the current one is merely opened.
  for (const offset of [-2, -1, 0]) {
    for (const branch of [null, RESTAURANT, SHOP]) {
      // The month that isn't over has been opened in one store.
      if (offset === 0 && branch !== RESTAURANT) continue
      const run = idOf('pay run', branch?.name ?? 'head office', String(offset))
      const start = firstOfMonth(offset)
      await sql.query(
        `select create_pay_run($1, $2, $3, (select id from hr_pay_frequencies where tenant_id = $2 and code = 'monthly'),
           $4, $5, null)`,
        [run, tenant_id, branch?.id ?? null, start, `${start.slice(0, 8)}25`],
      )
      // A new tax year begins before its tables are here, and the demonstration must start all the same.
      const { rows: tables } = await sql.query(
        'select tax_year from hr_tax_years where tax_year = internal.tax_year_of($1)',
        [start],
      )
      // The run has been created by now and stays unprocessed in either case.
      if (offset === 0 || tables.length === 0) continue
      await sql.query('select internal.process_pay_run($1)', [run])
      if (offset === -2) {
        await sql.query('select internal.take_bank_file($1, false)', [run])
        if (branch === RESTAURANT) await sql.query('select post_pay_run_to_gl($1)', [run])
      }
    }
  }
  // What is clocked this month waits for its run.
  await sql.query(
    `select internal.sync_hours(array(select id from hr_employees where tenant_id = $1 and time_source = 'clock'), $2, $3)`,
    [tenant_id, firstOfMonth(0), day(0)],
  )
}

async function seedItems(sql: Sql): Promise<void> {
  const items: [employee: string, kind: 'earning' | 'deduction', code: string, amount: number][] = [
    [employeeOf(RESTAURANT, 'branch_manager'), 'deduction', 'PENSION', 2400],
    [employeeOf(RESTAURANT, 'branch_manager'), 'earning', 'ALLOWANCE', 1500],
    [employeeOf(RESTAURANT, 'kitchen_user'), 'deduction', 'LOAN', 500],
    [employeeOf(SHOP, 'branch_manager'), 'deduction', 'MEDICAL', 1850],
  ]
  for (const [employee, kind, code, amount] of items) {
    // Table and column names can't be bound as parameters, so kind is written into the text; its
    // type allows just two words. A code that matches no type inserts nothing and raises no error.
    await sql.query(
      `insert into hr_recurring_items (tenant_id, employee_id, ${kind}_type_id, amount, start_date)
       select $1, $2, id, $4, $5 from hr_${kind}_types where tenant_id = $1 and code = $3`,
      [tenant_id, employee, code, amount, firstOfMonth(-2)],
    )
  }
}

async function seedLeave(sql: Sql): Promise<void> {
  await sql.query('select internal.accrue_leave($1)', [tenant_id])
  const { rows: types } = await sql.query<{ id: string; code: string }>(
    'select id, code from hr_leave_types where tenant_id = $1',
    [tenant_id],
  )
  // The last day counts: 7 days from day 20 end on day 26. A request is submitted 14 days before
  // it starts but no later than yesterday, so a start on day 20 gives -1 rather than 6, and one on
  // day -40 gives -54.
  const request = (
    [branch, role, place]: [typeof RESTAURANT, string, number?],
    code: string,
    from: number,
    days: number,
    status: string,
    reason: string,
  ) => ({
    tenant_id,
    branch_id: branch.id,
    employee_id: employeeOf(branch, role, place),
    leave_type_id: types.find((type) => type.code === code)!.id,
    start_date: day(from),
    end_date: day(from + days - 1),
    status,
    reason,
    submitted_at: at(Math.min(from - 14, -1), '10:15'),
  })
  // A week and more always holds a working day.
  await insertRows(sql, 'hr_leave_requests', [
    request([RESTAURANT, 'waiter'], 'ANNUAL', 20, 7, 'pending', 'Wedding in Durban'),
    request([RESTAURANT, 'kitchen_user'], 'ANNUAL', 33, 10, 'pending', 'Family visit'),
    request([RESTAURANT, 'branch_user'], 'ANNUAL', -40, 7, 'approved', 'Holiday'),
    request([SHOP, 'cashier', 1], 'SICK', -18, 3, 'approved', 'Flu'),
    request([SHOP, 'cashier', 2], 'ANNUAL', -5, 14, 'rejected', 'Stocktaking that week'),
  ])
}

/**
 * Typed hours cover Monday to Friday and stop the day before the clock's month begins, so no day
 * has both. The second statement only changes attendance that is already there.
 */
async function seedHours(sql: Sql): Promise<void> {
  // The clock goes back a month; before that the hours were typed.
  await sql.query(
    `insert into hr_timesheets (tenant_id, employee_id, work_date, worked_hours, status)
     select $1, id, day, 8, 'approved'
     from hr_employees
     cross join generate_series($2::date, least($3::date, $4::date) - 1, interval '1 day') as day
     where tenant_id = $1 and time_source = 'clock' and extract(isodow from day) < 6`,
    [tenant_id, firstOfMonth(-2), firstOfMonth(0), day(-30)],
  )
  // Takes the waiter's latest shift that began before yesterday and ends it four hours later. The
  // stored hours are cleared because they no longer fit the new end.
  await sql.query(
    `update staff_attendance set notes = 'AUTO_DAYEND', clock_out = clock_out + interval '4 hours', hours_worked = null
     where id = (
       select id from staff_attendance where user_id = $1 and clock_in < $2 order by clock_in desc limit 1)`,
    [staffOf(RESTAURANT, 'waiter')[0]!.id, at(-1, '00:00')],
  )
}
