/*
 * Runs SQL as strangers, staff, owners, a neighbouring company and the operator, and compares what
 * they reach with the access list and with worked cases. The tests share one database, opened
 * before the first of them. `as` takes on a caller inside `undone`, so what a caller writes is
 * gone afterwards, while rows set up with `db.exec` outside it stay for the tests that follow;
 * that is why each test takes ids from a range of its own. The first two tests fill the tables
 * through the fixtures instead and hand whole lists of statements to `tryAll`, whose outcomes they
 * compare with the expected ones.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Database, Sql } from '../db/database'
import { ANONYMOUS, actAs, type Caller, SERVER } from '../identity'
import {
  allowCopies,
  BRANCH,
  BRANCH_MANAGER,
  CASHIER,
  COMPANY,
  fillTables,
  id,
  insertOf,
  NEIGHBOUR,
  NEIGHBOUR_BRANCH,
  NEIGHBOUR_COMPANY,
  OPEN_PATH,
  OPERATOR,
  OTHER_BRANCH,
  OTHER_CASHIER,
  OWNER,
  openCompanies,
  PEOPLE,
  signedIn,
  tryAll,
  undone,
} from './fixtures'
import { readAccessList } from './list'

let db: Database
beforeAll(async () => {
  db = await openCompanies()
})
afterAll(() => db.close())

/** Runs as somebody and undoes it. */
function as<T>(caller: Caller | string, work: (query: Sql['query']) => Promise<T>): Promise<T> {
  // One call of `as` does not see what another one wrote, so steps that build on each other have
  // to share a single `work`. The arrow calls `query` on `sql` itself, so the method keeps its
  // receiver when `work` uses it as a bare function.
  return undone(db, async (sql) => {
    await actAs(sql, typeof caller === 'string' ? signedIn(caller) : caller)
    return work((text, params) => sql.query(text, params))
  })
}

test('lets nobody do more or less with a table than the list says', async () => {
  const entries = readAccessList()
  const { rows: relations } = await db.query<{ name: string }>(
    `select relname as name from pg_class where relkind in ('r', 'v') and relnamespace = 'public'::regnamespace`,
  )
  // The comparison goes both ways: a table or view in the public schema that the list lacks fails
  // here, and so does an entry whose table is gone or stands in the list twice.
  expect(entries.map(({ table }) => table).sort()).toEqual(relations.map(({ name }) => name).sort())

  // The levels are what each caller holds towards the filled rows, not towards his own company.
  // The neighbour's administrator is therefore no more than `anon` here, whatever he may do at
  // home.
  const actors: [string, Caller, levels: string[]][] = [
    ['a stranger', ANONYMOUS, ['anon']],
    ["the neighbour's administrator", signedIn(NEIGHBOUR), ['anon']],
    ['the cashier', signedIn(CASHIER), ['anon', 'member', 'self', 'arriving']],
    ['the owner', signedIn(OWNER), ['anon', 'member', 'manager', 'office', 'admin']],
    ['the operator', signedIn(OPERATOR), ['operator']],
  ]
  const wrong: string[] = []
  await undone(db, async (sql) => {
    const { tries, metFor } = await fillTables(sql)
    for (const [who, caller, levels] of actors) {
      // Some rules hold only under a condition. `met` has the conditions this caller fulfils, each
      // keyed by table name and condition text run together, which is how the lookup below builds
      // its key.
      const met = await metFor(caller)
      const outcomes = await tryAll(
        sql,
        caller,
        tries.map(({ statement }) => statement),
      )
      for (const [at, { entry, command }] of tries.entries()) {
        // On an open path anybody signed in counts as a member. The neighbour, with nothing but
        // `anon` in his levels, is so expected to succeed where such an entry names `member`,
        // while the stranger is not, because his role is not `authenticated`.
        const isOpen = OPEN_PATH.test(entry.paths.join()) && caller.role === 'authenticated'
        const isNamed = entry[command].some(
          ({ level, condition }) =>
            (levels.includes(level) || (isOpen && level === 'member')) &&
            (!condition || met.has(entry.table + condition)),
        )
        // The operator may do everything unless the command names the level `operator`. Then the
        // general permission falls away and that rule decides through `isNamed`, with its
        // condition if it has one.
        const isLimited = entry[command].some(({ level }) => level === 'operator')
        const may = isNamed || (caller.userId === OPERATOR && !isLimited)
        const did = outcomes[at]
        // An outcome can also be the text of an error. Text equals neither true nor false, so a
        // statement that broke for another reason is reported with its message instead of passing
        // as a refusal.
        if (did !== may)
          wrong.push(`${who} ${may ? 'may' : 'may not'} ${command} ${entry.table}, but: ${did}`)
      }
    }
  })
  expect(wrong).toEqual([])
})

