/*
 * Runs the till's reads of pack units, combos and serial units against a test backend, first with
 * the line up and then with it cut. The shared till object steers both: its client is what the
 * mocked module hands out, and isCut makes each fetch fail. What must work offline is downloaded
 * with cacheOfflineExtras before the cut. The state of till carries over from one test to the
 * next.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { cacheOfflineExtras } from '@/terminal/catalogue/offlineExtras'
import { forgetArrived } from '@/terminal/queue/uploadSales'
import { newDevice, signInTerminal } from '@/testing/device'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  trustDevice,
} from '../../../backend/testing'
import { type ComboGroup, onlyPick, readComboGroups, readKeptGroups } from './combos'
import { readSellUnits } from './sellUnits'
import { readStockUnits } from './serials'

/**
 * Vitest moves vi.mock above the imports, so what its factory uses has to be hoisted as well.
 */
const till = vi.hoisted(() => ({ client: null as unknown as Client, isCut: false }))
vi.mock('@/core/backendClient', () => ({
  // A getter, because the client is set only once a test runs; a plain property would keep the
  // null of the start.
  get backendClient() {
    return till.client
  },
}))

let backend: Backend
newDevice()
/**
 * Kept before the stub takes its place, which would otherwise call itself.
 */
const request = globalThis.fetch
vi.stubGlobal('fetch', (...call: Parameters<typeof fetch>) =>
  till.isCut ? Promise.reject(new TypeError('fetch failed')) : request(...call),
)
beforeAll(async () => {
  backend = await startTestBackend()
  // Not before: the embedded database would take itself for a page's.
  vi.stubGlobal('window', new EventTarget())
})
afterAll(() => backend.close())

/**
 * The column array turns into a comma-separated list inside the template, and the values go in as
 * parameters: two columns give ($1,$2).
 */
async function insert(table: string, row: Record<string, unknown>): Promise<string> {
  const columns = Object.keys(row)
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into ${table} (${columns}) values (${columns.map((_, at) => `$${at + 1}`)}) returning id`,
    Object.values(row),
  )
  return rows[0]!.id
}

it('learns what a product comes in and holds, and never offers a serial unit that it has sold', async () => {
  const tenant = await newTenant(backend)
  const { branchId } = tenant
  till.client = await clientFor(backend)
  signInTerminal(await trustDevice(backend, tenant))

  const product_id = await insert('products', { customer_id: tenant.id, name: 'Phone', sku: 'P' })
  await insert('product_units', { product_id, unit_name: 'Pair', quantity_per_unit: 2 })
  await insert('product_units', { product_id, unit_name: 'Pallet', is_sell_unit: false })
  // The match also covers the length of the array, so the pallet, which is no sell unit, must be
  // missing.
  expect(await readSellUnits()).toMatchObject([{ unit_name: 'Pair', quantity_per_unit: 2 }])

  const combo_id = await insert('combos', { tenant_id: tenant.id, name: 'Starter set', price: 999 })
  const group_id = await insert('combo_groups', { combo_id, name: 'Device' })
  await insert('combo_group_items', { group_id, product_id, price_adjustment: 50 })
  // The branch doesn't list the product: sold in the combo only, it still has its name.
  expect(await readComboGroups(combo_id)).toMatchObject([
    { name: 'Device', min_select: 1, items: [{ name: 'Phone', price_adjustment: 50 }] },
  ])

  const unit = { tenant_id: tenant.id, product_id, branch_id: branchId }
  // SN-2 and SN-10 arrive on the same day and are ordered by number, 2 before 10. SN-1 comes last
  // in spite of its low number, since it arrived later.
  const sold = await insert('stock_units', { ...unit, serial_number: 'SN-2', received_at: '2026-12-01' })
  await insert('stock_units', { ...unit, serial_number: 'SN-10', received_at: '2026-12-01' })
  await insert('stock_units', { ...unit, serial_number: 'SN-1', received_at: '2026-12-24' })
  await insert('stock_units', { ...unit, serial_number: 'SN-3', status: 'sold' })
  const numbers = async () =>
    (await readStockUnits(product_id, branchId)).map(({ serial_number }) => serial_number)
  expect(await numbers()).toEqual(['SN-2', 'SN-10', 'SN-1'])

  // Until the sale has arrived, the backend still counts its unit as in stock.
  const queued = { id: 'pos_1_a', created_at: '2027-01-01', sale: {}, sale_items: [], stock_unit_ids: [sold] }
  // The queued sale names the id of SN-2, which is enough for readStockUnits to leave it out.
  await offlineStorage.set(STORES.PENDING_SALES, queued)
  expect(await numbers()).toEqual(['SN-10', 'SN-1'])

  till.isCut = true
  // An empty list would say that none is left.
  await expect(numbers()).rejects.toThrow()

  // Downloaded this morning, before the sale: the device's own list is all there is until the line is back.
  till.isCut = false
  // This has to happen while the line is up. The backend hasn't received the sale, so it still
  // counts SN-2 as in stock; the unit must stay away even after the sale is dropped from the queue
  // as arrived.
  await cacheOfflineExtras({ branchId, tenantId: tenant.id })
  await forgetArrived([queued as never])
  till.isCut = true
  expect(await numbers()).toEqual(['SN-10', 'SN-1'])
  expect(await readKeptGroups(combo_id)).toMatchObject([{ name: 'Device', items: [{ name: 'Phone' }] }])
  expect(await onlyPick(combo_id)).toMatchObject([{ productName: 'Phone', isWhole: true }])
})

it('leaves out of a combo what other branches sell and this one does not, online and off', async () => {
  const tenant = await newTenant(backend)
  signInTerminal(await trustDevice(backend, tenant))
  const other = await insert('branches', { customer_id: tenant.id, name: 'Other', code: 'O' })
  const combo_id = await insert('combos', { tenant_id: tenant.id, name: 'Lunch', price: 99 })
  const group_id = await insert('combo_groups', { combo_id, name: 'Drink' })
  // The sellers map branch ids to availability; with an empty map no branch lists the product. The
  // pair that comes back fits a Map entry.
  const add = async (name: string, sellers: Record<string, boolean>) => {
    const product_id = await insert('products', { customer_id: tenant.id, name, sku: name })
    for (const [branch_id, is_available] of Object.entries(sellers)) {
      await insert('branch_products', { branch_id, product_id, is_available })
    }
    await insert('combo_group_items', { group_id, product_id })
    return [product_id, name] as const
  }
  // Four cases: tea is sold here, cola is off here but sold elsewhere, water is listed by no
  // branch and stays on offer, and the juice is unlisted too but drops out because the product
  // itself is inactive.
  const tea = await add('Tea', { [tenant.branchId]: true })
  await add('Cola', { [tenant.branchId]: false, [other]: true })
  await add('Glass of water', {})
  const [gone] = await add('Old juice', {})
  await backend.context.db.query('update products set is_active = false where id = $1', [gone])

  // Sorted, so that the order of the rows doesn't matter.
  const offered = ([group]: ComboGroup[]) =>
    group!.items
      .filter(({ isOff }) => !isOff)
      .map(({ name }) => name)
      .sort()
  const listed = async () => new Map([tea])
  // The test before leaves the line cut.
  till.isCut = false
  expect(offered(await readComboGroups(combo_id, listed))).toEqual(['Glass of water', 'Tea'])
  await cacheOfflineExtras({ branchId: tenant.branchId, tenantId: tenant.id })
  till.isCut = true
  expect(offered(await readKeptGroups(combo_id, listed))).toEqual(['Glass of water', 'Tea'])
})
