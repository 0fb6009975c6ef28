/*
 * Follows goods through deliveries, sales, refunds, counts by hand and transfers, and checks that
 * quantities, average costs and ledger balances move together. Each test opens a shop with a book
 * and empty shelves, then trades mostly in one product through `deliver` and `sellCola`. `shelf`
 * and `balance` read the two sides back. After every test the balance of account 1310 is compared
 * with the value of the stock on hand, so a test can fail there even when its own expectations
 * hold.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { newSale, openShop, type Shop } from '../functions/sync-terminal-data/fixtures'
import { type Backend, startTestBackend } from '../testing'
import { insert as insertInto, openBook } from './openSchema'

let backend: Backend
let shop: Shop
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

// The book is opened for the shop's branch before any goods move, so that the movements have
// accounts to land in. Stock that the shop came with is then removed, and the quantities in the
// tests start from nothing.
beforeEach(async () => {
  shop = await openShop(backend)
  await openBook(backend.context.db, shop.tenant.id, shop.tenant.branchId)
  await query('delete from branch_stock where branch_id = $1', shop.tenant.branchId)
})

/**
 * Finds the account through the book of the shop's branch. The cast to float gives a number to
 * compare, and the account must exist or the read fails.
 */
const balance = async (code: string) =>
  (
    await query<{ balance: number }>(
      `select balance::float from accounts join branches using (book_id) where branches.id = $1 and account_code = $2`,
      shop.tenant.branchId,
      code,
    )
  )[0]!.balance

// Whatever has moved, the books hold the goods on hand at what they have cost.
afterEach(async () => {
  // An empty shelf has no rows to add up, so the sum falls back to 0. The stock of the shop's own
  // branch is what counts here, not that of a depot.
  const { rows } = await backend.context.db.query<{ worth: number }>(
    'select coalesce(sum(quantity * average_cost), 0)::float as worth from branch_stock where branch_id = $1',
    [shop.tenant.branchId],
  )
  // One decimal place leaves room for averages that do not divide evenly.
  expect(await balance('1310')).toBeCloseTo(rows[0]!.worth, 1)
})

/**
 * `quantity` is what was charged for. Fields in `header` and `line` are added to the two rows or
 * replace their usual values.
 */
interface Delivery {
  quantity: number
  cost: number
  header?: Record<string, unknown>
  line?: Record<string, unknown>
}

/**
 * Writes the delivery but does not receive it; stock and books move when the returned `receive` is
 * called. That split lets a test receive the same delivery twice, or be refused and try again.
 */
async function deliver({ quantity, cost, header, line }: Delivery) {
  const { id: tenant_id, branchId: branch_id, people } = shop.tenant
  const id = await insert('grv_headers', { tenant_id, branch_id, ...header })
  const lineId = await insert('grv_lines', {
    grv_id: id,
    product_id: shop.cola,
    quantity_received: quantity,
    unit_cost: cost,
    ...line,
  })
  // Each captured entry, such as serials or a batch, gets the id of the one line. `isAnother`
  // insists that a delivery which looks like an earlier one is really a second one.
  const receive = async (captured: object[] = [], isAnother = false, person = people.branch_manager.id) =>
    (
      await query<{ reply: Record<string, unknown> }>(
        'select internal.receive_goods($1, $2, $3, $4) as reply',
        id,
        JSON.stringify(captured.map((entry) => ({ lineId, ...entry }))),
        person,
        isAnother,
      )
    )[0]!.reply
  return { id, receive }
}

/**
 * Gives undefined when the product has no stock row at the branch, which is why callers read it
 * with `?.`.
 */
const shelf = async () =>
  (
    await query<{ quantity: number; cost: number }>(
      `select quantity::float, round(average_cost, 4)::float as cost from branch_stock where product_id = $1 and branch_id = $2`,
      shop.cola,
      shop.tenant.branchId,
    )
  )[0]
/**
 * Sells through the terminal's own sync, changing nothing but the quantity of the first item, and
 * returns the sale's id for a later refund or void.
 */
const sellCola = async (quantity: number) => {
  const item = newSale(shop)
  item.sale_items = [{ ...item.sale_items[0]!, quantity }]
  return (await shop.ask('sync_sale', { item })).saleId
}

