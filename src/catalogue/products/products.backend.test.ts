import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { newId } from '@/shared/ids'
import { resolveRetailPrice } from '@/shared/prices'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { addProductBarcode, findBarcodeOwner, getBarcodeCoverage } from '../barcodes/barcodeOwner'
import { readTenantUsesKds } from './productLookups'
import {
  createProduct,
  deleteProduct,
  findSkuOwner,
  listProducts,
  listUnlistedProducts,
  type Product,
  readOwnPrices,
  readProduct,
  readProductList,
  readUnlistedProducts,
  removeFromBranch,
  saveStockCard,
  stockCardRecord,
} from './products'

const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return office.client
  },
}))

let backend: Backend
let tenant: Tenant
let airport: string

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  airport = await idOf(
    `insert into branches (customer_id, name, code) values ($1, 'Airport', 'AIR') returning id`,
  )
  await signIn(tenant.people.customer_admin)
})

const sql = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows
const idOf = async (text: string, ...more: unknown[]) =>
  (await sql(text, tenant.id, ...more))[0]!.id as string
const signIn = async (person: Person) => {
  office.client = await clientFor(backend, person)
}

const add = (values: Partial<Product>, branches = [tenant.branchId, airport]) =>
  createProduct(
    tenant.id,
    branches,
  )({
    id: newId(),
    isNew: true,
    values: {} as never,
    seen: {},
    changes: { name: 'Pie', sku: newId(), ...values } as never,
  })

/** What the till of each branch asks. */
async function asked(id: string) {
  const product = await readProduct(id)
  const rows = await sql('select branch_id, price from branch_products where product_id = $1', id)
  const at = (branch: string) => rows.find(({ branch_id }) => branch_id === branch)?.price as number
  return [tenant.branchId, airport].map((branch) => resolveRetailPrice(product!, at(branch)))
}

const edit = (product: Product, changes: Partial<Product>) => ({
  id: product.id,
  isNew: false,
  values: {} as never,
  seen: Object.fromEntries(
    Object.keys(changes).map((name) => [name, product[name as keyof Product]]),
  ) as never,
  changes: changes as never,
})

it.each([
  [{ retail_incl: 45.5, vat_type: 'standard' }, 45.5, 39.57],
  [{ retail_incl: 0.5, vat_type: 'standard' }, 0.5, 0.43],
  [{ retail_incl: 12, vat_type: 'zero' }, 12, 12],
  [{ retail_incl: 30, base_price: 20, vat_type: 'standard' }, 23, 20],
  [{ retail_incl: 30, base_price: null, vat_type: 'standard' }, 30, 26.09],
])('asks for a new product what was typed: %j', async (values, price, excl) => {
  const product = await add(values)
  expect(product.base_price).toBe(excl)
  expect(await asked(product.id)).toEqual([price, price])
})

describe('a stock card', () => {
  it('ends a branch’s own price only with a new price, and says so before', async () => {
    const pie = await add({ retail_incl: 50 })
    await sql(
      'update branch_products set price = 65 where product_id = $1 and branch_id = $2',
      pie.id,
      airport,
    )
    const described = await saveStockCard(edit(pie, { description: 'With gravy' }))
    expect(await asked(pie.id)).toEqual([50, 65])
    const ending = await readOwnPrices(described)
    expect(ending).toMatchObject([{ branchName: 'Airport', price: 65 }])
    await saveStockCard(edit(described, { retail_incl: 55 }), ending)
    expect(await asked(pie.id)).toEqual([55, 55])
    // Whoever has read it before the change sees no branch's own price in what has followed it.
    expect(await readOwnPrices(pie)).toEqual([])
  })

  it('begins with what an older row leaves open as it counts', () => {
    const older = { retail_incl: null, base_price: 10, vat_type: null, sold_unit: null } as Product
    expect(stockCardRecord(older)).toMatchObject({
      retail_incl: 11.5,
      vat_type: 'standard',
      sold_unit: 'each',
    })
  })

  it('moves the next branch too when a branch manager saves it, and says which price he could not end', async () => {
    const pie = await add({ retail_incl: 50 })
    await sql(
      'update branch_products set price = 65 where product_id = $1 and branch_id = $2',
      pie.id,
      airport,
    )
    const ending = await readOwnPrices(pie)
    await signIn(tenant.people.branch_manager)
    expect(await readOwnPrices(pie)).toEqual([])
    await expect(saveStockCard(edit(pie, { retail_incl: 55 }), ending)).rejects.toThrow(
      /keep their own price: Airport/,
    )
    expect(await asked(pie.id)).toEqual([55, 65])
  })
})

