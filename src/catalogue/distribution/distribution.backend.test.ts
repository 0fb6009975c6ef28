/*
 * Runs the distribution modules against a test backend, so that the database's own rules are
 * tested together with the TypeScript. One backend serves all tests, and each test gets a new
 * tenant with two stores, two products and a customer admin signed in. The modules act as whoever
 * called `signIn` last, because the mocked client is looked up at each use. `sql` goes straight to
 * the database instead, to prepare rows and to check what was written.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { newId } from '@/shared/ids'
import { resolveRetailPrice } from '@/shared/prices'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import {
  changeItem,
  leftWithoutChoice,
  type ModifierChange,
  type ModifierChanges,
  readBranchModifiers,
  saveBranchModifiers,
  switchGroup,
} from './branchModifiers'
import { createPublishJob, publishNow, storesOf } from './publishJobs'
import {
  changesOf,
  countOf,
  type Distribution,
  isTicked,
  NO_TICKS,
  readDistribution,
  saveChanges,
  tick,
} from './stockDistribution'
import {
  changeAt,
  type Listing,
  NO_CHANGES,
  readListings,
  resetListing,
  saveListings,
  standing,
} from './storeListings'

/**
 * `vi.mock` is hoisted above the imports, so the object that it reads has to be hoisted as well.
 * The getter matters: a plain property would keep the null from before the first `signIn`.
 */
const office = vi.hoisted(() => ({ client: null as unknown as Client }))
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return office.client
  },
}))

let backend: Backend
let tenant: Tenant
let airport: string
let pie: string
let tea: string

const sql = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
/**
 * Needs a statement that returns a row; without one it throws.
 */
const idOf = async (text: string, ...params: unknown[]) => (await sql<{ id: string }>(text, ...params))[0]!.id
const signIn = async (person: Person) => {
  office.client = await clientFor(backend, person)
}
/**
 * After this the tests expect a branch manager's saves to be refused, even for his own store.
 */
const lock = () => sql(`update customers set menu_control_level = 'franchisor' where id = $1`, tenant.id)

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// The counts below rest on this: the tenant's own branch and the airport, each with pie and tea
// not yet on sale.
beforeEach(async () => {
  tenant = await newTenant(backend)
  airport = await idOf(
    `insert into branches (customer_id, name, code) values ($1, 'Airport', 'AIR') returning id`,
    tenant.id,
  )
  // `$2` stands twice, so the name is the SKU too.
  const add = (name: string, price: number) =>
    idOf(
      'insert into products (customer_id, name, sku, retail_incl) values ($1, $2, $2, $3) returning id',
      tenant.id,
      name,
      price,
    )
  pie = await add('Pie', 50)
  tea = await add('Tea', 20)
  await signIn(tenant.people.customer_admin)
})

