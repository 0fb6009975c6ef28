/*
 * Asks the database, as one person after another, whose pay, papers and accounts he can read and
 * what he can change. One database serves all tests: beforeAll fills it with seven employees,
 * their accounts and three processed pay runs. Each question then runs inside `undone`, where
 * actAs first takes on the person and a rollback removes whatever was done. So no case sees the
 * changes of another, and a statement that succeeds leaves nothing behind for the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Database } from '../db/database'
import { actAs } from '../identity'
import {
  BRANCH,
  BRANCH_MANAGER,
  CASHIER,
  COMPANY,
  id,
  NEIGHBOUR,
  NEIGHBOUR_COMPANY,
  OTHER_BRANCH,
  OWNER,
  openCompanies,
  signedIn,
  undone,
} from './fixtures'

const LEADER = id(51)
/** Looks after people's papers, and pays nobody. */
const CLERK = id(52)

/**
 * The order counts: the place in the list gives the employee's id, the expected names are joined
 * in this order, and beforeAll inserts from top to bottom, so a leader has to stand before those
 * who report to him. A null user is an employee without an account, a null branch one who belongs
 * to no single branch.
 */
const STAFF: [name: string, user: string | null, branch: string | null, leader?: string][] = [
  ['owner', OWNER, null],
  ['manager', BRANCH_MANAGER, BRANCH],
  ['leader', LEADER, BRANCH, 'manager'],
  ['clerk', CLERK, BRANCH, 'manager'],
  ['waiter', CASHIER, BRANCH, 'leader'],
  ['cleaner', null, BRANCH],
  ['elsewhere', null, OTHER_BRANCH],
]
/**
 * 'waiter' is at place 4 and so gets id(604). A name that isn't in STAFF would give id(599), which
 * no employee has, and an update of it would reach 0 rows.
 */
const employee = (name: string) => id(600 + STAFF.findIndex(([known]) => known === name))

let db: Database
beforeAll(async () => {
  db = await openCompanies()
  // openCompanies brings only the people of PEOPLE, so these two get their rows here. Role and
  // branch are the same for both: what sets them apart is the permission that only the clerk gets
  // below, and the waiter who reports to the leader.
  for (const person of [LEADER, CLERK]) {
    await db.query('insert into profiles (id, email) values ($1, $2)', [person, `${person}@example.com`])
    await db.query(`insert into user_roles (user_id, role) values ($1, 'branch_user')`, [person])
    await db.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
      person,
      COMPANY,
      BRANCH,
    ])
  }
  await db.query(
    `insert into user_permissions (user_id, permission, customer_id, branch_id) values ($1, 'manage_staff', $2, $3)`,
    [CLERK, COMPANY, BRANCH],
  )
  await db.query('select seed_payroll_defaults($1)', [COMPANY])
  // Stays SQL text that is put into each call of create_pay_run. As a scalar subquery it may find
  // one row at most; PostgreSQL raises an error on a second.
  const frequency = `(select id from hr_pay_frequencies where code = 'monthly')`
  for (const [name, user, branch, leader] of STAFF) {
    // Salary, id number, race and e-mail are filled for everybody. When a query for `is not null`
    // misses a name, the row or the value was therefore kept from the reader, and isn't just
    // empty. $6 serves as number and as first name.
    await db.query(
      `insert into hr_employees (id, tenant_id, branch_id, user_id, reports_to_employee_id, employee_number, first_name,
         last_name, basic_salary, id_number, race, email)
       values ($1, $2, $3, $4, $5, $6, $6, '', 10000, '9001015009087', 'african', 'x@example.com')`,
      [employee(name), COMPANY, branch, user, leader ? employee(leader) : null, name],
    )
    await db.query(
      `insert into hr_banking_details (tenant_id, employee_id, account_holder, account_number) values ($1, $2, $3, '62001')`,
      [COMPANY, employee(name), name],
    )
  }
  // The place gives the id again: id(700) is the run without a branch, id(701) that of the main
  // branch, id(702) that of the second.
  for (const [at, branch] of [null, BRANCH, OTHER_BRANCH].entries()) {
    await db.query(`select create_pay_run($1, $2, $3, ${frequency}, '2027-01-01', '2027-01-25', '')`, [
      id(700 + at),
      COMPANY,
      branch,
    ])
    await db.query('select internal.process_pay_run($1)', [id(700 + at)])
  }
})
afterAll(() => db.close())

/**
 * Answers the names that the query finds for this person, in the order of STAFF and each once,
 * whatever order or repetition the rows have: rows for waiter, manager and waiter give 'manager
 * waiter'. Nothing found gives an empty string. The query has to call its column `name`.
 */
