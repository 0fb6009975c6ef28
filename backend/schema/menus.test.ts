/*
 * Checks what the database does for menus: queued prices, modifier links, places in a list,
 * combos, rights and default price levels. One backend with one company and two branches serves
 * all tests, and what a test writes stays there for the next. So each test gets a new pie, listed
 * at 50 in the first branch and at 65 at the airport, and the price tests read only the queue of
 * that pie. Preparations go straight to the database through rows and insert, while what people do
 * goes through a client, where their role counts.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../testing'
import { runTimedJob, startTimedJobs, TIMED_JOBS } from '../timedJobs'

let backend: Backend
let tenant: Tenant
let airport: string
let owner: Client
let pie: string

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
/**
 * The text starts at the table's name and must end where "returning id" can follow. Only the first
 * id comes back, so it suits inserts of a single row.
 */
const insert = async (text: string, ...params: unknown[]) =>
  (await rows<{ id: string }>(`insert into ${text} returning id`, ...params))[0]!.id

/**
 * Not set back between tests, as the products of earlier tests are still there. Name and SKU both
 * come from it, so no two products share either.
 */
let made = 0
const addProduct = (more: { department?: string; category?: string } = {}) =>
  insert(
    `products (customer_id, name, sku, retail_incl, department_group_id, category_id) values ($1, $2, $2, 50, $3, $4)`,
    tenant.id,
    `Pie ${++made}`,
    more.department ?? null,
    more.category ?? null,
  )
/**
 * The default of 50 equals the retail price that addProduct gives, so a branch listed without a
 * price stands at the base price. The price test relies on that.
 */
const list = (product: string, branch: string, price = 50) =>
  insert('branch_products (product_id, branch_id, price) values ($1, $2, $3)', product, branch, price)

beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  airport = await insert(`branches (customer_id, name, code) values ($1, 'Airport', 'AP')`, tenant.id)
  owner = await clientFor(backend, tenant.people.customer_admin)
})
afterAll(() => backend.close())

// A new product for each test means an empty queue and untouched links. The airport's 65 differs
// from the base of 50, which shows whether a price of a branch's own survives a change of the
// base.
beforeEach(async () => {
  pie = await addProduct()
  await list(pie, tenant.branchId)
  await list(pie, airport, 65)
})

/**
 * Sorted by price and not by due time, so the expected rows stand in another order than the one in
 * which they are applied.
 */
const queue = async () =>
  rows(
    'select new_price, status, error from price_change_queue where product_id = $1 order by new_price',
    pie,
  )

test('applies prices in the order in which they fall due, and says what is wrong with the others', async () => {
  const level = await insert(`price_levels (tenant_id, name) values ($1, 'Wholesale')`, tenant.id)
  // As they stand after the backend was off for half an hour.
  await rows('alter table price_change_queue disable trigger apply_due_now')
  // The minutes count back from now, so a negative number lies ahead: -5 falls due in five minutes
  // and has to stay pending.
  const schedule = (price: number | null, minutesAgo: number, scope = 'base', of: string | null = null) =>
    rows(
      `insert into price_change_queue (tenant_id, product_id, scope, price_level_id, new_price, effective_at)
       values ($1, $2, $3, $4, $5, now() - $6 * interval '1 minute')`,
      tenant.id,
      pie,
      scope,
      of,
      price,
      minutesAgo,
    )
  // Entered before the 55 but due ten minutes after it. Applied by due time, 52 comes last and
  // stays; applied in the order of entry, the pie would end at 55.
  await schedule(52, 20)
  await schedule(55, 30)
  await schedule(42, 10, 'price_level', level)
  await schedule(43, 10, 'price_level')
  await schedule(0, 5)
  await schedule(60, -5)
  // The next test needs this trigger again, as it expects a due price to be applied by the insert
  // itself.
  await rows('alter table price_change_queue enable trigger apply_due_now')

  // The call gives back a function, which is called and awaited at once. The overdue rows have to
  // be dealt with by the time it resolves, or the queue below would still show them as pending.
  await startTimedJobs(backend.context)()
  expect(await queue()).toEqual([
    { new_price: 0, status: 'failed', error: expect.stringContaining('R0.00') },
    { new_price: 42, status: 'applied', error: null },
    { new_price: 43, status: 'failed', error: 'No price level was chosen.' },
    { new_price: 52, status: 'applied', error: null },
    { new_price: 55, status: 'applied', error: null },
    { new_price: 60, status: 'pending', error: null },
  ])
  const prices = await rows(
    `select retail_incl, (select json_agg(price order by price) from branch_products where product_id = p.id) as listed,
       (select price from product_price_level_prices where product_id = p.id) as wholesale
     from products p where id = $1`,
    pie,
  )
  // The first branch stood at the base price of 50 and moves to 52 with it, while the airport
  // keeps its 65. The failed 43 and 0 have left no mark on any price.
  expect(prices).toEqual([{ retail_incl: 52, listed: [52, 65], wholesale: 42 }])
})

