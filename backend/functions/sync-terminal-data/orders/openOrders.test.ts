/*
 * Plays several tills against a test database: requests go through the shop's `ask`, and the
 * checks read both the replies and the rows behind them. Small builders make lines, saves and
 * payments, so that a test can send the very same request again, send it late, or let two tills
 * act on different knowledge of one order. The backend is shared by the tests, while the shop and
 * its table '5' are new for each. The last suite races requests against a server backend and is
 * skipped unless `DATABASE_URL` is set.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { OrderLine } from '../../../../src/sale/openOrder'
import { type Backend, startServerBackend, startTestBackend } from '../../../testing'
import { newSale, openShop, type Shop } from '../fixtures'

let backend: Backend
/**
 * The helpers below read these two when they are called, so they act on the shop and table of the
 * test that is running.
 */
let shop: Shop
let tableId: string
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  tableId = await newTable(backend, shop, '5')
})

/**
 * The default for `on` is evaluated at each call, by when `beforeAll` has set `backend`. The last
 * suite passes its own server instead.
 */
const rowsOf = async <Row>(text: string, params: unknown[] = [], on = backend) =>
  (await on.context.db.query<Row>(text, params)).rows

const newTable = async (on: Backend, { tenant }: Shop, number: string) =>
  (
    await rowsOf<{ id: string }>(
      'insert into pos_tables (branch_id, table_number) values ($1, $2) returning id',
      [tenant.branchId, number],
      on,
    )
  )[0]!.id

/**
 * Each call draws a new key, so two lines of one product stay apart. To change a line that is
 * already on an order, a test must use the same object, or at least its key, again.
 */
const lineOf = (
  productId: string,
  name: string,
  price: number,
  more: Partial<OrderLine> = {},
): OrderLine => ({
  key: randomUUID(),
  productId,
  name,
  price,
  basePrice: price,
  quantity: 1,
  ...more,
})

/**
 * The change is in `by`; the line's own quantity stays 1. `added(burger, 2)` thus adds two
 * burgers, and adding the same line later with 1 makes three.
 */
const added = (line: OrderLine, by = 1) => ({ key: line.key, by, line })

type Save = Parameters<Shop['ask']>[1] & { id: string }
/**
 * Fields in `more` replace the defaults whole: `header: {}` takes the table out and so begins a
 * tab. The id is new at each call, so repeating a request means keeping the object and asking with
 * it twice.
 */
const request = (more: object) =>
  ({
    id: randomUUID(),
    revision: 1,
    header: { table_id: tableId },
    lines: [],
    ...more,
  }) as unknown as Save & {
    revision: number
    header: object
    lines: ReturnType<typeof added>[]
  }
/**
 * Makes a new request each time and is no use for a repeat; those tests call `ask` with a kept
 * request.
 */
const save = (more: object, at = shop) => at.ask('save_order', request(more))
const tableNow = async () =>
  (await rowsOf<{ status: string }>('select status from pos_tables where id = $1', [tableId]))[0]!.status
/**
 * Sums the kitchen's rows of the whole branch whatever their status, so a dish sent twice by
 * mistake would raise the number.
 */
const cooked = async () =>
  (
    await rowsOf<{ cooked: number }>(
      `select coalesce(sum(quantity), 0)::int as cooked from order_items join sales on sales.id = sale_id where branch_id = $1`,
      [shop.tenant.branchId],
    )
  )[0]!.cooked

/** What the kitchen's screens have of an order, by what is written on it. */
const inKitchen = async (orderId: string) =>
  (
    await rowsOf<{ text: string }>(
      `select concat_ws(' ', trim_scale(quantity), notes, status, case when is_taken_off then 'off' end) as text
       from order_items where sale_id = $1 order by notes, status, is_taken_off, quantity`,
      [orderId],
    )
  ).map(({ text }) => text)