const namesOf = (person: string, query: string) =>
  undone(db, async (sql) => {
    await actAs(sql, signedIn(person))
    const { rows } = await sql.query<{ name: string }>(query)
    const names = rows.map(({ name }) => name)
    return STAFF.map(([name]) => name)
      .filter((name) => names.includes(name))
      .join(' ')
  })

test('shows pay to its owner and to who pays him, and to leaders and clerks what they work with', async () => {
  const all = STAFF.map(([name]) => name).join(' ')
  const store = 'manager leader clerk waiter cleaner'
  // Where `known` is longer than another list, the row is seen but that value in it is withheld:
  // the clerk finds four employees by their e-mail, yet only his own salary. The manager reads his
  // own salary but not his own account number.
  const cases: [string, Record<'known' | 'salary' | 'identity' | 'race' | 'slip' | 'account', string>][] = [
    [OWNER, { known: all, salary: all, identity: all, race: all, slip: all, account: all }],
    [
      BRANCH_MANAGER,
      {
        known: store,
        salary: store,
        identity: store,
        race: store,
        slip: store,
        account: 'leader clerk waiter cleaner',
      },
    ],
    [
      CLERK,
      {
        known: 'leader clerk waiter cleaner',
        salary: 'clerk',
        identity: 'leader clerk waiter cleaner',
        race: 'clerk',
        slip: 'clerk',
        account: '',
      },
    ],
    [
      LEADER,
      {
        known: 'leader waiter',
        salary: 'leader',
        identity: 'leader',
        race: 'leader',
        slip: 'leader',
        account: '',
      },
    ],
    [
      CASHIER,
      {
        known: 'waiter',
        salary: 'waiter',
        identity: 'waiter',
        race: 'waiter',
        slip: 'waiter',
        account: '',
      },
    ],
  ]
  // Ends with `where`, so that each question below only adds the column that must not be null.
  const employees = 'select employee_number as name from hr_employees where'
  for (const [person, expected] of cases) {
    expect(
      {
        known: await namesOf(person, `${employees} email is not null`),
        salary: await namesOf(person, `${employees} basic_salary is not null`),
        identity: await namesOf(person, `${employees} id_number is not null`),
        race: await namesOf(person, `${employees} race is not null`),
        slip: await namesOf(
          person,
          'select employee_number as name from hr_payslips join hr_employees as e on e.id = employee_id where net_pay > 0',
        ),
        account: await namesOf(
          person,
          'select account_holder as name from hr_banking_details where account_number is not null',
        ),
      },
      person,
    ).toEqual(expected)
  }
})

