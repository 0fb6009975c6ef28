import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { linkShop, SHOP_SETTINGS } from '../../storefront/fixtures'
import { type StandInShop, startStandInShop } from '../../storefront/standIn'
import { workForShops } from '../../storefront/work'
import { type Backend, clientFor, newPerson, startTestBackend } from '../../testing'
import { newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

let backend: Backend
let shop: Shop
let web: StandInShop
/**
 * The branch manager's own signed-in client. It calls the functions by default, and where it
 * writes to tables directly the database's permissions for him apply.
 */
let manager: Awaited<ReturnType<typeof clientFor>>
beforeAll(async () => {
  backend = await startTestBackend({ settings: { WEB_SHOPS_ANYWHERE: 'true' } })
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  await rowsOf('insert into branch_products (branch_id, product_id) select $1, unnest($2::uuid[])', [
    shop.tenant.branchId,
    [shop.cola, shop.bread],
  ])
  web = await startStandInShop()
  manager = await clientFor(backend, shop.tenant.people.branch_manager)
})
afterEach(() => web.close())

const rowsOf = async <Row = Record<string, unknown>>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * An HTTP error is reduced to its status; a refusal that the function words itself arrives as data
 * with ok false.
 */
async function ask(name: string, body: object, client = manager) {
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? { status: error.context.status } : data
}

/**
 * Settings are merged over the defaults, and more comes last, so it can replace any field of the
 * request. A key given as undefined drops out of the JSON body, which is how a test saves without
 * typing the keys again.
 */
const save = (more: object = {}, settings: object = {}) =>
  ask('woocommerce-save-store', {
    branchId: shop.tenant.branchId,
    tenantId: shop.tenant.id,
    storeUrl: web.url,
    consumerKey: web.consumerKey,
    consumerSecret: web.consumerSecret,
    settings: { ...SHOP_SETTINGS, ...settings },
    ...more,
  })
/**
 * Takes the first row without sorting, so it counts on a branch having one store at a time.
 */
const storeOf = async () =>
  (
    await rowsOf<{ id: string; store_url: string }>('select * from woocommerce_stores where branch_id = $1', [
      shop.tenant.branchId,
    ])
  )[0]!

/** All that the shop is to hear, at once. */
async function sync() {
  // Needs a linked store. One run of work can leave jobs queued, as the test of prices shows; so
  // the cron function is called for this store and the work runs a second time.
  const { id: storeId } = await storeOf()
  await workForShops(backend.context.db, backend.context.setting)
  expect(await ask('woocommerce-cron', { storeId })).toEqual({ ok: true })
  await workForShops(backend.context.db, backend.context.setting)
}

it('shows what the shelf holds less what was ordered and not yet rung up', async () => {
  // The 99 is the shop's own count, and the first sync has to replace it with the 10 on the shelf.
  const cola = web.addProduct({ name: 'Cola', stock_quantity: 99 })
  const dish = web.addProduct({ name: 'Toast', stock_quantity: 0, manage_stock: true })
  await linkShop(backend, web, shop.tenant, { [cola.id]: shop.cola, [dish.id]: shop.bread })
  // Without a shelf count of its own and with a recipe, the toast is made from something else. The
  // shop is to stop counting it and show it as in stock, in spite of the 0 it began with.
  await rowsOf('delete from branch_stock where product_id = $1', [shop.bread])
  await rowsOf(
    `insert into recipe_items (product_id, component_id, quantity, unit) values ($1, $2, 1, 'each')`,
    [shop.bread, shop.cola],
  )
  await sync()
  expect(web.products.get(cola.id)).toMatchObject({ stock_quantity: 10, manage_stock: true })
  expect(web.products.get(dish.id)).toMatchObject({ manage_stock: false, stock_status: 'instock' })

  const { id } = await web.order({ items: [{ product_id: cola.id, name: 'Cola', quantity: 2, total: 20 }] })
  const sell = async (quantity: number, more: object = {}) => {
    const item = newSale(shop)
    item.sale_items = [{ ...item.sale_items[0]!, quantity }]
    expect(await shop.ask('sync_sale', { item: { ...item, ...more } })).toMatchObject({ ok: true })
  }
  await sell(3)
  await sync()
  // Ten on the shelf less three sold leaves 7, and the two ordered online are still to be handed
  // out: 7 - 2 = 5.
  expect(web.products.get(cola.id)).toMatchObject({ stock_quantity: 5 })
  const [order] = await rowsOf(
    'select id from woocommerce_orders where wc_order_id = $1 and branch_id = $2',
    [id, shop.tenant.branchId],
  )
  // Rings up the web order itself. The shelf drops from 7 to 5 and nothing is held back any more,
  // so the shop still shows 5. Counting the order twice would give 3.
  await sell(2, { woo_order_ids: [order!.id] })
  await sync()
  expect(web.products.get(cola.id)).toMatchObject({ stock_quantity: 5 })
  expect(await rowsOf('select quantity::float from branch_stock where product_id = $1', [shop.cola])).toEqual(
    [{ quantity: 5 }],
  )
})

it('tells prices as the shop takes them, and each changed product once', async () => {
  const [cola, size] = [web.addProduct({ name: 'Cola' }), web.addProduct({ name: 'Bread', type: 'variable' })]
  const large = web.addProduct({ name: 'Large', parent_id: size.id })
  const { storeId } = await linkShop(backend, web, shop.tenant, {
    [cola.id]: shop.cola,
    [large.id]: shop.bread,
  })
  // WooCommerce addresses a variation through its parent product, so the link of the large size
  // needs both numbers.
  await rowsOf('update woocommerce_product_links set wc_parent_id = $1 where wc_product_id = $2', [
    size.id,
    large.id,
  ])
  // Sets both products at once, with VAT included. The shop holds its prices as text, hence the
  // quoted numbers in the expectations.
  const price = (amount: number) =>
    rowsOf('update products set retail_incl = $1 where id = any ($2)', [amount, [shop.cola, shop.bread]])
  await price(95)
  await sync()
  expect([cola, large].map(({ regular_price }) => regular_price)).toEqual(['95', '95'])

  // From here on the shop takes prices without VAT. At 15%, 230 becomes 230 / 1.15 = 200; the 115
  // before it is never sent, because both changes share one job.
  web.pricesWithVat = false
  await price(115)
  await price(230)
  // The stock may have moved too: there is still one job for each.
  await rowsOf('update branch_stock set quantity = 0 where product_id = $1', [shop.cola])
  // A single run, so that the jobs are seen while still queued. The cola has changed three times
  // and the bread twice, yet there is one job for each.
  await workForShops(backend.context.db, backend.context.setting)
  const open = `select kind from woocommerce_sync_jobs where store_id = $1 and state = 'queued'`
  expect(await rowsOf(open, [storeId])).toEqual([{ kind: 'product' }, { kind: 'product' }])
  await sync()
  // Sold out, the cola is hidden from the catalogue as well, and it comes back as soon as there is
  // stock. The variation keeps the shop's own name, Large, although its product here is called
  // something else.
  expect(cola).toMatchObject({ regular_price: '200', stock_quantity: 0, catalog_visibility: 'hidden' })
  expect(large).toMatchObject({ regular_price: '200', name: 'Large' })
  await rowsOf('update branch_stock set quantity = 4 where product_id = $1', [shop.cola])
  await sync()
  expect(cola).toMatchObject({ stock_quantity: 4, catalog_visibility: 'visible' })
})

it('waits for a shop in trouble, and gives up on what the shop refuses', async () => {
  const { storeId } = await linkShop(backend, web, shop.tenant, { 77: shop.cola })
  const jobs = () =>
    rowsOf(
      'select state, attempts, last_error from woocommerce_sync_jobs where store_id = $1 order by created_at',
      [storeId],
    )
  web.isCut = true
  await sync()
  const last_error = 'The store could not be reached.'
  // A shop that cannot be reached costs the job no attempt: it is marked failed with attempts
  // still at 0.
  expect(await jobs()).toEqual([{ state: 'failed', attempts: 0, last_error }])
  web.isCut = false
  // Puts the job one short of the limit. The next refusal is the tenth, after which it is dead.
  await rowsOf('update woocommerce_sync_jobs set attempts = 9 where store_id = $1', [storeId])
  await sync()
  expect(await jobs()).toEqual([{ state: 'dead', attempts: 10, last_error: 'Invalid ID.' }])

  // Its price changes, and somebody tries the old job again: one is enough.
  await rowsOf('update products set retail_incl = 30 where id = $1', [shop.cola])
  await workForShops(backend.context.db, backend.context.setting)
  // Only when it is told is his to say, not what.
  const anotherJob = manager.from('woocommerce_sync_jobs').update({ subject: '1' }).eq('store_id', storeId)
  expect((await anotherJob).error).toMatchObject({ code: '42501' })
  const { error } = await manager
    .from('woocommerce_sync_jobs')
    .update({ state: 'queued' })
    .eq('state', 'dead')
  expect(error).toBeNull()
  // The revived job is closed as done without reaching the shop, since the newer one for the same
  // product is still queued and will carry the current price.
  expect(await jobs()).toMatchObject([{ state: 'done' }, { state: 'queued' }])
  web.products.set(77, { id: 77, parent_id: 0 })
  await sync()
  expect(web.products.get(77)).toMatchObject({ regular_price: '30' })
  expect((await manager.rpc('web_shop_queue', { _store_id: storeId })).data).toEqual({
    queued: 0,
    running: 0,
    failed: 0,
    dead: 0,
    done: 2,
  })
})

it('links what is in the shop, by code before name, and creates only what is missing', async () => {
  await rowsOf(`update products set sku = 'C-1', name = 'Cola' where id = $1`, [shop.cola])
  await rowsOf(`update products set sku = 'B-1', name = 'Brown bread' where id = $1`, [shop.bread])
  await save()
  // Both could be the cola: one by its name, the other by its code, which differs only in case.
  // The code decides, so the soft drink is matched and COLA stays without a partner.
  const [named, coded] = [
    web.addProduct({ name: 'COLA', sku: 'x' }),
    web.addProduct({ name: 'Soft drink', sku: 'c-1' }),
  ]
  // Its sizes are what is sold: a loaf without a size beside them would be a second one.
  web.addProduct({ name: 'Rolls', type: 'variable' })
  await rowsOf(
    `with made as (insert into products (customer_id, sku, name, retail_incl) values ($1, 'R', 'Rolls', 9) returning id)
     insert into branch_products (branch_id, product_id) select $2, id from made`,
    [shop.tenant.id, shop.tenant.branchId],
  )
  const { branchId } = shop.tenant
  const preview = await ask('woocommerce-auto-link-products', { branchId, dryRun: true })
  // All three products of the shop are counted, but Rolls appears in neither list, because a
  // product with sizes is not itself linked.
  expect(preview).toMatchObject({
    summary: { wcTotal: 3, matched: 1, unmatched: 1, alreadyLinked: 0 },
    matched: [{ wcId: coded.id, posName: 'Cola', via: 'sku' }],
    unmatched: [{ wcId: named.id, wcParentId: null }],
  })
  const links = `select product_id, wc_product_id::int as wc from woocommerce_product_links where branch_id = $1 order by wc`
  // A dry run reports what it would link and writes nothing.
  expect(await rowsOf(links, [branchId])).toEqual([])

  await save({}, { publishAllProducts: true })
  await sync()
  // The second round must not create the bread again. The shop ends with four products: the three
  // added above and Brown bread. The branch's Rolls is not created, because the shop already has
  // it in sizes.
  await sync()
  const made = [...web.products.values()].filter(({ name }) => name === 'Brown bread')
  expect(made).toMatchObject([{ sku: 'B-1', stock_quantity: 10 }])
  expect(web.products.size).toBe(4)
  expect(await rowsOf(links, [branchId])).toEqual([
    { product_id: shop.cola, wc: coded.id },
    { product_id: shop.bread, wc: made[0]!.id },
  ])
  // Whoever links one by hand means it: what was sold has one answer.
  const { error } = await manager.from('woocommerce_product_links').upsert(
    {
      tenant_id: shop.tenant.id,
      branch_id: branchId,
      store_id: (await storeOf()).id,
      product_id: shop.cola,
      wc_product_id: made[0]!.id,
    },
    { onConflict: 'store_id,product_id' },
  )
  expect(error).toBeNull()
  expect(await rowsOf(links, [branchId])).toEqual([{ product_id: shop.cola, wc: made[0]!.id }])
})

it('lets nobody but who manages a shop say what its goods are', async () => {
  const { storeId } = await linkShop(backend, web, shop.tenant)
  const [elsewhere] = await rowsOf<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Elsewhere', left(gen_random_uuid()::text, 8)) returning id`,
    [shop.tenant.id],
  )
  // Manages another branch of the same tenant. Belonging to the tenant is not enough: his link
  // names his own branch but this branch's store, and the database refuses it.
  const neighbour = await clientFor(
    backend,
    await newPerson(backend, 'branch_manager', { tenantId: shop.tenant.id, branchId: elsewhere!.id }),
  )
  const link = (branch_id: string, client = manager) =>
    client.from('woocommerce_product_links').insert({
      tenant_id: shop.tenant.id,
      branch_id,
      store_id: storeId,
      product_id: shop.cola,
      wc_product_id: 7,
    })
  expect((await link(elsewhere!.id, neighbour)).error).toMatchObject({ code: '42501' })
  expect((await link(shop.tenant.branchId)).error).toBeNull()
})

