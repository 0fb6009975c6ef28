/*
 * Runs the catalogue download against a started test backend and checks what the device holds
 * afterwards, read the way a newly opened page would read it. Every test gets a new tenant with a
 * full shop, written by SQL. The tests share one mutable `till`, whose client the mocked module
 * hands out and whose `cut` pattern makes matching requests fail. The wrapped `fetch` also
 * collects the catalogue replies, so that their sizes tell a whole catalogue from a small update.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { isOptionEnabled, readCompanyOptions } from '@/device/options/companyOptions'
import { readExtras } from '@/device/storedExtras'
import { loadCachedKitchenPrinters } from '@/printing/branchPrinters'
import { newDevice, signInTerminal } from '@/testing/device'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../../backend/testing'
import { cacheOfflineCatalog } from './offlineCatalog'

/**
 * Vitest lifts `vi.mock` above the imports, so the state that its factory reads has to be lifted
 * with it.
 */
const till = vi.hoisted(() => ({ client: null as unknown as Client, cut: null as null | RegExp }))
vi.mock('@/core/backendClient', () => ({
  // A getter, because each test puts in another client; a plain property would keep the null of
  // the start.
  get backendClient() {
    return till.client
  },
}))

let backend: Backend
let tenant: Tenant
newDevice()
/**
 * Taken before the stub goes in, otherwise the wrapper below would call itself without end.
 */
const request = globalThis.fetch
const catalogues: Promise<string>[] = []
/** The line goes when the device asks for something that matches `cut`. */
vi.stubGlobal('fetch', async (target: RequestInfo | URL, init?: RequestInit) => {
  // Address and body together, so that a pattern can hit a table in the path as well as a name
  // sent in the body.
  const asked = `${target instanceof Request ? target.url : target} ${init?.body ?? ''}`
  // A `TypeError` is what `fetch` itself rejects with when the network fails.
  if (till.cut?.test(asked)) throw new TypeError('fetch failed')
  const response = await request(target, init)
  // A body can be read only once, so the copy is read here and the original goes to the caller.
  // Replies stand in the order they came: `catalogues[1]` is the second one of a test.
  if (asked.includes('fetch_pos_catalog')) catalogues.push(response.clone().text())
  return response
})

beforeAll(async () => {
  backend = await startTestBackend()
  // Not before: the embedded database would take itself for a page's.
  vi.stubGlobal('window', new EventTarget())
})
afterAll(() => backend.close())

const sql = (text: string, params: unknown[] = []) => backend.context.db.query(text, params)

/** 1,200 products: more than one reply of the backend holds. Every tenth has variants, "Burger" has modifiers. */
async function openShop(): Promise<void> {
  // Prices follow the number: "Product 7" costs 10 + 7 = 17. The SKUs that end in 0, S10 to S1200,
  // make 120 products with a variant.
  await sql(
    `with made as (
       insert into products (customer_id, name, sku, retail_incl, image_url)
       select $1, case n when 1 then 'Burger' else 'Product ' || n end, 'S' || n, 10 + n, '/p/' || n || '.png'
       from generate_series(1, 1200) n returning id, name, sku)
     , listed as (insert into branch_products (branch_id, product_id) select $2, id from made)
     insert into product_variants (product_id, variant_name, sku)
     select id, 'Large', sku || 'L' from made where sku like '%0'`,
    [tenant.id, tenant.branchId],
  )
  // Three cases in one group: "Garlic" has a branch price of 0, "Peri-peri" has none and stays at
  // 5, and "Sold out" is unavailable in this branch.
  await sql(
    `with grp as (insert into modifier_groups (tenant_id, name) values ($1, 'Sauce') returning id)
     , items as (
       insert into modifier_items (group_id, name, price_adjustment, display_order)
       select id, name, 5, 1 from grp, unnest(array['Peri-peri', 'Garlic', 'Sold out']) name returning id, name)
     , own as (
       insert into branch_modifier_items (branch_id, modifier_item_id, is_available, price_adjustment_override)
       select $2, id, name <> 'Sold out', case name when 'Garlic' then 0 end from items)
     insert into product_modifier_groups (product_id, modifier_group_id)
     select products.id, grp.id from products, grp where customer_id = $1 and products.name = 'Burger'`,
    [tenant.id, tenant.branchId],
  )
  await sql(`insert into branch_printers (branch_id, name, printer_type) values ($1, 'Grill', 'kitchen')`, [
    tenant.branchId,
  ])
  // 1,100 members, so that reading them in pages of 1,000 needs a second page.
  await sql(
    `insert into patrons (customer_id, name, phone_number, loyalty_points)
     select $1, 'Member ' || n, '+2782' || n, n from generate_series(1000000, 1001099) n`,
    [tenant.id],
  )
}

