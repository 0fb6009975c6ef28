/*
 * Checks the bookkeeping functions of the schema by calling them in SQL, with no client or
 * signed-in person between. Each test starts from a new customer with an open book, posts journals
 * with `post` or inserts invoices, stock and budgets, and reads one statement back as JSON through
 * `value`. Debits are positive and credits negative, and the amounts of each journal posted here
 * add up to zero. Expected figures can therefore be followed from the posted amounts by hand.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { insert, openBook, openSchema, value } from './openSchema'

let db: Database
let tenant: string
let book: string

beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())
beforeEach(async () => {
  tenant = await insert(db, 'customers', { name: 'Karoo Coffee' })
  book = await openBook(db, tenant)
})

/** Amounts are debits above zero. */
const post = (entry_date: string, amounts: Record<string, number>, entry: Record<string, unknown> = {}) =>
  value(
    db,
    'select internal.write_journal($1, $2, $3)',
    book,
    { entry_date, ...entry },
    JSON.stringify(Object.entries(amounts).map(([account, amount]) => ({ account, amount }))),
  )

/**
 * One account in the ledger, split by store. A null `id` marks the line that carries the profit of
 * earlier years, which belongs to no account. A null `branch_id` holds what was posted without a
 * store.
 */
interface Line {
  id: string | null
  account_code: string
  stores: { branch_id: string | null; moved: number; balance: number }[]
}

interface Ledger {
  stores: { id: string; name: string }[]
  accounts: Line[]
}

/**
 * Adds up the stores of each account and leaves out those that come to zero, so a test names just
 * the accounts that matter. The line without an id gets the key `earlier`. `moved` is what
 * happened between the two dates, `balance` what stands at the end.
 */
async function balances(from: string | null, to: string) {
  const ledger = (await value(db, 'select ledger_balances($1, $2, $3)', book, from, to)) as {
    accounts: Line[]
  }
  const sums = (key: 'moved' | 'balance') =>
    Object.fromEntries(
      ledger.accounts
        .map(({ id, account_code, stores }) => [
          id ? account_code : 'earlier',
          stores.reduce((sum, store) => sum + store[key], 0),
        ])
        .filter(([, sum]) => sum !== 0),
    )
  return { moved: sums('moved'), balance: sums('balance') }
}

describe('the balances of a book', () => {
  it('keep the profit of earlier years apart without a closing entry, also after a late correction', async () => {
    // With years that begin on 1 March, this entry falls in the year before that of the next one.
    // By June 2026 its 100,000 of income has to be under `earlier`, while 4100 shows the 20,000 of
    // the running year.
    await post('2025-06-01', { 1100: 100_000, 4100: -100_000 })
    await post('2026-04-01', { 1100: 20_000, 4100: -20_000 })
    expect((await balances(null, '2026-06-30')).balance).toEqual({
      1100: 120_000,
      4100: -20_000,
      earlier: -100_000,
    })
    // Dated on the last day of the earlier year but posted after entries of the new one. The 5,000
    // of expense lowers the earlier profit from 100,000 to 95,000 and 6800 itself does not appear,
    // whereas 2400 keeps its balance across the years.
    await post('2026-02-28', { 6800: 5000, 2400: -5000 })
    expect((await balances(null, '2026-06-30')).balance).toEqual({
      1100: 120_000,
      2400: -5000,
      4100: -20_000,
      earlier: -95_000,
    })
    // The statement of an income account opens with the running year alone, 20,000 and not
    // 120,000, and shows income as a positive amount although the ledger holds it as a credit.
    const sales = await value(
      db,
      `select account_statement(id, '2026-05-01') from accounts where book_id = $1 and account_code = '4100'`,
      book,
    )
    expect(sales).toMatchObject({ opening: 20_000, closing: 20_000 })
    // Asked for the earlier year itself, the same entries show under their own accounts and there
    // is no `earlier` line.
    expect((await balances('2025-03-01', '2026-02-28')).moved).toEqual({
      1100: 100_000,
      2400: -5000,
      4100: -100_000,
      6800: 5000,
    })
  })
})

// Each row has a title, the years entered for the book, a day and the expected first day of its
// year. Without entered years a year begins on 1 March. Entered years set a rhythm that continues
// past both ends: a year of January to December 2026 puts February 2028 in a year from 1 January
// 2028. A period of one month does not count as a year, so the last row falls back to 1 March.
it.each([
  ['1 March without years of its own', [], '2027-02-28', '2026-03-01'],
  ['1 March itself', [], '2028-03-01', '2028-03-01'],
  ['the book’s year', [['2026-01-01', '2026-12-31']], '2026-12-31', '2026-01-01'],
  ['after the last year that was entered', [['2026-01-01', '2026-12-31']], '2028-02-03', '2028-01-01'],
  ['before the first', [['2026-01-01', '2026-12-31']], '2025-12-31', '2025-01-01'],
  ['a short first year', [['2026-07-15', '2027-02-28']], '2026-08-01', '2026-07-15'],
  ['months are no years', [['2026-05-01', '2026-05-31']], '2026-05-04', '2026-03-01'],
] as const)('begins a year on %s', async (_, years, day, start) => {
  for (const [start_date, end_date] of years) {
    await insert(db, 'fiscal_periods', { book_id: book, name: start_date, start_date, end_date })
  }
  // The cast to text lets the result be compared with a plain string, free of time zones.
  expect(await value(db, 'select internal.year_start($1, $2)::text', book, day)).toBe(start)
})

