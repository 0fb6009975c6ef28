import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../backend/testing'
import { readProductChoice, searchProducts } from './productChoices'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
const ids = new Map<string, string>()

beforeAll(async () => {
  backend = await startTestBackend()
  const other = await newTenant(backend)
  shop = await newTenant(backend)
  for (const [tenant, name, sku, barcode, isActive] of [
    [shop, 'Traditional boerewors 800 g', 'BUT-1', '6001', true],
    [shop, 'Boerewors, lamb (800 g)', 'BUT-2', null, true],
    [shop, 'Lamb chops 100%', 'BUT-3', null, true],
    [shop, 'Old boerewors', 'BUT-4', '6004', false],
    [other, 'Boerewors next door', 'BUT-1', '6001', true],
  ] as const) {
    const { rows } = await backend.context.db.query<{ id: string }>(
      'insert into products (customer_id, name, sku, barcode, is_active) values ($1, $2, $3, $4, $5) returning id',
      [tenant.id, name, sku, barcode, isActive],
    )
    ids.set(name, rows[0]!.id)
  }
  await backend.context.db.query(`insert into product_barcodes (product_id, barcode) values ($1, '6003')`, [
    ids.get('Lamb chops 100%'),
  ])
  core.backendClient = await clientFor(backend, shop.people.customer_admin)
})
afterAll(() => backend.close())

it.each([
  ['boer 800', ['Boerewors, lamb (800 g)', 'Traditional boerewors 800 g']],
  ['lamb', ['Lamb chops 100%', 'Boerewors, lamb (800 g)']],
  ['but-2', ['Boerewors, lamb (800 g)']],
  ['6001', ['Traditional boerewors 800 g']],
  ['6003', ['Lamb chops 100%']],
  // Signs of the filter and of its patterns are text like any other.
  ['wors, lamb (', ['Boerewors, lamb (800 g)']],
  ['0%', ['Lamb chops 100%']],
  ['"\\', []],
])('"%s" finds %j of the own company', async (text, names) => {
  expect((await searchProducts(shop.id, text)).map(({ name }) => name)).toEqual(names)
})

it('reads the names of a whole document in one request', async () => {
  const from = vi.spyOn(core.backendClient as { from: () => unknown }, 'from')
  const asked = ['Lamb chops 100%', 'Old boerewors', 'Boerewors next door'].map((name) => ids.get(name)!)
  const found = await Promise.all(asked.map(readProductChoice))
  expect(found.map((product) => product?.name)).toEqual(['Lamb chops 100%', 'Old boerewors', undefined])
  expect(from).toHaveBeenCalledTimes(1)
})
