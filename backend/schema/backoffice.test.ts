/*
 * Everything here works on one database, opened once and kept for all tests, so rows written by
 * one test are still there for the next. The tests write plain rows, then read what the database
 * derived from them, wrote to other tables or refused. Several queries have no where clause and
 * several expectations count whole tables, so they rely on the order of the tests and on nobody
 * else filling those tables. Refusals are told apart by their SQLSTATE code.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { ANONYMOUS, actAs } from '../identity'
import { insert, openSchema, value } from './openSchema'

let db: Database
let tenant: string

beforeAll(async () => {
  db = await openSchema()
  // This company has to come first: the debtor test further down expects it to hold the code
  // DEB-000001.
  tenant = await insert(db, 'customers', { name: 'Karoo Coffee' })
})
afterAll(() => db.close())

describe('employees', () => {
  let employee: string

  // Runs once for the group, so the employee carries his changes along: the first test leaves him
  // terminated and the leave test goes on with him.
  beforeAll(async () => {
    const skilled = { tenant_id: tenant, title: 'Barista', occupational_level: 'skilled' }
    employee = await insert(db, 'hr_employees', {
      tenant_id: tenant,
      employee_number: 'E-1',
      first_name: 'Thabo',
      last_name: 'Mokoena',
      date_engaged: '2026-02-01',
      position_id: await insert(db, 'hr_positions', skilled),
    })
  })

  it('shows reports what the form wrote under other names', async () => {
    const columns = 'select status, is_active, start_date, occupational_level from hr_employees where id = $1'
    // None of these four columns was in the insert. The start date repeats `date_engaged`, and the
    // level comes from the position, where 'skilled' has to be read as 'skilled_technical'.
    expect((await db.query(columns, [employee])).rows).toEqual([
      {
        status: 'active',
        is_active: true,
        start_date: '2026-02-01',
        occupational_level: 'skilled_technical',
      },
    ])
    await db.query(`update hr_employees set employment_status = 'terminated' where id = $1`, [employee])
    expect(await value(db, 'select is_active from hr_employees where id = $1', employee)).toBe(false)
    // Only the position changes here, so the employee's level has to follow a write to another
    // table. 'unskilled' comes through under the same word.
    await db.query(`update hr_positions set occupational_level = 'unskilled'`)
    expect(await value(db, 'select occupational_level from hr_employees where id = $1', employee)).toBe(
      'unskilled',
    )
  })

  it('takes approved leave off the cycle in which it starts, and gives it back when it is cancelled', async () => {
    const annual = { tenant_id: tenant, code: 'ANNUAL', name: 'Annual leave', category: 'annual' }
    const leave = {
      tenant_id: tenant,
      employee_id: employee,
      leave_type_id: await insert(db, 'hr_leave_types', annual),
    }
    // Two cycles, so that a request across the new year could fall into either of them.
    for (const year of [2025, 2026]) {
      const cycle = { cycle_start_date: `${year}-01-01`, cycle_end_date: `${year}-12-31`, accrued_days: 15 }
      await insert(db, 'hr_leave_balances', { ...leave, ...cycle })
    }
    // Two of the four days lie in each year, yet all four belong to the 2025 cycle because the
    // leave starts there: 15 - 4 = 11, and 2026 keeps its 15.
    const days = { start_date: '2025-12-30', end_date: '2026-01-02', total_days: 4 }
    const request = await insert(db, 'hr_leave_requests', { ...leave, ...days })
    // Sets the status and returns all balances, oldest cycle first, so the first number is that of
    // 2025.
    const decide = async (status: string) => {
      await db.query('update hr_leave_requests set status = $2 where id = $1', [request, status])
      const { rows } = await db.query('select balance_days from hr_leave_balances order by cycle_start_date')
      return rows.map((row) => row.balance_days)
    }
    expect(await decide('approved')).toEqual([11, 15])
    // A second press of Approve must not take the days twice.
    expect(await decide('approved')).toEqual([11, 15])
    expect(await decide('cancelled')).toEqual([15, 15])
    // The employee's own row shows the 15 of one cycle, not the 30 that both add up to.
    expect(await value(db, 'select annual_leave_balance from hr_employees')).toBe(15)
  })

  it('hides all but the end of a bank account, and pays into one account only', async () => {
    const account = { tenant_id: tenant, employee_id: employee, account_number: '62012345678' }
    await insert(db, 'hr_banking_details', account)
    // Eleven digits become seven stars and the last four digits.
    expect(await value(db, 'select account_number_masked from hr_banking_details')).toBe('*******5678')
    // 23505 is PostgreSQL's unique violation.
    await expect(insert(db, 'hr_banking_details', account)).rejects.toMatchObject({ code: '23505' })
  })
})

it('makes every new company a debtor with a code of its own', async () => {
  await insert(db, 'customers', { name: 'Second company' })
  // The codes have a fixed width, so sorting them as text also sorts them by number. A customer
  // added by an earlier test would shift them.
  const codes = await db.query('select debtor_code from debtor_billing_profiles order by debtor_code')
  expect(codes.rows).toEqual([{ debtor_code: 'DEB-000001' }, { debtor_code: 'DEB-000002' }])
})

it('tells everybody with an account of a release, once', async () => {
  const reader = await insert(db, 'profiles', { full_name: 'Thabo Mokoena' })
  // The same id in `auth.users` is what makes this profile an account. Nomsa gets a profile alone
  // and must not be told.
  await db.query('insert into auth.users (id) values ($1)', [reader])
  await insert(db, 'profiles', { full_name: 'Nomsa, who only has a code for the till' })
  const release = await insert(db, 'releases', { version: '1.1', title: 'Faster', summary: 'Faster tills' })
  const told = async () => (await db.query('select user_id, body from notifications')).rows
  const publish = (is_published: boolean) =>
    db.query('update releases set is_published = $2 where id = $1', [release, is_published])
  expect(await told()).toEqual([])
  await publish(true)
  expect(await told()).toEqual([{ user_id: reader, body: 'Faster tills' }])
  expect(await value(db, 'select published_at from releases')).not.toBeNull()
  // The release is already published, so this update repeats `true` without a change. Neither it
  // nor withdrawing and publishing again may tell the reader twice.
  await db.query(`update releases set title = 'Much faster', is_published = true where id = $1`, [release])
  await publish(false)
  await publish(true)
  expect(await told()).toHaveLength(1)
  // Published from the start, this release never goes through an update, so the insert itself has
  // to tell the reader: 1 + 1 = 2.
  await insert(db, 'releases', { version: '1.2', title: 'New', summary: 'New', is_published: true })
  expect(await told()).toHaveLength(2)
})

it('keeps audit records as they were written, and lets their company go', async () => {
  const gone = await insert(db, 'customers', { name: 'Leaving' })
  const user_id = await insert(db, 'profiles', { full_name: 'Sipho Nkosi' })
  await insert(db, 'onboarding_completion_audit', { tenant_id: gone, user_id, action: 'finished' })
  await insert(db, 'security_audit_log', { tenant_id: gone, action_type: 'void_sale' })
  for (const change of [
    'delete from security_audit_log',
    `update onboarding_completion_audit set action = 'x'`,
  ]) {
    // 42501 is PostgreSQL's code for insufficient privilege.
    await expect(db.query(change)).rejects.toMatchObject({ code: '42501' })
  }
  // The company can go although its audit rows refuse changes by hand: the row stays, loses only
  // its `tenant_id`, and keeps the person and the action.
  await db.query('delete from customers where id = $1', [gone])
  expect((await db.query('select tenant_id, user_id, action from onboarding_completion_audit')).rows).toEqual(
    [{ tenant_id: null, user_id, action: 'finished' }],
  )
})

it('takes only so much from visitors who answer about cookies', async () => {
  // Each answer is a transaction of its own that takes on the visitor's identity before it writes,
  // so the insert is judged by a visitor's rights and a refused one leaves no rows to count.
  const answer = (columns: string, values: string) =>
    db.transaction(async (sql) => {
      await actAs(sql, ANONYMOUS)
      await sql.query(`insert into cookie_consent_log (${columns}) ${values}`)
    })
  await expect(answer('session_id', `values (repeat('x', 9000000))`)).rejects.toMatchObject({ code: '23514' })
  // All at once, and dated back: the count must not be led astray.
  const many = (count: number) => `select '2020-01-01' from generate_series(1, ${count})`
  // 61 rows in one statement are refused and 60 pass, after which a single one is too many. The
  // rows of the running statement therefore count, and so do those dated 2020.
  await expect(answer('created_at', many(61))).rejects.toMatchObject({ code: 'PT429' })
  await answer('created_at', many(60))
  await expect(answer('created_at', many(1))).rejects.toMatchObject({ code: 'PT429' })
})
