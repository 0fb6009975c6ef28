/*
 * Opens one database for all tests here and checks the rules it enforces itself on products
 * written with plain SQL: SKUs and barcodes that are unique within a company, columns that mirror
 * each other, and a history of prices. Rows stay from one test to the next, so each test uses SKUs
 * of its own. Helpers write for the first of two companies unless told otherwise, and the second
 * shows that a rule ends at the company.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Database } from '../db/database'
import { insert, openSchema } from './openSchema'

let db: Database
const companies: string[] = []

beforeAll(async () => {
  db = await openSchema()
  for (const name of ['A', 'B']) companies.push(await insert(db, 'customers', { name }))
})
afterAll(() => db.close())

/**
 * The default company is looked up at each call, after the setup has filled the list. The fields
 * come last, so a caller can replace the name too.
 */
const addProduct = (fields: Record<string, unknown>, company = companies[0]) =>
  insert(db, 'products', { customer_id: company, name: 'Rooibos', ...fields })

const change = (id: string, changes: string) => db.query(`update products set ${changes} where id = $1`, [id])

/**
 * Values come in the order of the select list, and a missing row gives an empty array.
 */
async function columns(id: string, names: string): Promise<unknown[]> {
  const { rows } = await db.query<Record<string, unknown>>(`select ${names} from products where id = $1`, [
    id,
  ])
  return Object.values(rows[0] ?? {})
}

test('a taken SKU is refused with the name of its product, within one company', async () => {
  await addProduct({ sku: 'TEA' })
  await addProduct({ sku: 'TEA' }, companies[1])
  const other = await addProduct({ sku: 'TEA2' })
  const refusal = {
    code: 'P0SKU',
    message: expect.stringMatching(/^DUPLICATE_SKU.*used by product "Rooibos"/),
  }
  await expect(addProduct({ sku: 'TEA' })).rejects.toMatchObject(refusal)
  await expect(change(other, `sku = 'TEA'`)).rejects.toMatchObject(refusal)
  // Writing the SKU that the product has already must not count as a clash with itself.
  await change(other, `sku = 'TEA2', name = 'Honeybush'`)
})

test('a barcode leads to one product of a company, wherever it is written down', async () => {
  const places = {
    products: (id: string, barcode: string) =>
      db.query('update products set barcode = $2 where id = $1', [id, barcode]),
    product_barcodes: (product_id: string, barcode: string) =>
      insert(db, 'product_barcodes', { product_id, barcode }),
    product_variants: (product_id: string, barcode: string) =>
      insert(db, 'product_variants', { product_id, barcode, variant_name: 'Large', sku: 'L' }),
    product_units: (product_id: string, barcode: string) =>
      insert(db, 'product_units', { product_id, barcode, unit_name: 'Box' }),
  }
  // Raised before each use, so the four homes get 6001001 to 6001004.
  let code = 6001000
  for (const [home, give] of Object.entries(places)) {
    const first = await addProduct({ sku: `First ${home}` })
    const other = await addProduct({ sku: `Other ${home}` })
    await give(first, `${++code}`)
    for (const again of Object.values(places)) {
      // For 6001001 this writes ' 600 1001 ', so spaces around and inside a barcode must not hide
      // that it is taken.
      await expect(
        again(other, ` ${String(code).slice(0, 3)} ${String(code).slice(3)} `),
      ).rejects.toMatchObject({
        code: '23505',
        message: `Barcode already assigned to "Rooibos" (First ${home}).`,
      })
    }
    // The same product may carry its barcode twice, and another company may use it as well.
    await places.product_units(first, `${code}`)
    await give(await addProduct({ sku: `First ${home}` }, companies[1]), `${code}`)
  }
  // Both rows arrive in one statement with different SKUs, so the check must compare new rows with
  // each other and not just with stored ones.
  await expect(
    db.query(
      `insert into products (customer_id, name, sku, barcode) select $1, 'Same', 'Same ' || n, '7' from generate_series(1, 2) n`,
      [companies[0]],
    ),
  ).rejects.toMatchObject({ code: '23505' })
})

test('columns that hold one thing under two names follow whichever a writer sets', async () => {
  const category = await insert(db, 'product_categories', { customer_id: companies[0], name: 'Hot drinks' })
  const id = await addProduct({ sku: 'C1', cost_price: 7.5, unit: 'kg', category: 'hot drinks' })
  // The category was given in small letters: it still finds its id, and the text takes the
  // spelling of the category.
  expect(await columns(id, 'tenant_id, cost_excl, sold_unit, category_id, category')).toEqual([
    companies[0],
    7.5,
    'kg',
    category,
    'Hot drinks',
  ])
  await change(id, `cost_excl = 8, sold_unit = 'each'`)
  expect(await columns(id, 'cost_price, unit')).toEqual([8, 'each'])
  await db.query(`update product_categories set name = 'Tea' where id = $1`, [category])
  expect(await columns(id, 'category')).toEqual(['Tea'])
  await db.query('delete from product_categories where id = $1', [category])
  expect(await columns(id, 'category_id, category')).toEqual([null, null])

  await change(id, 'serial_tracking = true')
  expect(await columns(id, 'tracking_mode')).toEqual(['serial'])
  await change(id, 'serial_tracking = false')
  expect(await columns(id, 'tracking_mode')).toEqual(['none'])
  await change(id, `tracking_mode = 'batch'`)
  // The stock card saves the switch as it stood, which must not end the tracking of batches.
  await change(id, `serial_tracking = false, name = 'Tea'`)
  expect(await columns(id, 'tracking_mode, serial_tracking')).toEqual(['batch', false])
})

test('a changed price is kept with the one before, an unchanged one is not', async () => {
  const id = await addProduct({ sku: 'D1', base_price: 10.43, retail_incl: 11.5 })
  // The base price is set to what it was, so just the step from 11.5 to 12 leaves a row.
  await change(id, 'base_price = 10.43, retail_incl = 12')
  const { rows } = await db.query(
    'select field, old_value, new_value from price_change_history where product_id = $1',
    [id],
  )
  expect(rows).toEqual([{ field: 'retail_incl', old_value: 11.5, new_value: 12 }])
})
