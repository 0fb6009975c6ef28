/*
 * Checks, against a database with the schema loaded, how stock follows the documents that move it:
 * sales, refunds, received vouchers, transfers, issues, adjustments and production batches. The
 * tests write plain rows and change a status; the schema itself has to work out the movement, and
 * onHand then reads the result from branch_stock. One database, one company and two branches serve
 * the whole file, so tests make their own products and leave their rows behind. After each test a
 * hook compares the stock records with the movements, so a right quantity with a wrong history
 * fails too.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { Database, Sql } from '../db/database'
import { actAs } from '../identity'
import { insert as insertInto, openSchema, value } from './openSchema'

let db: Database
let company: string
let branch: string
let other: string

/**
 * Gives back the new row's id, which the tests use to link further rows and to update this one.
 */
const insert = (table: string, row: Record<string, unknown>) => insertInto(db, table, row)

/**
 * Table and column are spliced into the text because identifiers can't be bound as parameters;
 * only the id and the new value are bound.
 */
const update = (table: string, id: string, column: string, value: unknown) =>
  db.query(`update ${table} set ${column} = $2 where id = $1`, [id, value])

/**
 * Numbers the products across the whole file, since they all belong to one company and stay there
 * after their test: P1, P2 and so on.
 */
let made = 0
/** A product, with a stock record in the first branch when a quantity is given. */
async function product(onHand?: number, fields: Record<string, unknown> = {}): Promise<string> {
  // Raised before the first await, so that two calls running at once would still get different
  // numbers.
  made += 1
  const id = await insert('products', {
    customer_id: company,
    sku: `P${made}`,
    name: `Product ${made}`,
    ...fields,
  })
  // Zero and undefined differ here: product(0) makes a stock record that stands at 0, product()
  // makes none, and the schema treats a product without a record differently.
  if (onHand !== undefined) {
    await insert('branch_stock', { branch_id: branch, product_id: id, quantity: onHand })
  }
  return id
}

/**
 * Gives undefined where the branch has no stock record for the product, which the tests tell apart
 * from a record of 0.
 */
async function onHand(productId: string, branchId = branch): Promise<number | undefined> {
  const { rows } = await db.query<{ quantity: number }>(
    'select quantity from branch_stock where product_id = $1 and branch_id = $2',
    [productId, branchId],
  )
  return rows[0]?.quantity
}

/**
 * The product is optional because the line that carries a combo's price names only the combo.
 */
type Line = { product_id?: string; quantity: number; unit_price?: number; combo_id?: string }

/** A sale as a till writes it: header, lines, then the completion. */
async function sell(lines: Line[], header: Record<string, unknown> = {}): Promise<string> {
  // The header is spread last, so a caller can add fields such as is_historical or replace the
  // defaults.
  const sale = await insert('sales', { branch_id: branch, order_status: 'pending', ...header })
  // Lines are written one after another while the sale is still pending. A line may replace the
  // price of 10, for instance with 0 for a part of a combo or -10 for goods taken back.
  for (const line of lines) await insert('sale_items', { sale_id: sale, unit_price: 10, ...line })
  await update('sales', sale, 'order_status', 'completed')
  return sale
}

/** Works on the tables as somebody with that role at the first branch. */
async function as(role: string, work: (sql: Sql) => Promise<unknown>) {
  // The person, role and assignment are written through db, before any identity is taken on. Each
  // call makes a new person.
  const userId = await insert('profiles', { full_name: role })
  await db.query('insert into user_roles (user_id, role) values ($1, $2)', [userId, role])
  await db.query('insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)', [
    userId,
    company,
    branch,
  ])
  // The work has to use the sql it is handed, because that is what actAs has given the person's
  // identity. An error in the work rejects the whole call, which the tests for refusals rely on.
  return db.transaction(async (sql) => {
    await actAs(sql, { role: 'authenticated', userId, claims: { sub: userId, role: 'authenticated' } })
    await work(sql)
  })
}

