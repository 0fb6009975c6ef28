/*
 * Checks what rls_diagnose_table reports about a table's row rules, first on the schema as it
 * stands and then with a fault put in. Every check goes through diagnose, which makes the change,
 * takes on a person and asks, all inside undone. One database serves the whole run, so a change
 * must not outlast its call.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { BRANCH_MANAGER, CASHIER, OPERATOR, OWNER, openCompanies, signedIn, undone } from '../access/fixtures'
import type { Database } from '../db/database'
import { actAs } from '../identity'

let db: Database
beforeAll(async () => {
  db = await openCompanies()
})
afterAll(() => db.close())

/** What somebody is told of a table, after `change` was done to the schema by hand. */
const diagnose = (table: string, person = BRANCH_MANAGER, change = '') =>
  undone(db, async (sql) => {
    if (change) await sql.exec(change)
    // The change has to come before this, since altering tables and policies needs the rights the
    // connection has before it acts as somebody signed in.
    await actAs(sql, signedIn(person))
    const { rows } = await sql.query<{ found: Record<string, unknown> }>(
      'select rls_diagnose_table($1) as found',
      [table],
    )
    return rows[0]!.found
  })

/**
 * Compared with toMatchObject, so the answer may hold more fields than these four.
 */
const SOUND = { rls_enabled: true, open_actions: [], other_companies: 0, other_branches: 0 }

it.each([
  ['a cashier', CASHIER],
  ['a branch manager', BRANCH_MANAGER],
  ['the owner', OWNER],
  ['the operator', OPERATOR],
])('finds no fault where the row rules hold, for %s', async (_name, person) => {
  for (const table of ['sales', 'order_items', 'kitchen_tickets', 'products', 'customers', 'branches']) {
    expect(await diagnose(table, person), table).toMatchObject(SOUND)
  }
})

// The two kitchen_tickets cases show that a view is as open as what it reads: it reads
// order_items, and with security_invoker off it does so with its owner's rights instead of the
// caller's.
it.each([
  ['has no rules', 'sales', 'alter table sales disable row level security', { rls_enabled: false }],
  [
    'is read through a view of such a table',
    'kitchen_tickets',
    'alter table order_items disable row level security',
    { rls_enabled: false },
  ],
  [
    'is a view that reads for everybody',
    'kitchen_tickets',
    'alter view kitchen_tickets set (security_invoker = false)',
    { rls_enabled: false },
  ],
  [
    'is open to all who are signed in, and empty',
    'products',
    'create policy try_out on products to authenticated using (auth.uid() is not null)',
    { open_actions: ['delete', 'insert', 'select', 'update'] },
  ],
  [
    'takes rows of any company',
    'branch_stock',
    'create policy try_out on branch_stock for insert to authenticated with check (true)',
    { open_actions: ['insert'] },
  ],
  [
    'shows the rows of the next branch',
    'stock_movements',
    `create policy try_out on stock_movements for select to authenticated using (
       branch_id in (select id from branches));
     create policy whole_company on branches for select to authenticated using (
       customer_id = any ((select access.tenants())::uuid[]));
     insert into products (customer_id, name, sku)
       select customer_id, 'Cola', 'COLA' from branches where name = 'Second';
     insert into stock_movements (branch_id, product_id, quantity, movement_type)
       select b.id, p.id, 1, 'count' from branches b, products p where b.name = 'Second'`,
    { other_branches: 1 },
  ],
])('finds a table that %s', async (_name, table, change, found) => {
  // For the next branch, the policy on stock_movements asks branches, which has row rules of its
  // own. Unless whole_company opens that table too, the one movement put into Second stays hidden
  // and other_branches would not be 1.
  expect(await diagnose(table, BRANCH_MANAGER, change)).toMatchObject(found)
})

it('says why a table cannot be read', async () => {
  expect(await diagnose('no_such_table')).toEqual({ error: 'There is no table no_such_table' })
  expect(await diagnose('sales', BRANCH_MANAGER, 'revoke select on sales from authenticated')).toEqual({
    error: 'permission denied for table sales',
  })
  // The whole text is passed as one parameter and must come back as an error, not be carried out.
  expect(await diagnose('sales; drop table sales')).toHaveProperty('error')
})