// The tenant comes first, since the shop's rows carry its ids. Emptying `localStorage` also takes
// away the last test's terminal registration. The offline stores are not emptied here; most checks
// stay apart by their new tenant and branch ids.
beforeEach(async () => {
  localStorage.clear()
  till.cut = null
  catalogues.length = 0
  tenant = await newTenant(backend)
  await openClient()
  await openShop()
})

/**
 * A terminal keeps the client without a person that `beforeEach` opened and is known by its
 * registration; the manager gets a client of their own.
 */
async function signIn(road: string) {
  if (road === 'a registered terminal') signInTerminal(await trustDevice(backend, tenant))
  else await openClient(tenant.people.branch_manager)
}

async function openClient(person?: Person) {
  till.client = await clientFor(backend, person)
  // As the application's own client: by itself the library repeats a failed read for seven seconds.
  // biome-ignore lint/complexity/useLiteralKeys: the library offers this to no one but its own classes
  till.client['rest'].retry = false
}

/**
 * Kept outside the tests, so that the mocked clock only moves forward from one test to the next.
 */
let now = Date.now()

function download({ force = false } = {}) {
  // One reply serves all who ask within seconds.
  now += 10_000
  vi.spyOn(Date, 'now').mockReturnValue(now)
  return cacheOfflineCatalog({ branchId: tenant.branchId, tenantId: tenant.id, force })
}

/** What a page finds that is opened anew. */
async function readStoredCatalogue(branchId: string) {
  // Drops the modules' memory, so the import below starts afresh and can't answer with rows that
  // the download left in it.
  vi.resetModules()
  return (await import('./storedCatalogue')).readStoredCatalogue(branchId)
}

const stored = async (name: string) =>
  (await readStoredCatalogue(tenant.branchId)).find(({ product }) => product.name === name)!

describe.each(['a registered terminal', 'a manager’s browser'])('%s', (road) => {
  beforeEach(() => signIn(road))

  it('holds the whole shop after a download', async () => {
    const result = await download()
    expect(result).toMatchObject({ products: 1200, extrasErrors: [] })
    const rows = await readStoredCatalogue(tenant.branchId)
    expect(rows.filter(({ product }) => product.variants.length > 0)).toHaveLength(120)
    // The empty list matters: it says that the product has no modifiers, while an absent one would
    // say that nobody knows.
    expect(await stored('Product 7')).toMatchObject({ price: 17, product: { modifier_groups: [] } })
    const [sauce] = (await stored('Burger')).product.modifier_groups!
    // The 0 of "Garlic" has to win over the general price of 5, and "Sold out" must not appear.
    expect(sauce!.items.map(({ name, price_adjustment }) => [name, price_adjustment])).toEqual([
      ['Garlic', 0],
      ['Peri-peri', 5],
    ])
    expect(loadCachedKitchenPrinters(tenant.branchId)).toMatchObject([{ name: 'Grill' }])
    expect(await readExtras('patrons', tenant.id)).toHaveLength(1100)
    const points = await offlineStorage.getByIndex(STORES.PATRON_POINTS_CACHE, 'customer_id', tenant.id)
    expect(points).toHaveLength(1100)
  })

  it('keeps the old catalogue whole when the line goes in the middle', async () => {
    await download()
    await sql('update products set retail_incl = 9999 where customer_id = $1', [tenant.id])
    // The manager's cut hits the second page of products, when the first has already arrived with
    // the new prices.
    till.cut = road === 'a registered terminal' ? /sync-terminal-data/ : /products.*offset=1000/
    await expect(download()).rejects.toThrow()
    const rows = await readStoredCatalogue(tenant.branchId)
    expect(rows).toHaveLength(1200)
    // A single 9999 would mean that part of the broken download had been stored.
    expect(rows.some(({ price }) => price === 9999)).toBe(false)
  })

  it('takes away what the shop no longer has, and keeps what it could not ask for', async () => {
    await sql(`insert into combos (tenant_id, name, price) values ($1, 'Breakfast', 80)`, [tenant.id])
    await sql(`insert into meal_types (tenant_id, name) values ($1, 'Brunch')`, [tenant.id])
    await download()
    await sql('update meal_types set is_active = false where tenant_id = $1', [tenant.id])
    // Meal types are still answered, so their empty list replaces "Brunch". Combos and modifiers
    // get no answer, which must not be taken for an empty one.
    till.cut = /combos|modifier_groups/
    expect((await download()).extrasErrors).toContain('combos')
    expect(await readExtras('meal_types', tenant.id)).toEqual([])
    expect(await readExtras('combos', tenant.id)).toMatchObject([{ name: 'Breakfast' }])
    expect((await stored('Burger')).product.modifier_groups).toMatchObject([{ name: 'Sauce' }])
  })
})