it('joins what several tills do to a table, and cooks each dish once', async () => {
  const burger = lineOf(shop.cola, 'Burger', 95)
  // `send` names lines by key, without a quantity: here both burgers go to the kitchen, as
  // `sentQuantity: 2` shows.
  const first = request({ lines: [added(burger, 2)], send: [burger.key] })
  const { order, sent } = await shop.ask('save_order', first)
  expect(order).toMatchObject({
    sale: { total_amount: 190, table_number: '5' },
    lines: [{ quantity: 2, sentQuantity: 2 }],
  })
  expect(sent).toMatchObject([{ name: 'Burger', quantity: 2 }])
  // Same id and revision. The till gets its full answer again, including what was sent, while the
  // count of dishes below shows that nothing was added.
  const again = await shop.ask('save_order', first)
  expect(again).toMatchObject({ order: { sale: { id: order!.sale.id } }, sent: [{ quantity: 2 }] })

  const orderId = order!.sale.id
  const [coffee, cake, beer] = [
    lineOf(shop.cola, 'Coffee', 30),
    lineOf(shop.bread, 'Cake', 55),
    lineOf(shop.cola, 'Beer', 45),
  ]
  // This save names the order and the next one just the table, yet both must reach the same order.
  // The burger's key is sent once more, which must not cook it again.
  await save({ orderId, lines: [added(coffee)], send: [burger.key, coffee.key] })
  const joined = await save({ lines: [added(cake), added(beer, 2)], send: [cake.key, beer.key] })
  // 2 × 95 for burgers, 30 for coffee, 55 for cake and 2 × 45 for beer make 365.
  expect(joined.order).toMatchObject({ sale: { id: orderId, total_amount: 365 } })
  // Two burgers, one coffee, one cake and two beers.
  expect(await cooked()).toBe(6)
  expect(await tableNow()).toBe('in_kitchen')
})

/** What a till bills of the order that it has read, for `amount` in cash. */
const payment = (
  orderId: string | null,
  lines: { key: string; read: number; billed: number }[],
  amount: number,
  more: object = {},
) => {
  // The goods are put as one row of quantity 1 at the full amount, so that row, total and payment
  // agree. What is really billed stands in `open_order.lines`: `read` is the quantity the till
  // knew, `billed` the part it takes money for.
  const item = newSale(shop, { total_amount: amount, table_id: tableId, ...more })
  const [first] = item.sale_items
  return {
    ...item,
    sale_items: [{ ...first!, quantity: 1, unit_price: amount, subtotal: amount }],
    pos_payments: [{ ...item.pos_payments[0]!, amount }],
    order_items: [],
    open_sale_id: orderId,
    open_order: { request: randomUUID() as string, lines },
  }
}
/**
 * Builds a new payment at each call. A test that repeats a payment, or changes its `request`,
 * keeps the item from `payment` and sends it itself.
 */
const pay = (...given: Parameters<typeof payment>) => shop.ask('sync_sale', { item: payment(...given) })

it('bills what the paying till has read, and leaves the rest of the table open', async () => {
  const [burger, beer, cake] = [
    lineOf(shop.cola, 'Burger', 95, { kitchenNote: 'Burger' }),
    lineOf(shop.cola, 'Beer', 45, { kitchenNote: 'Beer' }),
    lineOf(shop.bread, 'Cake', 55, { kitchenNote: 'Cake' }),
  ]
  const { order } = await save({ lines: [added(burger, 2), added(beer, 2)], send: [burger.key] })
  const orderId = order!.sale.id
  // Another till adds a cake, and one more beer to the same line.
  await save({ orderId, lines: [added(beer, 1), added(cake)], send: [beer.key, cake.key] })
  // What the paying till knew before the other one's save: 2 × 95 + 2 × 45 = 280. The third beer
  // and the cake are missing here, so they must stay open.
  const read = [
    { key: burger.key, read: 2, billed: 2 },
    { key: beer.key, read: 2, billed: 2 },
  ]
  // This till still believes that its two beers have to be cooked, but the other save has sent all
  // three meanwhile. The total of 6 further down, 2 burgers, 3 beers and 1 cake, shows that they
  // are not made twice.
  const unsent = { ...newSale(shop).order_items[0]!, line: beer.key, quantity: 2 }
  const item = { ...payment(orderId, read, 280), order_items: [unsent] }
  const paid = await shop.ask('sync_sale', { item })
  expect(paid).toMatchObject({ ok: true, saleId: orderId, invoice_number: expect.stringContaining('INV-') })
  // Also when the first answer was lost.
  const leftOpen = { tableNumber: '5', goods: '1 × Beer, 1 × Cake' }
  // The repeat carries the identical item and has to report the same goods left open, not bill
  // them.
  expect([paid, await shop.ask('sync_sale', { item })]).toMatchObject([{ leftOpen }, { leftOpen }])
  expect(await tableNow()).toBe('in_kitchen')
  // One beer at 45 and one cake at 55 remain, which is the 100 expected below.
  const left = (await shop.ask('read_order', { tableId })).order!
  expect(left).toMatchObject({
    sale: { total_amount: 100 },
    lines: [
      { name: 'Beer', quantity: 1, sentQuantity: 1 },
      { name: 'Cake', quantity: 1, sentQuantity: 1 },
    ],
  })
  // The paid sale keeps its id and the rest moves to a new one, so a till that holds the old id
  // has to be led on to the new order.
  expect(left.sale.id).not.toBe(orderId)
  // The kitchen's rows are divided along with the goods: of three beers, two stay with the paid
  // sale and one follows the open order.
  expect(await inKitchen(orderId)).toEqual(['2 Beer pending', '2 Burger pending'])
  expect(await inKitchen(left.sale.id)).toEqual(['1 Beer pending', '1 Cake pending'])
  expect(await cooked()).toBe(6)

  // Whoever had the paid order on his screen goes on with what is open.
  const off = { key: cake.key, by: -1, line: null }
  // It names the paid order and no table, and still reaches the open one: 100 + 95 for a burger −
  // 55 for the cake = 140.
  const late = await save({ orderId, header: {}, lines: [added(burger), off] })
  expect(late.order).toMatchObject({ sale: { id: left.sale.id, total_amount: 140 } })
  await pay(
    left.sale.id,
    late.order!.lines.map(({ key, quantity }) => ({ key, read: quantity, billed: quantity })),
    140,
  )
  // With every remaining line billed in full, nothing is open and the table becomes free.
  expect(await tableNow()).toBe('available')
})