test('applies at once what is due when it is entered, and the rest of a large list with the next jobs', async () => {
  const due = { tenant_id: tenant.id, scope: 'base', effective_at: new Date(Date.now() - 1000).toISOString() }
  await owner
    .from('price_change_queue')
    .insert({ ...due, product_id: pie, new_price: 53 })
    .throwOnError()
  expect(await queue()).toEqual([{ new_price: 53, status: 'applied', error: null }])
  // Prices from 100 to 749, all due already. That is more than the insert is expected to apply at
  // once, so the timed jobs must have work left.
  const many = Array.from({ length: 650 }, (_, at) => ({ ...due, product_id: pie, new_price: at + 100 }))
  await owner.from('price_change_queue').insert(many).throwOnError()
  let isDone = false
  // Not awaited here, so that the read below runs while the jobs are busy. The flag turns true
  // only once all of them have ended.
  const jobs = Promise.all(TIMED_JOBS.map((job) => runTimedJob(backend.context.db, job))).then(() => {
    isDone = true
  })
  await owner.from('products').select('id').eq('id', pie).throwOnError()
  // A till that asks meanwhile doesn't wait for the last price.
  expect(isDone).toBe(false)
  await jobs
  // A select without columns still gives one empty object for each row found, so an empty array
  // means that nothing is left unapplied.
  expect(
    await rows(`select from price_change_queue where status <> 'applied' and product_id = $1`, pie),
  ).toEqual([])
})

test('asks a question about whole departments and categories', async () => {
  const major = await insert(`department_groups (tenant_id, name) values ($1, 'Hot')`, tenant.id)
  const minor = await insert(
    `department_groups (tenant_id, name, parent_id) values ($1, 'Pies', $2)`,
    tenant.id,
    major,
  )
  const category = await insert(`product_categories (customer_id, name) values ($1, 'Lunch')`, tenant.id)
  // The first product hangs on the minor department alone, while the call names only the major
  // one. It is found only if the departments below a chosen one count too.
  const [inMinor, inCategory] = [await addProduct({ department: minor }), await addProduct({ category })]
  const group = await insert(`modifier_groups (tenant_id, name) values ($1, 'Sauce')`, tenant.id)
  const asked = async () =>
    (
      await rows<{ id: string }>(
        'select product_id as id from product_modifier_groups where modifier_group_id = $1',
        group,
      )
    ).map(({ id }) => id)
  const chosen = { _modifier_group_id: group, _department_group_ids: [major], _category_ids: [category] }
  // Three new links: the pie by its id, one product through the department tree and one through
  // the category. Both sides are sorted, as the query promises no order.
  const first = await owner.rpc('assign_modifier_group_bulk', { ...chosen, _product_ids: [pie] })
  expect([first.data, (await asked()).sort()]).toEqual([3, [pie, inMinor, inCategory].sort()])
  // Without the pie the choice covers two products that are linked already, so nothing is added.
  // The one link that a replacement would drop is the pie's, which the count tells beforehand and
  // the call with _replace then removes.
  expect((await owner.rpc('assign_modifier_group_bulk', chosen)).data).toBe(0)
  expect((await owner.rpc('count_replaced_modifier_links', chosen)).data).toBe(1)
  await owner.rpc('assign_modifier_group_bulk', { ...chosen, _replace: true })
  expect((await asked()).sort()).toEqual([inMinor, inCategory].sort())
})

test('lets two neighbours of a list change places, or neither', async () => {
  const add = (name: string, place: number | null) =>
    insert('modifier_groups (tenant_id, name, display_order) values ($1, $2, $3)', tenant.id, name, place)
  // Size has no place yet, Ice has 7, and the third id belongs to no row. A missing place counts
  // as 0 in the exchange, which is why Ice ends at 0 and Size at 7.
  const [size, ice, gone] = [await add('Size', null), await add('Ice', 7), crypto.randomUUID()]
  const places = async () =>
    (
      await rows<{ display_order: number }>(
        'select display_order from modifier_groups where id = any($1) order by name desc',
        [size, ice],
      )
    ).map((row) => row.display_order)
  const exchange = (_other: string, _listed?: string[]) =>
    owner.rpc('exchange_places', { _table: 'modifier_groups', _one: size, _other, _listed })
  expect((await exchange(ice)).error).toBeNull()
  expect(await places()).toEqual([7, 0])
  expect((await exchange(gone)).error?.message).toMatch(/Nothing was moved/)
  expect(await places()).toEqual([7, 0])

  // Both in one place, as after an import.
  await rows('update modifier_groups set display_order = 0 where id = any($1)', [size, ice])
  // Two equal places can't be told apart by swapping them. The list says that Size stood before
  // Ice, so after the exchange Ice gets 0 and Size 1.
  expect((await exchange(ice, [size, ice])).error).toBeNull()
  expect(await places()).toEqual([1, 0])
})