/** The same row of another company, for the same people. */
const nextDoor = <T>(row: T): T =>
  JSON.parse(
    JSON.stringify(row).replace(/"[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}"/g, (id) =>
      id === `"${CASHIER}"` ? id : `"ffffffff${id.slice(9)}`,
    ),
  )

test('lets nobody name the rows of another company in his own', async () => {
  const entries = new Map(readAccessList().map((entry) => [entry.table, entry]))
  // Tells whether a reference leads to something that belongs to one company. Tables whose first
  // path is `public` or `platform`, or contains an equals sign, are shared or reached in another
  // way, so naming their rows proves nothing here. A referenced table that is not in the list
  // makes this throw.
  const ownedByCompany = (home: string) => {
    const table = home.replace(/^\w+\./, '')
    return table !== 'profiles' && !/^(public|platform)$|=/.test(entries.get(table)!.paths[0]!)
  }
  await undone(db, async (sql) => {
    const { filled } = await fillTables(sql)
    await allowCopies(sql)
    // The neighbour's rows go in before anything is tried, so that the changed references lead to
    // rows that exist. In `nextDoor` the match includes its quotes: `slice(9)` drops the opening
    // quote and the first eight digits, so an id that began with 00000000 begins with ffffffff and
    // keeps the rest. The cashier's id stays as it is, which leaves him the same person on both
    // sides.
    for (const { table, home, row } of filled) {
      if (table !== 'profiles' && !table.startsWith('user_')) await sql.exec(insertOf(home, nextDoor(row)))
    }
    // Each attempt is a valid row of the owner's company with one reference turned to the
    // neighbour, so a row with three such columns gives three attempts. The changed column is
    // spread last and would win even over the new id.
    const tries = filled.flatMap(({ home, columns, row }) =>
      columns
        .filter(({ name, refers }) => refers && row[name] && ownedByCompany(refers))
        .map(({ name }) => ({
          what: `${home}.${name}`,
          statement: insertOf(home, {
            ...row,
            ...('id' in row && { id: id(99) }),
            [name]: nextDoor(row[name]),
          }),
        })),
    )
    const outcomes = await tryAll(
      sql,
      signedIn(OWNER),
      tries.map(({ statement }) => statement),
    )
    // Only a plain refusal will do. Both an accepted row and an error of another kind end up in
    // `wrong`, next to the column that caused them.
    const wrong = tries
      .map(({ what }, at) => ({ what, did: outcomes[at] }))
      .filter(({ did }) => did !== false)
    expect(wrong).toEqual([])
  })
})

/**
 * Separates the refusal of a column from a general `permission denied`, and from an update that
 * finds no row to change and ends with 0 affected instead of an error.
 */
const COLUMN_REFUSED = /permission denied for column/