it('cancels in the kitchen what is taken off an order, and marks what is on the fire', async () => {
  // The note repeats the name because `inKitchen` prints notes, not product names.
  const [burger, steak, soup] = ['Burger', 'Steak', 'Soup'].map((name) =>
    lineOf(shop.cola, name, 50, { kitchenNote: name }),
  ) as [OrderLine, OrderLine, OrderLine]
  const send = [burger.key, steak.key, soup.key]
  const { order } = await save({ lines: [added(burger, 3), added(steak, 2), added(soup)], send })
  const orderId = order!.sale.id
  // The kitchen's progress is written straight into the rows: the steaks are being made, while the
  // burgers stay untouched.
  await rowsOf(`update order_items set status = 'preparing' where sale_id = $1 and notes = 'Steak'`, [
    orderId,
  ])
  // Made at one station, it waits at the next.
  await rowsOf(`update order_items set prepared_at = now() where sale_id = $1 and notes = 'Soup'`, [orderId])
  const off = (line: OrderLine) => ({ key: line.key, by: -1, line: null })
  const less = await save({ orderId, lines: [burger, steak, soup].map(off) })
  // The soup had a quantity of 1, so taking one off removes its line altogether.
  expect(less.order!.lines).toMatchObject([
    { name: 'Burger', quantity: 2, sentQuantity: 2 },
    { name: 'Steak', quantity: 1, sentQuantity: 1 },
  ])
  // A dish already begun keeps its status and is marked as taken off; the soup counts as begun
  // through `prepared_at`, though its status is still pending. The untouched burger is cancelled
  // instead.
  const rest = ['1 Soup pending off', '1 Steak preparing', '1 Steak preparing off']
  expect(await inKitchen(orderId)).toEqual(['1 Burger cancelled off', '2 Burger pending', ...rest])

  // Ordered again, it is made again. What goes as the guests pay is told too.
  await save({ orderId, lines: [added(burger)], send })
  // Three burgers were read and one is billed, so the other two were dropped at the till. They are
  // not goods left for somebody else, hence `leftOpen: null`, and the amount is 50 + 50 = 100.
  const billed = [
    { key: burger.key, read: 3, billed: 1 },
    { key: steak.key, read: 1, billed: 1 },
  ]
  expect(await pay(orderId, billed, 100)).toMatchObject({ ok: true, leftOpen: null })
  // One burger was cancelled by the earlier save and two by the payment, which leaves the one that
  // was paid.
  const burgers = [
    '1 Burger cancelled off',
    '1 Burger cancelled off',
    '1 Burger cancelled off',
    '1 Burger pending',
  ]
  expect(await inKitchen(orderId)).toEqual([...burgers, ...rest])
})