test('names the stores whose tills don’t offer a combo, to its company alone', async () => {
  const [here, everywhere, nowhere, old] = await Promise.all([1, 2, 3, 4].map(() => addProduct()))
  await list(here!, tenant.branchId)
  await list(everywhere!, tenant.branchId)
  await list(everywhere!, airport)
  await rows('update products set is_active = false where id = $1', old)
  for (const [name, steps] of Object.entries({
    one: [{ least: 1, of: [here] }],
    'one of two': [{ least: 1, of: [here, everywhere] }],
    both: [
      { least: 2, of: [here, nowhere] },
      { least: 1, of: [nowhere] },
    ],
    'out of sale': [
      { least: 1, of: [everywhere] },
      { least: 1, of: [old] },
    ],
    optional: [{ least: 0, of: [here] }],
    empty: [],
  })) {
    // Three of these combos are missing somewhere: "one" and "both" at the airport, which doesn't
    // list the first product, and "out of sale" everywhere, as its second step has only an
    // inactive product. A product listed nowhere holds no combo back, nor does a step that asks
    // for 0.
    const combo = await insert(`combos (tenant_id, name) values ($1, $2)`, tenant.id, name)
    for (const { least, of } of steps) {
      const group = await insert(`combo_groups (combo_id, min_select) values ($1, $2)`, combo, least)
      for (const id of of) await insert('combo_group_items (group_id, product_id) values ($1, $2)', group, id)
    }
  }
  const missing = async (client: Client) =>
    (await client.rpc('stores_without_combos', { _tenant_id: tenant.id }).throwOnError()).data
  // The yardstick: internal.offers_combo is asked for each pair of branch and combo, and the
  // function under test must come to the same stores.
  const offeredByTills = await rows<{ combo_id: string; stores: string[] }>(
    `select c.id as combo_id, array_agg(b.name order by b.name) as stores
     from combos c join branches b on b.customer_id = c.tenant_id
     where c.tenant_id = $1 and not internal.offers_combo(b.id, c.id) group by c.id`,
    tenant.id,
  )
  const byCombo = (found: { combo_id: string }[]) =>
    found.sort((one, other) => one.combo_id.localeCompare(other.combo_id))
  expect(offeredByTills).toHaveLength(3)
  expect(byCombo(await missing(owner))).toEqual(byCombo(offeredByTills))
  // An admin of another company asks for this company's id and gets an empty list. An error would
  // throw here instead.
  const stranger = await clientFor(backend, (await newTenant(backend)).people.customer_admin)
  expect(await missing(stranger)).toEqual([])
})