describe('what many stores sell', () => {
  const product = ({ products }: Distribution, id: string) => products.find((each) => each.id === id)!
  const storesNamed = ({ stores }: Distribution, ...ids: string[]) =>
    stores.filter(({ id }) => ids.includes(id))
  // Reads again and passes no ticks, so `isTicked` falls back to what is stored.
  const soldWhere = async (id: string) => {
    const read = await readDistribution(tenant.id)
    return read.stores
      .filter((store) => isTicked(NO_TICKS, product(read, id), store))
      .map((store) => store.id)
  }

  it('is listed at once, and leaves a store its own price', async () => {
    // The airport begins with a listing that is off sale at a price of its own, 65. Listing the
    // pie has to turn it on without touching that price.
    await sql(
      'insert into branch_products (branch_id, product_id, price, is_available) values ($1, $2, 65, false)',
      airport,
      pie,
    )
    const read = await readDistribution(tenant.id)
    const all = tick(NO_TICKS, read.products, read.stores, true)
    // Two products at two stores make 4. Both stores get the same products, so `saveChanges` puts
    // them into one request.
    expect(await saveChanges(changesOf(read, all))).toBe(4)
    expect((await soldWhere(pie)).toSorted()).toEqual([airport, tenant.branchId].toSorted())
    const prices = await sql<{ branch_id: string; price: number }>(
      'select branch_id, price from branch_products where product_id = $1',
      pie,
    )
    // The store that had no listing gets one at 50, the product's price.
    expect(new Map(prices.map(({ branch_id, price }) => [branch_id, price]))).toEqual(
      new Map([
        [airport, 65],
        [tenant.branchId, 50],
      ]),
    )
    // What others have saved meanwhile is no change any more, and one that went off sale holds nothing up.
    await sql('update products set is_active = false where id = $1', tea)
    // `all` still holds its four ticks; measured against the new read, none of them is a change.
    expect(countOf(changesOf(await readDistribution(tenant.id), all))).toBe(0)
  })

  it('forgets a tick that was taken back, and keeps those of other stores', async () => {
    const read = await readDistribution(tenant.id)
    const [here, there] = [storesNamed(read, tenant.branchId), storesNamed(read, airport)]
    // One product here and two there, so 3 changes.
    const ticked = tick(tick(NO_TICKS, [product(read, pie)], here, true), read.products, there, true)
    expect(countOf(changesOf(read, ticked))).toBe(3)
    // Nothing is sold at the airport yet, so unticking equals what is stored and deletes the ticks
    // instead of recording false.
    const back = tick(ticked, read.products, there, false)
    expect(changesOf(read, back).flatMap(({ productIds }) => productIds)).toEqual([pie])
    // A store without ticks loses its entry, so a size of 0 means that nothing is pending.
    expect(tick(back, read.products, here, false).size).toBe(0)
  })

  it('shows a branch manager his own store, and nothing else opens to him', async () => {
    await signIn(tenant.people.branch_manager)
    // The read itself is narrowed to his store, so ticking everything in it reaches only that one.
    const read = await readDistribution(tenant.id)
    expect(read.stores.map(({ id }) => id)).toEqual([tenant.branchId])
    await saveChanges(changesOf(read, tick(NO_TICKS, read.products, read.stores, true)))
    expect(await soldWhere(pie)).toEqual([tenant.branchId])
    // Made by hand, since his read has no airport to tick.
    const foreign = { storeId: airport, wanted: false, productIds: [pie] }
    // 42501 is PostgreSQL's code for insufficient privilege: the refusal comes from the database,
    // not from the TypeScript.
    await expect(saveChanges([foreign])).rejects.toMatchObject({ code: '42501' })
    await lock()
    const off = changesOf(
      await readDistribution(tenant.id),
      tick(NO_TICKS, read.products, read.stores, false),
    )
    expect(countOf(off)).toBe(0)
    // His own store took his save above, and is refused now that the menu is locked.
    await expect(saveChanges([{ ...foreign, storeId: tenant.branchId }])).rejects.toMatchObject({
      code: '42501',
    })
  })
})

