/*
 * Checks how far a person's rights over other people reach: whom he administers, which permissions
 * and roles he can hand on, and whose papers and accounts he sees or changes. beforeAll adds five
 * people of different rank and place to those of openCompanies, and all tests share that database.
 * Questions run inside `undone`, mostly after actAs has taken on the person, so even replaced
 * functions and newly hired people are gone afterwards. Expected lists often hinge on the
 * difference between a right at one branch and one for the whole company, which is a null branch.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Database, Sql } from '../db/database'
import { actAs, type Caller } from '../identity'
import {
  BRANCH,
  BRANCH_MANAGER,
  CASHIER,
  COMPANY,
  id,
  NEIGHBOUR,
  NEIGHBOUR_BRANCH,
  NEIGHBOUR_COMPANY,
  OPERATOR,
  OTHER_BRANCH,
  OTHER_CASHIER,
  OWNER,
  openCompanies,
  signedIn,
  undone,
} from './fixtures'

const FRANCHISEE = id(31)
const REGION = id(32)
const SUPERVISOR = id(33)
const PARTNER = id(34)
const BOOKKEEPER = id(35)

let db: Database
// The pairs of role and permission are chosen to differ: the supervisor holds manage_users with a
// low role, the partner has a high role at one branch only, and the bookkeeper works for the whole
// company but holds manage_users at the second branch alone. `grant` is a const further down,
// which works because this callback runs after the module has been read.
beforeAll(async () => {
  db = await openCompanies()
  await hire(db, FRANCHISEE, 'franchisee_admin', BRANCH)
  await hire(db, REGION, 'regional_manager', null)
  await hire(db, SUPERVISOR, 'branch_user', BRANCH)
  await hire(db, PARTNER, 'customer_admin', BRANCH)
  await hire(db, BOOKKEEPER, 'finance_manager', null)
  await grant(db, BRANCH_MANAGER, 'manage_users', BRANCH)
  await grant(db, BRANCH_MANAGER, 'void_transactions', BRANCH)
  await grant(db, REGION, 'manage_users', null)
  await grant(db, SUPERVISOR, 'manage_users', BRANCH)
  await grant(db, BOOKKEEPER, 'manage_users', OTHER_BRANCH)
})
afterAll(() => db.close())

/**
 * Takes any Sql, so it serves beforeAll with the database itself and a test with its transaction.
 * The profile comes first, as role and assignment name its id.
 */
async function hire(sql: Sql, person: string, role: string, branch: string | null) {
  await sql.query('insert into profiles (id, email) values ($1, $2)', [person, `${person}@example.com`])
  await sql.query('insert into user_roles (user_id, role) values ($1, $2)', [person, role])
  await assign(sql, person, COMPANY, branch)
}
const assign = (sql: Sql, person: string, company: string, branch: string | null) =>
  sql.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
    person,
    company,
    branch,
  ])
const grant = (sql: Sql, person: string, permission: string, branch: string | null) =>
  sql.query(
    'insert into user_permissions (user_id, permission, customer_id, branch_id) values ($1, $2, $3, $4)',
    [person, permission, COMPANY, branch],
  )

/**
 * The question is one SQL expression, not a whole statement; without a `from` it gives exactly one
 * row. T is taken on trust from the call. An error in the query isn't caught here and fails the
 * test.
 */
const ask = <T>(person: string, question: string) =>
  undone(db, async (sql) => {
    await actAs(sql, signedIn(person))
    return (await sql.query<{ answer: T }>(`select ${question} as answer`)).rows[0]!.answer
  })

