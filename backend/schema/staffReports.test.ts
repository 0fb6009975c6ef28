/*
 * Runs database reports through the `run_report` RPC as a signed-in person and compares whole rows
 * with sums worked out by hand. One backend serves the tests here, while a new tenant with a
 * played Friday of trade is made before each, so `tenant` and `day` must not be read outside a
 * test or its hooks. The tests add or change rows directly in the database with `insert` and
 * `query`, then read through `run`, whose client acts for one person. The Friday's own takings are
 * therefore part of the expected figures.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { receivedBy, type TerminalPrices } from '../../src/reports/control/receivedBy'
import { asker } from '../functions/sync-terminal-data/fixtures'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../testing'
import { playFriday } from './reports/friday'

let backend: Backend
let tenant: Tenant
let day: string

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  ;({ day } = await playFriday(backend.context.db, tenant))
})

/**
 * Extra arguments become $1, $2 and so on, in the order in which they are passed.
 */
const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row>(text, values)).rows

/**
 * Builds the statement from the keys of the row: { a: 1, b: 2 } gives `(a,b) values ($1,$2)`.
 * Object.keys and Object.values follow the same order, which keeps each value with its column.
 * Table and column names go into the text as they stand; the values travel as parameters. The
 * table needs an `id` column, because that is what comes back.
 */
const insert = async (table: string, row: Record<string, unknown>) => {
  const names = Object.keys(row)
  const [made] = await query<{ id: string }>(
    `insert into ${table} (${names}) values (${names.map((_, at) => `$${at + 1}`)}) returning id`,
    ...Object.values(row),
  )
  return made!.id
}

/**
 * The defaults are worked out at the call, so they take the tenant and the day of the running
 * test. Without arguments the report covers that single day for the customer admin. A refused or
 * failing call throws instead of giving empty rows.
 */
async function run<Row = Record<string, unknown>>(
  report: string,
  {
    person = tenant.people.customer_admin,
    from = day,
    to = day,
  }: { person?: Person; from?: string; to?: string } = {},
) {
  const client = await clientFor(backend, person)
  const { data } = await client
    .rpc('run_report', { _report: report, _customer_id: tenant.id, _from: from, _to: to })
    .throwOnError()
  return (data as { rows: Row[] }).rows
}

it('shows what each day end has counted, and misses no money before the count', async () => {
  // The 397.5 is 225 in cash, 115 by card and 57.5 paid in other ways. With no closure yet, the
  // expected amounts must come from the sales themselves.
  const sold = { day, sales: 397.5, other: 57.5, refunds: 23 }
  const uncounted = { cash_counted: 0, cash_variance: 0, card_counted: 0, card_variance: 0, cards_missing: 0 }
  expect(await run('daily-cashup')).toEqual([
    { ...sold, ...uncounted, closures: 0, under_way: 1, cash_expected: 225, card_expected: 115 },
  ])

  const closure = { trading_date: day, closed_at: `${day}T20:00Z`, settled_at: `${day}T20:00Z` }
  // No card count is given here, which is what `cards_missing: 1` reports below. The variance is
  // 720 counted less 725 expected.
  await insert('day_end_closures', {
    ...closure,
    branch_id: tenant.branchId,
    // The rest came after the close.
    total_revenue: 340,
    cash_sales: 225,
    card_sales: 115,
    cash_expected: 725,
    cash_counted: 720,
    variance: -5,
  })
  // The code contains the id of the tenant's branch, so it differs from one test to the next.
  const next = await insert('branches', { customer_id: tenant.id, name: 'Next', code: `N${tenant.branchId}` })
  // The machine has taken a tip of R10 too.
  await insert('day_end_closures', {
    ...closure,
    branch_id: next,
    total_revenue: 100,
    card_sales: 100,
    card_counted: 108,
    card_variance: -2,
  })
  // Rung after the close: the next day end counts it, and it was sold on this day.
  await insert('sales', {
    ...{ branch_id: tenant.branchId, trading_date: day, created_at: `${day}T20:30Z`, total_amount: 42 },
    ...{ payment_method: 'cash', payment_status: 'completed', order_status: 'completed' },
  })
  // Sales are the 397.5 of Friday, 100 of the second branch and the late 42, together 539.5. Cards
  // expected are 115 from the first closure and 110 from the second, where 108 counted at a
  // variance of -2 means 100 in sales plus the tip of 10. The late cash sale leaves
  // `cash_expected` at 725, since neither closure has counted it.
  expect(await run('daily-cashup')).toEqual([
    {
      ...{ day, closures: 2, under_way: 0, sales: 539.5, other: 57.5, refunds: 23 },
      ...{ cash_expected: 725, cash_counted: 720, cash_variance: -5 },
      ...{ card_expected: 225, card_counted: 108, card_variance: -2, cards_missing: 1 },
    },
  ])
})

