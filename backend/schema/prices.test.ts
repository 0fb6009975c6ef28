/*
 * Holds the database's price rules against the shared TypeScript ones, then watches how a
 * product's prices and its branch listings move when the product changes. One database with one
 * company and three branches serves all the tests. The tests that change prices add their own
 * products, so none depends on what another left behind.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { isOwnPrice, listingPrice, resolveRetailPrice } from '../../src/shared/prices'
import type { Database } from '../db/database'
import { insert, openSchema, value } from './openSchema'

let db: Database
let company: string
const branches: string[] = []

beforeAll(async () => {
  db = await openSchema()
  company = await insert(db, 'customers', { name: 'Pies' })
  for (const name of ['Sea Point', 'Gardens', 'Airport']) {
    branches.push(await insert(db, 'branches', { customer_id: company, name, code: name }))
  }
})
afterAll(() => db.close())

let count = 0
const addProduct = (prices: Record<string, unknown>) =>
  insert(db, 'products', { customer_id: company, name: 'Pie', sku: `P${++count}`, ...prices })

/**
 * Prices go to branches by position: list(pie, 50, 43.48, 65) puts 65 in the third branch. There
 * are three branches, so a fourth price would find none.
 */
async function list(product: string, ...prices: (number | null)[]) {
  for (const [at, price] of prices.entries()) {
    await insert(db, 'branch_products', { branch_id: branches[at], product_id: product, price })
  }
}

/**
 * SQL promises no row order, so the prices are sorted by the branch's place in the array, the
 * order in which list was given them.
 */
const listed = (product: string) =>
  value(
    db,
    `select json_agg(price order by array_position($2::uuid[], branch_id)) from branch_products where product_id = $1`,
    product,
    branches,
  )

const change = (product: string, changes: string) =>
  db.query(`update products set ${changes} where id = $1`, [product])

test('works out the same prices as the till', async () => {
  // Each value meets each value of the other fields, 9 × 8 × 5 × 7 = 2520 cases, sent as one JSON
  // parameter. The index travels along as "at", so that the rows come back in the order of the
  // cases.
  const cases = [0, 0.1, 0.43, 8.6957, 8.7, 20, 39.57, 99.99, null].flatMap((base_price) =>
    [0, 0.5, 10, 10.01, 30, 45.5, 114.99, null].flatMap((retail_incl) =>
      ['standard', 'zero_rated', 'exempt', 'no_vat', null].flatMap((vat_type) =>
        [null, 0, 10, 10.03, 23, 45.5, 99.97].map((branch) => ({
          base_price,
          retail_incl,
          vat_type,
          branch,
        })),
      ),
    ),
  )
  const { rows } = await db.query<{ listing: number; till: number; own: boolean }>(
    `select internal.listing_price(retail_incl, base_price, vat_type) as listing,
       internal.till_price(retail_incl, base_price, vat_type, branch) as till,
       internal.is_own_price(retail_incl, base_price, vat_type, branch) as own
     from jsonb_to_recordset($1)
       as given (retail_incl numeric, base_price numeric, vat_type text, branch numeric, at integer)
     order by at`,
    [JSON.stringify(cases.map((given, at) => ({ ...given, at })))],
  )
  const expected = cases.map(({ branch, ...product }) => ({
    listing: listingPrice(product),
    till: resolveRetailPrice(product, branch),
    own: isOwnPrice(product, branch),
  }))
  expect(rows.map((row) => ({ ...row, listing: Number(row.listing), till: Number(row.till) }))).toEqual(
    expected,
  )
})

test('moves the listings that repeated a price, and leaves the branch’s own', async () => {
  const pie = await addProduct({ retail_incl: 50, base_price: 43.48 })
  // 50 repeats the price with VAT and 43.48 the one without, so both move to 55. 65 matches
  // neither and stays.
  await list(pie, 50, 43.48, 65)
  await change(pie, `description = 'With gravy', cost_excl = 12`)
  expect(await listed(pie)).toEqual([50, 43.48, 65])
  await change(pie, 'retail_incl = 55')
  expect(await listed(pie)).toEqual([55, 55, 65])
  const unpriced = await addProduct({ retail_incl: 50 })
  // A listing without a price stays without one; the new price must not be written into it.
  await list(unpriced, null)
  await change(unpriced, 'retail_incl = 55')
  expect(await listed(unpriced)).toEqual([null])
})

// At 15% VAT, 60 / 1.15 = 52.17 and 100 × 1.15 = 115. Two prices set together are both kept as
// given, and a new VAT type keeps the 50 with VAT and works out the other.
test.each([
  ['retail_incl = 60', [60, 52.17]],
  ['base_price = 100', [115, 100]],
  ['retail_incl = 30, base_price = 20', [30, 20]],
  [`vat_type = 'zero'`, [50, 50]],
])('lets the prices with and without VAT follow each other: %s', async (changes, prices) => {
  const pie = await addProduct({ retail_incl: 50 })
  await change(pie, changes)
  expect(
    await value(db, 'select json_build_array(retail_incl, base_price) from products where id = $1', pie),
  ).toEqual(prices)
})