test('keeps staff of one branch out of the others, and gives them what holds for the whole company', async () => {
  await db.exec(`
    insert into sales (id, branch_id, order_number) values ('${id(31)}', '${BRANCH}', 'A1'), ('${id(32)}', '${OTHER_BRANCH}', 'B1');
    insert into print_document_templates (id, customer_id, branch_id, name, doc_type) values ('${id(41)}', '${COMPANY}', null, 'All', 'slip'),
      ('${id(42)}', '${COMPANY}', '${BRANCH}', 'Main', 'slip'), ('${id(43)}', '${COMPANY}', '${OTHER_BRANCH}', 'Second', 'slip')`)
  // Sales come before templates and each query sorts its own rows, so the expected arrays depend
  // on that order. A template without a branch, here "All", has to show up for staff of both
  // branches.
  const seen = (person: string) =>
    as(person, async (query) => {
      const sales = await query<{ order_number: string }>('select order_number from sales order by 1')
      const templates = await query<{ name: string }>('select name from print_document_templates order by 1')
      return [...sales.rows.map((sale) => sale.order_number), ...templates.rows.map(({ name }) => name)]
    })
  expect(await seen(CASHIER)).toEqual(['A1', 'All', 'Main'])
  expect(await seen(OTHER_CASHIER)).toEqual(['B1', 'All', 'Second'])
  expect(await seen(OWNER)).toEqual(['A1', 'B1', 'All', 'Main', 'Second'])
  expect(await seen(OPERATOR)).toEqual(['A1', 'B1', 'All', 'Main', 'Second'])
  expect(await seen(NEIGHBOUR)).toEqual([])
  // Else a manager could book sales for a branch, or a company, that never saw the money.
  for (const branch of [OTHER_BRANCH, NEIGHBOUR_BRANCH]) {
    await expect(
      as(BRANCH_MANAGER, (query) =>
        query('insert into sales (branch_id, order_number) values ($1, $2)', [branch, 'X']),
      ),
    ).rejects.toThrow('row-level security')
    // The sale with id 31 is of the manager's own branch, so he can see it. What stops him is the
    // move to another branch, and that fails with another message than the insert above.
    await expect(
      as(BRANCH_MANAGER, (query) => query('update sales set branch_id = $1 where id = $2', [branch, id(31)])),
    ).rejects.toThrow('permission denied')
  }
})

test('shows staff codes to people above and phone numbers to managers, besides the person himself', async () => {
  // Keeps two kinds of hiding apart: a profile the caller may not see has no key in the result,
  // while one he may see without its secrets has nulls in the pair.
  const codes = (caller: Caller | string) =>
    as(caller, async (query) => {
      const { rows } = await query<Record<string, string | null>>('select * from profiles order by id')
      return Object.fromEntries(rows.map((row) => [row.id, [row.waiter_code, row.phone]]))
    })
  // The expected code is 12 followed by the last two characters of the person's id. The cashier's
  // id ends in 21, which gives the 1221 that a later test looks for.
  const told = (person: string) => [`12${person.slice(-2)}`, '+27825550100']
  const nothing = [null, null]
  expect(await codes(CASHIER)).toEqual({
    [CASHIER]: told(CASHIER),
    [OWNER]: nothing,
    [BRANCH_MANAGER]: nothing,
    [OTHER_CASHIER]: nothing,
  })
  // With his owner's code a manager would approve what only the owner may.
  const phoneAlone = [null, '+27825550100']
  expect(await codes(BRANCH_MANAGER)).toEqual({
    [CASHIER]: told(CASHIER),
    [OWNER]: phoneAlone,
    [BRANCH_MANAGER]: told(BRANCH_MANAGER),
    [OTHER_CASHIER]: phoneAlone,
  })
  expect(await codes(OWNER)).toMatchObject({ [OWNER]: told(OWNER), [OTHER_CASHIER]: told(OTHER_CASHIER) })
  expect(await codes(NEIGHBOUR)).toEqual({ [NEIGHBOUR]: told(NEIGHBOUR) })
  expect(Object.keys(await codes(SERVER))).toHaveLength(PEOPLE.length)
  expect(await codes(SERVER)).toMatchObject({ [CASHIER]: told(CASHIER) })
  await expect(codes(ANONYMOUS)).rejects.toThrow('permission denied')
  // Guessing must not work where reading doesn't.
  const guessed = (person: string) =>
    as(person, (query) => query('select id from profiles where waiter_code = $1', [told(OWNER)[0]]))
  for (const person of [CASHIER, BRANCH_MANAGER]) expect((await guessed(person)).rows).toEqual([])
  // The owner finds himself with the very same query. Without this line the empty results above
  // could just as well come from a wrong code.
  expect((await guessed(OWNER)).rows).toEqual([{ id: OWNER }])
})