it('splits a book by store, with entries that name none and accounts that are closed', async () => {
  // The code is cut from the customer's id, so that it differs between tests.
  const store = await insert(db, 'branches', { customer_id: tenant, name: 'Paarl', code: tenant.slice(0, 8) })
  await post('2026-04-01', { 1100: 80, 4200: -80 }, { branch_id: store })
  // No store is named here, so the amounts must come back under a null branch instead of being
  // lost.
  await post('2026-04-02', { 1100: 20, 4200: -20 })
  // Both accounts are closed, but 4200 has a balance and 6200 has none. The first must stay in the
  // ledger, or it would no longer add up; the second drops out.
  await db.query(
    `update accounts set is_active = false where book_id = $1 and account_code in ('4200', '6200')`,
    [book],
  )
  const ledger = (await value(db, 'select ledger_balances($1, null, $2)', book, '2026-04-30')) as Ledger
  expect(ledger.stores).toEqual([{ id: store, name: 'Paarl' }])
  const ofCode = (code: string) => ledger.accounts.find((line) => line.account_code === code)
  // A Map is compared by key, so the order in which the stores arrive does not matter.
  expect(new Map(ofCode('4200')?.stores.map((sum) => [sum.branch_id, sum.balance]))).toEqual(
    new Map([
      [store, -80],
      [null, -20],
    ]),
  )
  expect(ofCode('6200')).toBeUndefined()
})

it('says where the money went, by what stands at the other side', async () => {
  // Cash rises by 115, explained by 100 of sales and 15 of VAT. The 40 between 5100 and 1310
  // cancels out within the entry and makes no group.
  await post('2026-04-01', { 1010: 115, 4100: -100, 2200: -15, 5100: 40, 1310: -40 })
  // Both sides are cash accounts, so the money has merely changed place and nothing is reported.
  await post('2026-04-02', { 1100: 115, 1010: -115 })
  await post('2026-04-03', { 1180: 60, 1100: -60 })
  // One receipt with two sources is divided by the amounts at the other side: 200 capital and 300
  // loan.
  await post('2026-04-04', { 1100: 500, 3100: -200, 2500: -300 })
  // Not one of these touches cash, or lies in the period.
  await post('2026-04-05', { 5110: 9, 1310: -9 })
  await post('2026-05-01', { 1010: 7, 4100: -7 })
  // The net change is 115 less 60 plus 500, and the five groups add up to the same 555.
  expect(await value(db, 'select cash_flow_statement($1, $2, $3)', book, '2026-04-01', '2026-04-30')).toEqual(
    {
      net_change: 555,
      groups: [
        { category: 'financing', sub_type: 'capital', amount: 200 },
        { category: 'financing', sub_type: 'loan', amount: 300 },
        { category: 'investing', sub_type: 'fixed_asset', amount: -60 },
        { category: 'operating', sub_type: 'sales', amount: 100 },
        { category: 'operating', sub_type: 'vat', amount: 15 },
      ],
    },
  )
})

it('expects what is overdue in this week, and pays suppliers on 30 days', async () => {
  const forecast = async () =>
    (await value(db, 'select fn_cash_flow_forecast($1, 6)', book)) as Record<
      'inflow' | 'outflow' | 'net',
      number
    >[]
  // A book without invoices gives no weeks at all, not six weeks of zeros.
  expect(await forecast()).toEqual([])
  // The Monday comes from the database's own notion of today, so the test and the forecast count
  // from the same week on whatever day it runs.
  const monday = (await value(db, `select date_trunc('week', internal.day_of(now()))::date::text`)) as string
  const inDays = (days: number) => value(db, 'select ($1::date + $2::integer)::text', monday, days)
  // Days are counted from this Monday. The overdue invoice has 70 left to pay and joins the 5 due
  // on Sunday, day 6, in the first week: 75. Day 7 is the next Monday and opens the second week
  // with 11. The voided invoice is left out, and day 42 lies just past the six weeks.
  for (const [days, total_amount, others] of [
    [-40, 100, { amount_paid: 30 }],
    [6, 5, {}],
    [7, 11, {}],
    [7, 1000, { voided_at: new Date() }],
    [42, 1000, {}],
  ] as const) {
    await insert(db, 'sales_invoices', {
      book_id: book,
      due_date: await inDays(days),
      total_amount,
      ...others,
    })
  }
  // Dated 16 days before Monday and payable after 30, it is due on day 14, the first day of the
  // third week.
  await insert(db, 'purchase_invoices', { book_id: book, invoice_date: await inDays(-16), total_cost: 90 })
  expect((await forecast()).map(({ inflow, outflow, net }) => [inflow, outflow, net])).toEqual([
    [75, 0, 75],
    [11, 0, 11],
    [0, 90, -90],
    [0, 0, 0],
    [0, 0, 0],
    [0, 0, 0],
  ])
})

