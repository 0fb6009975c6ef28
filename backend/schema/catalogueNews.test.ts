/*
 * Checks the news that the database keeps for each branch when its catalogue changes: a version
 * that rises, and rows that name the products and the lists concerned. The helper "told" notes the
 * versions, does some work and returns the newer rows, one array per branch in the order Gardens,
 * Airport. Company and branches are shared, while a new pie, sold at both branches, is made before
 * each test. What that setup itself reports lies below the noted versions and so stays out of the
 * results.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { Database } from '../db/database'
import { insert, openSchema } from './openSchema'

let db: Database
const branches: string[] = []
let pie: string
let company: string

beforeAll(async () => {
  db = await openSchema()
  company = await insert(db, 'customers', { name: 'Pies' })
  for (const name of ['Gardens', 'Airport']) {
    branches.push(await insert(db, 'branches', { customer_id: company, name, code: name }))
  }
})
afterAll(() => db.close())

/**
 * Keeps the SKUs apart, since products of earlier tests remain in the same company.
 */
let count = 0
const addProduct = () =>
  insert(db, 'products', { customer_id: company, name: 'Pie', sku: `P${++count}`, retail_incl: 50 })
/**
 * This row is what makes a product part of a branch; without it a change to the product is no news
 * there.
 */
const sell = (product_id: string, branch_id = branches[0]) =>
  insert(db, 'branch_products', { branch_id, product_id, price: 50 })

beforeEach(async () => {
  pie = await addProduct()
  for (const branch of branches) await sell(pie, branch)
})

/**
 * The order must match that of the branches, because "told" pairs the two by position. A branch
 * outside the list would give null and sort last, leaving these positions right.
 */
const counts = async () => {
  const { rows } = await db.query<{ version: number }>(
    'select version::float8 from catalogue_versions order by array_position($1::uuid[], branch_id)',
    [branches],
  )
  return rows.map(({ version }) => version)
}

/** What the tills of each branch are told of it: products, and lists beside them. */
async function told(work: () => Promise<unknown>) {
  // Has to be read before the work, or the rows that the work adds would not count as newer.
  const before = await counts()
  await work()
  const news = branches.map(async (branch, at) => {
    const { rows } = await db.query<{ product_ids: string[]; lists: string[] }>(
      'select product_ids, lists from internal.catalogue_changes where branch_id = $1 and version > $2',
      [branch, before[at]],
    )
    return rows.map(({ product_ids, lists }) => [product_ids, lists])
  })
  return Promise.all(news)
}

const run = (text: string, ...params: unknown[]) => db.query(text, params)

test('counts at each branch what its tills sell by, once for a transaction', async () => {
  // One row for a branch, holding one product and one list.
  const changed = (list: string) => [[[pie], [list]]]
  expect(await told(() => run(`update products set name = 'Pepper pie' where id = $1`, pie))).toEqual([
    changed('products'),
    changed('products'),
  ])
  expect(
    await told(() =>
      run('update branch_products set price = 60 where product_id = $1 and branch_id = $2', pie, branches[1]),
    ),
  ).toEqual([[], changed('branch_products')])
  // Two updates in one transaction give one row, not two. A new retail price concerns both lists,
  // whereas a new name above concerned the products alone.
  const both = await told(() =>
    db.transaction(async (sql) => {
      await sql.query('update products set retail_incl = 55 where id = $1', [pie])
      await sql.query('update products set retail_incl = 56 where id = $1', [pie])
    }),
  )
  expect(both[0]).toEqual([[[pie], ['branch_products', 'products']]])
  // The branches must still be told although the product is gone by then; just the product ids are
  // compared here.
  const gone = await told(() => run('delete from products where id = $1', pie))
  expect(gone.map((news) => news[0]![0])).toEqual([[pie], [pie]])
})

test('tells no till of costs, of stock, or of what its branch does not sell', async () => {
  const variant = await insert(db, 'product_variants', { product_id: pie, variant_name: 'Large', sku: 'L' })
  const unlisted = await addProduct()
  // Four changes share one check, so news from a single one of them would fail it: a cost, an
  // update that alters nothing, a stock count and a product that no branch lists.
  expect(
    await told(async () => {
      await run('update products set cost_excl = 9 where id = $1', pie)
      await run('update products set name = name where id = $1', pie)
      await run('update product_variants set stock_quantity = 3 where id = $1', variant)
      await run(`update products set name = 'Tart' where id = $1`, unlisted)
    }),
  ).toEqual([[], []])
})

test('names the products that ask a changed question, and the lists beside the products', async () => {
  const group = await insert(db, 'modifier_groups', { tenant_id: company, name: 'Sauce' })
  const item = await insert(db, 'modifier_items', { group_id: group, name: 'Garlic' })
  // The link comes before the measured work, so that a change to the garlic can be traced through
  // its group to the pie.
  await insert(db, 'product_modifier_groups', { product_id: pie, modifier_group_id: group })
  const dearer = await told(() => run('update modifier_items set price_adjustment = 5 where id = $1', item))
  expect(dearer[1]).toEqual([[[pie], ['modifier_items']]])
  // Availability is kept per branch, so the second branch hears nothing.
  const soldOut = { branch_id: branches[0], modifier_item_id: item, is_available: false }
  expect(await told(() => insert(db, 'branch_modifier_items', soldOut))).toEqual([
    [[[pie], ['branch_modifier_items']]],
    [],
  ])
  // Each statement commits by itself and gives a row of its own. The product ids stay empty even
  // where a row points at the pie. The second branch is looked at because the last step renames
  // it.
  const beside = await told(async () => {
    await insert(db, 'department_groups', { tenant_id: company, name: 'Hot' })
    await insert(db, 'product_units', { product_id: pie, unit_name: 'Box' })
    const combo = await insert(db, 'combos', { tenant_id: company, name: 'Pie Meal' })
    const group = await insert(db, 'combo_groups', { combo_id: combo, name: 'Pie' })
    await insert(db, 'combo_group_items', { group_id: group, product_id: pie })
    await insert(db, 'loyalty_settings', { customer_id: company })
    await insert(db, 'receipt_templates', {
      customer_id: company,
      template_name: 'Slip',
      business_name: 'Pies',
    })
    await run('update customers set is_vat_registered = true where id = $1', company)
    await run(`update branches set name = 'Harbour' where id = $1`, branches[1])
  })
  expect(beside[1]).toEqual([
    [[], ['department_groups']],
    [[], ['product_units']],
    [[], ['combos']],
    [[], ['combo_groups']],
    [[], ['combo_group_items']],
    [[], ['loyalty_settings']],
    [[], ['receipt_templates']],
    [[], ['customers']],
    [[], ['branches']],
  ])
})
