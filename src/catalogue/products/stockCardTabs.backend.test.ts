/*
 * Runs the modules behind the stock card's panels against a test backend, so that the database's
 * own rules are tested along with the code; the last test checks a schema alone. Each test gets a
 * tenant of its own. The modules reach the backend through a mocked `backendClient` that acts as
 * one of that tenant's people, while most starting rows are inserted by direct SQL.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { refusedColumns } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { linkChild } from './bundles/productBundles'
import { referenceOf, type StockChange, stockHistoryOf } from './history/stockHistory'
import { attachedGroupsQuery, attachGroup, detachGroup } from './modifiers/productModifiers'
import { saveWithCode } from './saveWithCode'
import { productVariantSchema } from './variants/productVariants'

/**
 * `vi.mock` is hoisted above the imports, so the holder that its factory reads has to be hoisted
 * too. It is null until `beforeEach` fills it.
 */
const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  // A getter, so that modules imported long before pick up whichever client is in `office` when
  // they use it. A plain value would stay the null of the start.
  get backendClient() {
    return office.client
  },
}))

let backend: Backend
let tenant: Tenant

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// The backend is shared by the whole file, so tests are kept apart by tenant. This also puts the
// branch manager back after a test that switched to another user.
beforeEach(async () => {
  tenant = await newTenant(backend)
  office.client = await clientFor(backend, tenant.people.branch_manager)
})