it('knows a request again, however often and late it comes', async () => {
  const cola = lineOf(shop.cola, 'Cola', 10)
  const first = request({ lines: [added(cola, 2)], send: [cola.key] })
  const { order } = await shop.ask('save_order', first)
  // The till heard nothing, took one off and added a loaf.
  const loaf = lineOf(shop.bread, 'Bread', 18)
  // The id stays and the revision rises. Its changes count from what the till last heard, so they
  // replace those of revision 1 and are not added to them: one cola, not three.
  const next = { ...first, revision: 2, lines: [added(cola, 1), added(loaf, 1)], send: [cola.key, loaf.key] }
  const saved = await shop.ask('save_order', next)
  // The order comes to 10 + 18 = 28. `sent` still tells of two colas, since two went to the
  // kitchen and the till never got that answer.
  expect(saved).toMatchObject({
    order: { sale: { id: order!.sale.id, total_amount: 28 } },
    sent: [
      { name: 'Cola', quantity: 2 },
      { name: 'Bread', quantity: 1 },
    ],
  })
  // Revision 1 arriving after revision 2 must change nothing; otherwise the total would no longer
  // be 28.
  await shop.ask('save_order', first)
  expect((await shop.ask('read_order', { tableId })).order!.sale.total_amount).toBe(28)

  // Paid before the till had heard of any of it: the order is the one that its request has begun.
  const unheard = request({ lines: [added(lineOf(shop.cola, 'Cola', 10), 3)], header: {} })
  const tab = (await shop.ask('save_order', unheard)).order!
  // The till knows no order id and has read nothing, so `read` is 0 and the id is null. The
  // request's id, set on the next line, is what leads the payment to the tab.
  const item = payment(null, [{ key: unheard.lines[0]!.key, read: 0, billed: 3 }], 30, { table_id: null })
  item.open_order.request = unheard.id
  expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true, saleId: tab.sale.id })
  // The payment has named this request, so a later revision of it opens no new order, even with a
  // line under another key. The list holds the table's order alone.
  await shop.ask('save_order', { ...unheard, revision: 2, lines: [added(lineOf(shop.cola, 'Cola', 10))] })
  const { orders } = await shop.ask('list_open_orders', {})
  expect(orders.map(({ id }) => id)).toEqual([order!.sale.id])
})

it('takes money for a line once, also when its request has gone on with the next order', async () => {
  const cola = lineOf(shop.cola, 'Cola', 10)
  const first = request({ lines: [added(cola)] })
  const orderId = (await shop.ask('save_order', first)).order!.sale.id
  const unsent = { ...newSale(shop).order_items[0]!, line: cola.key, quantity: 1 }
  // This payment comes from another till: it names the order but has a request id of its own, so
  // the first till's request is not finished by it.
  const item = { ...payment(orderId, [{ key: cola.key, read: 1, billed: 1 }], 10), order_items: [unsent] }
  expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true, unsent: { [cola.key]: 1 } })

  // The till that rang it up has heard of none of this, and adds a loaf before it takes the money.
  const loaf = lineOf(shop.bread, 'Bread', 18)
  // The cola in this revision is the one just paid for, so it is not put on again; the new order
  // has the loaf alone, at 18.
  const { order } = await shop.ask('save_order', { ...first, revision: 2, lines: [added(cola), added(loaf)] })
  expect(order).toMatchObject({ sale: { total_amount: 18 }, lines: [{ name: 'Bread' }] })
  // The first till bills 10 + 18 = 28, with the cola in it. Accepting that would take money for
  // the cola twice, so the whole payment is refused.
  const lines = [cola, loaf].map(({ key }) => ({ key, read: 0, billed: 1 }))
  const again = payment(null, lines, 28)
  again.open_order.request = first.id
  expect(await shop.ask('sync_sale', { item: again })).toMatchObject({ code: 'ORDER_SETTLED' })
})

