/*
 * Checks that the ways to pay in the database match the shared TypeScript definitions, and how the
 * SQL functions treat single methods, odd ones included.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { TENDERS, tenderOfMethod } from '../../src/shared/tenders'
import type { Database } from '../db/database'
import { openSchema } from './openSchema'

let db: Database
beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())

it('knows the same ways to pay as tills and pages', async () => {
  const { rows } = await db.query<{ method: string }>(
    `select method, counts_as as "countsAs", shown_as as "shownAs", account_code as account, owes_tips as "owesTips"
     from internal.tenders`,
  )
  // The comparison is exact, so a method that only one side has fails it just as a differing field
  // does.
  expect(Object.fromEntries(rows.map(({ method, ...tender }) => [method, tender]))).toEqual(TENDERS)
})

// An unknown method and null both fall back to 'other' and account 1150. 'Zapper QR' is shown like
// 'zapper', yet its money waits on 1150 and not on 1130.
it.each([
  ['Card', 'card', 'card', '1110', true],
  ['zapper', 'other', 'zapper', '1130', true],
  ['Zapper QR', 'other', 'zapper', '1150', true],
  ['uber_eats', 'other', 'platform', '1150', false],
  ['cash', 'cash', 'cash', '1010', false],
  ['barter', 'other', 'other', '1150', false],
  [null, 'other', 'other', '1150', false],
])('counts %s as %s, shows it as %s, and its money waits on %s', async (method, ...expected) => {
  const { rows } = await db.query(
    `select internal.tender_of($1) as a, internal.tender_group($1) as b, internal.account_of_tender($1) as c, internal.owes_tips($1) as d`,
    [method],
  )
  expect(Object.values(rows[0]!)).toEqual(expected)
  expect(tenderOfMethod(method)?.countsAs ?? 'other').toBe(expected[0])
})
