import { randomUUID } from 'node:crypto'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { linkShop } from '../../storefront/fixtures'
import { type StandInShop, startStandInShop } from '../../storefront/standIn'
import { workForShops } from '../../storefront/work'
import { type Backend, clientFor, startTestBackend, trustDevice } from '../../testing'
import { asker, newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

let backend: Backend
let shop: Shop
let web: StandInShop
let storeId: string
beforeAll(async () => {
  backend = await startTestBackend({ settings: { WEB_SHOPS_ANYWHERE: 'true' } })
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  web = await startStandInShop()
  // The numbers are product ids in the web shop. An order line for 77 therefore counts as the
  // branch's cola, whatever name the shop gives it: the Burger below loads with productId
  // shop.cola.
  storeId = (await linkShop(backend, web, shop.tenant, { 77: shop.cola, 78: shop.bread })).storeId
})
afterEach(() => web.close())

/**
 * The row type is the caller's word and is not checked. Totals and counts are cast in the SQL to
 * float or int, so that they compare with plain numbers.
 */
const rowsOf = async <Row = Record<string, unknown>>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

const work = () => workForShops(backend.context.db, backend.context.setting)

interface StoredOrder {
  id: string
  state: string
  paid_online: boolean
  total: number
  wc_status: string
  tillora_sale_id: string | null
}
/**
 * Order numbers belong to a shop, so the store is part of the key. The exclamation mark only
 * quiets the type checker: without a row this gives undefined, which the test of lost notices
 * relies on.
 */
const orderOf = async (wcId: number) =>
  (
    await rowsOf<StoredOrder>(
      `select id, state, paid_online, total::float, wc_status, tillora_sale_id from woocommerce_orders
       where store_id = $1 and wc_order_id = $2`,
      [storeId, wcId],
    )
  )[0]!

/**
 * Speaks as the first till unless told otherwise. What is in more is spread last and so replaces
 * terminalAuth, be it by another till's identity or by null for somebody without a till. An HTTP
 * error comes back as its status alone; a refusal by the order's own rules comes back as a body
 * with ok false.
 */
async function act(orderId: string, action: string, more: object = {}, at: Pick<Shop, 'client'> = shop) {
  const body = { orderId, action, terminalAuth: shop.identity, ...more }
  const { data, error } = await at.client.functions.invoke('woocommerce-update-order-status', { body })
  return error ? { status: error.context.status } : data
}

/**
 * Asking is claiming: as long as the claim holds, the next call gets null, even from the same
 * till. A test that needs the slip's content has to keep the first answer.
 */
const slip = async (ask = shop.ask) => (await ask('claim_web_slip', {})).slip
/**
 * The total is for the whole line and not for one piece: two burgers come to 170.
 */
const burgers = [{ product_id: 77, name: 'Burger', quantity: 2, total: 170, choices: { Sauce: 'Peri-peri' } }]

/** A second till of the same branch. */
async function otherTill() {
  // The username carries the first terminal's id, which keeps it distinct from the second tills of
  // other tests. Both tills share one signed-in client, so the backend can tell them apart by
  // terminalAuth alone.
  const [terminal] = await rowsOf<{ id: string }>(
    `insert into terminals (branch_id, terminal_code, username) select branch_id, 'T2', 'T2-' || id from terminals where id = $1
     returning id`,
    [shop.tenant.terminalId],
  )
  const identity = await trustDevice(backend, { ...shop.tenant, terminalId: terminal!.id })
  return { identity, ask: asker(shop.client, { terminalAuth: identity }) }
}

it('takes a paid order in once, with what it came to, however often its notice comes', async () => {
  const { id } = await web.order({ items: burgers, delivery: 35, customer_note: 'Nut allergy' })
  // Kept before the status changes, so what is sent four times below is out of date by then. The
  // stored order has to stay completed all the same, and the answer has to be 200, because
  // WooCommerce counts other answers as failed deliveries.
  const created = web.sent[0]!
  await web.change(id, { status: 'completed' })
  for (let again = 0; again < 4; again++) expect(await web.send(created)).toBe(200)
  const order = await orderOf(id)
  // The delivery is part of the total: 170 + 35 = 205.
  expect(order).toMatchObject({ state: 'received', paid_online: true, total: 205, wc_status: 'completed' })
  expect(
    await rowsOf('select count(*)::int as n from woocommerce_orders where store_id = $1', [storeId]),
  ).toEqual([{ n: 1 }])
  expect(await slip()).toMatchObject({
    number: `#${id}`,
    customerNote: 'Nut allergy',
    isCancelled: false,
    items: [{ name: 'Burger', quantity: 2, choices: ['Sauce: Peri-peri'] }],
  })
  expect(await slip()).toBeNull()
})

it('leaves no row for a notice that the shop has not signed, and answers its first try', async () => {
  const address = `${backend.url}/functions/v1/woocommerce-webhook-receiver?store_id=${storeId}`
  const send = (body: string, headers: Record<string, string>) =>
    fetch(address, { method: 'POST', body, headers }).then(({ status }) => status)
  const json = { 'content-type': 'application/json', 'x-wc-webhook-topic': 'order.created' }
  expect(
    await send('{"id":1,"status":"processing"}', { ...json, 'x-wc-webhook-signature': 'Zm9yZ2Vk' }),
  ).toBe(401)
  expect(await send('{"id":1,"status":"processing"}', json)).toBe(401)
  // WooCommerce's ping for a new webhook is such a form, with the webhook's number and no
  // signature. It gets 200 where an unsigned order gets 401, and like the others it leaves no
  // event behind.
  expect(await send('webhook_id=12', { 'content-type': 'application/x-www-form-urlencoded' })).toBe(200)
  expect(await rowsOf('select from woocommerce_webhook_events where store_id = $1', [storeId])).toHaveLength(
    0,
  )
})

it('believes that an order is gone of a notice alone that says nothing else: its topic is not signed', async () => {
  const { id } = await web.order({ items: burgers, isPaid: true })
  // The body is the one just sent, with another topic in its header. It still describes a whole
  // order, so the notice is answered and the status stays processing.
  expect(await web.send({ ...web.sent.at(-1)!, topic: 'order.deleted' })).toBe(200)
  expect((await orderOf(id)).wc_status).toBe('processing')
})

it('cooks a card order when it is paid, and tells the kitchen when it is cancelled', async () => {
  const { id } = await web.order({ items: burgers, isPaid: false })
  // An unpaid card order is stored at once but is only reserved, so there is no slip to claim
  // until web.pay.
  expect(await orderOf(id)).toMatchObject({ state: 'reserved', paid_online: false })
  expect(await slip()).toBeNull()
  await web.pay(id)
  const first = await slip()
  expect(first).toMatchObject({ isCancelled: false, mayBeCopy: false })
  // Confirming one printed slip settles the first claim. The cancellation is then a slip of its
  // own, which the kitchen needs because it holds paper for this order.
  await shop.ask('confirm_web_slip', { orderId: first!.orderId, isCancelled: false, slips: 1 })
  await web.change(id, { status: 'cancelled' })
  expect(await slip()).toMatchObject({ isCancelled: true })
  // Its payment arrives after all, and the kitchen has thrown the slip away.
  await web.pay(id)
  expect(await slip()).toMatchObject({ isCancelled: false, mayBeCopy: false })
})

it('lets the next till print what the first has claimed and never confirmed', async () => {
  await web.order({ items: burgers })
  const { orderId } = (await slip())!
  const second = await otherTill()
  expect(await slip(second.ask)).toBeNull()
  // Makes the claim 61 seconds old, which is enough for it to lapse. The first till may have
  // printed without getting to confirm, hence mayBeCopy on the slip that the second one gets.
  await rowsOf(
    `update woocommerce_orders set kitchen_claimed_at = now() - interval '61 seconds' where id = $1`,
    [orderId],
  )
  expect(await slip(second.ask)).toMatchObject({ orderId, mayBeCopy: true })
  // It has no paper, and says so: whoever loads the order now tells the kitchen himself.
  await second.ask('confirm_web_slip', { orderId, isCancelled: false, slips: null })
  expect((await act(orderId, 'load')).order).toMatchObject({ isWithKitchen: false })
  // While a till has the order loaded no slip is due; the release makes it due again.
  expect(await slip(second.ask)).toBeNull()
  await act(orderId, 'release')
  expect(await slip(second.ask)).toMatchObject({ orderId })
  // Claimed by the second till a moment ago, the slip counts as with the kitchen although nobody
  // has confirmed it yet.
  expect((await act(orderId, 'load')).order).toMatchObject({ isWithKitchen: true })
  await act(orderId, 'release')
  await second.ask('confirm_web_slip', { orderId, isCancelled: false, slips: 1 })
  await rowsOf(
    `update woocommerce_orders set kitchen_claimed_at = now() - interval '61 seconds' where id = $1`,
    [orderId],
  )
  // With one slip confirmed, the age of the claim no longer matters: nothing is handed out again.
  expect(await slip()).toBeNull()
})

it('keeps a slip due that a till had claimed, whoever loads and gives back the order meanwhile', async () => {
  await web.order({ items: burgers })
  const { orderId } = (await slip())!
  const second = await otherTill()
  const atSecond = { terminalAuth: second.identity }
  expect((await act(orderId, 'load', atSecond)).order).toMatchObject({ isWithKitchen: true })
  // The till passes back what it was told when loading. That is no confirmation: once the first
  // till's claim has lapsed, the slip is due again.
  await act(orderId, 'release', { ...atSecond, isWithKitchen: true })
  const later = `update woocommerce_orders set kitchen_claimed_at = now() - interval '61 seconds' where id = $1`
  await rowsOf(later, [orderId])
  expect(await slip(second.ask)).toMatchObject({ orderId, mayBeCopy: true })
  // Rung up before anybody has seen a slip of it.
  await act(orderId, 'load', atSecond)
  const sale = newSale(shop, { payment_method: 'paid_online' })
  sale.pos_payments = [{ id: randomUUID(), payment_method: 'paid_online', amount: 38 }]
  expect(
    await second.ask('sync_sale', { item: { ...sale, order_items: [], woo_order_ids: [orderId] } }),
  ).toMatchObject({ ok: true })
  await rowsOf(later, [orderId])
  // Ringing up the order does not settle its slip either. The claim was never confirmed, so the
  // slip is offered once more when it lapses.
  expect(await slip()).toMatchObject({ orderId, mayBeCopy: true })
})

it('gives an order to one till, lets another take it over, and sells it once', async () => {
  const { id } = await web.order({ items: [...burgers], delivery: 35 })
  const { id: orderId } = await orderOf(id)
  const second = await otherTill()
  const loaded = await act(orderId, 'load')
  expect(loaded.order).toMatchObject({ paidOnline: true, total: 205, isWithKitchen: false })
  // The delivery becomes a line of its own without a product, marked as a charge, so that the
  // lines add up to the 205 of the order.
  expect(loaded.order.lines).toMatchObject([
    { name: 'Burger', quantity: 2, amount: 170, productId: shop.cola, isCharge: false },
    { name: 'Delivery', amount: 35, productId: null, isCharge: true },
  ])
  const atSecond = { terminalAuth: second.identity }
  expect(await act(orderId, 'load', atSecond)).toMatchObject({ ok: false, code: 'TAKEN' })
  expect(await act(orderId, 'load', { ...atSecond, takeOver: true })).toMatchObject({ ok: true })

  // Each call makes another sale of the same order. The one kept in item can be sent twice as the
  // very same sale and is answered as a duplicate, while a fresh one from the first till is
  // refused with ORDER_SETTLED.
  const paidOnline = () => {
    const sale = newSale(shop, { payment_method: 'paid_online', total_amount: 205 })
    sale.sale_items[0]!.subtotal = 187
    sale.pos_payments = [{ id: randomUUID(), payment_method: 'paid_online', amount: 205 }]
    return { ...sale, woo_order_ids: [orderId] }
  }
  const item = paidOnline()
  expect(await second.ask('sync_sale', { item })).toMatchObject({ ok: true, warning: null })
  // The first till comes back with its copy. Sent again, the sale that counts stays as it is.
  expect(await shop.ask('sync_sale', { item: paidOnline() })).toMatchObject({
    ok: false,
    code: 'ORDER_SETTLED',
  })
  expect(await second.ask('sync_sale', { item })).toMatchObject({ ok: true, duplicate: true, warning: null })
  // Whoever has taken money for it in the meantime has sold something: it stands, and somebody looks at it.
  const inCash = { ...newSale(shop), woo_order_ids: [orderId] }
  expect(await shop.ask('sync_sale', { item: inCash })).toMatchObject({
    ok: true,
    warning: expect.stringContaining('was rung up before'),
  })
})

it('lists what nobody has rung up before any evening of orders that somebody has', async () => {
  const { id } = await web.order({ items: burgers })
  await shop.ask('sync_sale', { item: newSale(shop) })
  // Joins the branch's one sale with the numbers 1 to 200, giving 200 settled orders numbered
  // 90001 to 90200. They are dated a minute ahead, so a list cut off by date alone would fill up
  // with them and lose the open order.
  await rowsOf(
    `insert into woocommerce_orders (branch_id, store_id, wc_order_id, state, received_at, tillora_sale_id)
     select branch_id, $2, 90000 + n, 'loaded_at_pos', now() + interval '1 minute', id
     from sales, generate_series(1, 200) as n where branch_id = $1`,
    [shop.tenant.branchId, storeId],
  )
  const { orders } = await shop.ask('list_web_orders', {})
  expect(orders.map(({ wc_order_id }) => wc_order_id)).toContain(id)
})

it('has somebody look at goods that were paid online by nobody', async () => {
  const { id } = await web.order({ items: burgers, method: 'cod', isPaid: false, status: 'processing' })
  // Two cases: a sale that names no order, and one that names an order still to be paid in cash.
  // Both sales stand, each with a warning.
  for (const woo_order_ids of [[], [(await orderOf(id)).id]]) {
    const item = { ...newSale(shop, { payment_method: 'paid_online' }), woo_order_ids }
    item.pos_payments = [{ id: randomUUID(), payment_method: 'paid_online', amount: 38 }]
    expect(await shop.ask('sync_sale', { item })).toMatchObject({
      ok: true,
      warning: expect.stringContaining('paid online, and no order was'),
    })
  }
})

it('makes the sale of a paid order that is collected without a till, and of no other', async () => {
  const { id } = await web.order({
    items: [{ product_id: 77, name: 'Cola', quantity: 3, total: 100 }],
    delivery: 35,
  })
  const { id: orderId } = await orderOf(id)
  expect(await act(orderId, 'collected', { signedByName: 'Thandi' })).toMatchObject({ ok: true })
  // A repeated tap is answered like the first, and the query below still finds one sale.
  expect(await act(orderId, 'collected', { signedByName: 'Thandi' })).toMatchObject({ ok: true })
  const order = await orderOf(id)
  expect(order).toMatchObject({ state: 'completed', tillora_sale_id: expect.any(String) })
  const { orders } = await shop.ask('list_web_orders', {})
  expect(orders.find((listed) => listed.id === orderId)).toMatchObject({ signed_by_name: 'Thandi' })
  const sales = await rowsOf(
    `select total_amount::float as total, tax_amount::float as vat, payment_status as status, payment_method as method,
       (select quantity::float from branch_stock where product_id = $2) as stock
     from sales where branch_id = $1`,
    [shop.tenant.branchId, shop.cola],
  )
  // 100 for the colas and 35 for delivery make 135. VAT is contained in it at 15%: 135 × 15 / 115
  // = 17.61. Three colas leave 7 of the 10 on the shelf.
  expect(sales).toEqual([{ total: 135, vat: 17.61, status: 'completed', method: 'paid_online', stock: 7 }])
  await work()
  expect(web.orders.get(id)).toMatchObject({ status: 'completed' })

  // The next one is no second sale of the first, and who hands it out by his phone is named.
  const next = await web.order({ items: burgers })
  const { waiter } = shop.tenant.people
  // Without a till the branch has to be named, and the signed-in waiter becomes the user of the
  // sale.
  const away = { signedByName: 'Sipho', terminalAuth: null, branchId: shop.tenant.branchId }
  const phone = { client: await clientFor(backend, waiter) }
  expect(await act((await orderOf(next.id)).id, 'collected', away, phone)).toMatchObject({ ok: true })
  const { tillora_sale_id: saleId } = await orderOf(next.id)
  expect(await rowsOf('select user_id from sales where id = $1', [saleId])).toEqual([{ user_id: waiter.id }])

  const cash = await web.order({ items: burgers, method: 'cod', isPaid: false, status: 'processing' })
  expect(await act((await orderOf(cash.id)).id, 'collected', { signedByName: 'Thandi' })).toMatchObject({
    ok: false,
    error: expect.stringContaining('is not paid yet'),
  })
  const { id: dollars } = await orderOf((await web.order({ items: burgers, currency: 'USD' })).id)
  for (const action of ['load', 'collected']) {
    expect(await act(dollars, action, { signedByName: 'Thandi' })).toMatchObject({
      ok: false,
      error: expect.stringContaining('is in USD'),
    })
  }
})

it('asks the shop for orders whose notices were lost, and has it send notices again', async () => {
  const hooks = [...web.hooks.values()]
  // Disabled webhooks send nothing, so the order below is unknown here until work() asks the shop
  // for it. The same run switches the webhooks on again, which is read from these same objects.
  for (const hook of hooks) Object.assign(hook, { status: 'disabled', failures: 5 })
  const { id } = await web.order({ items: burgers })
  expect(await orderOf(id)).toBeUndefined()
  await work()
  expect(await orderOf(id)).toMatchObject({ state: 'received', total: 170 })
  expect(hooks.map(({ status }) => status)).toEqual(['active', 'active', 'active'])
})

it('tells the shop nothing more of an order that it has paid back', async () => {
  const { id } = await web.order({ items: burgers })
  await act((await orderOf(id)).id, 'ready')
  const other = await web.order({ items: burgers })
  await act((await orderOf(other.id)).id, 'ready')
  // The refund falls between marking the order ready and the run of work(), so a late
  // ready-for-pickup would overwrite it. The second order shows that the run does pass that status
  // on.
  await web.change(id, { status: 'refunded' })
  await work()
  expect([web.orders.get(id)!.status, web.orders.get(other.id)!.status]).toEqual([
    'refunded',
    'ready-for-pickup',
  ])
})

it('leaves cancelling to tills and managers, and tells the till whose order was cancelled', async () => {
  const { id } = await web.order({ items: burgers })
  const { id: orderId } = await orderOf(id)
  const cashier = { client: await clientFor(backend, shop.tenant.people.cashier) }
  // An undefined terminalAuth drops out of the JSON body. What remains is a cashier naming his
  // branch, and that is not enough to cancel.
  const fromHome = { terminalAuth: undefined, branchId: shop.tenant.branchId }
  expect(await act(orderId, 'cancel', fromHome, cashier)).toMatchObject({ status: 403 })
  await act(orderId, 'load')
  expect(await act(orderId, 'cancel', { reason: 'Sold out' })).toMatchObject({ ok: true })
  expect((await shop.ask('list_external_orders', {})).cancelledWooOrders).toEqual([orderId])
  await work()
  expect(web.orders.get(id)).toMatchObject({ status: 'cancelled' })
  // What the shop says of it afterwards changes nothing here.
  await web.change(id, { status: 'processing' })
  expect(await orderOf(id)).toMatchObject({ state: 'cancelled' })
})