beforeAll(async () => {
  db = await openSchema()
  company = await insert('customers', { name: 'Karoo Kitchen' })
  branch = await insert('branches', { customer_id: company, name: 'Sea Point', code: 'SP' })
  other = await insert('branches', { customer_id: company, name: 'Paarl', code: 'PA' })
})

afterAll(() => db.close())

// Whatever a test has moved, the movements account for every quantity on hand.
afterEach(async () => {
  // Selects the records that disagree, in both branches and for products of earlier tests too. An
  // opening quantity needs a movement as well: a record made with 10 and no movement would be
  // compared with 0, since coalesce turns the empty sum into 0. Movements without a balance_after
  // are left out of the sum.
  const { rows } = await db.query(`
    select product_id, quantity from branch_stock stock
    where quantity <> (
      select coalesce(sum(moved.quantity), 0) from stock_movements moved
      where balance_after is not null
        and moved.branch_id = stock.branch_id and moved.product_id = stock.product_id
    )`)
  expect(rows).toEqual([])
})

test('a completed sale takes its goods once, however often it is uploaded or reopened', async () => {
  const cola = await product(10)
  const sale = await sell([{ product_id: cola, quantity: 3 }])
  expect(await onHand(cola)).toBe(7)

  // Writing the same status again must not take the 3 a second time.
  await update('sales', sale, 'order_status', 'completed')
  expect(await onHand(cola)).toBe(7)
  // Reopening gives the 3 back, from 7 to 10.
  await update('sales', sale, 'order_status', 'pending')
  expect(await onHand(cola)).toBe(10)
  await update('sales', sale, 'order_status', 'completed')
  // Completing took the goods again, so voiding the payment has to return them although the order
  // status stays completed.
  await update('sales', sale, 'payment_status', 'voided')
  expect(await onHand(cola)).toBe(10)
  await update('sales', sale, 'payment_status', 'completed')
  expect(await onHand(cola)).toBe(7)
  // The sale counts once more at this point, with 7 on hand, so deleting it must return its 3.
  await db.query('delete from sales where id = $1', [sale])
  expect(await onHand(cola)).toBe(10)
})

test('a queued sale that arrives completed takes its goods as its lines arrive', async () => {
  const cola = await product(10)
  // The header is completed before it has any lines, so no later change of status can trigger the
  // movement. Each line has to take its own goods when it is inserted.
  const paid = { branch_id: branch, payment_status: 'completed', order_status: 'completed' }
  const sale = await insert('sales', paid)
  await insert('sale_items', { sale_id: sale, product_id: cola, quantity: 2 })
  // A second line for the same product counts separately: 10 - 2 - 1 = 7.
  await insert('sale_items', { sale_id: sale, product_id: cola, quantity: 1 })
  // An update that leaves both statuses as they are must not take the lines again.
  await update('sales', sale, 'offline_sync_status', 'synced')
  expect(await onHand(cola)).toBe(7)

  // An order that was only saved has sold nothing.
  const open = await insert('sales', { branch_id: branch })
  await insert('sale_items', { sale_id: open, product_id: cola, quantity: 2 })
  expect(await onHand(cola)).toBe(7)
})

// Each row gives a quantity, its unit, the unit the product is sold by, its base unit, how many
// base units one sold unit yields, and the expected result. 150 g of something sold by the kg of
// 1000 g is 150 / 1000 = 0.15, and 3 singles from a pack of 6 are 0.5. "Pack" matches "pack"
// despite the capital, so 2 stay 2. Grams can't be turned into pieces, which gives null rather
// than a guess.
test.each([
  [150, 'g', 'kg', 'g', 1000, 0.15],
  [3, 'each', 'pack', 'each', 6, 0.5],
  [2, 'Pack', 'pack', 'each', 6, 2],
  [50, 'g', 'each', 'each', 1, null],
])('takes %s %s of what is stocked by the %s', async (quantity, unit, soldUnit, baseUnit, yields, taken) => {
  const { rows } = await db.query('select internal.in_stock_units($1, $2, $3, $4, $5)::float as taken', [
    quantity,
    unit,
    soldUnit,
    baseUnit,
    yields,
  ])
  expect(rows).toEqual([{ taken }])
})

