/*
 * Checks the log that the database keeps in admin_actions when roles, permissions, branches and
 * companies change. The tests only run SQL on those tables and never write an entry themselves.
 * Most go through entriesAfter, which sets who is acting, does the work, may switch to a reader,
 * and returns the entries that this reader can see. The database is opened once, and the work of
 * each test runs inside undone.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  BRANCH,
  BRANCH_MANAGER,
  CASHIER,
  COMPANY,
  OPERATOR,
  OWNER,
  openCompanies,
  signedIn,
  undone,
} from '../access/fixtures'
import type { Database, Sql } from '../db/database'
import { actAs } from '../identity'

let db: Database
beforeAll(async () => {
  db = await openCompanies()
})
afterAll(() => db.close())

/**
 * The details arrive as JSON text and are parsed before they are compared. The ids can be null, as
 * for a company that has been deleted.
 */
interface Entry {
  action_type: string
  customer_id: string | null
  branch_id: string | null
  actor: string | null
  details: string
}

/** Acts as server functions do: with all rights, in somebody's name. */
const actInNameOf = (sql: Sql, person: string | null) =>
  sql.query(`select set_config('request.jwt.claims', $1, true)`, [
    JSON.stringify(person ? { sub: person, role: 'service_role' } : {}),
  ])

/**
 * A person of null stands for work that nobody did. Entries come back ordered by action and then
 * by details, so expected lists must follow that order.
 */
const entriesAfter = (work: string, person: string | null = OWNER, reader?: string) =>
  undone(db, async (sql) => {
    // The claims last only until the transaction ends, so the work has to run on this same
    // connection and after this call.
    await actInNameOf(sql, person)
    await sql.exec(work)
    // The switch comes after the work, so that the reader's rights limit only what is read, not
    // what could be changed.
    if (reader) await actAs(sql, signedIn(reader))
    const { rows } = await sql.query<Entry>(
      'select action_type, customer_id, branch_id, actor, details from admin_actions order by action_type, details',
    )
    return rows.map((row) => ({ ...row, details: JSON.parse(row.details) }))
  })

const cashier = 'cashier 21'

// Several changes to one person can make a single entry: two permissions inserted together give
// one entry with both names sorted. One insert can also make two, since a new branch with code D
// brings its terminal D-T1 along.
it.each<[string, string, Partial<Entry>[], object[]]>([
  [
    'a promotion',
    `update profiles set branch_id = '${BRANCH}' where id = '${CASHIER}';
     update user_roles set role = 'branch_manager' where user_id = '${CASHIER}'`,
    [{ action_type: 'admin_user_role_changed', customer_id: COMPANY, branch_id: BRANCH }],
    [{ name: cashier, was: 'cashier', role: 'branch_manager' }],
  ],
  [
    'rights given in one go',
    `insert into user_permissions (user_id, permission, customer_id, branch_id) values
       ('${CASHIER}', 'void_transactions', '${COMPANY}', '${BRANCH}'),
       ('${CASHIER}', 'change_qty', '${COMPANY}', '${BRANCH}')`,
    [{ action_type: 'admin_user_permissions_changed', customer_id: COMPANY, branch_id: BRANCH }],
    [{ name: cashier, given: ['change_qty', 'void_transactions'] }],
  ],
  [
    'a dismissal',
    `delete from user_assignments where user_id = '${CASHIER}'; delete from user_roles where user_id = '${CASHIER}'`,
    [{ action_type: 'admin_user_branch_access_changed' }, { action_type: 'admin_user_deleted' }],
    [
      { name: cashier, taken: ['Main'] },
      { name: cashier, was: 'cashier' },
    ],
  ],
  [
    'a new branch with its terminal',
    `insert into branches (customer_id, name, code) values ('${COMPANY}', 'Third', 'D')`,
    [
      { action_type: 'admin_branch_created', customer_id: COMPANY },
      { action_type: 'admin_terminal_created', customer_id: COMPANY },
    ],
    [{ name: 'Third', code: 'D' }, { name: 'D-T1' }],
  ],
])('notes %s, with who did it', async (_name, work, entries, details) => {
  const found = await entriesAfter(work)
  // Comparing arrays this way also compares their length, so an unexpected extra entry fails the
  // test.
  expect(found).toMatchObject(entries.map((entry) => ({ ...entry, actor: 'customer_admin 22' })))
  expect(found.map((entry) => entry.details)).toEqual(details)
})

// Removing a role without a person in the claims leaves no entry, and neither does setting a role
// to the value it already has.
it('notes nothing that is nobody’s act, and no right that stayed as it was', async () => {
  expect(await entriesAfter(`delete from user_roles where user_id = '${CASHIER}'`, null)).toEqual([])
  expect(await entriesAfter(`update user_roles set role = role where user_id = '${CASHIER}'`)).toEqual([])
})

it('says of a deleted company only that, and lets it go', async () => {
  const newCompany = `insert into customers (id, name) values ('${BRANCH}', 'Short-lived');
    insert into user_permissions (user_id, permission, customer_id)
      values ('${OPERATOR}', 'change_qty', '${BRANCH}')`
  const found = await undone(db, async (sql) => {
    // The company is made before anyone is named as acting, so its creation and the permission
    // leave no entries to confuse the result.
    await sql.exec(newCompany)
    await actInNameOf(sql, OPERATOR)
    await sql.exec(`delete from customers where id = '${BRANCH}'`)
    return (await sql.query('select action_type, customer_id, details from admin_actions')).rows
  })
  // The permission that goes with the company is not noted separately. The entry cannot point at a
  // company that is gone, so customer_id is null and the name survives only in the details.
  expect(found).toEqual([
    { action_type: 'admin_customer_deleted', customer_id: null, details: '{"name": "Short-lived"}' },
  ])
})

it('is read by managers, each for his own branch', async () => {
  // Makes two entries in different branches: the role change, which the manager of the cashier's
  // branch can read, and a permission in the branch Second, which he cannot. The owner sees both,
  // the cashier neither.
  const rename = `update user_roles set role = 'waiter' where user_id = '${CASHIER}';
    insert into user_permissions (user_id, permission, customer_id, branch_id)
    select '${CASHIER}', 'change_qty', customer_id, id from branches where name = 'Second'`
  const readBy = async (reader: string) =>
    (await entriesAfter(rename, OWNER, reader)).map(({ action_type }) => action_type)
  expect(await readBy(OWNER)).toHaveLength(2)
  expect(await readBy(BRANCH_MANAGER)).toEqual(['admin_user_role_changed'])
  expect(await readBy(CASHIER)).toEqual([])
})