it('never empties a device whose terminal is a stranger to the backend', async () => {
  await signIn('a registered terminal')
  await download()
  // Without its registration the terminal is unknown, though the device still holds the catalogue.
  localStorage.clear()
  await expect(download()).rejects.toThrow(/Trusted terminal registration required|No POS products/)
  expect(await readStoredCatalogue(tenant.branchId)).toHaveLength(1200)
})

it('fetches a catalogue again only when something in it has changed', async () => {
  await signIn('a registered terminal')
  await download()
  await download()
  // The same catalogue asked for twice: the first reply carries all of it, the second next to
  // nothing.
  const [whole, unchanged] = await Promise.all(catalogues)
  expect(whole!.length).toBeGreaterThan(1_000_000)
  expect(unchanged!.length).toBeLessThan(1000)
  await sql(`update modifier_items set price_adjustment = 7 where name = 'Peri-peri'`)
  expect((await download()).products).toBe(1200)
  expect((await stored('Burger')).product.modifier_groups![0]!.items[1]!.price_adjustment).toBe(7)
  // One changed modifier price costs a small reply, although the result still counts all 1,200
  // products.
  expect((await catalogues[2])!.length).toBeLessThan(10_000)
})

it('puts what has changed into what it has, and then holds what a new device gets', async () => {
  await signIn('a registered terminal')
  await download()
  // A subselect in the text, looked up when the statement runs. The new product must therefore be
  // inserted before its listing asks for "N1".
  const own = (sku: string) =>
    `(select id from products where sku = '${sku}' and customer_id = '${tenant.id}')`
  for (const change of [
    `update products set retail_incl = 99 where id = ${own('S300')}`,
    `update products set is_active = false where id = ${own('S301')}`,
    `update branch_products set is_available = false where product_id = ${own('S302')}`,
    `delete from products where id = ${own('S303')}`,
    `delete from product_variants where product_id = ${own('S310')}`,
    `insert into products (customer_id, name, sku) values ('${tenant.id}', 'New', 'N1')`,
    `insert into branch_products (branch_id, product_id, price) values ('${tenant.branchId}', ${own('N1')}, 5)`,
  ]) {
    await sql(change)
  }
  // Sorted by id, because the two ways of getting the rows need not agree on their order.
  const held = async () => {
    const rows = await readStoredCatalogue(tenant.branchId)
    return rows.toSorted((one, other) => one.id.localeCompare(other.id))
  }
  // S301, S302 and S303 fall away and "New" comes in: 1200 - 3 + 1 = 1198. The changes to S300 and
  // S310 leave the number alone.
  expect((await download()).products).toBe(1198)
  const changed = await held()
  expect((await catalogues[1])!.length).toBeLessThan(20_000)
  // Forced, the backend sends everything again, and the patched rows have to equal that whole
  // catalogue.
  await download({ force: true })
  expect((await catalogues[2])!.length).toBeGreaterThan(1_000_000)
  expect(await held()).toEqual(changed)
  expect(changed.find(({ product }) => product.sku === 'S300')!.price).toBe(99)
})

it('knows which vouchers are used up, and forgets no use that it has yet to send', async () => {
  await signIn('a registered terminal')
  await sql(
    `with made as (
       insert into vouchers (tenant_id, code) values ($1, 'GIFT'), ($1, 'LUNCH'), ($1, 'NEW') returning id, code)
     insert into voucher_redemptions (tenant_id, voucher_id, discount_amount)
     select $1, id, 50 from made where code <> 'NEW'`,
    [tenant.id],
  )
  const unsent = { voucher_code: 'LUNCH', status: 'pending', redeemed_at_local: '2026-12-31T12:00:00Z' }
  // `getAll` below reads the store across all tenants, so rows of earlier tests have to go first.
  await offlineStorage.clear(STORES.VOUCHER_REDEMPTION_CACHE)
  await offlineStorage.set(STORES.VOUCHER_REDEMPTION_CACHE, unsent)
  await download()
  // "LUNCH" is used on both sides, and the device's pending row must outlast the backend's. The
  // lengths have to match too, so "NEW", never redeemed, may not turn up.
  expect(await offlineStorage.getAll(STORES.VOUCHER_REDEMPTION_CACHE)).toMatchObject([
    { voucher_code: 'GIFT', status: 'sent', discount_amount: 50 },
    unsent,
  ])
})

it('knows its company’s options without a back-office user, and without a line', async () => {
  await signIn('a registered terminal')
  await sql(
    `insert into company_options (tenant_id, option_key, enabled) values ($1, 'compliance.firearms', true)`,
    [tenant.id],
  )
  // The order counts: the first round fetches the options, and in the second `/./` cuts every
  // request, so the answer has to come from the device.
  for (const cut of [null, /./]) {
    till.cut = cut
    expect(isOptionEnabled(await readCompanyOptions(tenant.id), 'compliance.firearms')).toBe(true)
  }
})