test('takes what leaves the shelf: parts of a combo, singles of a pack, ingredients, stocked extras', async () => {
  const burger = await product(5)
  const combo = await insert('combos', { tenant_id: company, name: 'Burger and chips' })
  // The first line carries the price and no product, the second the product at no price. Only the
  // second takes stock: 5 - 2 = 3.
  await sell([
    { combo_id: combo, quantity: 2, unit_price: 99 },
    { combo_id: combo, product_id: burger, quantity: 2, unit_price: 0 },
  ])
  expect(await onHand(burger)).toBe(3)

  const single = await product(100)
  const crate = await product(0)
  const link = { tenant_id: company, parent_product_id: crate, child_product_id: single, child_quantity: 24 }
  await insert('product_bundles', link)
  // Two crates take 2 × 24 = 48 singles, so 100 becomes 52. The crate's own record stays at 0
  // instead of going to -2.
  await sell([{ product_id: crate, quantity: 2 }])
  expect([await onHand(single), await onHand(crate)]).toEqual([52, 0])

  // The four components differ in how they are measured: mince by the kg, lettuce in packs of 500
  // g, one with no measure that grams could be turned into, and a sauce without a stock record
  // that is itself made from a recipe.
  const mince = await product(10, { sold_unit: 'kg' })
  const lettuce = await product(4, { base_unit: 'g', pack_qty_base: 500 })
  const unmeasured = await product(4)
  const sauce = await product()
  const dish = await product(0)
  await insert('recipe_items', { product_id: sauce, component_id: lettuce, quantity: 50, unit: 'g' })
  // A recipe that contains itself, from before these were refused, must not hold up the till.
  await db.exec('alter table recipe_items disable trigger refuse_loop')
  // This row puts the dish into the sauce and the next puts the sauce into the dish, which closes
  // the loop.
  await insert('recipe_items', { product_id: sauce, component_id: dish, quantity: 1, is_sub_recipe: true })
  await insert('recipe_items', { product_id: dish, component_id: sauce, quantity: 2, is_sub_recipe: true })
  // Switched on again at once, because the later tests run on the same schema.
  await db.exec('alter table recipe_items enable trigger refuse_loop')
  const line = { product_id: dish, component_id: mince, quantity: 200, unit: 'g', waste_factor: 25 }
  await insert('recipe_items', line)
  await insert('recipe_items', { product_id: dish, component_id: unmeasured, quantity: 50, unit: 'g' })
  await sell([{ product_id: dish, quantity: 4 }])
  // For 4 dishes the mince is 200 g plus 25 percent waste, 250 g × 4 = 1 kg, so 10 becomes 9. The
  // lettuce is 50 g × 2 sauces × 4 = 400 g, or 0.8 of a pack, so 4 becomes 3.2. The unmeasured
  // component stays at 4 because its grams have no conversion, and the dish stays at 0 because its
  // ingredients are taken instead.
  const left = [await onHand(mince), await onHand(lettuce), await onHand(unmeasured), await onHand(dish)]
  expect(left).toEqual([9, 3.2, 4, 0])

  const coffee = await product(10)
  const milk = await product(10)
  const group = await insert('modifier_groups', { tenant_id: company, name: 'Milk' })
  const oat = { group_id: group, name: 'Oat milk', stock_item_id: milk, stock_qty_per_unit: 0.2 }
  const choice = await insert('modifier_items', oat)
  const sale = await sell([{ product_id: coffee, quantity: 3 }])
  // The sale's only line is looked up because sell returns just the id of the sale.
  const item = await value(db, 'select id from sale_items where sale_id = $1', sale)
  // The extra arrives after the sale was completed and must still take its milk: 0.2 × 2 extras ×
  // 3 coffees = 1.2, so 10 becomes 8.8.
  await insert('sale_modifiers', { sale_item_id: item, modifier_item_id: choice, quantity: 2 })
  expect([await onHand(coffee), await onHand(milk)]).toEqual([7, 8.8])
})

