/*
 * Checks what expense claims and petty cash post to the ledger. Every test starts with a new
 * company and book in a shared database, so the balances of a book show just what its own test
 * did. Claims are made pending and then settled, and the tests compare the lines or balances that
 * result, also where an account is missing.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { insert, openBook, openSchema, value } from './openSchema'

let db: Database
let book: string

beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())
beforeEach(async () => {
  const customer_id = await insert(db, 'customers', { name: 'Karoo Coffee' })
  book = await openBook(db, customer_id)
})

const account = (code: string) =>
  value(db, 'select id from accounts where book_id = $1 and account_code = $2', book, code)
/**
 * Accounts at zero are left out, so an empty object means that nothing was posted or that all of
 * it was taken back.
 */
const balances = async () => {
  const { rows } = await db.query<{ account_code: string; balance: number }>(
    'select account_code, balance from accounts where book_id = $1 and balance <> 0 order by 1',
    [book],
  )
  return Object.fromEntries(rows.map((row) => [row.account_code, row.balance]))
}
const settle = (claim: string, status: string, reason: string | null = null) =>
  db.query('select settle_expense_claim($1, $2, $3)', [claim, status, reason])
const newClaim = async (amount: number, vat_amount = 0, tax_code = 'STD') =>
  insert(db, 'expense_claims', {
    book_id: book,
    description: 'Taxi',
    amount,
    vat_amount,
    tax_code,
    account_id: await account('6800'),
  })

/** What each account gets, with the tax code that tells a VAT return of it. */
it.each<[string, number, number, string, string[]]>([
  ['all of it with VAT', 115, 15, 'STD', ['6800 100 INP', '1400 15 INP', '1100 -115']],
  ['VAT on a part', 200, 15, 'STD', ['6800 100 INP', '6800 85', '1400 15 INP', '1100 -200']],
  ['VAT that was rounded down', 18.04, 2.35, 'STD', ['6800 15.69 INP', '1400 2.35 INP', '1100 -18.04']],
  ['capital goods', 115, 15, 'CAP', ['6800 100 CAP', '1400 15 CAP', '1100 -115']],
  ['no VAT, whatever its code', 50, 0, 'STD', ['6800 50', '1100 -50']],
  ['nothing', 0, 0, 'STD', []],
])('posts a claim for %s', async (_, amount, vat, code, expected) => {
  // VAT of 15 belongs to 100 before tax, so a claim of 200 leaves 85 that bears none and gets a
  // line without a code. In the rounded case 2.35 would point to 15.67, yet the 15.69 must stay
  // one line and not shed 0.02.
  const claim = await newClaim(amount, vat, code)
  await settle(claim, 'approved')
  // A missing tax code is skipped by concat_ws, so such a line ends with its amount; trim_scale
  // turns 100.00 into 100.
  const { rows } = await db.query<{ line: string }>(
    `select concat_ws(' ', account_code, trim_scale(debit - credit), journal_lines.tax_code) as line
     from expense_claims join journal_lines using (journal_entry_id) join accounts on accounts.id = journal_lines.account_id
     where expense_claims.id = $1`,
    [claim],
  )
  expect(rows.map(({ line }) => line).sort()).toEqual([...expected].sort())
})

it('approves once, and takes an approved claim back with a reason', async () => {
  const claim = await newClaim(115, 15)
  await settle(claim, 'approved')
  // The second approval is accepted but posts nothing, so the balances show 115 once.
  await settle(claim, 'approved')
  expect(await balances()).toEqual({ 1100: -115, 1400: 15, 6800: 100 })
  await expect(settle(claim, 'rejected', ' ')).rejects.toThrow('Say why')
  await settle(claim, 'rejected', 'Private')
  // Rejecting again needs no reason, as there is no posting left to take back.
  await settle(claim, 'rejected')
  expect(await balances()).toEqual({})
  await expect(settle(claim, 'approved')).rejects.toThrow('was rejected')
})

it('leaves a claim pending where the book has no account for its VAT', async () => {
  const claim = await newClaim(115, 15)
  // With the account gone the posting fails, and the approval must fail with it, or the claim
  // would count as approved without an entry.
  await db.query('delete from accounts where id = $1', [await account('1400')])
  await expect(settle(claim, 'approved')).rejects.toThrow('no account 1400')
  expect(await value(db, 'select status from expense_claims where id = $1', claim)).toBe('pending')
  expect(await balances()).toEqual({})
})

it('takes no movement of a box by hand that the books refuse, and every pay-out of a till', async () => {
  const box = await insert(db, 'petty_cash_accounts', { book_id: book, name: 'Kitchen' })
  await db.query('delete from accounts where book_id = $1 and account_code in ($2, $3)', [
    book,
    '1010',
    '1100',
  ])
  // The id is chosen by the caller, because a movement that shares its id with a drawer pay-out is
  // treated as coming from a till.
  const fill = (id: string) =>
    insert(db, 'petty_cash_transactions', {
      id,
      petty_cash_account_id: box,
      transaction_type: 'replenishment',
      amount: 50,
    })
  await expect(fill('00000000-0000-4000-8000-000000000001')).rejects.toThrow('no account 1100')
  const customer_id = await value(db, 'select customer_id from accounting_books where id = $1', book)
  const branch_id = await insert(db, 'branches', { customer_id, code: 'CPT', name: 'Sea Point' })
  await fill(
    await insert(db, 'drawer_payouts', {
      branch_id,
      trading_date: '2026-05-01',
      amount: 50,
      reason: 'Change',
    }),
  )
  // Just the pay-out of the till counts; the refused movement left nothing in the box. Its failed
  // posting is listed with the reason instead of being raised as an error.
  expect(await value(db, 'select current_balance from petty_cash_accounts where id = $1', box)).toBe(50)
  expect(await value(db, 'select reason from internal.unposted_sources')).toContain('no account 1010')
})