it('sends stored keys to no other host, and refuses what is no public shop', async () => {
  // A first save needs both keys, since none are stored yet that it could fall back on.
  expect(await save({ consumerKey: undefined })).toMatchObject({ ok: false })
  const { webhookUrl, webhookSecret } = await save()
  const { id } = await storeOf()
  expect(webhookUrl).toBe(`${backend.url}/functions/v1/woocommerce-webhook-receiver?store_id=${id}`)
  // The whole table is turned into text, so the secret would be noticed in whichever column it
  // stood.
  expect(JSON.stringify(await rowsOf('select * from internal.web_shop_keys'))).not.toContain(
    web.consumerSecret,
  )
  const kept = { consumerKey: undefined, consumerSecret: undefined }
  // For the same address the stored keys are enough, and the webhook secret stays as it was. A new
  // one would make the notices of existing webhooks fail their signature check.
  expect(await save(kept, { active: true })).toMatchObject({ ok: true, webhookSecret })
  expect(await save({ ...kept, storeUrl: 'http://127.0.0.1:1' })).toMatchObject({
    ok: false,
    error: expect.stringContaining('Enter the consumer key and secret again'),
  })
  expect(await save({ storeUrl: 'ftp://shop.example' })).toMatchObject({ ok: false, code: 'bad_address' })
  // Neither refused save has touched the store: it has the same id and the same address.
  expect(await storeOf()).toMatchObject({ id, store_url: web.url })

  const cashier = await clientFor(backend, shop.tenant.people.cashier)
  const { branchId } = shop.tenant
  for (const [name, body] of Object.entries({
    'woocommerce-test-connection': { storeId: id },
    'woocommerce-register-webhooks': { branchId },
    'woocommerce-auto-link-products': { branchId, dryRun: true },
    'woocommerce-disconnect-store': { branchId, wipeOrders: true },
    'woocommerce-cron': { storeId: id },
  })) {
    // The name is compared along with the answer, so that a failure says which function let the
    // cashier in.
    expect([name, await ask(name, body, cashier)]).toEqual([name, { status: 403 }])
  }
})