it('takes off a closed table what its till was paid for, having heard of nothing', async () => {
  const [cola, loaf] = [lineOf(shop.cola, 'Cola', 10), lineOf(shop.bread, 'Bread', 18)]
  const first = request({ lines: [added(cola, 2)] })
  const closedId = (await shop.ask('save_order', first)).order!.sale.id
  // Another till adds to it, and closes the table.
  await save({ orderId: closedId, lines: [added(cola), added(lineOf(shop.bread, 'Cake', 55))] })
  // Voided directly in the database; until now the order held three colas and a cake, 3 × 10 + 55
  // = 85.
  await rowsOf(`update sales set payment_status = 'voided' where id = $1`, [closedId])

  // The table's order is closed, so this revision begins another with everything the till has rung
  // up: 2 × 10 + 18 = 38.
  const next = { ...first, revision: 2, lines: [added(cola, 2), added(loaf)] }
  const openId = (await shop.ask('save_order', next)).order!.sale.id
  const lines = [
    { key: cola.key, read: 0, billed: 2 },
    { key: loaf.key, read: 0, billed: 1 },
  ]
  const item = payment(null, lines, 38)
  item.open_order.request = first.id
  expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true, saleId: openId })
  // The two colas now paid for on the new order have left the voided one: 85 − 20 = 65. Left on
  // both, they would count as paid and as voided.
  expect(await rowsOf('select total_amount as voided from sales where id = $1', [closedId])).toEqual([
    { voided: 65 },
  ])
})

it('comes to the same without VAT where none may be charged', async () => {
  await rowsOf('update customers set is_vat_registered = false where id = $1', [shop.tenant.id])
  const { order } = await save({ lines: [added(lineOf(shop.cola, 'Cola', 115), 1)] })
  // The price the guest pays stays 115; without registration no part of it is tax.
  expect(order!.sale).toMatchObject({ total_amount: 115, tax_amount: 0 })
})

it('keeps the whole line, and takes a combo off with its parts', async () => {
  const [comboId] = await rowsOf<{ id: string }>(
    'insert into combos (tenant_id, name) values ($1, $2) returning id',
    [shop.tenant.id, 'Lunch'],
  )
  // A combo is its own product here, with the combo's id in both places, and its parts are listed
  // as selections.
  const lunch = lineOf(comboId!.id, 'Lunch', 65, {
    comboId: comboId!.id,
    comboSelections: [
      { productId: shop.cola, productName: 'Cola' },
      { productId: shop.bread, productName: 'Bread' },
    ],
  })
  // One pack stands for six pieces in stock, and its `zero` type keeps it out of the tax below.
  const pack = lineOf(shop.cola, 'Cola 6-pack', 60, {
    stockMultiplier: 6,
    vatType: 'zero',
    removedIngredients: ['nuts'],
    specialNote: 'cold',
    kitchenNote: 'NO nuts\ncold',
    modifiers: [{ name: 'Ice', price: 0 }],
  })
  const { order } = await save({ lines: [added(lunch, 2), added(pack, 2)], send: [pack.key] })
  // The kitchen's note does not come back with the line; it is found in the kitchen's row, as the
  // next query checks.
  const { kitchenNote, ...known } = pack
  expect(order!.lines).toEqual([
    { ...lunch, quantity: 2, sentQuantity: 0 },
    { ...known, quantity: 2, sentQuantity: 2 },
  ])
  // 2 × 65 + 2 × 60 = 250. Tax is contained in the price of the lunches alone: 130 × 15 / 115 =
  // 16.96.
  expect(order!.sale).toMatchObject({ total_amount: 250, tax_amount: 16.96 })
  expect(
    await rowsOf('select quantity, notes from order_items where sale_id = $1', [order!.sale.id]),
  ).toEqual([{ quantity: 2, notes: kitchenNote }])
  const items = () =>
    rowsOf(
      `select product_name as name, quantity, subtotal from sale_items where sale_id = $1 order by created_at`,
      [order!.sale.id],
    )
  const packs = { name: 'Cola 6-pack', quantity: 12, subtotal: 120 }
  // The parts have rows of their own at a subtotal of 0, so the lunch is not charged twice. The
  // packs are stored in pieces, 2 × 6 = 12, with the subtotal still 120.
  expect(await items()).toEqual([
    { name: 'Lunch', quantity: 2, subtotal: 130 },
    { name: 'Cola', quantity: 2, subtotal: 0 },
    { name: 'Bread', quantity: 2, subtotal: 0 },
    packs,
  ])
  // One change by the combo's key has to remove three rows: the lunch and both its parts.
  await save({ orderId: order!.sale.id, lines: [{ key: lunch.key, by: -2, line: null }] })
  expect(await items()).toEqual([packs])
})

