import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { deleteRow } from '@/core/writes'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { executeBatch, readBatch, saveBatch } from './batchUpdates'
import { countMembers, levelPricesQuery, setLevelPrices } from './priceLevels'
import { cancelScheduledPrice, scheduledPriceSchema, schedulePrice } from './scheduledPrices'
import { saveStockGroup, stockGroupsQuery } from './stockGroups'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
let pie: string
let tea: string
beforeAll(async () => {
  backend = await startTestBackend()
  shop = await newTenant(backend)
  core.backendClient = await clientFor(backend, shop.people.customer_admin)
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
const insert = async (text: string, ...params: unknown[]) =>
  (await rows<{ id: string }>(`insert into ${text} returning id`, ...params))[0]!.id

const addProduct = (name: string, vat = 'standard') =>
  insert(
    'products (customer_id, name, sku, retail_incl, vat_type) values ($1, $2, gen_random_uuid(), 50, $3)',
    shop.id,
    name,
    vat,
  )
beforeEach(async () => {
  pie = await addProduct('Pie')
  tea = await addProduct('Tea', 'zero')
})

const productState = async (id: string) =>
  (
    await rows(
      'select retail_incl::float as price, base_price::float as without_vat, is_active from products where id = $1',
      id,
    )
  )[0]

/** What a form hands over. */
const changeOf = <Values extends object>(values: Values, id: string = crypto.randomUUID()) => ({
  id,
  isNew: true,
  values,
  changes: values,
  seen: {},
})

const line = (product_id: string, new_price: number | null, is_active = '', vat_type = 'standard') => ({
  id: crypto.randomUUID(),
  product_id,
  vat_type,
  asked: 50,
  new_price,
  is_active,
})
const batchOf = (...items: ReturnType<typeof line>[]) =>
  changeOf({ name: 'Summer', description: '', activation_date: '2027-01-05', items })
const statusOf = async (id: string) =>
  (await rows('select status from batch_updates where id = $1', id))[0]?.status

it('charges to the cent what was typed into a batch, and executes it once', async () => {
  const batch = batchOf(line(pie, 45.5), line(tea, 12.35, 'false', 'zero'))
  await saveBatch(shop.id, undefined, null)(batch)
  expect((await readBatch(shop.id, batch.id))?.items).toMatchObject([
    { product_id: pie, new_price: 45.5, is_active: '' },
    { product_id: tea, new_price: 12.35, is_active: 'false' },
  ])

  await executeBatch(batch.id)
  expect(await productState(pie)).toEqual({ price: 45.5, without_vat: 39.5652, is_active: true })
  expect(await productState(tea)).toEqual({ price: 12.35, without_vat: 12.35, is_active: false })

  await rows('update products set retail_incl = 60 where id = $1', pie)
  await expect(executeBatch(batch.id)).rejects.toThrow('executed already')
  const saved = await readBatch(shop.id, batch.id)
  await expect(saveBatch(shop.id, undefined, saved)(batch)).rejects.toMatchObject({ code: '23514' })
  expect(await productState(pie)).toMatchObject({ price: 60 })
  expect(await statusOf(batch.id)).toBe('executed')
})

it('changes nothing by a batch in which one price can’t be read', async () => {
  const batch = batchOf(line(pie, 45))
  await saveBatch(shop.id, undefined, null)(batch)
  for (const text of ['about 20', '', '0']) {
    const item = await insert(
      `batch_update_items (batch_id, product_id, field_name, new_value) values ($1, $2, 'base_price', $3)`,
      batch.id,
      tea,
      text,
    )
    await expect(executeBatch(batch.id)).rejects.toThrow('is no price')
    await rows('delete from batch_update_items where id = $1', item)
  }
  expect(await productState(pie)).toMatchObject({ price: 50 })
  expect(await statusOf(batch.id)).toBe('draft')
})

it('schedules a price once, however often it is sent, and cancels only what was not applied yet', async () => {
  const schedule = schedulePrice(shop.id)
  const values = { product_id: pie, scope: 'base', price_level_id: '', new_price: 55 }
  const later = changeOf({ ...values, effective_at: '2099-01-01T08:00' })
  await schedule(later)
  const corrected = { ...later, values: { ...later.values, new_price: 56 } }
  expect(await schedule(corrected)).toMatchObject({ status: 'pending', new_price: 56 })
  expect(await rows('select effective_at from price_change_queue where product_id = $1', pie)).toEqual([
    { effective_at: '2099-01-01 06:00:00+00' },
  ])
  await expect(cancelScheduledPrice(later.id)).resolves.toMatchObject({ status: 'cancelled' })

  const due = changeOf({ ...values, effective_at: '2026-01-01T08:00' })
  await schedule(due)
  expect(await schedule(due)).toMatchObject({ status: 'applied' })
  await expect(schedule({ ...due, values: { ...due.values, new_price: 57 } })).rejects.toThrow(
    'applied already',
  )
  await expect(cancelScheduledPrice(due.id)).rejects.toThrow()
  expect(await productState(pie)).toMatchObject({ price: 55 })
})

it.each([
  [{ scope: 'price_level', price_level_id: '' }, 'price_level_id'],
  [{ new_price: 0 }, 'new_price'],
])('refuses a change that could never be applied: %o', (fault, field) => {
  const values = {
    product_id: 'pie',
    scope: 'base',
    price_level_id: '',
    new_price: 5,
    effective_at: '2027-01-05T08:00',
  }
  expect(scheduledPriceSchema.safeParse(values).success).toBe(true)
  expect(scheduledPriceSchema.safeParse({ ...values, ...fault }).error?.issues[0]?.path).toEqual([field])
})

it('sets hundreds of prices of a level at once, free ones too, and knows whom its deletion concerns', async () => {
  const level = await insert(`price_levels (tenant_id, name) values ($1, 'Wholesale')`, shop.id)
  const many = await rows<{ id: string }>(
    `insert into products (customer_id, name, sku, retail_incl)
     select $1, 'Bun', gen_random_uuid(), 5 from generate_series(1, 250) returning id`,
    shop.id,
  )
  await setLevelPrices({ id: level, tenant_id: shop.id }, [
    ...many.map(({ id }) => ({ product_id: id, price: 4 })),
    { product_id: pie, price: 0 },
  ])
  const prices = await levelPricesQuery(level).queryFn()
  expect(prices).toHaveLength(251)
  const free = prices.find(({ product }) => product.id === pie)!
  expect(free.price).toBe(0)
  await deleteRow('product_price_level_prices', free.id)
  expect(await levelPricesQuery(level).queryFn()).toHaveLength(250)

  await rows(
    `insert into patrons (customer_id, name, phone_number, price_level_id) values ($1, 'Sipho', '1', $2)`,
    shop.id,
    level,
  )
  await rows(
    `insert into fin_customers (tenant_id, name, price_level_id) values ($1, 'Spaza', $2)`,
    shop.id,
    level,
  )
  expect(await countMembers(level)).toBe(2)

  // A till would pay customers for what they take.
  const discount = 'update price_levels set default_discount_percent = 150 where id = $1'
  await expect(rows(discount, level)).rejects.toMatchObject({ code: '23514' })
})

it('moves products into a stock group, and takes out only those that still stand in it', async () => {
  const save = saveStockGroup(shop.id)
  const group = changeOf({
    name: 'Bakery',
    description: '',
    is_active: true,
    ticks: [{ id: pie, isHere: true }],
  })
  await save(group)
  const other = changeOf({
    name: 'Hot',
    description: '',
    is_active: true,
    ticks: [{ id: pie, isHere: true }],
  })
  await save(other)
  const ticks = [
    { id: pie, isHere: false },
    { id: tea, isHere: true },
  ]
  await save({ ...group, isNew: false, changes: { ticks } as never })
  const counts = (await stockGroupsQuery(shop.id).queryFn()).map(({ name, product_count }) => [
    name,
    product_count,
  ])
  expect(counts).toEqual([
    ['Bakery', 1],
    ['Hot', 1],
  ])
})

it('leaves what all stores share to who works for all of them', async () => {
  const owner = core.backendClient
  const people = [
    [shop.people.branch_manager, false],
    [await newPerson(backend, 'brand_manager', { tenantId: shop.id }), true],
  ] as const
  for (const [person, may] of people) {
    core.backendClient = await clientFor(backend, person)
    const batch = batchOf(line(pie, 45))
    const outcome = await saveBatch(
      shop.id,
      person.id,
      null,
    )(batch)
      .then(() => executeBatch(batch.id))
      .then(
        () => true,
        () => false,
      )
    expect(outcome).toBe(may)
  }
  core.backendClient = owner
})