test('opens a closed pack when the singles run out', async () => {
  const single = await product(2)
  const crate = await product(3)
  await insert('product_bundles', {
    tenant_id: company,
    parent_product_id: crate,
    child_product_id: single,
    child_quantity: 6,
    auto_break_down: true,
  })
  // Nine are sold and 2 are loose, so 7 are missing. Two crates of 6 are opened: 2 + 12 - 9 = 5
  // singles, and 3 - 2 = 1 crate is left.
  await sell([{ product_id: single, quantity: 9 }])
  expect([await onHand(single), await onHand(crate)]).toEqual([5, 1])
  // Selling the crate takes its six singles: one is missing, so a crate is opened.
  await sell([{ product_id: crate, quantity: 1 }])
  // The opened crate adds 6 and the sale takes 6, so the singles stay at 5 while the last crate is
  // gone.
  expect([await onHand(single), await onHand(crate)]).toEqual([5, 0])
})

test('leaves stock alone for imported sales and for goods taken back in exchange', async () => {
  const cola = await product(10)
  await sell([{ product_id: cola, quantity: 3 }], { is_historical: true })
  // Goods taken back are told by their negative price, while the quantity stays positive. They
  // neither leave the stock nor return to it.
  await sell([{ product_id: cola, quantity: 3, unit_price: -10 }])
  expect(await onHand(cola)).toBe(10)
})

test('a refund returns goods once it is approved, but no cooked food', async () => {
  const cola = await product(10)
  const mince = await product(10)
  const dish = await product()
  // Each dish takes one mince, so the sale leaves 7 cola and 9 mince.
  await insert('recipe_items', { product_id: dish, component_id: mince, quantity: 1, unit: 'each' })
  const sale = await sell([
    { product_id: cola, quantity: 3 },
    { product_id: dish, quantity: 1 },
  ])
  const header = { tenant_id: company, branch_id: branch, original_sale_id: sale, status: 'pending' }
  const refund = await insert('refunds', header)
  await insert('refund_lines', { refund_id: refund, product_id: cola, quantity: 2 })
  await insert('refund_lines', { refund_id: refund, product_id: dish, quantity: 1 })
  // Lines of a refund that is still pending bring nothing back.
  expect(await onHand(cola)).toBe(7)
  // The refund passes through two further statuses, and the 2 colas may come back only once over
  // both: 7 + 2 = 9. The mince stays at 9 because it has been cooked.
  await update('refunds', refund, 'status', 'processed')
  await update('refunds', refund, 'status', 'approved')
  expect([await onHand(cola), await onHand(mince)]).toEqual([9, 9])
  // The sale gives back all it took, so the refund's goods must not come back a second time.
  await update('sales', sale, 'payment_status', 'voided')
  // Of the 3 colas 2 are back already, so the void adds just 1. The mince returns here, unlike
  // with the refund.
  expect([await onHand(cola), await onHand(mince)]).toEqual([10, 10])
  await update('sales', sale, 'payment_status', 'completed')
  // With the sale in force again its refund counts again too: 10 - 3 + 2 = 9 colas.
  expect([await onHand(cola), await onHand(mince)]).toEqual([9, 9])
  await db.query('delete from sales where id = $1', [sale])
  expect([await onHand(cola), await onHand(mince)]).toEqual([10, 10])
})

test('what the branch keeps no stock of is only put on record, also when it is given back later', async () => {
  const cola = await product()
  const sale = await sell([{ product_id: cola, quantity: 3 }])
  // Selling must not create a stock record, neither at 0 nor at -3.
  expect(await onHand(cola)).toBeUndefined()
  // The record begins after the sale, so its 5 never included the 3 that were sold. Voiding must
  // leave it at 5, not raise it to 8.
  await insert('branch_stock', { branch_id: branch, product_id: cola, quantity: 5 })
  await update('sales', sale, 'payment_status', 'voided')
  expect(await onHand(cola)).toBe(5)
})