test('writes through a table with secrets as through any other', async () => {
  const changed = await as(CASHIER, (query) =>
    query(`update profiles set phone = '+27825550111', full_name = 'Thandi' where id = $1 returning *`, [
      CASHIER,
    ]),
  )
  expect(changed.rows).toMatchObject([{ full_name: 'Thandi', phone: '+27825550111', waiter_code: '1221' }])
  // Somebody else's row is filtered out before the update, so the statement succeeds and changes
  // nothing. A test that waited for an error would miss this kind of refusal.
  expect(
    (await as(CASHIER, (query) => query(`update profiles set full_name = 'X' where id = $1`, [OWNER])))
      .affected,
  ).toBe(0)
  // The code signs in at a till: who could set the own one could take another's.
  await expect(
    as(CASHIER, (query) => query(`update profiles set waiter_code = '9999' where id = $1`, [CASHIER])),
  ).rejects.toThrow(COLUMN_REFUSED)

  const station = await as(BRANCH_MANAGER, async (query) => {
    const made = await query<{ id: string }>(
      `insert into kitchen_stations (branch_id, name) values ($1, 'Grill') returning id, is_active`,
      [BRANCH],
    )
    await query('update kitchen_stations set kds_access_token = $1 where id = $2', [
      'secret',
      made.rows[0]?.id,
    ])
    const read = () => query('select is_active, kds_access_token from kitchen_stations')
    const asManager = await read()
    // Changes the person in the middle of the transaction. A second call of `as` could not see the
    // station, since it is never kept. The `true` limits the setting to this transaction, and only
    // the claims have to change, as both people are signed in.
    await query(`select set_config('request.jwt.claims', $1, true)`, [
      JSON.stringify(signedIn(CASHIER).claims),
    ])
    return [...asManager.rows, ...(await read()).rows]
  })
  // Defaults of the table behind hold for rows that come in through its view.
  expect(station).toEqual([
    { is_active: true, kds_access_token: 'secret' },
    { is_active: true, kds_access_token: null },
  ])
})

test('lets people change only the columns that are theirs', async () => {
  await db.exec(`insert into patrons (id, customer_id, name, phone_number) values ('${id(51)}', '${COMPANY}', 'Sipho', '0825550101');
    insert into patron_accounts (id, patron_id, customer_id, balance, credit_limit) values ('${id(52)}', '${id(51)}', '${COMPANY}', 0, 100)`)
  // There is no `where`, so the count tells how many rows the person reaches. Each change is
  // undone, and the next one starts from the values inserted above.
  const change = (person: string, table: string, set: string) =>
    as(person, async (query) => (await query(`update ${table} set ${set}`)).affected)
  expect(await change(CASHIER, 'patrons', `name = 'Sipho M'`)).toBe(0)
  expect(await change(OWNER, 'patrons', `name = 'Sipho M'`)).toBe(1)
  // One column that is not his refuses the whole statement, including the name he may change.
  await expect(change(OWNER, 'patrons', `name = 'Sipho M', loyalty_points = 5000`)).rejects.toThrow(
    COLUMN_REFUSED,
  )
  // The cashier reaches no account at all, so he gets 0 and no error. The owner reaches the same
  // row below and is stopped at the column.
  expect(await change(CASHIER, 'patron_accounts', 'balance = 50')).toBe(0)
  expect(await change(OWNER, 'patron_accounts', 'credit_limit = 5000')).toBe(1)
  await expect(change(OWNER, 'patron_accounts', 'balance = 50')).rejects.toThrow(COLUMN_REFUSED)
  // A franchisee runs his own branch and not the brand's.
  await db.exec(`insert into user_permissions (user_id, permission, customer_id, branch_id)
    values ('${BRANCH_MANAGER}', 'manage_branches', '${COMPANY}', '${BRANCH}')`)
  // The company has two branches and the statement names none, so getting back just one id shows
  // that the grant ends at its own branch.
  const renamed = await as(BRANCH_MANAGER, (query) => query(`update branches set name = 'Mine' returning id`))
  expect(renamed.rows).toEqual([{ id: BRANCH }])
  // Test mode lets a branch's sales be wiped.
  await expect(
    as(OWNER, (query) => query('update branches set is_sandbox = true where id = $1', [BRANCH])),
  ).rejects.toThrow(COLUMN_REFUSED)
  expect(
    (await as(OPERATOR, (query) => query('update branches set is_sandbox = true where id = $1', [BRANCH])))
      .affected,
  ).toBe(1)
})