describe('what a store lists of a product', () => {
  const readPie = async () => (await office.client.from('products').select().eq('id', pie).single()).data!
  // Measures the wish against the product and listings as they are at this moment. The edit can
  // then grow old before it is saved, which the first test makes use of.
  const change = async (branchIds: string[], wanted: Partial<Listing>) => {
    const [product, listings] = [await readPie(), await readListings(pie)]
    return changeAt(NO_CHANGES, branchIds, wanted, (id) => standing(product, listings.get(id)))
  }
  // The price a customer pays at the branch; without a listing the store's price is undefined.
  const asked = async (branchId: string) =>
    resolveRetailPrice(await readPie(), (await readListings(pie)).get(branchId)?.price)

  it('is changed in what somebody has touched, and in nothing else', async () => {
    await sql('insert into branch_products (branch_id, product_id, price) values ($1, $2, 50)', airport, pie)
    const painted = await change([airport, tenant.branchId], { button_color: 'red' })
    // The price rises between the edit and its save. The edit asked for a colour alone, so saving
    // it must not bring the old 50 back.
    await sql('update products set retail_incl = 55 where id = $1', pie)
    expect(await saveListings(await readPie(), painted)).toBe(2)
    expect(await Promise.all([airport, tenant.branchId].map(asked))).toEqual([55, 55])
    // The airport's row was on sale before; the other store's row is made by this save.
    const listings = await readListings(pie)
    // A colour alone doesn't put the product on sale.
    expect([airport, tenant.branchId].map((id) => listings.get(id)?.is_available)).toEqual([true, false])

    await saveListings(await readPie(), await change([airport], { price: 65 }))
    expect(await asked(airport)).toBe(65)
    // Null gives up the store's own 65, and the product's 55 applies again.
    await saveListings(await readPie(), await change([airport], { price: null }))
    expect(await asked(airport)).toBe(55)
    // Both values already hold at the airport, so nothing is left to save.
    expect(await change([airport], { price: 55, is_available: true })).toEqual(NO_CHANGES)

    await resetListing(pie, airport)
    expect((await readListings(pie)).has(airport)).toBe(false)
    // Three saves and the reset make four entries. The row existed before the first save, so each
    // entry has old data; the direct insert at the start left none.
    expect(
      await sql(
        `select action_type, old_data is null as is_new, user_id from audit_logs
         where customer_id = $1 and table_name = 'branch_products' and branch_id = $2 order by created_at`,
        tenant.id,
        airport,
      ),
    ).toEqual(
      ['updated', 'updated', 'updated', 'reset'].map((what) => ({
        action_type: `branch_product_${what}_by_franchisor`,
        is_new: false,
        user_id: tenant.people.customer_admin.id,
      })),
    )
  })

  it('is out of reach of other stores, of other companies and under a locked menu', async () => {
    const other = await newTenant(backend)
    const wanted = (id: string) => new Map([[id, { is_available: true }]])
    await expect(saveListings(await readPie(), wanted(other.branchId))).rejects.toMatchObject({
      code: '42501',
    })
    // Read while the admin is signed in and used again for the manager's attempts.
    const product = await readPie()
    await signIn(tenant.people.branch_manager)
    // First another store of his own company, then, under the lock, his own.
    await expect(saveListings(product, wanted(airport))).rejects.toMatchObject({ code: '42501' })
    await lock()
    await expect(saveListings(product, wanted(tenant.branchId))).rejects.toMatchObject({ code: '42501' })
    // None of the refused saves left a listing behind.
    expect((await readListings(pie)).size).toBe(0)
  })
})

