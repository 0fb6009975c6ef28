/*
 * Plays a till that handles orders placed elsewhere: it writes them straight into the tables,
 * moves them on through external-order-action and reads back the sale, kitchen and stock rows that
 * result. The backend is shared by the whole file, but a new shop is opened before each test, so
 * stock and audit entries start afresh and the same order number can be used again. A test usually
 * makes an order, acts on it as the shop's till and compares the joined state of order and sale.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, clientFor, startTestBackend } from '../../testing'
import { openShop, type Shop } from '../sync-terminal-data/fixtures'

let backend: Backend
let shop: Shop
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
})

const rowsOf = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

interface Item {
  name?: string
  sku?: string
  quantity?: number
  line_total?: number
}

/**
 * Without a total, the till charges the sum of the lines. The modifier on each line is carried
 * over at price 0, so it doesn't change what is paid.
 */
async function order(payment_state: string, items: Item[], total?: number): Promise<string> {
  const id = randomUUID()
  await rowsOf(
    `insert into external_orders (id, customer_id, branch_id, order_number, source, payment_state, total, fulfilment_type)
     values ($1, $2, $3, 'APP-1', 'customer_app', $4, $5, 'delivery')`,
    [id, shop.tenant.id, shop.tenant.branchId, payment_state, total],
  )
  for (const { name, sku, quantity = 1, line_total = 10 } of items) {
    await rowsOf(
      `insert into external_order_items (external_order_id, name, sku, quantity, line_total, modifiers)
       values ($1, $2, $3, $4, $5, '["Ice"]')`,
      [id, name, sku, quantity, line_total],
    )
  }
  return id
}

/**
 * Each call counts as a new request unless "more" brings its own requestId, which wins because it
 * is spread last. A refusal comes back as data with ok false and a code; a failed HTTP status
 * comes back as the status alone.
 */
async function act(orderId: string, action: string, more: object = {}) {
  const body = { orderId, action, requestId: randomUUID(), terminalAuth: shop.identity, ...more }
  const { data, error } = await shop.client.functions.invoke('external-order-action', { body })
  return error ? { status: error.context.status } : data
}

/**
 * The left join keeps an order that has no sale yet: its own state is still shown, with null for
 * the columns of the sale.
 */
const saleOf = async (orderId: string) =>
  (
    await rowsOf<object>(
      `select s.order_number, s.payment_status, s.payment_method, s.total_amount, s.order_status, e.state, e.payment_state,
         sale_handoff_status as handoff,
         (select coalesce(sum(quantity), 0)::int from order_items where sale_id = s.id) as cooked,
         (select quantity from branch_stock where product_id = $2) as stock
       from external_orders e left join sales s on s.id = tillora_sale_id where e.id = $1`,
      [orderId, shop.cola],
    )
  )[0]

it('puts an order on the till once, with its own prices and what it costs to bring', async () => {
  // Found by its code, as no product has this name. Three for 100 stay 100 because the unit price
  // isn't rounded, and the 20 missing to 120 become a delivery line. That line isn't sent to the
  // kitchen, so 3 are cooked and not 4.
  const id = await order(
    'unpaid',
    [{ name: 'Something cold', sku: 'Cola', quantity: 3, line_total: 100 }],
    120,
  )
  const requestId = randomUUID()
  const first = await act(id, 'accept', { requestId })
  expect(first).toMatchObject({ ok: true, saleId: expect.any(String) })
  // The same requestId gets the first answer again, whereas a new one finds the order accepted
  // already and is refused.
  expect(await act(id, 'accept', { requestId })).toEqual(first)
  expect(await act(id, 'accept')).toMatchObject({ ok: false, code: 'CHANGED' })
  const open = {
    order_number: 'APP-1',
    payment_status: 'pending',
    total_amount: 120,
    cooked: 3,
    stock: 10,
    handoff: 'linked',
  }
  expect(await saleOf(id)).toMatchObject(open)
  expect((await shop.ask('list_external_orders', {})).orders).toMatchObject([
    { id, state: 'accepted', items: [{}] },
  ])

  // An order has to be ready before it can be collected, and this one is only accepted.
  expect(await act(id, 'collected')).toMatchObject({ ok: false, code: 'CHANGED' })
  await act(id, 'ready')
  expect(await saleOf(id)).toMatchObject({ state: 'ready' })
})