test('leaves what all stores share to who works for all of them', async () => {
  // The company is shared and this is not set back, so the tests below run under it as well. They
  // write as the owner or straight to the database.
  await rows(`update customers set menu_control_level = 'franchisor' where id = $1`, tenant.id)
  const group = await insert(`modifier_groups (tenant_id, name) values ($1, 'Milk')`, tenant.id)
  const next = await insert(
    `modifier_groups (tenant_id, name, display_order) values ($1, 'Sugar', 1)`,
    tenant.id,
  )
  const at = { tenantId: tenant.id, branchId: tenant.branchId }
  const tenant_id = tenant.id
  // A new set of requests for each client. The brand manager and the customer admin make many of
  // the same writes one after the other, so a write added here must also succeed a second time.
  const writes = (client: Client) => ({
    modifiers: client.from('modifier_groups').update({ is_active: false }).eq('id', group).select('id'),
    'all links of a modifier': client.rpc('assign_modifier_group_bulk', {
      _modifier_group_id: group,
      _product_ids: [pie],
    }),
    'a link of a modifier': client
      .from('product_modifier_groups')
      .upsert({ product_id: pie, modifier_group_id: group }, { onConflict: 'product_id,modifier_group_id' })
      .select('id'),
    'a choice at the own store': client
      .from('branch_modifier_groups')
      .upsert(
        { branch_id: tenant.branchId, modifier_group_id: group, is_enabled: false },
        { onConflict: 'branch_id,modifier_group_id' },
      )
      .select('id'),
    'the order of modifiers': client
      .rpc('exchange_places', { _table: 'modifier_groups', _one: group, _other: next })
      .select(),
    recipes: client.from('recipe_items').insert({ product_id: pie, component_id: pie, quantity: 1 }),
    combos: client.from('combos').insert({ tenant_id, name: 'Deal' }),
    departments: client.from('department_groups').insert({ tenant_id, name: 'Mine' }),
    'stock groups': client.from('product_groups').insert({ tenant_id, name: 'Mine' }),
    batches: client.from('batch_updates').insert({ tenant_id, name: 'Mine' }),
    promotions: client
      .from('promotions')
      .insert({ tenant_id, name: 'Mine', start_date: '2100-01-01', end_date: '2100-01-02' }),
    'price levels': client.from('price_levels').insert({ tenant_id, name: 'Mine' }),
    schedules: client
      .from('price_change_queue')
      .insert({ tenant_id, product_id: pie, scope: 'base', new_price: 1, effective_at: '2100-01-01' }),
  })
  const succeeded = async (client: Client) => {
    const done: string[] = []
    for (const [what, write] of Object.entries(writes(client))) {
      const { data, error } = await write
      // An update or upsert that touches no row may come back without an error, so those ask for
      // the ids, and an empty array counts as refused. The plain inserts ask for nothing back, and
      // there the error alone decides.
      if (!error && (!Array.isArray(data) || data.length > 0)) done.push(what)
    }
    return done
  }
  const all = Object.keys(writes(owner))
  const ownersAlone = ['price levels', 'schedules']
  // A place with a branch makes somebody of one store, one without it somebody of the whole
  // company. The empty lists also cover the choice at the own store: under this setting not even
  // that may be changed there.
  for (const [role, place, may] of [
    ['branch_manager', at, []],
    ['hr_manager', at, []],
    ['franchisee_admin', at, []],
    ['brand_manager', { tenantId: tenant.id }, all.filter((what) => !ownersAlone.includes(what))],
    ['customer_admin', { tenantId: tenant.id }, all],
  ] as const) {
    const client = await clientFor(backend, await newPerson(backend, role, place))
    expect(await succeeded(client), role).toEqual(may)
  }
})

test('gives new customers the level that is marked for them', async () => {
  const level = await insert(
    `price_levels (tenant_id, name, is_default) values ($1, 'Members', true)`,
    tenant.id,
  )
  const staff = await insert(`price_levels (tenant_id, name) values ($1, 'Staff')`, tenant.id)
  // The row is spread last, so a level given by the caller stands. Without one the database has to
  // fill in the default level.
  const add = async (row: Record<string, unknown>) =>
    (
      await owner
        .from('patrons')
        .insert({ customer_id: tenant.id, name: 'Sipho', ...row } as never)
        .select('price_level_id')
        .single()
        .throwOnError()
    ).data!.price_level_id
  expect(await add({ phone_number: '0825550101' })).toBe(level)
  expect(await add({ phone_number: '0825550102', price_level_id: staff })).toBe(staff)
  const client = await owner
    .from('fin_customers')
    .insert({ tenant_id: tenant.id, name: 'Hotel' } as never)
    .select('price_level_id')
    .single()
    .throwOnError()
  expect(client.data!.price_level_id).toBe(level)
})

test('offers a combo where its goods are sold', async () => {
  const [cola, meal, gone] = [await addProduct(), await addProduct(), await addProduct()]
  await list(cola, airport)
  await rows('update products set is_active = false where id = $1', gone)
  const offeredAt = async (...groups: [least: number, products: string[]][]) => {
    const combo = await insert(`combos (tenant_id, name) values ($1, 'Deal')`, tenant.id)
    for (const [least, products] of groups) {
      const group = await insert('combo_groups (combo_id, min_select) values ($1, $2)', combo, least)
      await rows(
        'insert into combo_group_items (group_id, product_id) select $1, unnest($2::uuid[])',
        group,
        products,
      )
    }
    // The ordinality keeps the branches in the order of the array, so the first answer is the
    // first branch's and the second the airport's.
    const offered = await rows<{ offered: boolean }>(
      'select internal.offers_combo(b, $2) as offered from unnest($1::uuid[]) with ordinality b (b, at) order by at',
      [tenant.branchId, airport],
      combo,
    )
    return offered.map(({ offered }) => offered)
  }
  // The pie is sold at both branches, the cola at the airport only. A step that needs the cola
  // rules out the first branch, and the same step with a least number of 0 doesn't.
  expect(await offeredAt([1, [pie]], [1, [cola]])).toEqual([false, true])
  expect(await offeredAt([1, [pie]], [0, [cola]])).toEqual([true, true])
  // Listed nowhere, it is sold by combos alone.
  expect(await offeredAt([1, [meal]])).toEqual([true, true])
  // Listed nowhere like the meal, but inactive as well, and that alone takes the combo out of sale
  // at both branches.
  expect(await offeredAt([1, [gone]])).toEqual([false, false])
})