test('a received voucher brings goods in, its order follows, and a void takes all of it back', async () => {
  // Made without a stock record, so receiving the goods has to create one.
  const cola = await product()
  const order = await insert('purchase_orders', { tenant_id: company, branch_id: branch, status: 'sent' })
  const ordered = { purchase_order_id: order, product_id: cola, description: 'Cola', quantity: 10 }
  const line = await insert('purchase_order_items', ordered)
  // Reads the order's status together with the quantity received on its line, as both have to
  // follow each voucher.
  const orderNow = async () => {
    const sql = `select status, quantity_received from purchase_orders o join purchase_order_items i
      on purchase_order_id = o.id where i.id = $1`
    return (await db.query(sql, [line])).rows[0]
  }
  // The vouchers name no location; their goods are expected at the one marked is_default_grv.
  const store = { tenant_id: company, branch_id: branch, name: 'Store', is_default_grv: true }
  const location = await insert('stock_locations', store)
  // Writes a voucher with one line and then receives it. Its link to the order is in the header,
  // while the line names only the product.
  const receive = async (quantity: number, free: number) => {
    const grv = await insert('grv_headers', {
      tenant_id: company,
      branch_id: branch,
      purchase_order_id: order,
    })
    const goods = { grv_id: grv, product_id: cola, quantity_received: quantity, free_qty: free, unit_cost: 7 }
    const grvLine = await insert('grv_lines', goods)
    await update('grv_headers', grv, 'status', 'received')
    return { grv, grvLine }
  }

  const first = await receive(4, 1)
  // Free goods count as stock but not towards the order: 4 + 1 = 5 on hand, and 4 of the 10
  // ordered.
  expect(await onHand(cola)).toBe(5)
  expect(await orderNow()).toEqual({ status: 'partially_received', quantity_received: 4 })
  const second = await receive(6, 0)
  // 4 + 6 reaches the 10 ordered, so the order is complete. The location holds 5 + 6 = 11.
  expect(await orderNow()).toEqual({ status: 'received', quantity_received: 10 })
  const { rows } = await db.query('select qty_on_hand from stock_location_inventory where location_id = $1', [
    location,
  ])
  expect(rows).toEqual([{ qty_on_hand: 11 }])

  // Receiving can't be undone by going back to draft, nor by a branch manager who deletes the
  // voucher. Posting is still allowed and must not bring the goods in again.
  await expect(update('grv_headers', first.grv, 'status', 'draft')).rejects.toThrow('received already')
  const deletion = as('branch_manager', (sql) =>
    sql.query('delete from grv_headers where id = $1', [first.grv]),
  )
  await expect(deletion).rejects.toThrow('be deleted')
  await update('grv_headers', first.grv, 'status', 'posted')
  expect(await onHand(cola)).toBe(11)

  // A serial number that came in on the second voucher and is already sold blocks its cancellation
  // until the unit is back in stock.
  const unit = await insert('stock_units', {
    tenant_id: company,
    branch_id: branch,
    product_id: cola,
    serial_number: 'ABC1',
    status: 'sold',
    grv_line_id: second.grvLine,
  })
  await expect(update('grv_headers', second.grv, 'status', 'cancelled')).rejects.toThrow(
    'Serial ABC1 has left',
  )
  await update('stock_units', unit, 'status', 'in_stock')
  await update('grv_headers', second.grv, 'status', 'cancelled')
  // The void takes the second delivery out everywhere: 11 - 6 = 5 on hand, and the order falls
  // back to 4 received.
  expect(await onHand(cola)).toBe(5)
  expect(await orderNow()).toEqual({ status: 'partially_received', quantity_received: 4 })
  // Just one event is expected, the write-off that the void made. The update by hand to in_stock
  // leaves none.
  const events = await db.query('select new_status from stock_unit_events where unit_id = $1', [unit])
  expect(events.rows).toEqual([{ new_status: 'written_off' }])
})

