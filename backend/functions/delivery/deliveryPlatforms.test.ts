/*
 * Runs the delivery functions against a test backend, with a small local HTTP server playing the
 * platform. The setup links one shop to uber_eats as the store burgers, and the tests share that
 * shop, its link and the secret. They run in sequence and some rely on what earlier ones left, so
 * whoever changes the shared link must put it back.
 */
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../testing'
import { SIGNATURE, signatureOf } from './signature'

const SECRET = 'a secret of the platform'

/** What stands in for the platform: it keeps the last menu that it was sent. */
let menu: { signature: unknown; body: string } | undefined
/**
 * Keeps the body as the raw text received, because the signature is checked against exactly that.
 * The empty reply has status 200, which the sending function takes as success.
 */
const platform = createServer(async (request: IncomingMessage, response) => {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part as Buffer)
  menu = { signature: request.headers[SIGNATURE], body: Buffer.concat(parts).toString() }
  response.end()
})

let backend: Backend
let operator: Client
let shop: Tenant
let linked: string

// Port 0 lets the system choose a free one, so the server must be listening before its address can
// go into the backend's settings. Only uber_eats gets an address; the last test needs mr_d to have
// none.
beforeAll(async () => {
  await new Promise<void>((done) => platform.listen(0, '127.0.0.1', done))
  const address = `http://127.0.0.1:${(platform.address() as AddressInfo).port}`
  backend = await startTestBackend({ settings: { MENU_ADDRESS_UBER_EATS: address } })
  operator = await clientFor(backend, await newPerson(backend, 'super_admin'))
  shop = await newTenant(backend)
  linked = await link(shop, 'burgers')
})
afterAll(async () => {
  await backend.close()
  platform.close()
})

/**
 * Sets the secret through the function rather than in the table, so that it is stored in the
 * sealed form the webhook opens. Database errors are thrown, which the test on duplicate stores
 * relies on.
 */
async function link({ id, branchId }: Tenant, storeId: string, name = 'uber_eats'): Promise<string> {
  const { data } = await operator
    .from('delivery_platforms')
    .insert({ tenant_id: id, platform: name, is_active: true })
    .select('id')
    .single()
    .throwOnError()
  await ask('delivery-platform-secret', { platform_id: data.id, secret: SECRET })
  await operator
    .from('delivery_platform_stores')
    .insert({ platform_id: data.id, branch_id: branchId, platform_store_id: storeId })
    .throwOnError()
  return data.id
}

/**
 * Gives back the body of a refusal as well as that of a success, so tests can look at ok and error
 * in either case.
 */
async function ask(name: string, body: object, client = operator) {
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? await (error.context as Response).json() : data
}

/**
 * Two burgers at 115 make the total of 230. There is no status, and the first test shows that such
 * an order counts as received.
 */
const ORDER = {
  order_id: 'U-1',
  order_total: 230,
  platform_commission: 69,
  notes: 'Nut allergy',
  items: [{ name: 'Burger', quantity: 2, unit_price: 115 }],
}

/**
 * The body is indented on purpose to differ from compact JSON: a webhook that signed the parsed
 * order again, instead of the text as posted, would get another signature.
 */