it('knows whether any branch has a kitchen display', async () => {
  const station = `insert into kitchen_stations (branch_id, name) values ($1, 'Grill')`
  expect(await readTenantUsesKds(tenant.id)).toBe(false)
  await sql(station, airport)
  expect(await readTenantUsesKds(tenant.id)).toBe(true)
  await sql('update branches set uses_kds = false where customer_id = $1', tenant.id)
  expect(await readTenantUsesKds(tenant.id)).toBe(false)
})

it('lists what a branch offers or the company has, with what hangs on it', async () => {
  const pie = await add({ retail_incl: 50 }, [tenant.branchId])
  await add({ retail_incl: 20, sku: 'P-1' }, [])
  await sql(`insert into product_variants (product_id, variant_name, sku) values ($1, 'Large', 'L')`, pie.id)
  const company = { tenantId: tenant.id }
  expect(await readProductList({ ...company, branchId: tenant.branchId })).toMatchObject([
    { id: pie.id, branch_price: 50, variant_count: 1, modifier_count: 0 },
  ])
  expect(await readProductList(company)).toMatchObject([{ sku: 'P-1' }, { id: pie.id, branch_price: null }])
  expect(await findSkuOwner(tenant.id, ' P-1 ')).toMatchObject({ name: 'Pie' })
})

it('lists everywhere what is listed nowhere, but no ingredient, and counts it for head office alone', async () => {
  const pie = await add({ retail_incl: 45.5 }, [])
  await add({ retail_incl: 20 }, [airport])
  await add({ retail_incl: 20, product_type: 'ingredient' }, [])
  await signIn(tenant.people.branch_manager)
  expect(await readUnlistedProducts(tenant.id)).toEqual({ count: 0, names: [] })
  await signIn(tenant.people.customer_admin)
  expect(await readUnlistedProducts(tenant.id)).toEqual({ count: 1, names: ['Pie'] })
  expect(await listUnlistedProducts(tenant.id)).toEqual({ products: 1, branches: 2 })
  expect(await asked(pie.id)).toEqual([45.5, 45.5])
})

it('deletes no product that was sold or lies on a shelf, and loses no stock with a listing', async () => {
  const stocked = await add({ retail_incl: 50 })
  await sql(
    'insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, 10)',
    airport,
    stocked.id,
  )
  await removeFromBranch(stocked.id, airport)
  await expect(deleteProduct(stocked)).rejects.toThrow('Deactivate it instead')
  expect(await sql('select quantity from branch_stock where product_id = $1', stocked.id)).toEqual([
    { quantity: 10 },
  ])
  const unsold = await add({ retail_incl: 50 })
  await deleteProduct(unsold)
  expect(await readProduct(unsold.id)).toBeNull()
})

it('lets a branch sell again what it took off its list, by the SKU that it remembers', async () => {
  const pie = await add({ retail_incl: 50, sku: 'PIE' }, [tenant.branchId])
  await signIn(tenant.people.branch_manager)
  await removeFromBranch(pie.id, tenant.branchId)
  const owner = await findSkuOwner(tenant.id, 'PIE')
  expect(await listProducts([owner!.id], [tenant.branchId])).toBe(1)
  const place = { tenantId: tenant.id, branchId: tenant.branchId }
  expect(await readProductList(place)).toMatchObject([{ id: pie.id, branch_price: 50 }])
})

it('finds the one product of a code, wherever it is written down', async () => {
  const [cola, water] = [
    await add({ name: 'Cola', sku: 'C', barcode: '600 1' }),
    await add({ name: 'Water', sku: 'W' }),
  ]
  await sql(`insert into product_units (product_id, unit_name, barcode) values ($1, 'Case', '6024')`, cola.id)
  for (const code of ['6001', '60 24']) {
    expect(await findBarcodeOwner(tenant.id, code)).toMatchObject({ productId: cola.id, barcodeId: null })
    const taken = addProductBarcode({ tenantId: tenant.id, productId: water.id, barcode: code })
    await expect(taken).rejects.toThrow('Barcode already assigned to "Cola" (C).')
    const twice = addProductBarcode({ tenantId: tenant.id, productId: cola.id, barcode: code })
    await expect(twice).rejects.toThrow('has this barcode already')
  }
  expect(await getBarcodeCoverage(tenant.id)).toEqual({ total: 2, covered: 1, uncovered: 1, pct: 50 })
  const own = { tenantId: tenant.id, productId: water.id, barcode: '70 01' }
  const added = await addProductBarcode(own)
  expect(added).toMatchObject({ barcode: '7001', barcode_type: 'EAN13', pack_qty: 1 })
  expect(await addProductBarcode({ ...own, packQty: 6 })).toEqual(added)
  expect(await findBarcodeOwner(tenant.id, '7001')).toMatchObject({
    barcodeId: added.id,
    productName: 'Water',
  })
})