it('says how the shop answers, and asks it for notices in place of earlier ones', async () => {
  // Nothing is saved yet: the connection can be tried with keys just typed. The last call of this
  // test goes by storeId instead and uses the stored ones.
  const typed = { branchId: shop.tenant.branchId, storeUrl: web.url, consumerKey: web.consumerKey }
  expect(
    await ask('woocommerce-test-connection', { ...typed, consumerSecret: web.consumerSecret }),
  ).toMatchObject({
    ok: true,
    info: { wcVersion: '9.4.1', currency: 'ZAR', pricesInclTax: true, ordersReachable: true },
  })
  expect(await ask('woocommerce-test-connection', { ...typed, consumerSecret: 'x' })).toMatchObject({
    ok: false,
    code: 'woocommerce_rest_authentication_error',
  })
  await save()
  const { branchId } = shop.tenant
  for (let again = 0; again < 2; again++) {
    // Each round reports three new webhooks and the shop still has three in the end, so the second
    // round has removed those of the first. Left in place, they would send each notice twice.
    expect((await ask('woocommerce-register-webhooks', { branchId })).created).toHaveLength(3)
  }
  expect(web.hooks.size).toBe(3)
  const { id } = await web.order({ items: [{ name: 'Cola', total: 20 }] })
  expect(
    await rowsOf('select wc_order_id::int as id from woocommerce_orders where branch_id = $1', [branchId]),
  ).toEqual([{ id }])
  web.isCut = true
  const { id: storeId } = await storeOf()
  expect(await ask('woocommerce-test-connection', { storeId })).toMatchObject({
    ok: false,
    code: 'unreachable',
  })
  // A failed try of a saved store is also recorded on its row, where a try with typed keys has no
  // row to mark.
  expect(await storeOf()).toMatchObject({ status: 'degraded', last_error: 'The store could not be reached.' })
})

