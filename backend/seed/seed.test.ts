/*
 * Seeds one fresh database and checks that the result is consistent: stock, sales, day ends,
 * barcodes, roles and ledger. Most checks are SQL queries that select violations, beginning with
 * the shared SOUNDNESS rules and followed by those that are listed here. The remaining tests
 * compare accounts, tills and catalogue sizes with what the seed modules export. The tests share
 * the database and only read from it, so their order does not matter.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { passwordMatches } from '../auth/passwords'
import type { Database } from '../db/database'
import { openSchema } from '../schema/openSchema'
import { RESTAURANT, SHOP } from './company'
import { TRAINING_TILL } from './demonstration/training'
import { SEEDED_SIGN_INS } from './people'
import { seed } from './seed'
import { SOUNDNESS } from './soundness'
import { SEEDED_TERMINALS } from './terminals'

/**
 * Filled once before the first test, since seeding for each test would repeat all the work.
 */
let db: Database
// The seed runs in one transaction, so an error in any step leaves no half-filled database for the
// tests to judge.
beforeAll(async () => {
  db = await openSchema()
  await db.transaction(seed)
})
afterAll(() => db.close())

/** Each query looks for rows that must not be there, so that a failure shows them. */
test.each([
  ...SOUNDNESS,
  [
    'the last balance on a record card is what the shelf holds',
    `select name, quantity, last_balance
     from branch_stock
     join products on products.id = product_id
     left join (
       select branch_id, product_id, (array_agg(balance_after order by created_at desc, id desc))[1] as last_balance
       from stock_movements group by branch_id, product_id
     ) moved using (branch_id, product_id)
     where last_balance is distinct from quantity`,
  ],
  [
    'a branch has as much as its locations hold',
    `select product_id, quantity, sum(qty_on_hand)
     from branch_stock left join stock_location_inventory using (branch_id, product_id)
     where branch_id in (select branch_id from stock_locations)
     group by branch_id, product_id, quantity having quantity is distinct from sum(qty_on_hand)`,
  ],
  [
    "a sale's lines, discount, VAT and payments add up to its total",
    `select order_number, total_amount, lines.*, paid
     from sales
     join (
       select sale_id, sum(subtotal) as gross, count(*) as line_count,
         sum(round(case vat_type when 'standard' then subtotal - subtotal / 1.15 else 0 end, 2)) as vat
       from sale_items join products on products.id = product_id group by sale_id
     ) lines on sale_id = sales.id
     left join (select sale_id, sum(amount) as paid from pos_payments group by sale_id) payments
       on payments.sale_id = sales.id
     where total_amount <> gross - discount_amount
       or total_amount <> sales.subtotal + tax_amount
       or coalesce(paid, 0) <> case payment_status when 'completed' then total_amount else 0 end
       -- A discount is spread over the lines, and each may round another way.
       or abs(tax_amount - vat * total_amount / gross) > case discount_amount when 0 then 0 else 0.01 * line_count end`,
  ],
  [
    'a day end holds what its tills took',
    `select trading_date, total_revenue, cash_expected, taken.*
     from day_end_closures closure
     join (
       select sales.branch_id, trading_date, count(distinct sales.id) as sales, sum(amount) as revenue,
         sum(amount) filter (where pos_payments.payment_method = 'cash') as cash
       from sales join pos_payments on sale_id = sales.id group by sales.branch_id, trading_date
     ) taken using (branch_id, trading_date)
     where (total_revenue, cash_sales, transaction_count, cash_expected)
       is distinct from (revenue, coalesce(cash, 0), sales, opening_float + coalesce(cash, 0))`,
  ],
  [
    'every past day with a sale is closed, or tills would ask what to do about it',
    `select distinct branch_id, trading_date from sales
     where trading_date < internal.day_of(now()) and not exists (
       select from day_end_closures closure
       where closure.branch_id = sales.branch_id and closure.trading_date = sales.trading_date
     )`,
  ],
  [
    'every product has a price, a cost below it and a department',
    `select name from products
     where department_group_id is null or category_id is null or not retail_incl > 0
       or not cost_excl between 0.01 and base_price
       or round(base_price * case vat_type when 'standard' then 1.15 else 1 end, 2) <> retail_incl`,
  ],
  [
    'barcodes have thirteen digits of which the last checks the others',
    `select barcode from (select barcode from products union all select barcode from product_barcodes) codes
     where barcode is not null and (
       barcode !~ '^60[01]\\d{10}$'
       or 0 <> (
         select sum(digit::int * case place % 2 when 0 then 3 else 1 end) % 10
         from unnest(string_to_array(barcode, null)) with ordinality digits (digit, place)
       )
     )`,
  ],
  [
    'a barcode leads to one product',
    `select barcode from (select barcode from products union all select barcode from product_barcodes) codes
     where barcode is not null group by barcode having count(*) > 1`,
  ],
  [
    'everybody has one role, and whoever works for a company is assigned to it',
    `select full_name from profiles
     where 1 <> (select count(*) from user_roles where user_id = profiles.id)
       or customer_id is not null and customer_id not in (
         select customer_id from user_assignments where user_id = profiles.id
       )`,
  ],
  [
    'the ledger agrees with the bank account, with what suppliers are owed and with what members have and owe',
    `select account_code, accounts.balance, own.balance from (
       select linked_gl_account_id as id, current_balance as balance from bank_accounts
       union all select linked_gl_account_id, current_balance from petty_cash_accounts
       union all select accounts.id, sum(total_cost - amount_paid)
       from purchase_invoices join accounts using (book_id) where account_code = '2100' group by accounts.id
       union all select accounts.id, sum(amount)
       from patron_wallet_transactions join patron_wallets on patron_wallets.id = wallet_id
       join accounting_books using (customer_id) join accounts on book_id = accounting_books.id
       where account_code = '2320' group by accounts.id
       union all select accounts.id, sum(patron_accounts.balance)
       from patron_accounts join accounting_books using (customer_id) join accounts on book_id = accounting_books.id
       where account_code = '1300' group by accounts.id
     ) own join accounts using (id) where accounts.balance <> own.balance`,
  ],
])('%s', async (_, query) => {
  // Many queries compare with "is distinct from", because "<>" yields null beside a missing value
  // and would hide the row. VAT on a discounted sale is scaled: standard lines of 230 hold 30, and
  // a discount of 23 leaves 207, so 30 * 207 / 230 = 27 is expected, give or take a cent for each
  // line. Without a discount it must match exactly. In a barcode, digits in even places count
  // three times and the sum must end in zero: 600123456789 needs a last digit of 9, as 26 + 75 + 9
  // = 110.
  expect((await db.query(query)).rows).toEqual([])
})

