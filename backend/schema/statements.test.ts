import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { insert, openSchema, value } from './openSchema'

let db: Database
let tenant: string
let book: string

beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())
beforeEach(async () => {
  tenant = await insert(db, 'customers', { name: 'Karoo Coffee' })
  book = await insert(db, 'accounting_books', { customer_id: tenant, name: 'Main book' })
  await db.query('select seed_default_coa($1)', [book])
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

interface Line {
  id: string | null
  account_code: string
  stores: { branch_id: string | null; moved: number; balance: number }[]
}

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
    await post('2025-06-01', { 1100: 100_000, 4100: -100_000 })
    await post('2026-04-01', { 1100: 20_000, 4100: -20_000 })
    expect((await balances(null, '2026-06-30')).balance).toEqual({
      1100: 120_000,
      4100: -20_000,
      earlier: -100_000,
    })
    await post('2026-02-28', { 6800: 5000, 2400: -5000 })
    expect((await balances(null, '2026-06-30')).balance).toEqual({
      1100: 120_000,
      2400: -5000,
      4100: -20_000,
      earlier: -95_000,
    })
    expect((await balances('2025-03-01', '2026-02-28')).moved).toEqual({
      1100: 100_000,
      2400: -5000,
      4100: -100_000,
      6800: 5000,
    })
  })
})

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
  expect(await value(db, 'select internal.year_start($1, $2)::text', book, day)).toBe(start)
})