async function post(order: object, { store = 'burgers', secret = SECRET, name = 'uber_eats' } = {}) {
  const body = JSON.stringify(order, null, 2)
  const query = new URLSearchParams({ platform: name, store_id: store })
  const { status } = await fetch(`${backend.url}/functions/v1/delivery-webhook?${query}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', [SIGNATURE]: await signatureOf(secret, body) },
    body,
  })
  return status
}

/**
 * Reads the database directly, past any access rules, and sorts by order number so that results
 * can be compared as lists.
 */
async function ordersOf({ branchId }: Tenant) {
  const { rows } = await backend.context.db.query(
    `select platform_order_id as number, status, estimated_prep_minutes as minutes, notes,
       (select json_agg(name) from platform_order_items where order_id = platform_orders.id) as items
     from platform_orders where branch_id = $1 order by platform_order_id`,
    [branchId],
  )
  return rows
}

const setUp = (changes: object) =>
  operator.from('delivery_platforms').update(changes).eq('id', linked).throwOnError()

it('takes an order once, and only from who signs it for a store that takes orders', async () => {
  expect(await post(ORDER, { secret: 'guessed' })).toBe(401)
  expect(await post(ORDER, { store: 'nobody' })).toBe(401)
  // The store exists, but under uber_eats; platform and store have to match as a pair.
  expect(await post(ORDER, { name: 'mr_d' })).toBe(401)
  // Properly signed, so it gets past the 401 and fails on the total, which is no number.
  expect(await post({ ...ORDER, order_total: 'much' })).toBe(422)
  await setUp({ is_active: false })
  expect(await post(ORDER)).toBe(409)
  await setUp({ is_active: true })
  // None of the five refused posts may have left an order behind.
  expect(await ordersOf(shop)).toEqual([])

  // The platform repeats whatever isn't answered with 200, so the second post must succeed too,
  // without a second row. The 20 minutes were not set by link; they are the database's default.
  expect([await post(ORDER), await post(ORDER)]).toEqual([200, 200])
  const taken = { number: 'U-1', status: 'received', minutes: 20, notes: 'Nut allergy', items: ['Burger'] }
  expect(await ordersOf(shop)).toEqual([taken])

  // Another store's first order may have the same number.
  const other = await newTenant(backend)
  await link(other, 'pizzas')
  expect(await post(ORDER, { store: 'pizzas' })).toBe(200)
  expect(await ordersOf(other)).toHaveLength(1)

  // Null removes the secret, so even the usual signature is refused. Leaving the field out has a
  // new one made, which is returned in made and works at once.
  await ask('delivery-platform-secret', { platform_id: linked, secret: null })
  expect(await post({ ...ORDER, order_id: 'U-2' })).toBe(401)
  const { made } = await ask('delivery-platform-secret', { platform_id: linked })
  expect(await post({ ...ORDER, order_id: 'U-2' }, { secret: made })).toBe(200)
  const { data } = await operator
    .from('delivery_platforms')
    .select('webhook_secret')
    .eq('id', linked)
    .single()
  // The stored value must not show the secret in plain text.
  expect(data!.webhook_secret).not.toContain(made)
  // Later tests sign with SECRET again, so it has to be restored.
  await ask('delivery-platform-secret', { platform_id: linked, secret: SECRET })
})

// A is accepted automatically. B is cancelled before its first call arrives, and that late call
// changes nothing. C is accepted, then picked up, and the cancellation that follows comes too
// late.
it('follows the platform until an order is over, whichever call comes first', async () => {
  const branch = await newTenant(backend)
  const id = await link(branch, 'sushi')
  await operator.from('delivery_platforms').update({ auto_accept: true }).eq('id', id).throwOnError()
  const tell = (order_id: string, status: string) => post({ ...ORDER, order_id, status }, { store: 'sushi' })
  await tell('A', 'received')
  await tell('B', 'cancelled')
  await tell('B', 'received')
  await tell('C', 'received')
  await tell('C', 'picked_up')
  await tell('C', 'cancelled')
  expect((await ordersOf(branch)).map(({ status }) => status)).toEqual(['accepted', 'cancelled', 'picked_up'])
})

it('moves an order on by one step, for who works at its branch, and for the first who asks', async () => {
  await post({ ...ORDER, order_id: 'U-3' })
  const cashier = await clientFor(backend, shop.people.cashier)
  const stranger = await clientFor(backend, (await newTenant(backend)).people.customer_admin)
  // single() demands exactly one row, so the number U-3 must not be used for another order that
  // this cashier can see.
  const { data } = await cashier.from('platform_orders').select('id').eq('platform_order_id', 'U-3').single()
  const move = (action: string, client = cashier) =>
    ask('delivery-order-update', { order_id: data!.id, action }, client)

  expect(await move('accept', stranger)).toMatchObject({
    ok: false,
    error: expect.stringContaining('not at your branches'),
  })
  // Preparing follows on accepted, and the order is still received, so it is refused and stays
  // where it is.
  expect(await move('preparing')).toMatchObject({ ok: false })
  // Both steps start from received. Either may win, so the test asks only that one does and that
  // the other hears of it.
  const both = await Promise.all([move('accept'), move('deny')])
  expect(both.filter(({ ok }) => ok)).toHaveLength(1)
  expect(both.find(({ ok }) => !ok)).toMatchObject({ error: expect.stringContaining('Somebody was faster') })
})

it('lets a store of a platform belong to one branch of all companies', async () => {
  // 23505 is PostgreSQL's code for a broken unique constraint. The same store name under another
  // platform is allowed.
  await expect(link(await newTenant(backend), 'burgers')).rejects.toMatchObject({ code: '23505' })
  await link(await newTenant(backend), 'burgers', 'mr_d')
})

it('sends the menu with its prices, and says when it could not', async () => {
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into products (customer_id, sku, name, retail_incl)
     values ($1, 'B', 'Burger', 115), ($1, 'W', 'Water', null) returning id`,
    [shop.id],
  )
  // The branch gets no price of its own, so the burger's 115 comes from the product. Water has no
  // price anywhere and must be left out.
  for (const { id } of rows) {
    await backend.context.db.query('insert into branch_products (branch_id, product_id) values ($1, $2)', [
      shop.branchId,
      id,
    ])
  }
  const body = { platform_id: linked, branch_id: shop.branchId }
  expect(await ask('delivery-menu-sync', body)).toEqual({ ok: true, items: 1 })
  // Signing the received text again must give the same signature, as the platform would check it.
  expect(menu!.signature).toBe(await signatureOf(SECRET, menu!.body))
  expect(JSON.parse(menu!.body)).toMatchObject({
    store_id: 'burgers',
    items: [{ name: 'Burger', price: 115 }],
  })

  const other = await newTenant(backend)
  // The name burgers is taken at mr_d by the test before, hence another one here.
  const mrD = await link(other, 'burgers 2', 'mr_d')
  const failed = await ask('delivery-menu-sync', { platform_id: mrD, branch_id: other.branchId })
  expect(failed).toMatchObject({ ok: false, error: expect.stringContaining('no address') })
  const { data: runs } = await operator
    .from('delivery_menu_sync_logs')
    .select('status, items_synced, items_failed')
    .in('tenant_id', [shop.id, other.id])
    .order('created_at')
  // Water counts as the one failed item of a completed run. The failed run has zeros because its
  // branch sells nothing, and its row shows that the log survives the refusal.
  expect(runs).toEqual([
    { status: 'completed', items_synced: 1, items_failed: 1 },
    { status: 'failed', items_synced: 0, items_failed: 0 },
  ])
})