it('completes what was paid elsewhere: no drawer has that money, and nobody is asked for it again', async () => {
  // Found by its name, with case and outer spaces ignored. The lines come to 40 and the customer
  // paid 35, so the sale carries a discount of 5. Being completed, it also takes 2 from the stock
  // of 10, which the open tab above did not.
  const id = await order('paid', [{ name: 'cola ', quantity: 2, line_total: 40 }], 35)
  expect(await act(id, 'accept')).toMatchObject({ ok: true })
  expect(await saleOf(id)).toMatchObject({
    payment_status: 'completed',
    payment_method: 'paid_online',
    order_status: 'completed',
    total_amount: 35,
    cooked: 2,
    stock: 8,
  })
  expect(await rowsOf('select from security_audit_log where branch_id = $1', [shop.tenant.branchId])).toEqual(
    [],
  )
})

it('leaves an order alone that it can’t match, and takes it once that was mended', async () => {
  // A second product called Cola makes the name ambiguous, and the item has no code to decide by,
  // so nothing matches.
  await rowsOf(`insert into products (customer_id, name, sku) values ($1, 'Cola', 'C2')`, [shop.tenant.id])
  const id = await order('unpaid', [{ name: 'Cola' }])
  // A till that got no answer asks under the same id again.
  const requestId = randomUUID()
  expect(await act(id, 'accept', { requestId })).toMatchObject({
    ok: false,
    code: 'BLOCKED',
    error: expect.stringMatching(/Cola/),
  })
  // The blocked mark outlives the refusal because acceptOrder calls keep() before it throws.
  expect(await saleOf(id)).toMatchObject({ state: 'pending', handoff: 'blocked' })
  await rowsOf(`update products set is_active = false where customer_id = $1 and sku = 'C2'`, [
    shop.tenant.id,
  ])
  // One Cola is on sale again. The repeated id doesn't bring back the refusal, since a pending
  // order is tried anew.
  expect(await act(id, 'accept', { requestId })).toMatchObject({ ok: true, saleId: expect.any(String) })
})

it('takes an order away only with the word of who may void, and never a paid one', async () => {
  const [declined, voided, paid] = [
    await order('unpaid', [{ name: 'Cola' }]),
    await order('unpaid', [{ name: 'Cola' }]),
    await order('paid', [{ name: 'Cola' }]),
  ]
  await act(voided, 'accept')
  await act(paid, 'accept')
  // Both actions check the state of the order first and the person second, and change nothing
  // until both are passed. That is why the same two orders can be used for each refusal and then
  // for the manager.
  const { branch_manager: manager, customer_admin: owner, cashier } = shop.tenant.people
  // The owner may, but he isn't the one who stands there.
  for (const staffId of [cashier.id, owner.id, undefined]) {
    const allowed = { staffId }
    expect(await act(declined, 'decline', { allowed })).toMatchObject({ code: 'APPROVAL_NEEDED' })
    expect(await act(voided, 'cancel_void', { allowed })).toMatchObject({ code: 'APPROVAL_NEEDED' })
  }
  const allowed = { staffId: manager.id }
  expect(await act(declined, 'decline', { allowed, reason: 'closed' })).toMatchObject({ ok: true })
  expect(await act(voided, 'cancel_void', { allowed, reason: 'sold out' })).toMatchObject({ ok: true })
  expect(await saleOf(voided)).toMatchObject({ state: 'cancelled', payment_status: 'voided' })
  // The manager's word is enough, but the sale was completed on acceptance, and only an unpaid tab
  // can be voided here.
  expect(await act(paid, 'cancel_void', { allowed })).toMatchObject({ code: 'ORDER_SETTLED' })
  // Sorted by the reason itself, so the order of the two entries doesn't depend on when they were
  // written. The refused attempts have left none.
  const reasons = await rowsOf<{ reason: string }>(
    `select new_data ->> 'reason' as reason from audit_logs where branch_id = $1 and action_type like 'external_%' order by 1`,
    [shop.tenant.branchId],
  )
  expect(reasons.map(({ reason }) => reason)).toEqual(['closed', 'sold out'])

  const stranger = await clientFor(backend)
  // Neither signed in nor with a till's identity, so the call fails with a status instead of a
  // refusal in the data.
  const { error } = await stranger.functions.invoke('external-order-action', {
    body: { orderId: paid, action: 'ready' },
  })
  expect(error.context.status).toBe(401)
})