it('counts a table where and when it was paid, also when it was voided meanwhile', async () => {
  // Dates the order back, so that the checks can tell the day of payment from the day it was
  // begun.
  const ordered = async () => {
    const { order } = await save({ lines: [added(lineOf(shop.cola, 'Cola', 10), 2)] })
    await rowsOf(
      `update sales set created_at = now() - interval '2 days', trading_date = '2026-01-01' where id = $1`,
      [order!.sale.id],
    )
    return { id: order!.sale.id, lines: order!.lines.map(({ key }) => ({ key, read: 2, billed: 2 })) }
  }
  const waited = { offline_sync_status: 'retrying', order_number: 'OFF-7' }
  const first = await ordered()
  // The day end was quicker, and the next guests sit there when the sale arrives.
  await rowsOf(`update sales set payment_status = 'voided' where id = $1`, [first.id])
  // Frees the table by hand, since changing the sale's status directly does not touch it.
  await rowsOf(
    `update pos_tables set status = 'available', seated_at = null, occupied_at = null where id = $1`,
    [tableId],
  )
  const created_at = new Date().toISOString()
  await shop.ask('seat_table', { requestId: randomUUID(), tableId, status: 'available', guests: 2 })
  // A voided order can still take a payment that was delayed, and keeps its id.
  expect(await pay(first.id, first.lines, 20, { ...waited, created_at })).toMatchObject({
    ok: true,
    saleId: first.id,
  })
  // The late payment must not free the table under the guests who have sat down since.
  expect(await tableNow()).toBe('seated')
  // Trading day and time follow the payment's `created_at`, not the order's old dates, and the
  // till's own number survives as a note.
  expect(
    await rowsOf(
      `select payment_status, trading_date = internal.day_of($2) as today, created_at = $2 as now, notes from sales where id = $1`,
      [first.id, created_at],
    ),
  ).toEqual([{ payment_status: 'completed', today: true, now: true, notes: 'Offline ref: OFF-7' }])

  const voided = await ordered()
  await rowsOf(`update sales set payment_status = 'voided' where id = $1`, [voided.id])
  // The status alone did not stop the payment above; a row in `voids` does.
  await rowsOf('insert into voids (branch_id, sale_id) values ($1, $2)', [shop.tenant.branchId, voided.id])
  // Refused for different reasons: the first has been paid already, the second has its row in
  // `voids`.
  for (const { id, lines } of [first, voided]) {
    expect(await pay(id, lines, 20, waited)).toMatchObject({ ok: false, code: 'ORDER_SETTLED' })
  }
})

it('changes a table only as the waiter saw it, and with all of its orders', async () => {
  const other = await newTable(backend, shop, '6')
  const seat = { requestId: randomUUID(), tableId, status: 'available', guests: 3 }
  expect(await shop.ask('seat_table', seat)).toMatchObject({ ok: true })
  expect(await shop.ask('seat_table', seat)).toMatchObject({ ok: true })
  // The same wish under a new id is no repeat, so its status is compared, and the table is no
  // longer available.
  expect(await shop.ask('seat_table', { ...seat, requestId: randomUUID() })).toMatchObject({
    code: 'CHANGED',
  })
  const { order } = await save({ lines: [added(lineOf(shop.cola, 'Cola', 10))] })

  const move = { requestId: randomUUID(), tableId, toTableId: other, status: 'ordered' }
  // The second round finds the old table already free and would fail on its status, were it not
  // known as a repeat first.
  for (const _ of [1, 2]) expect(await shop.ask('move_table', move)).toMatchObject({ ok: true })
  const { tables } = await shop.ask('read_floor', {})
  expect(tables).toMatchObject([
    { table_number: '5', status: 'available', guest_count: 0, seated_at: null, orders: [] },
    {
      table_number: '6',
      status: 'ordered',
      guest_count: 3,
      orders: [{ id: order!.sale.id, total_amount: 10 }],
    },
  ])
  // A till that still has it on the old table adds to the same order.
  await save({ orderId: order!.sale.id, lines: [added(lineOf(shop.bread, 'Bread', 18))] })
  // The save's header still names table 5, but the order is a known one, so it stays at table 6.
  expect(await tableNow()).toBe('available')

  // One id serves all three attempts. A refused one must not count as done, or the manager's would
  // be answered as a repeat with `voided: 0`.
  const close = { requestId: randomUUID(), tableId: other, status: 'ordered' }
  expect(await shop.ask('close_table', close)).toMatchObject({ code: 'APPROVAL_NEEDED' })
  const { cashier, branch_manager } = shop.tenant.people
  expect(await shop.ask('close_table', { ...close, allowed: { staffId: cashier.id } })).toMatchObject({
    code: 'APPROVAL_NEEDED',
  })
  expect(await shop.ask('close_table', { ...close, allowed: { staffId: branch_manager.id } })).toMatchObject({
    voided: 1,
  })
  expect((await shop.ask('list_open_orders', {})).orders).toEqual([])

  const tab = (await save({ header: {}, lines: [added(lineOf(shop.cola, 'Cola', 10))] })).order!
  const remove = { orderId: tab.sale.id, allowed: { staffId: branch_manager.id } }
  // The second round finds no such sale and answers as if it had deleted it; the audit log below
  // still has a single entry for it.
  for (const _ of [1, 2]) expect(await shop.ask('delete_order', remove)).toMatchObject({ ok: true })
  const noted = await rowsOf<{ action_type: string }>(
    `select action_type from audit_logs where branch_id = $1 order by created_at`,
    [shop.tenant.branchId],
  )
  expect(noted.map(({ action_type }) => action_type)).toEqual(['table_force_closed', 'open_order_deleted'])
})