it('spreads discounts, freight and free goods over what came in, and a void takes all of it back', async () => {
  // Ten at 12 is 120, less 10 percent is 108, less 8 is 100, and the freight brings it back to
  // 120. Spread over the 12 units that came in, two of them free, that is 10 each.
  const delivery = await deliver({
    quantity: 10,
    cost: 12,
    header: { freight_amount: 20 },
    line: { free_qty: 2, discount_percent: 10, trade_disc: 8 },
  })
  expect(await delivery.receive()).toEqual({ received: true })
  // A second call reports that the delivery was already received. The figures below are read after
  // both calls, so they would show it if the goods had been added twice.
  expect(await delivery.receive()).toMatchObject({ received: false, isOwn: true })
  expect([await shelf(), await balance('1310'), await balance('2400')]).toEqual([
    { quantity: 12, cost: 10 },
    120,
    120,
  ])
  const lastCost = () => query('select cost_excl::float from products where id = $1', shop.cola)
  const slip = await deliver({ quantity: 1, cost: 1000 })
  await slip.receive()
  expect(await lastCost()).toEqual([{ cost_excl: 1000 }])
  // Cancelling the slip puts the last cost back to that of the delivery before it, 10.
  await query(`update grv_headers set status = 'cancelled' where id = $1`, slip.id)
  expect(await lastCost()).toEqual([{ cost_excl: 10 }])
  // A cost that is wrong on purpose. Cancelling the first delivery must take out the 120 that it
  // brought in; using the product's present cost would leave the accounts away from zero.
  await query('update products set cost_excl = 99 where id = $1', shop.cola)
  await query(`update grv_headers set status = 'cancelled' where id = $1`, delivery.id)
  expect([(await shelf())?.quantity, await balance('1310'), await balance('2400')]).toEqual([0, 0, 0])
})

it('sells at the average cost, and gives it back with a refund and a void', async () => {
  // Ten at 10 and ten at 14 make 20 units worth 240, an average of 12. Selling five moves 60 to
  // 5100 and leaves 180.
  for (const cost of [10, 14]) await (await deliver({ quantity: 10, cost })).receive()
  const first = await sellCola(5)
  expect([await shelf(), await balance('1310'), await balance('5100')]).toEqual([
    { quantity: 15, cost: 12 },
    180,
    60,
  ])
  // Moves the average on before anything is returned: 180 and 300 over 30 units is 16. The returns
  // below have to use the 12 at which the goods were sold.
  await (await deliver({ quantity: 15, cost: 20 })).receive()
  const header = { branch_id: shop.tenant.branchId, original_sale_id: first, status: 'processed' }
  const refund = await insert('refunds', header)
  // The refund is already processed when its line comes in, so the line itself must bring the
  // goods back. Two at 12 take 5100 from 60 to 36.
  await insert('refund_lines', { refund_id: refund, product_id: shop.cola, quantity: 2 })
  expect(await balance('5100')).toBe(36)
  // The void returns the three units that the refund had not. The shelf goes from 32 to 35 and
  // 5100 from 36 to 0; returning all five would count two of them twice.
  await query(`update sales set payment_status = 'voided' where id = $1`, first)
  expect([(await shelf())?.quantity, await balance('5100')]).toEqual([35, 0])
})

it('corrects the cost of what was sold before it was delivered', async () => {
  await (await deliver({ quantity: 5, cost: 10 })).receive()
  // Sells five more than there are. The missing ones are costed at the known average of 10, so the
  // shelf stands at -5 and 5100 at 100.
  await sellCola(10)
  expect([await shelf(), await balance('5100')]).toEqual([{ quantity: -5, cost: 10 }, 100])
  // Five of these ten fill the gap and turn out to have cost 14 instead of 10, which adds 20 to
  // 5100. The other five stay on the shelf at 14, and 120 plus 70 is the 190 paid for both
  // deliveries.
  await (await deliver({ quantity: 10, cost: 14 })).receive()
  expect([await shelf(), await balance('5100')]).toEqual([{ quantity: 5, cost: 14 }, 120])
})

it('takes what lay on the shelves from the start for the owner’s money, and the rest that is set by hand for losses', async () => {
  const { branchId: branch_id } = shop.tenant
  await insert('branch_stock', { branch_id, product_id: shop.cola, quantity: 10 })
  // Without a known cost the ten units are worth nothing in the books yet.
  expect(await balance('1310')).toBe(0)
  // What they cost is known from here on.
  await query('update products set cost_excl = 5 where id = $1', shop.cola)
  await insert('stock_adjustments', {
    branch_id,
    product_id: shop.cola,
    quantity_change: -2,
    adjustment_type: 'waste',
  })
  const books = async () => [await balance('1310'), await balance('3100'), await balance('5110')]
  // Ten units at 5 came in against 3100 as 50. The two wasted took 10 out of stock and into 5110.
  expect(await books()).toEqual([40, 50, 10])
  // Setting the quantity by hand works on the difference: from 8 to 6 is two more units lost,
  // another 10.
  await query('update branch_stock set quantity = 6 where product_id = $1', shop.cola)
  expect(await books()).toEqual([30, 50, 20])
  await query('update branch_stock set quantity = 0 where product_id = $1', shop.cola)
  // The shelf was empty just before, yet the goods come back at 5 each. The 40 is taken off the
  // losses again and 3100 stays at 50, as the opening stock is counted there once.
  await query('update branch_stock set quantity = 8 where product_id = $1', shop.cola)
  expect(await books()).toEqual([40, 50, 10])
})