describe('the choices of a store', () => {
  let milk: string
  let oat: string
  let cream: string
  // Runs after the outer `beforeEach`, so the tenant is there. The group is required and has two
  // items, which lets a test remove one answer or both.
  beforeEach(async () => {
    milk = await idOf(
      `insert into modifier_groups (tenant_id, name, is_required, min_select) values ($1, 'Milk', true, 1) returning id`,
      tenant.id,
    )
    const add = (name: string, price: number) =>
      idOf(
        'insert into modifier_items (group_id, name, price_adjustment) values ($1, $2, $3) returning id',
        milk,
        name,
        price,
      )
    oat = await add('Oat', 10)
    cream = await add('Cream', 0)
  })

  // An undefined edit gives an empty map, just as a page with nothing changed would have.
  const at = (branchId: string, change: ModifierChange | undefined): ModifierChanges =>
    new Map(change ? [[branchId, change]] : [])

  it('are changed one column at a time', async () => {
    // Two stores change different columns of the same item in one save.
    await saveBranchModifiers(
      milk,
      new Map([
        [airport, changeItem(oat, undefined, undefined, { is_available: false })!],
        [tenant.branchId, changeItem(oat, undefined, undefined, { price_adjustment_override: 12 })!],
      ]),
    )
    // Kept as an old page would keep it: oat is off and has no price of its own.
    const stale = (await readBranchModifiers(milk)).branches.get(airport)
    await saveBranchModifiers(
      milk,
      at(airport, changeItem(oat, stale, undefined, { price_adjustment_override: 15 })),
    )
    // Whoever has the page open since before changes the price's neighbour alone.
    await saveBranchModifiers(milk, at(airport, changeItem(oat, stale, undefined, { is_available: true })))
    // Each save sent only its own column, so the 15 survives the later save that was made from
    // `stale`.
    const { branches } = await readBranchModifiers(milk)
    expect(branches.get(airport)?.items.get(oat)).toEqual({
      is_available: true,
      price_adjustment_override: 15,
    })
    // The other store never touched `is_available`, so it reads as true beside its 12.
    expect(branches.get(tenant.branchId)?.items.get(oat)).toEqual({
      is_available: true,
      price_adjustment_override: 12,
    })
    await saveBranchModifiers(milk, at(airport, switchGroup(undefined, undefined, false)))
    expect((await readBranchModifiers(milk)).branches.get(airport)?.isEnabled).toBe(false)
    // Oat is already off in `stale`, so the wish equals what is stored and no edit remains.
    expect(changeItem(oat, stale, undefined, { is_available: false })).toBeUndefined()
  })

  it('name a store where a required question has no answer left', async () => {
    const { items, branches: stored } = await readBranchModifiers(milk)
    const group = { min_select: 1, is_required: true }
    const stores = [{ id: airport }, { id: tenant.branchId }]
    const without = (changes: ModifierChanges, asks = group) =>
      leftWithoutChoice(asks, items, stores, stored, changes).map(({ id }) => id)
    const oatOff = changeItem(oat, undefined, undefined, { is_available: false })
    // Builds on `oatOff`, so this edit turns both items off.
    const allOff = changeItem(cream, undefined, oatOff, { is_available: false })
    // Cream is still left as an answer.
    expect(without(at(airport, oatOff))).toEqual([])
    expect(without(at(airport, allOff))).toEqual([airport])
    // The same edit is fine where the group asks for nothing.
    expect(without(at(airport, allOff), { min_select: 0, is_required: false })).toEqual([])
    // Switched off, the group isn't asked at all, though the item edits are still in the change.
    expect(without(at(airport, switchGroup(undefined, allOff, false)))).toEqual([])
  })

  it('are head office’s alone', async () => {
    await signIn(tenant.people.branch_manager)
    const off = at(tenant.branchId, changeItem(oat, undefined, undefined, { is_available: false }))
    await expect(saveBranchModifiers(milk, off)).rejects.toMatchObject({ code: '42501' })
    await signIn(await newPerson(backend, 'brand_manager', { tenantId: tenant.id }))
    // The very edit refused above goes through for a brand manager; a refusal would throw and fail
    // the test.
    await saveBranchModifiers(milk, off)
  })
})

it('publishes a menu to the stores of its scope, or makes no job', async () => {
  // One store lies in a region and one in none, to tell the scopes apart.
  const stores = [
    { id: airport, name: 'Airport', code: 'AIR', region_id: 'coast' },
    { id: tenant.branchId, name: 'Main', code: 'MAIN', region_id: null },
  ]
  const scope = { publish_scope: 'all', region_id: '', store_id: '' }
  const found = (changed: object) => storesOf({ stores }, { ...scope, ...changed }).map(({ id }) => id)
  expect(found({})).toEqual([airport, tenant.branchId])
  // With no region picked, not even the store without a region may match.
  expect(found({ publish_scope: 'region' })).toEqual([])
  expect(found({ publish_scope: 'region', region_id: 'coast' })).toEqual([airport])
  expect(found({ publish_scope: 'store', store_id: tenant.branchId })).toEqual([tenant.branchId])

  const job = {
    id: newId(),
    menu_name: 'Summer',
    description: null,
    publish_scope: 'all',
    scheduled_at: '2027-01-16T08:00',
  }
  const made = await createPublishJob(tenant.id, job, found({}))
  expect(made.status).toBe('scheduled')
  // 08:00 at +02:00 is 06:00 in UTC.
  expect(new Date(made.scheduled_at!).toISOString()).toBe('2027-01-16T06:00:00.000Z')
  await publishNow(made)
  expect(await sql('select status from menu_publish_targets where job_id = $1', job.id)).toEqual([
    { status: 'applied' },
    { status: 'applied' },
  ])
  // The new id belongs to no store, so the target can't be written and the job must not stay
  // either.
  const lost = { ...job, id: newId() }
  await expect(createPublishJob(tenant.id, lost, [newId()])).rejects.toThrow()
  // Selects no columns, yet would still return an empty object for a job that exists.
  expect(await sql('select from menu_publish_jobs where id = $1', lost.id)).toEqual([])
})