it('tells people of one name apart, and gives sales to who sold them', async () => {
  const { cashier, waiter, branch_manager: manager } = tenant.people
  // With equal names, rows can be told apart by id and email alone, and a report that grouped by
  // name would merge the two.
  await query(`update profiles set full_name = 'Thandi' where id = any ($1)`, [cashier.id, waiter.id])
  // An address of this internal kind is shown as a dash in the report, as the waiter's row below
  // expects.
  await query(`update profiles set email = 'thandi@staff.internal' where id = $1`, waiter.id)
  // The manager becomes the user of every sale of the branch first. The next update names a waiter
  // on the cash and card sales, so only the account sale still falls back to the user.
  await query('update sales set user_id = $2 where branch_id = $1', tenant.branchId, manager.id)
  // Cash sales go to the cashier and the others, except those on account, to the waiter. The cast
  // gives the case expression the type of the column; two bare parameters would be taken for text.
  await query(
    `update sales set waiter_id = case when payment_method = 'cash' then $2::uuid else $3 end
     where branch_id = $1 and payment_method <> 'account'`,
    tenant.branchId,
    cashier.id,
    waiter.id,
  )
  const [first, ...others] = await run('staff-performance')
  expect(first).toEqual({
    ...{ id: cashier.id, staff: 'Thandi', email: cashier.email },
    ...{ orders: 2, units: 4, revenue: 225, discount: 0, tips: 0 },
    ...{ tables: 0, voids: 1, discounts: 0, refunds: 1 },
  })
  // The three revenues, 225, 115 and 57.5, add up to Friday's 397.5, so no sale is counted for
  // both its user and its waiter. Matching an array also checks its length: nobody else may
  // appear.
  expect(others).toMatchObject([
    { id: waiter.id, staff: 'Thandi', email: '—', revenue: 115, tips: 10 },
    { id: manager.id, revenue: 57.5 },
  ])

  // Leaving out `clock_out` stores null, which stands for a shift that has not ended.
  const clocked = (user_id: string, clock_in: string, clock_out?: string) =>
    insert('staff_attendance', {
      branch_id: tenant.branchId,
      user_id,
      clock_in,
      clock_out: clock_out ?? null,
    })
  // Half past midnight in South Africa; the last one is still at work.
  await clocked(cashier.id, '2026-03-05T22:30Z', '2026-03-06T06:30Z')
  // With the 8 hours of the shift before, these 4.5 make the 12.5 expected for the cashier.
  await clocked(cashier.id, '2026-03-06T08:00Z', '2026-03-06T12:30Z')
  // This is half past midnight on 7 March in South Africa, so the shift belongs to the next day
  // although its UTC date is still the 6th.
  await clocked(cashier.id, '2026-03-06T22:30Z', '2026-03-07T06:30Z')
  // An open shift counts as a shift but adds no hours.
  await clocked(waiter.id, '2026-03-06T08:00Z')
  expect(await run('attendance-hours')).toEqual([
    { id: cashier.id, staff: 'Thandi', shifts: 2, hours: 12.5, first_day: day, last_day: day },
    { id: waiter.id, staff: 'Thandi', shifts: 1, hours: 0, first_day: day, last_day: day },
  ])
})

it('knows how long stations take and when they are busy', async () => {
  // Any sale of the branch will do: it is there to give the tickets a parent.
  const [sale] = await query<{ id: string }>('select id from sales where branch_id = $1', tenant.branchId)
  const grill = await insert('kitchen_stations', { branch_id: tenant.branchId, name: 'Grill' })
  // The default station applies when the argument is left out; an explicit null stays null and
  // makes an unassigned ticket. Null minutes make `prepared_at` null as well.
  const ticket = (status: string, minutes: number | null, kitchen_station_id: string | null = grill) =>
    query(
      `insert into order_items (sale_id, kitchen_station_id, status, created_at, prepared_at)
       values ($1, $2, $3, $4, $4::timestamptz + $5 * interval '1 minute')`,
      ...[sale!.id, kitchen_station_id, status, '2026-03-06T07:05Z', minutes],
    )
  // The minutes 1 to 21 add up to 231, and their 95th percentile is the twentieth value, 20.
  for (let minutes = 1; minutes <= 21; minutes++) await ticket('ready', minutes)
  // Prepared before it was created, and with its status in capitals: it counts as completed, but
  // its time is not used. Hence 22 completed and 21 timed.
  await ticket('READY', -5)
  await ticket('preparing', null)
  await ticket('cancelled', null, null)
  expect(await run('kds-prep-times')).toEqual([
    { station: 'Grill', tickets: 23, completed: 22, timed: 21, minutes: 231, p95: 20 },
    { station: '— Unassigned —', tickets: 1, completed: 0, timed: 0, minutes: 0, p95: 0 },
  ])
  // 07:05 UTC is in the hour of 09:00 in South Africa. The cancelled ticket is in the total but in
  // none of the four states, so 1 and 22 stand beside 24.
  expect(await run('kds-station-load')).toEqual([
    { hour: '09:00', pending: 0, in_progress: 1, ready: 22, served: 0, total: 24 },
  ])
})