test('lets nobody pay himself, take over a record, or run the pay of others', async () => {
  /** How many rows it reached, or that it was refused. */
  const attempt = (person: string, statement: string) =>
    undone(db, async (sql) => {
      await actAs(sql, signedIn(person))
      // Counts through `returning 1`, so the statement may not have a returning clause of its own.
      // A row that the rules hide from an update raises no error and counts as 0, while a
      // forbidden column or a forbidden new row raises one and becomes 'refused'. Another error
      // comes back as its message, which matches no expected value and shows up in the failed
      // comparison.
      return sql.query(`with done as (${statement} returning 1) select count(*)::int as n from done`).then(
        ({ rows }) => (rows[0] as { n: number }).n,
        (error: Error) =>
          /permission denied|row-level security/.test(error.message) ? 'refused' : error.message,
      )
    })
  const change = (name: string, what: string) =>
    `update hr_employees set ${what} where id = '${employee(name)}'`
  const clocked = (person: string) =>
    `insert into staff_attendance (branch_id, user_id, clock_in, clock_out)
     values ('${BRANCH}', '${person}', '2027-01-04 06:00Z', '2027-01-04 21:00Z')`
  // The clerk shows the difference between 0 and 'refused': linking himself to the cleaner, whose
  // row he reaches, is refused, but the same change to the manager finds no row and gives 0.
  const cases: [string, string, number | 'refused'][] = [
    [BRANCH_MANAGER, change('waiter', 'basic_salary = 9000'), 1],
    [BRANCH_MANAGER, change('waiter', `employment_status = 'terminated'`), 1],
    [BRANCH_MANAGER, change('manager', 'basic_salary = 64000'), 'refused'],
    [BRANCH_MANAGER, change('cleaner', `user_id = '${BRANCH_MANAGER}'`), 'refused'],
    [CLERK, change('cleaner', `phone_mobile = '1'`), 1],
    [CLERK, change('cleaner', 'basic_salary = 9000'), 'refused'],
    [CLERK, change('cleaner', `user_id = '${CLERK}'`), 'refused'],
    // The payslips are sent there.
    [CLERK, change('cleaner', `email = 'clerk@example.com'`), 'refused'],
    [CLERK, change('manager', `user_id = '${CLERK}'`), 0],
    [LEADER, change('waiter', 'hourly_rate = 900'), 0],
    [OWNER, change('owner', 'basic_salary = 64000'), 1],
    [OWNER, `update hr_pay_runs set status = 'draft'`, 0],
    // Hours are pay, and a month of one day would pay a salary each day.
    [BRANCH_MANAGER, clocked(BRANCH_MANAGER), 'refused'],
    [BRANCH_MANAGER, clocked(CASHIER), 1],
    [
      BRANCH_MANAGER,
      `insert into hr_pay_periods (tenant_id, frequency_id, period_start, period_end)
       select '${COMPANY}', id, '2027-02-01', '2027-02-01' from hr_pay_frequencies where code = 'monthly'`,
      'refused',
    ],
    [OWNER, 'update hr_pay_frequencies set periods_per_year = 1', 0],
    [OWNER, 'update hr_payslips set net_pay = 1', 0],
    [
      BRANCH_MANAGER,
      `update hr_banking_details set account_number = '9' where employee_id = '${employee('manager')}'`,
      0,
    ],
  ]
  for (const [person, statement, expected] of cases)
    expect(await attempt(person, statement), `${person}: ${statement}`).toBe(expected)

  // Tells only whether the function could be called, and drops its result. The calls really run:
  // the manager cancels the store's run here, and it is back for the next question because of the
  // rollback.
  const ask = (person: string, question: string) =>
    undone(db, async (sql) => {
      await actAs(sql, signedIn(person))
      return sql.query(`select ${question}`).then(
        () => 'done',
        (error: Error) => (error.message.startsWith('permission denied') ? 'refused' : error.message),
      )
    })
  const [office, store, elsewhere] = [id(700), id(701), id(702)]
  // Rights at one branch reach neither the run of another branch nor the one without a branch, nor
  // the sums of the whole company. The owner gets those sums, but may not seed anything for the
  // neighbour.
  const questions: [string, string, string][] = [
    [BRANCH_MANAGER, `cancel_pay_run('${store}', false)`, 'done'],
    [BRANCH_MANAGER, `cancel_pay_run('${elsewhere}', false)`, 'refused'],
    [BRANCH_MANAGER, `post_pay_run_to_gl('${office}')`, 'refused'],
    [BRANCH_MANAGER, `payroll_sums('${COMPANY}', '2027-01-01', '2027-01-31')`, 'refused'],
    [OWNER, `payroll_sums('${COMPANY}', '2027-01-01', '2027-01-31')`, 'done'],
    [NEIGHBOUR, `payroll_sums('${COMPANY}', '2027-01-01', '2027-01-31')`, 'refused'],
    [OWNER, `hr_seed_default_leave_types('${NEIGHBOUR_COMPANY}')`, 'refused'],
    [CLERK, `cancel_pay_run('${store}', false)`, 'refused'],
    [
      CASHIER,
      `payslip_record((select id from hr_payslips where employee_id = '${employee('waiter')}'))`,
      'done',
    ],
  ]
  for (const [person, question, expected] of questions)
    expect(await ask(person, question), `${person}: ${question}`).toBe(expected)
})

test('leaves a trace of changed pay and accounts that tells no amount', async () => {
  // The notes have to be read inside the same transaction, since they vanish with the changes when
  // it is rolled back.
  const notes = await undone(db, async (sql) => {
    await actAs(sql, signedIn(BRANCH_MANAGER))
    await sql.query('update hr_employees set basic_salary = 12345 where id = $1', [employee('waiter')])
    await sql.query(`update hr_banking_details set account_number = '62009999' where employee_id = $1`, [
      employee('waiter'),
    ])
    // Gives up the manager's role before reading, or the row rules would decide which notes he
    // gets to see.
    await sql.exec('reset role')
    const { rows } = await sql.query<{ note: object }>(
      `select to_jsonb(audit_logs) as note from audit_logs where user_id = $1`,
      [BRANCH_MANAGER],
    )
    return rows.map(({ note }) => note)
  })
  // Exactly two notes, one for each update. Of '62009999' only the last four digits stay, as
  // '****9999'.
  expect(notes).toEqual([
    expect.objectContaining({ new_data: { employee: 'waiter ', changed: ['basic_salary'] } }),
    expect.objectContaining({ new_data: { employee: 'waiter ', bank: null, account: '****9999' } }),
  ])
  // objectContaining compares new_data alone. This searches the whole rows, which to_jsonb turned
  // into text with all their columns, for the new amount and the full number.
  expect(JSON.stringify(notes)).not.toMatch(/12345|62009999/)
})