it('adds up what names a class, and leaves out the rest', async () => {
  const bar = await insert(db, 'finance_classes', { book_id: book, code: 'BAR', name: 'Bar' })
  const lines = (class_id: string | null) =>
    JSON.stringify([
      { account: '1100', amount: 70, class_id },
      { account: '4100', amount: -100, class_id },
      { account: '6100', amount: 30, class_id },
    ])
  // The same entry is written twice, once with the class on its lines and once without. Revenue of
  // 200 in the result would mean that the unnamed one was counted.
  for (const class_id of [bar, null]) {
    await db.query('select internal.write_journal($1, $2, $3)', [
      book,
      { entry_date: '2026-04-01' },
      lines(class_id),
    ])
  }
  const classes = (from: string) =>
    value(db, `select fn_pl_by_dimension($1, 'class', $2, '2026-04-30')`, book, from)
  // The 70 on account 1100 carries the class too but is neither revenue nor expense; the net of 70
  // is 100 less 30.
  expect(await classes('2026-04-01')).toEqual([
    { dim_id: bar, dim_code: 'BAR', dim_name: 'Bar', revenue: 100, expenses: 30, net: 70 },
  ])
  expect(await classes('2026-04-02')).toEqual([])
})

it('values all stock at the costs by which the books hold it', async () => {
  // The `book_id` ties the branch to the book, whose stock is valued below.
  const store = await insert(db, 'branches', {
    customer_id: tenant,
    name: 'Paarl',
    code: tenant.slice(0, 8),
    book_id: book,
  })
  // The sku has a prefix that the name lacks, which lets a search show that it looks at the sku.
  const product = (name: string, cost_excl: number) =>
    insert(db, 'products', { customer_id: tenant, name, sku: `SKU-${name}`, cost_excl })
  const milk = await product('Milk', 10)
  // The stock must be on the shelf before the cost changes below, since it is then that it takes
  // on the cost of 10.
  await insert(db, 'branch_stock', { branch_id: store, product_id: milk, quantity: 12 })
  await insert(db, 'branch_stock', { branch_id: store, product_id: await product('Tea', 3), quantity: 5 })
  // The last cost is another one: the books hold what the goods on the shelf have cost.
  await db.query('update products set cost_excl = 99 where id = $1', [milk])
  const worth = (search: string) => value(db, 'select inventory_value($1, null, $2)', book, search)
  // Milk is 12 at 10 and tea 5 at 3, so 120 and 15 make 135, equal to the balance of the stock
  // account. At the new cost of 99 milk alone would be 1,188.
  expect(await worth('')).toMatchObject({ valuation: 135, units: 17, products: 2, account: { balance: 135 } })
  // Part of the sku is enough, in either case of letters.
  expect(await worth('sku-mil')).toMatchObject({ valuation: 120, products: 1 })
})

it('writes budgets whole or not at all', async () => {
  const period = await insert(db, 'fiscal_periods', {
    book_id: book,
    name: 'FY2026/2027',
    start_date: '2026-03-01',
    end_date: '2027-02-28',
  })
  const account = async (code: string) =>
    (await value(
      db,
      'select id from accounts where book_id = $1 and account_code = $2',
      book,
      code,
    )) as string
  const [sales, rent, bank] = [await account('4100'), await account('6200'), await account('1100')]
  // Amounts are keyed by account id. A number sets the budget of that account and null removes it.
  const save = (amounts: Record<string, number | null>) =>
    db.query('select save_budgets($1, $2, $3)', [book, period, amounts])
  const stored = () =>
    value(db, 'select jsonb_object_agg(account_id, amount) from budgets where fiscal_period_id = $1', period)
  await save({ [sales]: 1000, [rent]: 300 })
  // The bank account is refused, and the 5 for sales in the same call must go with it. The stored
  // 1000 and 300 show that nothing was half written.
  await expect(save({ [sales]: 5, [bank]: 7 })).rejects.toThrow('A budget is for an account')
  expect(await stored()).toEqual({ [sales]: 1000, [rent]: 300 })
  await save({ [sales]: 1100, [rent]: null })
  expect(await stored()).toEqual({ [sales]: 1100 })
})