async function insert(table: string, row: Record<string, unknown>): Promise<string> {
  const names = Object.keys(row)
  // Arrays in a template are joined with commas: keys a and b give `(a,b) values ($1,$2)`. Table
  // and column names go in as raw text, so they have to be literals from this file.
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into ${table} (${names}) values (${names.map((_, place) => `$${place + 1}`)}) returning id`,
    Object.values(row),
  )
  return rows[0]!.id
}
const update = (table: string, id: string, change: string) =>
  backend.context.db.query(`update ${table} set ${change} where id = $1`, [id])

const addProduct = (name: string, barcode?: string) =>
  insert('products', { customer_id: tenant.id, name, sku: newId(), barcode, retail_incl: 10 })

it('tells of each change of stock once, with the document behind it', async () => {
  const beans = await addProduct('Beans')
  const place = { tenant_id: tenant.id, branch_id: tenant.branchId }
  for (const [grv_number, received] of [
    ['GRV-1', 24],
    ['GRV-2', 99],
  ]) {
    const grv_id = await insert('grv_headers', { ...place, grv_number })
    await insert('grv_lines', {
      grv_id,
      product_id: beans,
      quantity_ordered: 30,
      quantity_received: received,
    })
    // The other one is a draft: nothing has come.
    if (received === 24) await update('grv_headers', grv_id, `status = 'received'`)
  }
  const sell = async (order_number: string, quantity: number, more = {}) => {
    const sale_id = await insert('sales', { branch_id: tenant.branchId, order_number, ...more })
    await insert('sale_items', { sale_id, product_id: beans, quantity, unit_price: 10 })
    await update('sales', sale_id, `order_status = 'completed'`)
  }
  await sell('S-1', 6)
  await sell('OLD-1', 2, { is_historical: true, created_at: '2020-05-01' })
  const waste = { branch_id: tenant.branchId, product_id: beans, adjustment_type: 'damage' }
  await insert('stock_adjustments', { ...waste, quantity_change: -4, reason_code: 'Dented' })
  const branch_id = await insert('branches', { customer_id: tenant.id, name: 'Airport', code: 'AIR' })
  await insert('stock_adjustments', { ...waste, branch_id, quantity_change: 3 })

  const read = async (branchId?: string) => {
    const { data } = await stockHistoryOf(beans, branchId)().order('created_at').throwOnError()
    return (data as StockChange[]).map((change) => [
      change.movement_type,
      referenceOf(change),
      change.quantity,
      change.balance_after,
    ])
  }
  // Oldest first: the historical sale of 2020 leads and carries no balance. Then 24 come in, 24 -
  // 6 = 18 and 18 - 4 = 14. The 99 of GRV-2 must not appear.
  const here = [
    ['sale', 'OLD-1', -2, null],
    ['grv', 'GRV-1', 24, 24],
    ['sale', 'S-1', -6, 18],
    ['waste', 'Dented', -4, 14],
  ]
  expect(await read(tenant.branchId)).toEqual(here)
  office.client = await clientFor(backend, tenant.people.customer_admin)
  // The admin sees both branches. The balance runs per branch, so Airport stands at 3 and not at
  // 17. Without a reason code the reference falls back to "Waste".
  expect(await read()).toEqual([...here, ['waste', 'Waste', 3, 3]])
  const invoice = { document_type: 'sales_invoice', document_id: newId(), document_number: 'INV-7' }
  expect(referenceOf({ ...invoice, movement_type: 'sale', notes: null } as StockChange)).toBe('INV-7')
})

/**
 * Passing the same object twice keeps its id, which makes the second save a repeat and not another
 * row.
 */
const added = (changes: object, id = newId()) => ({
  id,
  isNew: true,
  changes,
  seen: {},
  values: changes as never,
})

it('gives a code to one thing within a product, also after an answer that was lost', async () => {
  const tin = await addProduct('Tin', '6001')
  const save = saveWithCode('product_units', { product_id: tin })
  // Without its spaces this is 6001, the code of the product itself.
  const refusal = await save(added({ unit_name: 'Six', barcode: ' 60 01' })).catch((error: unknown) => error)
  expect(refusedColumns(refusal)).toEqual(['barcode'])

  const six = added({ unit_name: 'Six', barcode: '60 02' })
  await save(six)
  // The code is found in use, but by the row with this very id, so the repeat passes.
  expect(await save(six)).toMatchObject({ id: six.id, barcode: '6002' })
  const large = added({ variant_name: 'Large', sku: 'L', barcode: '6002' })
  await expect(saveWithCode('product_variants', { product_id: tin })(large)).rejects.toThrow(
    'has this barcode',
  )
})

it('links no product to itself, and no two to each other', async () => {
  const [id, single] = [await addProduct('Case'), await addProduct('Single')]
  // The refusal below says Cola because the name is taken from this argument, not from the stored
  // rows.
  const link = (parent: string, child: string) =>
    linkChild({ id: parent, name: 'Cola', customer_id: tenant.id })(
      added({ child_product_id: child, child_quantity: 24 }),
    )
  await link(id, single)
  await expect(link(id, id)).rejects.toThrow('can’t hold itself')
  await expect(link(single, id)).rejects.toThrow('already holds Cola')
})

it('takes a group of modifiers as attached that somebody else has attached meanwhile', async () => {
  const coffee = await addProduct('Coffee')
  const milk = await insert('modifier_groups', { tenant_id: tenant.id, name: 'Milk' })
  await attachGroup(coffee, milk)
  await attachGroup(coffee, milk)
  expect(await attachedGroupsQuery(coffee).queryFn()).toEqual([milk])
  await detachGroup(coffee, milk)
  expect(await attachedGroupsQuery(coffee).queryFn()).toEqual([])
  // Row rules would refuse without an error.
  await expect(detachGroup(coffee, milk)).rejects.toThrow('Nothing was changed')
})

it('reads an empty adjustment as none, and lets no variant cost less than nothing', () => {
  const variant = { variant_name: 'L', sku: 'L', barcode: '', size: '', color: '', is_active: true }
  const check = (price_adjustment: number | null) =>
    productVariantSchema(20).safeParse({ ...variant, price_adjustment, stock_quantity: null })
  expect(check(null).data).toMatchObject({ price_adjustment: 0, stock_quantity: 0 })
  // 20 - 20 = 0 is still a price; one cent further is below nothing.
  expect(check(-20).success).toBe(true)
  expect(check(-20.01).success).toBe(false)
})