// Compares the lists in both directions: an account missing from the database fails the test, and
// so does one that the list doesn't mention.
test('the sign-ins and tills that a newcomer reads about open', async () => {
  // The join gives a row for each role, so an account with two roles would appear twice and an
  // account with none would be missing.
  const { rows: accounts } = await db.query<{ email: string; hash: string; role: string }>(
    `select users.email, encrypted_password as hash, role from auth.users join user_roles on user_id = users.id`,
  )
  // The query sets no order, so both sides are sorted as text before they are compared.
  expect(accounts.map(({ email, role }) => `${email} ${role}`).sort()).toEqual(
    SEEDED_SIGN_INS.map(({ email, role }) => `${email} ${role}`).sort(),
  )
  // The first account in the list need not be the first row of the query. The check works because
  // the seeded accounts share one password, whose hash is made once in seed; with separate
  // passwords the row would have to be found by its email.
  expect(await passwordMatches(SEEDED_SIGN_INS[0]!.password, accounts[0]!.hash)).toBe(true)

  // The hash lies in a table of its own, and a till without credentials drops out of the join and
  // so fails the comparison below.
  const { rows: tills } = await db.query<{ username: string; password_hash: string }>(
    `select username, password_hash from terminals
     join internal.terminal_credentials on terminal_id = terminals.id`,
  )
  // The training till is not part of SEEDED_TERMINALS, so it is added to the expected names here.
  expect(tills.map(({ username }) => username).sort()).toEqual(
    [...SEEDED_TERMINALS, TRAINING_TILL].map(({ username }) => username).sort(),
  )
  // Relies on the shared password as well, since any till may come first, the training till
  // included.
  expect(await passwordMatches(SEEDED_TERMINALS[0]!.password, tills[0]!.password_hash)).toBe(true)
})

test('both branches offer a catalogue worth showing', async () => {
  // The outer array is the list of parameters and the inner one is the single value for $1, which
  // "any" searches.
  const { rows } = await db.query<{ count: number }>(
    `select count(*) from branch_products where branch_id = any ($1) group by branch_id`,
    [[RESTAURANT.id, SHOP.id]],
  )
  // The smaller of the counts decides, so one full branch can't make up for a thin one: 101
  // products pass and 100 do not.
  expect(Math.min(...rows.map(({ count }) => count))).toBeGreaterThan(100)
})