test('lets people administer only those below them who work nowhere else', async () => {
  const everybody = [
    CASHIER,
    OWNER,
    BRANCH_MANAGER,
    OTHER_CASHIER,
    FRANCHISEE,
    REGION,
    SUPERVISOR,
    PARTNER,
    BOOKKEEPER,
  ]
  // Rank and place both have to fit. The regional manager works for the whole company, yet the
  // owner, the franchisee and the partner are missing from his list; the partner stands high
  // enough for the other cashier, who works at a branch that isn't his. Only the owner and the
  // neighbour find themselves in their own lists.
  const cases: [string, string, string[]][] = [
    ['the owner', OWNER, everybody],
    // A stranger to the company's other branches, whatever his role.
    ['an administrator of one branch', PARTNER, [CASHIER, BRANCH_MANAGER, FRANCHISEE, SUPERVISOR]],
    ['a franchisee', FRANCHISEE, [CASHIER, BRANCH_MANAGER, SUPERVISOR]],
    [
      'a regional manager with the right',
      REGION,
      [CASHIER, BRANCH_MANAGER, OTHER_CASHIER, SUPERVISOR, BOOKKEEPER],
    ],
    ['a branch manager with the right', BRANCH_MANAGER, [CASHIER, SUPERVISOR]],
    ['a head office manager with the right at one branch', BOOKKEEPER, [OTHER_CASHIER]],
    ['a cashier with the right', SUPERVISOR, []],
    ['a cashier', CASHIER, []],
    ['the neighbour', NEIGHBOUR, [NEIGHBOUR]],
  ]
  // Both sides are sorted because the order of the answer doesn't matter. The expected list is
  // copied first, as sort would otherwise rearrange `everybody` itself.
  for (const [who, person, people] of cases)
    expect((await ask<string[]>(person, 'access.people()')).sort(), who).toEqual([...people].sort())
  expect(await ask(OPERATOR, `access.administers('${OWNER}')`)).toBe(true)
})

test('lets nobody give what he does not hold there himself', async () => {
  // Writes the last two arguments of may_give: place(COMPANY) gives the company's quoted id and
  // null, which asks about the whole company, and place(null) gives 'null, null', which only the
  // operator may use here.
  const place = (company: string | null, branch?: string) =>
    [company, branch].map((name) => (name ? `'${name}'` : 'null')).join(', ')
  // The branch has to belong to the company it is named with, so the owner fails with the
  // neighbour's branch. The manager can pass on void_transactions where beforeAll gave it to him,
  // but not for the whole company, which would be more than he holds.
  const cases: [string, string, string, boolean][] = [
    [OWNER, 'pay_staff', place(COMPANY), true],
    [OWNER, 'pay_staff', place(NEIGHBOUR_COMPANY), false],
    [OWNER, 'pay_staff', place(COMPANY, NEIGHBOUR_BRANCH), false],
    [OWNER, 'pay_staff', place(null), false],
    [OPERATOR, 'pay_staff', place(null), true],
    [FRANCHISEE, 'pay_staff', place(COMPANY, BRANCH), true],
    [FRANCHISEE, 'pay_staff', place(COMPANY, OTHER_BRANCH), false],
    [FRANCHISEE, 'pay_staff', place(COMPANY), false],
    [BRANCH_MANAGER, 'void_transactions', place(COMPANY, BRANCH), true],
    [BRANCH_MANAGER, 'void_transactions', place(COMPANY), false],
    [BRANCH_MANAGER, 'pay_staff', place(COMPANY, BRANCH), false],
  ]
  for (const [person, permission, where, may] of cases)
    expect(
      await ask(person, `access.may_give('${permission}', ${where})`),
      `${person} ${permission} ${where}`,
    ).toBe(may)

  // Ordered from the highest role down, since the expectations below cut off its beginning:
  // slice(4) leaves the regional manager with 'branch_manager' and 'waiter'.
  const roles = [
    'super_admin',
    'customer_admin',
    'franchisee_admin',
    'regional_manager',
    'branch_manager',
    'waiter',
  ]
  // Promise.all keeps the order of `roles` whichever answer comes first, so the result can be
  // compared with a slice of it.
  const given = async (person: string) =>
    (
      await Promise.all(
        roles.map(async (role) => [role, await ask(person, `access.may_appoint('${role}')`)] as const),
      )
    )
      .filter(([, may]) => may)
      .map(([role]) => role)
  expect(await given(OPERATOR)).toEqual(roles)
  expect(await given(OWNER)).toEqual(roles.slice(1))
  expect(await given(PARTNER)).toEqual(roles.slice(2))
  expect(await given(REGION)).toEqual(roles.slice(4))
  expect(await given(CASHIER)).toEqual([])
})