it('mails the same audit trail that its reader finds on the page', async () => {
  const { people, branchId } = tenant
  const other = await insert('branches', { customer_id: tenant.id, name: 'Other', code: `O${branchId}` })
  const [book] = await query<{ id: string }>(
    `insert into accounting_books (customer_id, name) values ($1, 'Books') returning id`,
    tenant.id,
  )
  // Removes what has been logged for the tenant up to here, since the lists below are compared in
  // full.
  await query('delete from audit_logs where customer_id = $1', tenant.id)
  const entry = (action_type: string, branch_id: string | null, new_data = {}) =>
    insert('audit_logs', {
      ...{ customer_id: tenant.id, action_type, branch_id, new_data },
      created_at: `${day}T10:00Z`,
    })
  await entry('here', branchId)
  await entry('there', other)
  await entry('company', null)
  await entry('finance.posted', null, { book_id: book!.id })
  // This person may view analytics at the branch, yet is expected to find no audit entry by either
  // way.
  const analyst = await newPerson(backend, 'branch_user', { tenantId: tenant.id, branchId })
  await insert('user_permissions', {
    ...{ user_id: analyst.id, customer_id: tenant.id, branch_id: branchId, permission: 'view_analytics' },
  })
  // The admin sees all four entries. The manager sees the own branch and the company, but neither
  // the other branch nor the finance entry, although that one has no branch either. The expected
  // names are in alphabetical order because the results are sorted before comparing.
  for (const [person, seen] of [
    [people.customer_admin, ['company', 'finance.posted', 'here', 'there']],
    [people.branch_manager, ['company', 'here']],
    [analyst, []],
  ] as const) {
    const { data } = await (await clientFor(backend, person))
      .from('audit_trail')
      .select('action_type')
      .eq('customer_id', tenant.id)
      .throwOnError()
    expect(data.map(({ action_type }) => action_type).sort()).toEqual(seen)
    // The report has to apply the same limits as the view above, for the same person. The entries
    // are stamped within `day`, so the default range of `run` covers them.
    const mailed = await run<{ action_type: string }>('audit-trail', { person })
    expect(mailed.map(({ action_type }) => action_type).sort()).toEqual(seen)
  }
})

it('knows which terminals sell by a new price', async () => {
  const ask = asker(await clientFor(backend), { terminalAuth: await trustDevice(backend, tenant) })
  const [bread] = await query<{ id: string }>(
    `select id from products where customer_id = $1 and name = 'Brown bread'`,
    tenant.id,
  )
  await insert('branch_products', { branch_id: tenant.branchId, product_id: bread!.id, price: 18 })
  // Nothing here writes to the price history, so the update itself must leave the entry that is
  // read back. As text the moment keeps the digits beyond milliseconds, which a JavaScript Date
  // would cut off.
  const change = async (price: number) => {
    await query('update products set retail_incl = $2 where id = $1', bread!.id, price)
    const [{ at } = { at: '' }] = await query<{ at: string }>(
      'select max(changed_at)::text as at from price_change_history where product_id = $1',
      bread!.id,
    )
    return at
  }
  // Runs the report anew each time and counts the terminals that hold a change made at that
  // moment.
  const received = async (changedAt: string) =>
    receivedBy(await run<TerminalPrices>('terminal-prices'), changedAt).received.length
  const first = await change(19)
  expect(await received(first)).toBe(0)
  // Fetching the catalogue is what moves the terminal from 0 to 1 received.
  await ask('fetch_pos_catalog', {})
  expect(await received(first)).toBe(1)
  // Counts are seconds.
  await query('update catalogue_versions set version = version + 60 where branch_id = $1', tenant.branchId)
  // The catalogue is now 60 versions further on, but the terminal has not fetched again. It still
  // has the first price, while a change dated 60 seconds later has not reached it.
  const second = new Date(Date.parse(first) + 60_000).toISOString()
  expect([await received(first), await received(second)]).toEqual([1, 0])
})
