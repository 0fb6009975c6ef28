/*
 * Runs two of the catalogue actions against a test backend with two shops on it, so that a row of
 * the neighbour's in a reply fails the test. Both tests use the one backend and the shops opened
 * before them, and nothing is reset in between.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, startTestBackend } from '../../../testing'
import { newSale, openShop, type Shop } from '../fixtures'

let backend: Backend
let shop: Shop
let neighbour: Shop

beforeAll(async () => {
  backend = await startTestBackend()
  shop = await openShop(backend)
  neighbour = await openShop(backend)
})
afterAll(() => backend.close())

it('tells a till what its own branch has sold in the last month, most first', async () => {
  for (const [place, sales] of [
    [shop, 2],
    [neighbour, 1],
  ] as const) {
    for (let sale = 0; sale < sales; sale++) await place.ask('sync_sale', { item: newSale(place) })
  }
  // Either of the two sales may be moved out of the 30 days. The 2 and 1 expected below are what
  // the other one sold.
  await backend.context.db.query(
    `update sales set created_at = now() - interval '31 days'
     where id = (select id from sales where branch_id = $1 limit 1)`,
    [shop.tenant.branchId],
  )
  expect(await shop.ask('fetch_best_sellers', {})).toEqual({
    ok: true,
    products: [
      { product_id: shop.cola, quantity: 2 },
      { product_id: shop.bread, quantity: 1 },
    ],
  })
})

it("gives a till its own company's codes, where two companies sell packs of the same maker", async () => {
  for (const { cola } of [neighbour, shop]) {
    await backend.context.db.query(
      `insert into product_barcodes (product_id, barcode, pack_qty) values ($1, '6001', 6)`,
      [cola],
    )
  }
  const { rows } = await shop.ask('fetch_tenant_table', { table: 'product_barcodes' })
  // For an array this compares the length too, so the neighbour's row with the same code would
  // fail it.
  expect(rows).toMatchObject([{ product_id: shop.cola, barcode: '6001', pack_qty: 6 }])
})