// He would else change the VAT number and the prices of stores that aren't his.
test('leaves what all branches share to those who work for all of them', async () => {
  // An error and an update that finds no row both count as 0, for either way nothing was changed.
  // That the owner gets 1 from each statement proves that the statement itself works, and that the
  // 0 of the others comes from their rights.
  const change = (person: string, statement: string) =>
    undone(db, async (sql) => {
      await actAs(sql, signedIn(person))
      return sql.query(statement).then(
        ({ affected }) => affected,
        () => 0,
      )
    })
  const addBranch = `insert into branches (customer_id, name, code) values ('${COMPANY}', 'Third', 'T3')`
  // Takes the branch as SQL text, so the caller writes either null or an id with its quotes.
  const hide = (branch: string) =>
    `insert into module_visibility_settings (tenant_id, branch_id, module_key, scope) values ('${COMPANY}', ${branch}, 'products', 'branch')`
  const cases = [
    [`update customers set vat_number = '4' where id = '${COMPANY}'`, 1, 0],
    [`insert into price_levels (tenant_id, name) values ('${COMPANY}', 'Mine')`, 1, 0],
    [addBranch, 1, 0],
    [hide('null'), 1, 0],
    [hide(`'${OTHER_BRANCH}'`), 1, 0],
    [hide(`'${BRANCH}'`), 1, 1],
    [`update branches set name = 'Renamed' where id = '${OTHER_BRANCH}'`, 1, 0],
    [`update branches set name = 'Renamed' where id = '${BRANCH}'`, 1, 1],
  ] as const
  for (const [statement, byOwner, byOthers] of cases) {
    expect(await change(OWNER, statement), statement).toBe(byOwner)
    for (const person of [FRANCHISEE, PARTNER])
      expect(await change(person, statement), statement).toBe(byOthers)
  }
})

// With the accounts that wages are paid into, the next pay run is money.
test('keeps the papers and pay of a branch to its managers, and from everybody his own and those of people above', async () => {
  const CLERK = id(36)
  // The place gives the paper's id, from id(400) for the owner to id(407) for 'elsewhere', and so
  // `order by id` returns the names in this order.
  const staff: [string, string | null, string | null][] = [
    ['owner', OWNER, null],
    ['region', REGION, null],
    ['franchisee', FRANCHISEE, BRANCH],
    ['manager', BRANCH_MANAGER, BRANCH],
    ['clerk', CLERK, BRANCH],
    ['cashier', CASHIER, BRANCH],
    ['cleaner', null, BRANCH],
    ['elsewhere', OTHER_CASHIER, OTHER_BRANCH],
  ]
  // Hires the clerk and writes all papers before actAs, while the row rules don't yet stand in the
  // way. Answers two strings: whose papers the person sees, and whose accounts he changes.
  const reachedBy = (person: string) =>
    undone(db, async (sql) => {
      await hire(sql, CLERK, 'branch_user', BRANCH)
      // This clerk may pay staff as well as manage them, which is why he reaches the accounts of
      // the cashier and the cleaner.
      for (const right of ['pay_staff', 'manage_staff']) await grant(sql, CLERK, right, BRANCH)
      for (const [at, [name, user, branch]] of staff.entries()) {
        const paper = id(400 + at)
        await sql.query(
          `insert into hr_employees (id, tenant_id, branch_id, user_id, employee_number, first_name, last_name)
           values ($1, $2, $3, $4, $5, $5, '')`,
          [paper, COMPANY, branch, user, name],
        )
        await sql.query(
          'insert into hr_banking_details (tenant_id, employee_id, account_holder) values ($1, $2, $3)',
          [COMPANY, paper, name],
        )
      }
      await actAs(sql, signedIn(person))
      const seen = await sql.query<{ name: string }>(
        'select first_name as name from hr_employees order by id',
      )
      // Has no `where` on purpose: the row rules alone pick the rows, and `returning` tells which.
      // PostgreSQL promises no order for them, so the names are put back into the order of `staff`
      // below.
      const paid = await sql.query<{ name: string }>(
        `update hr_banking_details set account_number = '9' returning account_holder as name`,
      )
      const order = staff.map(([name]) => name)
      const isPaid = new Set(paid.rows.map(({ name }) => name))
      return [seen.rows.map(({ name }) => name), order.filter((name) => isPaid.has(name))].map((names) =>
        names.join(' '),
      )
    })
  const all = staff.map(([name]) => name).join(' ')
  // Seeing reaches further than changing. The manager sees his own papers but can't change the
  // account his wages go to, and the regional manager sees the owner and the franchisee without
  // being able to touch their accounts.
  const cases: [string, sees: string, changes: string][] = [
    [OWNER, all, all],
    [REGION, all, 'manager clerk cashier cleaner elsewhere'],
    [FRANCHISEE, 'franchisee manager clerk cashier cleaner', 'manager clerk cashier cleaner'],
    [BRANCH_MANAGER, 'manager clerk cashier cleaner', 'clerk cashier cleaner'],
    [CLERK, 'clerk cashier cleaner', 'cashier cleaner'],
    [CASHIER, 'cashier', ''],
  ]
  for (const [person, ...reached] of cases) expect(await reachedBy(person), person).toEqual(reached)
})