it('receives serial units once, with their history, and the same delivery only when somebody insists', async () => {
  await query(`update products set tracking_mode = 'serial' where id = $1`, shop.cola)
  const supplier = await insert('fin_suppliers', { tenant_id: shop.tenant.id, name: 'Phones' })
  const header = { supplier_id: supplier, supplier_invoice_number: 'DN-1' }
  // Two charged and one free make three units, and each needs a serial number of its own.
  const delivery = await deliver({ quantity: 2, cost: 100, header, line: { free_qty: 1 } })
  // The first list is too short. The second has the right length, but letter case and outer spaces
  // do not make a serial different.
  const refusals = [
    [['A1', 'a2'], 'needs 3 serial numbers'],
    [['A1', 'a1 ', 'A2'], 'has duplicate'],
  ] as const
  for (const [serials, refusal] of refusals)
    await expect(delivery.receive([{ serials }])).rejects.toThrow(refusal)
  // The refused attempts have left the delivery open, so it can still be received. The space
  // before A2 is not kept.
  await delivery.receive([{ serials: ['A1', ' A2', 'A3'] }])
  // Same supplier and, apart from case and a space, the same invoice number as before.
  const again = await deliver({
    quantity: 1,
    cost: 100,
    header: { ...header, supplier_invoice_number: 'dn-1 ' },
  })
  expect(await again.receive([{ serials: ['B1'] }])).toHaveProperty('sameDelivery')
  // Insisting gets past the question about the delivery but not past a serial number that is
  // already on file. The delivery stays open for the next call.
  await expect(again.receive([{ serials: ['a2'] }], true)).rejects.toThrow('Already on file: a2')
  expect(await again.receive([{ serials: ['B1'] }], true)).toEqual({ received: true })

  // Writes off the three units of the first delivery, which frees their numbers to be received
  // again.
  await query(`update grv_headers set status = 'cancelled' where id = $1`, delivery.id)
  const back = await deliver({ quantity: 1, cost: 90 })
  // The unit comes back as the A1 that was there before, so its new event joins the old history
  // and no second unit is made.
  await back.receive([{ serials: ['a1'] }])
  const history = await query(
    `select serial_number, array_agg(new_status order by occurred_at) as history
     from stock_unit_events as event join stock_units on stock_units.id = unit_id
     where product_id = $1 group by 1 order by 1`,
    shop.cola,
  )
  expect(history).toEqual([
    { serial_number: 'A1', history: ['in_stock', 'written_off', 'in_stock'] },
    { serial_number: 'A2', history: ['in_stock', 'written_off'] },
    { serial_number: 'A3', history: ['in_stock', 'written_off'] },
    { serial_number: 'B1', history: ['in_stock'] },
  ])
  // Three came in and went out again, then B1 and the returned A1 were received.
  expect((await shelf())?.quantity).toBe(2)
})

it('takes what expires first, and puts back what expires last', async () => {
  await query(`update products set tracking_mode = 'batch' where id = $1`, shop.cola)
  const receive = async (batchNumber: string, expiry: string) =>
    (await deliver({ quantity: 4, cost: 4, line: { free_qty: 1 } })).receive([{ batchNumber, expiry }])
  // The batch that expires later is received first, so taking goods in order of arrival would give
  // a different result below.
  await receive('late', '2030-02-01')
  await receive('early', '2030-01-01')
  const left = async () =>
    Object.fromEntries(
      (
        await query<{ batch: string; left: number }>(
          `select batch_number as batch, quantity_remaining::float as left from stock_batches where product_id = $1`,
          shop.cola,
        )
      ).map((row) => [row.batch, row.left]),
    )
  // Each batch holds five, one of them free. Seven empties the early batch and takes two from the
  // late one, and the void returns them to the batches they came from.
  const sale = await sellCola(7)
  expect(await left()).toEqual({ early: 0, late: 3 })
  await query(`update sales set payment_status = 'voided' where id = $1`, sale)
  expect(await left()).toEqual({ early: 5, late: 5 })

  const { id: tenant_id, branchId: from_branch_id } = shop.tenant
  const to_branch_id = await insert('branches', { customer_id: tenant_id, name: 'Depot', code: 'DEP' })
  const transfer = await insert('transfer_headers', { tenant_id, from_branch_id, to_branch_id })
  // One unit is lost on the way: seven are sent and six arrive.
  await insert('transfer_lines', {
    transfer_id: transfer,
    product_id: shop.cola,
    quantity_sent: 7,
    quantity_received: 6,
  })
  // The two states are set one after the other, as goods leave on the first step and arrive on the
  // second.
  for (const status of ['in_transit', 'received']) {
    await query('update transfer_headers set status = $2 where id = $1', transfer, status)
  }
  const arrived = await query(
    `select batch_number, expiry_date::text, quantity_remaining::float as left from stock_batches
     where branch_id = $1 order by expiry_date`,
    to_branch_id,
  )
  // Sent were five of the early batch and two of the late. The missing unit is taken from the one
  // that expires last, which leaves five and one, and the batches keep their numbers and dates at
  // the depot.
  expect(arrived).toEqual([
    { batch_number: 'early', expiry_date: '2030-01-01', left: 5 },
    { batch_number: 'late', expiry_date: '2030-02-01', left: 1 },
  ])
})