it('cuts the link and keeps what was paid, and a new link knows it again', async () => {
  const { branchId } = shop.tenant
  await save()
  await ask('woocommerce-register-webhooks', { branchId })
  await rowsOf(`update woocommerce_stores set orders_since = now() - interval '1 day' where branch_id = $1`, [
    branchId,
  ])
  const order = (more = {}) => web.order({ items: [{ name: 'Cola', total: 20 }], ...more })
  // An hour ago in the form of WooCommerce's _gmt fields, which are UTC without milliseconds or a
  // zone. That lies within the day by which orders_since was moved back above.
  const time = new Date(Date.now() - 3_600_000).toISOString().slice(0, 19)
  const [open, done] = [await order(), await order({ date_created_gmt: time, date_modified_gmt: time })]
  await rowsOf(`update woocommerce_orders set state = 'completed' where wc_order_id = $1`, [done.id])
  await sync()
  expect(await ask('woocommerce-disconnect-store', { branchId, wipeOrders: true })).toEqual({ ok: true })
  const orders = () =>
    rowsOf<{ id: number; state: string }>(
      `select wc_order_id::int as id, state from woocommerce_orders where branch_id = $1 order by wc_order_id`,
      [branchId],
    )
  // Wiping removes the order that is finished and keeps the paid one that nobody has collected:
  // somebody still has to hand it out.
  expect(await orders()).toEqual([{ id: open.id, state: 'received' }])

  // Placed while no store is linked, so its notice finds nobody here. It turns up after the new
  // link, when sync() asks the shop for its orders.
  const meanwhile = await order()
  const [{ id: orderId }] = (await rowsOf<{ id: string }>(
    'select id from woocommerce_orders where branch_id = $1',
    [branchId],
  )) as [{ id: string }]
  // Handed out while the link is cut, by the manager without a till. The state completed survives
  // the new link instead of being reset by the shop's copy, and the shop hears of it then.
  await ask('woocommerce-update-order-status', {
    orderId,
    branchId,
    action: 'collected',
    signedByName: 'Thandi',
  })
  await save()
  await sync()
  expect(await orders()).toEqual([
    { id: open.id, state: 'completed' },
    { id: meanwhile.id, state: 'received' },
  ])
  expect(web.orders.get(open.id)).toMatchObject({ status: 'completed' })
})