test('lets no manager make a record with a salary his own', async () => {
  // The way round in two steps: a record with a salary that belongs to nobody, which is then
  // linked to its maker. `undone` passes on any error but its own, so the refusal arrives at the
  // expectation below.
  const link = undone(db, async (sql) => {
    await actAs(sql, signedIn(BRANCH_MANAGER))
    await sql.query(
      `insert into hr_employees (tenant_id, branch_id, employee_number, first_name, last_name, basic_salary)
       values ($1, $2, 'E9', 'Nobody', 'Else', 99999)`,
      [COMPANY, BRANCH],
    )
    return sql.query(`update hr_employees set user_id = $1 where employee_number = 'E9'`, [BRANCH_MANAGER])
  })
  await expect(link).rejects.toThrow('permission denied')
})

test('lets nobody but the operator link a person to a second company', async () => {
  // Sets only the claims and leaves the role alone, so the refusal can't come from the row rules
  // of a signed-in user. With null there are no claims at all, and the link is refused just the
  // same. The owner already has his assignment to the first company from openCompanies.
  const link = (caller: Caller | null) =>
    undone(db, async (sql) => {
      // Server functions pass the row rules, and the database still knows for whom they act.
      if (caller)
        await sql.query(`select set_config('request.jwt.claims', $1, true)`, [JSON.stringify(caller.claims)])
      return (await assign(sql, OWNER, NEIGHBOUR_COMPANY, NEIGHBOUR_BRANCH)).affected
    })
  for (const caller of [signedIn(NEIGHBOUR), null])
    await expect(link(caller)).rejects.toThrow('works for another company')
  expect(await link(signedIn(OPERATOR))).toBe(1)
})

test('has_permission tells nobody about people whom he does not work with', async () => {
  // The person named is the one asked about, and the one who asks is whoever `ask` signs in. False
  // can therefore also mean that the asker isn't told: the owner holds the permission, as the
  // cashier's answer shows, but the neighbour gets false.
  const holds = (person: string) => `has_permission('${person}', 'manage_finance')`
  expect(await ask(CASHIER, holds(OWNER))).toBe(true)
  expect(await ask(NEIGHBOUR, holds(OWNER))).toBe(false)
  // An administrator of one branch is that there alone.
  const at = (branch: string) => `has_permission('${PARTNER}', 'manage_finance', '${COMPANY}', '${branch}')`
  expect([await ask(OWNER, at(BRANCH)), await ask(OWNER, at(OTHER_BRANCH))]).toEqual([true, false])
})

test('reads phones to the operator without a list of everybody, which grows with the platform', async () => {
  // access.people is replaced by one that raises an error, so reading the phone fails as soon as
  // anything calls it. This happens before actAs, because a signed-in user may not replace
  // functions. PostgreSQL rolls back definitions too, which brings the real function back.
  const phones = await undone(db, async (sql) => {
    await sql.query(`update profiles set phone = '+27820000001' where id = $1`, [CASHIER])
    await sql.exec(`create or replace function access.people() returns uuid[] language plpgsql stable as
      $$ begin raise exception 'everybody was listed'; end $$`)
    await actAs(sql, signedIn(OPERATOR))
    return (await sql.query<{ phone: string }>('select phone from profiles where id = $1', [CASHIER])).rows
  })
  expect(phones).toEqual([{ phone: '+27820000001' }])
})