test('a transfer leaves with what was sent, arrives with what was counted, and returns the rest', async () => {
  const cola = await product(10)
  const send = async () => {
    const header = { tenant_id: company, from_branch_id: branch, to_branch_id: other }
    const transfer = await insert('transfer_headers', header)
    const line = await insert('transfer_lines', { transfer_id: transfer, product_id: cola, quantity_sent: 4 })
    await update('transfer_headers', transfer, 'status', 'in_transit')
    return { transfer, line }
  }
  const { transfer, line } = await send()
  // Goods on the way are in neither branch: the sender is down to 6 and the receiver has no record
  // yet.
  expect([await onHand(cola), await onHand(cola, other)]).toEqual([6, undefined])
  await update('transfer_lines', line, 'quantity_received', 3)
  await update('transfer_headers', transfer, 'status', 'received')
  // Of the 4 sent 3 were counted, so the receiver gets 3 and the missing one goes back to the
  // sender: 6 + 1 = 7.
  expect([await onHand(cola), await onHand(cola, other)]).toEqual([7, 3])
  await expect(update('transfer_headers', transfer, 'status', 'cancelled')).rejects.toThrow(
    'received already',
  )

  const cancelled = await send()
  await update('transfer_headers', cancelled.transfer, 'status', 'cancelled')
  // Cancelling on the way returns all 4, from 3 to 7, and leaves the receiver at 3.
  expect([await onHand(cola), await onHand(cola, other)]).toEqual([7, 3])
})

test('issues, adjustments, batches made and quantities set by hand each move stock once', async () => {
  const flour = await product(10, { sold_unit: 'kg' })
  const issue = await insert('stock_issues', { tenant_id: company, branch_id: branch })
  await insert('stock_issue_items', { stock_issue_id: issue, product_id: flour, quantity: 1 })
  await update('stock_issues', issue, 'status', 'issued')
  // Issuing twice must take the 1 kg once.
  await update('stock_issues', issue, 'status', 'issued')
  expect(await onHand(flour)).toBe(9)

  // An adjustment carries its own sign and works as soon as it is inserted, with no status to
  // change.
  const waste = { branch_id: branch, product_id: flour, quantity_change: -0.5, adjustment_type: 'waste' }
  await insert('stock_adjustments', waste)
  expect(await onHand(flour)).toBe(8.5)

  const bread = await product()
  await insert('recipe_items', { product_id: bread, component_id: flour, quantity: 500, unit: 'g' })
  const batch = await insert('production_batches', {
    tenant_id: company,
    branch_id: branch,
    product_id: bread,
    quantity_produced: 8,
    actual_yield: 7,
  })
  // The batch counts by what really happened, not by plan: 4500 g used instead of 4000 takes flour
  // from 8.5 to 4, and the yield of 7 instead of 8 goes into stock.
  const used = { batch_id: batch, product_id: flour, expected_qty: 4000, actual_qty: 4500, unit: 'g' }
  await insert('production_batch_ingredients', used)
  await update('production_batches', batch, 'status', 'completed')
  expect([await onHand(flour), await onHand(bread)]).toEqual([4, 7])
  // The flour left when the bread was baked.
  await sell([{ product_id: bread, quantity: 2 }])
  // Bread now has stock of its own, so the sale takes 2 loaves and leaves its recipe alone.
  expect([await onHand(flour), await onHand(bread)]).toEqual([4, 5])

  // Setting a quantity directly has to be recorded as the difference, 6 - 4 = 2.
  await db.query('update branch_stock set quantity = 6 where product_id = $1', [flour])
  const { rows } = await db.query(
    `select movement_type, quantity, balance_after from stock_movements where product_id = $1 order by created_at`,
    [flour],
  )
  // Object.values follows the order of the selected columns. The first row is the opening
  // quantity, and the repeated issue has left no row.
  expect(rows.map(Object.values)).toEqual([
    ['adjustment', 10, 10],
    ['adjustment', -1, 9],
    ['waste', -0.5, 8.5],
    ['production', -4.5, 4],
    ['adjustment', 2, 6],
  ])
})