it('tells a shop that has moved from another one, whose orders have the same numbers', async () => {
  await save()
  await ask('woocommerce-register-webhooks', { branchId: shop.tenant.branchId })
  const { id: before } = await storeOf()
  const known = await web.order({ items: [{ name: 'Cola', total: 20 }] })
  const other = await startStandInShop()
  const move = () =>
    save({ storeUrl: other.url, consumerKey: other.consumerKey, consumerSecret: other.consumerSecret })
  // The same number with the same creation date marks the second address as the same shop, moved:
  // the store keeps its id.
  other.orders.set(known.id, { ...known })
  expect(await move()).toMatchObject({ ok: true })
  expect(await storeOf()).toMatchObject({ id: before, store_url: other.url })
  // Now its orders are those of somebody else.
  await save()
  // The number is the same but the creation date is not, so this is a different shop. It gets a
  // new store, and the order of the old one stays with the branch, without a store but with the
  // address it came from.
  other.orders.set(known.id, { ...known, date_created_gmt: '2020-01-01T10:00:00' })
  expect(await move()).toMatchObject({ ok: true })
  expect((await storeOf()).id).not.toBe(before)
  expect(
    await rowsOf('select store_id, store_url from woocommerce_orders where branch_id = $1', [
      shop.tenant.branchId,
    ]),
  ).toEqual([{ store_id: null, store_url: web.url }])
  // The hook after each test closes web alone, so this second shop is closed here.
  await other.close()
})
