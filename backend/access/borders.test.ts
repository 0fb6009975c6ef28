import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Database, Sql } from '../db/database'
import { SERVER } from '../identity'
import {
  COMPANY,
  fillTables,
  id,
  insertOf,
  NEIGHBOUR,
  OTHER_BRANCH,
  openCompanies,
  signedIn,
  tryAll,
  undone,
} from './fixtures'

let db: Database
beforeAll(async () => {
  db = await openCompanies()
})
afterAll(() => db.close())

/** Somebody who works at the second branch alone. */
async function hire(sql: Sql, role: string) {
  const person = id(90)
  await sql.query(`insert into profiles (id, email) values ($1, 'second@example.com')`, [person])
  await sql.query('insert into user_roles (user_id, role) values ($1, $2)', [person, role])
  await sql.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
    person,
    COMPANY,
    OTHER_BRANCH,
  ])
  return signedIn(person)
}

/** The same row once more. One table knows a single row, called "true". */
const another = (row: Record<string, unknown>) => (typeof row.id === 'string' ? { ...row, id: id(99) } : row)

/** A part goes with its whole, and so do the rights on it. */
const PARTS = `
  select part.relname as part, whole.relname as whole
  from pg_constraint key join pg_class part on part.oid = conrelid join pg_class whole on whole.oid = confrelid
  where contype = 'f' and confdeltype = 'c'`

/** The branch of such a row is only where it began: all go on with it, and know each other by name. */
const SHARED = [
  ...['fin_customers', 'fin_suppliers', 'patrons', 'patron_accounts', 'refund_vouchers'],
  ...['voucher_redemptions', 'stock_units', 'stock_batches', 'profiles', 'user_assignments'],
]

test.each(['cashier', 'branch_manager', 'franchisee_admin'])(
  'keeps the %s of one branch from every row of another, and from the lines of its documents',
  async (role) => {
    await undone(db, async (sql) => {
      const person = await hire(sql, role)
      const { tries, filled } = await fillTables(sql)
      const outcomes = await tryAll(
        sql,
        person,
        tries.map(({ statement }) => statement),
      )
      const reached = new Set<string>()
      const wrong: string[] = []
      for (const [at, { entry, command }] of tries.entries()) {
        if (outcomes[at] === false) continue
        reached.add(`${command} ${entry.table}`)
        const { row } = filled.find(({ table }) => table === entry.table)!
        const isOfBranch = 'branch_id' in row || 'store_id' in row
        const isOpen = entry[command].some(({ level }) => level === 'anon')
        if (isOfBranch && !isOpen) wrong.push(`${command} ${entry.table}`)
      }
      for (const { part, whole } of (await sql.query<{ part: string; whole: string }>(PARTS)).rows) {
        const isHidden = tries.some(({ entry }) => entry.table === whole) && !reached.has(`select ${whole}`)
        if (isHidden && reached.has(`select ${part}`)) wrong.push(`select ${part} without its ${whole}`)
      }
      expect(wrong.filter((line) => !SHARED.includes(line.split(' ')[1]!))).toEqual([])
    })
  },
)

// Triggers that run before a row is written run before the row rules as well: what they say reaches anybody.
test('tells nobody by its refusals what other companies have', async () => {
  const talkative = await db.query(`
    select proname as name from pg_proc
    where prosecdef and prosrc like '%raise exception%' and prosrc not like '%access.%'
      and exists (select from pg_trigger where tgfoid = pg_proc.oid and tgtype & 2 = 2)`)
  expect(talkative.rows).toEqual([])

  await undone(db, async (sql) => {
    const { filled } = await fillTables(sql)
    await sql.exec('set local session_replication_role = origin')
    const copies = filled.map(({ home, row }) => insertOf(home, another(row)))
    const outcomes = await tryAll(sql, signedIn(NEIGHBOUR), copies)
    const said = filled.map(({ table }, at) => `${table}: ${outcomes[at]}`)
    expect(said.filter((_, at) => typeof outcomes[at] === 'string')).toEqual([])
  })
})

/** What Postgres takes for such a value, and no program can read. */
const UNREADABLE: Record<string, string[]> = {
  numeric: ['NaN', '-1e999'],
  date: ['infinity', '20000-01-01'],
  'timestamp with time zone': ['-infinity', '20000-01-01'],
}

test('takes nothing for an amount or a time that is none', async () => {
  await undone(db, async (sql) => {
    const { filled } = await fillTables(sql)
    const tries = filled.flatMap(({ home, row, columns }) =>
      columns.flatMap(({ name, type }) =>
        (UNREADABLE[type] ?? []).map((value) => ({
          what: `${home}.${name} ${value}`,
          statement: insertOf(home, { ...another(row), [name]: value }),
        })),
      ),
    )
    const outcomes = await tryAll(
      sql,
      SERVER,
      tries.map(({ statement }) => statement),
    )
    const taken = tries.filter((_, at) => !/_finite|overflow/.test(String(outcomes[at])))
    expect(taken.map(({ what }) => what)).toEqual([])
  })
})