test('has_permission: by role, by grant, and by the place of the grant', async () => {
  await db.exec(`insert into user_permissions (user_id, permission, customer_id, branch_id) values
    ('${CASHIER}', 'return_item', '${COMPANY}', '${BRANCH}'), ('${CASHIER}', 'manage_products', null, null)`)
  // A question without a place asks whether the permission holds anywhere: the cashier's grant at
  // one branch answers yes to two nulls but no to the other branch. A grant without a place covers
  // its holder's whole company and stops there, and a branch alone is enough to tell that it
  // belongs to the neighbour.
  const cases: [string, string, string | null, string | null, boolean][] = [
    [OPERATOR, 'anything', NEIGHBOUR_COMPANY, null, true],
    [OWNER, 'anything', COMPANY, OTHER_BRANCH, true],
    [OWNER, 'anything', null, null, true],
    [OWNER, 'anything', NEIGHBOUR_COMPANY, null, false],
    [OWNER, 'anything', null, NEIGHBOUR_BRANCH, false],
    [CASHIER, 'return_item', null, null, true],
    [CASHIER, 'return_item', COMPANY, BRANCH, true],
    [CASHIER, 'return_item', COMPANY, OTHER_BRANCH, false],
    [CASHIER, 'return_item', NEIGHBOUR_COMPANY, null, false],
    [CASHIER, 'manage_products', COMPANY, OTHER_BRANCH, true],
    [CASHIER, 'manage_products', NEIGHBOUR_COMPANY, null, false],
    [CASHIER, 'manage_products', null, NEIGHBOUR_BRANCH, false],
    [BRANCH_MANAGER, 'return_item', COMPANY, BRANCH, false],
  ]
  for (const [person, permission, company, branch, holds] of cases) {
    const { rows } = await db.query<{ held: boolean }>('select has_permission($1, $2, $3, $4) as held', [
      person,
      permission,
      company,
      branch,
    ])
    expect(rows[0]?.held, `${person} ${permission} ${company} ${branch}`).toBe(holds)
  }
  // A grant opens the tables that ask for it, in the company of its holder alone.
  const add = (company: string) =>
    as(CASHIER, (query) =>
      query(`insert into products (customer_id, name, sku) values ($1, 'Pie', 'PIE')`, [company]),
    )
  // This works only because of the `manage_products` grant inserted at the start of the test,
  // outside `as` and therefore still there.
  expect((await add(COMPANY)).affected).toBe(1)
  await expect(add(NEIGHBOUR_COMPANY)).rejects.toThrow('row-level security')
})

/** Somebody with a link to a picture: its token is genuine, but names no role. */
const READER: Caller = { role: 'anon', userId: null, claims: { url: 'avatars/1.png' } }

test('lets procedures act for people of the company alone', async () => {
  const book = id(61)
  await db.exec(`insert into accounting_books (id, customer_id, name) values ('${book}', '${COMPANY}', 'Book');
    insert into patrons (id, customer_id, name, phone_number) values ('${id(62)}', '${NEIGHBOUR_COMPANY}', 'Lerato', '0825550162');
    insert into sales (id, branch_id, order_number) values ('${id(63)}', '${BRANCH}', 'P1')`)
  // The procedure is pasted into the query as text with its arguments, and the single value it
  // returns is handed back. An exception inside it rejects the promise.
  const call = (caller: Caller | string, procedure: string) =>
    as(
      caller,
      async (query) => (await query<{ result: unknown }>(`select ${procedure} as result`)).rows[0]!.result,
    )
  const numbers = [`generate_invoice_number('${BRANCH}')`, `generate_order_number('M')`]
  for (const number of numbers) {
    expect(await call(BRANCH_MANAGER, number)).toMatch(/M-.*1$/)
    // Each would leave a gap between the company's invoices.
    for (const stranger of [NEIGHBOUR, CASHIER, ANONYMOUS, READER])
      expect(await call(stranger, number)).toBeNull()
  }
  const rebuild = `rebuild_account_balances('${book}')`
  // Nothing is compared here: the call must simply not throw, which shows that the refusals below
  // are about the person and not about the book.
  await call(OWNER, rebuild)
  for (const person of [NEIGHBOUR, CASHIER])
    await expect(call(person, rebuild)).rejects.toThrow('permission denied')
  // Left without its closing bracket so that the second call can add a sale as another argument.
  // The neighbour may give points to a patron of his own, but not for a sale of the other company.
  const award = `add_loyalty_points('${id(62)}', 5, 'earn', 'Sale'`
  expect(await call(NEIGHBOUR, `${award})`)).toBe(5)
  await expect(call(NEIGHBOUR, `${award}, '${id(63)}')`)).rejects.toThrow('permission denied')
})