it('is waited for no more once its money has gone back', async () => {
  const staffId = shop.tenant.people.branch_manager.id
  // Three paid orders for three ways back: one sale is voided, one refunded before the goods were
  // fetched, one refunded after.
  const [voided, refunded, fetched] = await Promise.all(
    [0, 1, 2].map(() => order('paid', [{ name: 'Cola' }])),
  )
  const sales = []
  for (const id of [voided!, refunded!, fetched!]) sales.push((await act(id, 'accept')).saleId)
  for (const action of ['ready', 'collected']) await act(fetched!, action)

  const reason = 'sold out'
  await shop.ask('void_sale', { saleId: sales[0], reason, allowed: { staffId } })
  for (const originalSaleId of sales.slice(1)) {
    const body = {
      ...{ refundId: randomUUID(), originalSaleId, fullSaleRefund: true, lines: [], tender: 'cash', reason },
      ...{ activeWaiterId: staffId, branchId: shop.tenant.branchId, terminalAuth: shop.identity },
    }
    const { data } = await shop.client.functions.invoke('process-pos-refund', { body })
    expect(data).toMatchObject({ ok: true })
  }
  expect(await saleOf(voided!)).toMatchObject({ state: 'cancelled', payment_state: 'refunded' })
  expect(await saleOf(refunded!)).toMatchObject({ state: 'cancelled', payment_state: 'refunded' })
  // Goods that were handed over stay collected; only the payment changes. The two others are
  // cancelled, so none of the three is left on the till's list.
  expect(await saleOf(fetched!)).toMatchObject({ state: 'collected', payment_state: 'refunded' })
  expect((await shop.ask('list_external_orders', {})).orders).toEqual([])
})

it('can still be cancelled when its tab was emptied at a till', async () => {
  const id = await order('unpaid', [{ name: 'Cola' }])
  const { saleId } = await act(id, 'accept')
  const { lines } = (await shop.ask('read_order', { orderId: saleId })).order!
  // Takes the full quantity off each line. That voids the sale but leaves the order accepted, so
  // it still has to be cancelled.
  await shop.ask('save_order', {
    ...{ id: randomUUID(), revision: 1, orderId: saleId, header: {} },
    lines: lines.map(({ key, quantity }) => ({ key, by: -quantity, line: null })),
  })
  expect(await saleOf(id)).toMatchObject({ state: 'accepted', payment_status: 'voided' })
  const allowed = { staffId: shop.tenant.people.branch_manager.id }
  // cancelAndVoid finds the sale void already and skips both the audit note and the update of the
  // sale. It still asks for somebody who may void, then cancels the order.
  expect(await act(id, 'cancel_void', { allowed, reason: 'sold out' })).toMatchObject({ ok: true })
  expect(await saleOf(id)).toMatchObject({ state: 'cancelled' })
})

it('names the member who ordered, also where the sale has lost him', async () => {
  const id = await order('unpaid', [{ name: 'Cola' }])
  await rowsOf(
    `with member as (insert into patrons (customer_id, name, phone_number) values ($2, 'Zinhle', '0821234567') returning id)
     update external_orders set patron_id = (select id from member) where id = $1`,
    [id, shop.tenant.id],
  )
  const { saleId } = await act(id, 'accept')
  // Only the sale loses its patron here. The order keeps its patron_id, and that is where the
  // member can still be found.
  await rowsOf('update sales set patron_id = null where id = $1', [saleId])
  expect((await shop.ask('read_order', { orderId: saleId })).order).toMatchObject({
    patron: null,
    member: { name: 'Zinhle' },
  })
})