it('seats nobody for a tab that another till was paid for', async () => {
  const { lines, sale } = (await save({ header: {}, lines: [added(lineOf(shop.cola, 'Cola', 10))] })).order!
  // A tab has no table to compare, so the status is left empty.
  const toTab = { requestId: randomUUID(), orderId: sale.id, toTableId: tableId, status: '' }
  const read = lines.map(({ key }) => ({ key, read: 1, billed: 1 }))
  expect(await pay(sale.id, read, 10)).toMatchObject({ ok: true })
  // The paid sale is no longer pending, so no row is changed and the refusal comes before the
  // table is touched.
  expect(await shop.ask('move_table', toTab)).toMatchObject({ ok: false, code: 'ORDER_SETTLED' })
  expect(await tableNow()).toBe('available')
})

describe.runIf(process.env.DATABASE_URL)('tills at the same moment', () => {
  let server: Backend
  beforeAll(async () => {
    server = await startServerBackend()
  })
  afterAll(() => server.close())

  it('open one order for a table, and lose nothing while it is paid', async () => {
    const busy = await openShop(server)
    // Each round has a table of its own, so the sums below count one round's sales and dishes.
    for (let round = 0; round < 10; round++) {
      const table_id = await newTable(server, busy, String(round))
      // Three lines are saved at once to begin the order; the other three are saved while the
      // first three are paid.
      const rung = Array.from({ length: 6 }, () => lineOf(busy.cola, 'Cola', 10))
      const ring = (line: OrderLine) =>
        save({ header: { table_id }, lines: [added(line)], send: [line.key] }, busy)
      const [first, ...others] = await Promise.all(rung.slice(0, 3).map(ring))
      const orderId = first!.order!.sale.id
      // None of the saves knew an order id, and still they must share one order.
      for (const { order } of others) expect(order!.sale.id).toBe(orderId)
      const read = (await busy.ask('read_order', { orderId })).order!.lines
      // Fixed before the race begins, so the bill covers exactly the first three colas whatever
      // arrives meanwhile.
      const bill = { request: randomUUID(), lines: read.map(({ key }) => ({ key, read: 1, billed: 1 })) }
      const item = {
        ...newSale(busy, { total_amount: 30, table_id }),
        open_sale_id: orderId,
        open_order: bill,
        order_items: [],
      }
      const replies = await Promise.all([...rung.slice(3).map(ring), busy.ask('sync_sale', { item })])
      expect(replies.filter(({ ok }) => !ok)).toEqual([])
      const [found] = await rowsOf(
        `select (select sum(total_amount) from sales where table_id = $1 and payment_status = 'completed') as paid,
           (select sum(total_amount) from sales where table_id = $1 and payment_status = 'pending') as open,
           (select count(*) from sales where table_id = $1) as orders,
           (select sum(quantity) from order_items join sales on sales.id = sale_id where table_id = $1) as cooked,
           status from pos_tables where id = $1`,
        [table_id],
        server,
      )
      // Whichever request gets in first, three colas are paid and three open, in two sales, and
      // six were cooked.
      expect(found).toMatchObject({ paid: 30, open: 30, orders: 2, cooked: 6, status: 'in_kitchen' })
    }
  })
})