test('wiping the movements of a sandbox gives the goods back', async () => {
  const cola = await product(10)
  await update('branches', branch, 'is_sandbox', true)
  await sell([{ product_id: cola, quantity: 3 }])
  // Reset before the second sale, so that only the first one's movement is marked as sandbox. The
  // later tests need the branch as it was, too.
  await update('branches', branch, 'is_sandbox', false)
  await sell([{ product_id: cola, quantity: 1 }])
  await db.query('delete from stock_movements where branch_id = $1 and is_sandbox', [branch])
  // The stock stood at 10 - 3 - 1 = 6; wiping the sandbox movement returns its 3, while the real
  // sale still counts.
  expect(await onHand(cola)).toBe(9)
})

test('a person who may not write stock still moves it by selling, and can’t move it otherwise', async () => {
  const cola = await product(10)
  await expect(
    as('branch_manager', (sql) =>
      sql.query(`select internal.move_stock($1, $2, 5, 'grv', 'grv', null)`, [branch, cola]),
    ),
  ).rejects.toThrow('permission denied')

  // Written without sell, which would complete the sale itself; the completion has to be the
  // person's own step.
  const sale = await insert('sales', { branch_id: branch, order_status: 'pending' })
  await insert('sale_items', { sale_id: sale, product_id: cola, quantity: 1 })
  // Without any rights on these tables the person can complete the sale only if the movement
  // doesn't rest on his own rights. The revoke stays in force for the rest of the file, whose
  // remaining tests query through db.
  await db.exec('revoke all on branch_stock, stock_movements from authenticated')
  await as('branch_manager', (sql) =>
    sql.query(`update sales set order_status = 'completed' where id = $1`, [sale]),
  )
  expect(await onHand(cola)).toBe(9)
})

test('says of each product on the shelves whether there is enough of it', async () => {
  // Status, quantity, minimum and maximum. The limits are tested at their edges: exactly the
  // minimum of 5 is low already, and 21 is one above the maximum of 20.
  const shelf = [
    ['normal', 10, 5, 20],
    ['low_stock', 5, 5, null],
    ['no_stock', 0, 0, null],
    ['overstock', 21, 5, 20],
  ] as const
  const ids: string[] = []
  for (const [, quantity, min_quantity, max_quantity] of shelf) {
    const product_id = await product()
    ids.push(product_id)
    await insert('branch_stock', { branch_id: branch, product_id, quantity, min_quantity, max_quantity })
  }
  // Gives the product that is out of stock here 3 pieces in the other branch, so its status
  // depends on whether one branch or the company is asked.
  await insert('branch_stock', { branch_id: other, product_id: ids[2], quantity: 3 })
  // The call is spliced into the query and refers to the id as $1. Sorting by the position in ids
  // makes the statuses line up with shelf.
  const statuses = (call: string, id: string) =>
    value(
      db,
      `select json_agg(stock_status order by array_position($2::uuid[], product_id)) from ${call} where product_id = any ($2)`,
      id,
      ids,
    )
  expect(await statuses('get_inventory_analytics_tenant(null, $1)', branch)).toEqual(
    shelf.map(([status]) => status),
  )
  const [, low, , over] = shelf
  // Over the whole company the third product has 0 + 3 pieces and becomes normal.
  expect(await statuses('get_inventory_analytics_tenant($1)', company)).toEqual([
    'normal',
    low[0],
    'normal',
    over[0],
  ])
  const levels = (await value(db, 'select stock_levels(null, $1, true)', branch)) as {
    counts: object
    rows: { product_id: string }[]
  }
  // Products of earlier tests are on these shelves as well, hence the filter, and the check below
  // names just two of the counts.
  expect(levels.rows.filter(({ product_id }) => ids.includes(product_id))).toHaveLength(4)
  expect(levels.counts).toMatchObject({ low_stock: 1, overstock: 1 })
  await db.query('delete from branch_stock where product_id = any ($1)', [ids])
})

test('a product goes with its stock record, unless it stands on a document', async () => {
  const counted = await product(10)
  await db.query('delete from products where id = $1', [counted])
  const sold = await product(10)
  await sell([{ product_id: sold, quantity: 1 }])
  // The line of the sale refers to the product, so the deletion is refused and its stock record
  // stays too.
  await expect(db.query('delete from products where id = $1', [sold])).rejects.toThrow('foreign key')
  expect(await onHand(sold)).toBe(9)
})
