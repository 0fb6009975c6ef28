/*
 * Tests the depreciation of fixed assets from the monthly run, through taking a run back, to
 * disposal. Each test gets a new company and book, adds assets, and calls database functions that
 * change both the asset and the balances of the book's accounts. The expected figures are exact to
 * the cent, so a change in rounding shows up here.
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

const newAsset = (columns: Record<string, unknown>) =>
  insert(db, 'fixed_assets', { book_id: book, name: 'Grinder', purchase_date: '2026-01-15', ...columns })
/**
 * A refused run does not throw: the result then holds an error instead of the totals.
 */
const run = (day: string) => value(db, 'select fn_run_depreciation($1, $2)', book, day)
const worn = (asset: string) =>
  value(db, 'select accumulated_depreciation from fixed_assets where id = $1', asset)
const balance = (code: string) =>
  value(db, 'select balance from accounts where book_id = $1 and account_code = $2', book, code)

// The grinder loses (110 - 10) / 3 a month and the second asset 900 / 9 = 100 from February on.
// Any day stands for its whole month, so the 31st is refused after the 30th. March may be run
// before February. The grinder's share is 33.33, 33.34 and 33.33, which adds up to exactly 100,
// and April then takes only the other asset.
it('takes the same off an asset each month, once, until exactly its residual value is left', async () => {
  const grinder = await newAsset({ purchase_cost: 110, residual_value: 10, useful_life_months: 3 })
  await newAsset({ purchase_cost: 900, purchase_date: '2026-02-01', useful_life_months: 9 })
  expect(await run('2025-12-31')).toMatchObject({ error: expect.stringContaining('No asset') })
  expect(await run('2026-01-30')).toEqual({ assets_depreciated: 1, total_depreciation: 33.33 })
  expect(await run('2026-01-31')).toMatchObject({ error: expect.stringContaining('January 2026 was posted') })
  expect(await run('2026-03-31')).toEqual({ assets_depreciated: 2, total_depreciation: 133.34 })
  expect(await run('2026-02-28')).toEqual({ assets_depreciated: 2, total_depreciation: 133.33 })
  expect(await worn(grinder)).toBe(100)
  expect(await run('2026-04-30')).toEqual({ assets_depreciated: 1, total_depreciation: 100 })
  // The four runs add up to 33.33 + 133.34 + 133.33 + 100 = 400, booked to the two accounts with
  // opposite signs.
  expect([await balance('6900'), await balance('1190')]).toEqual([400, -400])
})

it('takes a run back, and its month can be run again', async () => {
  const grinder = await newAsset({ purchase_cost: 100, useful_life_months: 3 })
  await run('2026-01-31')
  await run('2026-02-28')
  const january = await value(
    db,
    `select id from depreciation_runs where book_id = $1 and period_end_date = '2026-01-31'`,
    book,
  )
  const takeBack = (reason: string) => db.query('select reverse_depreciation($1, $2)', [january, reason])
  await expect(takeBack('')).rejects.toThrow('Say why')
  // Bought in March and never part of a run, so it can still be removed, while the grinder cannot.
  const wrong = await newAsset({ purchase_cost: 100, purchase_date: '2026-03-01' })
  const remove = (asset: string) => db.query('select remove_asset($1)', [asset])
  await expect(remove(grinder)).rejects.toThrow('has been depreciated')
  await remove(wrong)
  await takeBack('An asset was missing')
  // Taking the same run back again must change nothing. Only February's 33.34 is left, where a
  // second reversal would have taken off another 33.33.
  await takeBack('An asset was missing')
  expect([await worn(grinder), await balance('1190')]).toEqual([33.34, -33.34])
  await run('2026-01-31')
  await run('2026-03-31')
  expect([await worn(grinder), await balance('1190')]).toEqual([100, -100])
  const february = await value(
    db,
    `select id from depreciation_runs where book_id = $1 and period_end_date = '2026-02-28'`,
    book,
  )
  // Once the asset has been disposed of, a run that included it can no longer be taken back.
  await db.query(`select dispose_asset($1, 0, '2026-04-01')`, [grinder])
  await expect(db.query(`select reverse_depreciation($1, 'Wrong')`, [february])).rejects.toThrow(
    'disposed of since',
  )
})

// After January the asset is worth 100 - 33.33 = 66.67, so 80 brings a gain of 13.33 and 50 a loss
// of 16.67.
it.each([
  ['at a gain', 80, { gain: 13.33, loss: 0 }],
  ['at a loss', 50, { gain: 0, loss: 16.67 }],
])('takes an asset that is disposed of %s out of the books, once', async (_, amount, expected) => {
  const grinder = await newAsset({ purchase_cost: 100, useful_life_months: 3 })
  await run('2026-01-31')
  const dispose = (brought: number) =>
    db.query(`select dispose_asset($1, $2, '2026-02-10')`, [grinder, brought])
  await dispose(amount)
  // Repeating the disposal with the same amount is accepted and books nothing more; a different
  // amount is refused.
  await dispose(amount)
  await expect(dispose(1)).rejects.toThrow('disposed of already')
  // Adding an asset books no purchase, so taking out its cost leaves the first account at -100.
  // The depreciation booked in January is cleared to 0.
  expect([await balance('1180'), await balance('1190'), await balance('1100')]).toEqual([-100, 0, amount])
  expect({ gain: await balance('4200'), loss: await balance('6800') }).toEqual(expected)
  expect(await run('2026-02-28')).toMatchObject({ error: expect.stringContaining('No asset') })
})
