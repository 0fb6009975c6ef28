/*
 * Runs the stock and purchasing reports as the customer admin of a new tenant, made before each
 * test. Goods, deliveries, counts and orders are put straight into the database, partly by steps
 * such as status changes that make the schema do its own bookkeeping, and then `run` reads a
 * report for one day. Many rows sit just inside or outside a limit, such as midnight in South
 * Africa at 22:00 UTC, to show what a report counts and what it leaves out.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { COGS_GROSS_PROFIT, type EarningProduct } from '@/reports/stock/margin'
import { sastDateString } from '@/shared/tradingDay'
import { type Backend, type Client, clientFor, newTenant, startTestBackend, type Tenant } from '../testing'
import { insert as insertInto } from './openSchema'
import { playFriday } from './reports/friday'

let backend: Backend
let tenant: Tenant
let owner: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  owner = await clientFor(backend, tenant.people.customer_admin)
})

const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

/**
 * What a test may vary. An undefined branch or option drops out when the arguments are turned into
 * JSON, so the report then works without it.
 */
interface Asked {
  day?: string
  branchId?: string
  options?: { days?: number; count?: string }
}

/**
 * The same day is sent as both ends of the range. The fixed default matches the dates written into
 * the rows below; tests whose rows are stamped with the present time pass their own day or options
 * where the report depends on it.
 */
async function run<Row>(report: string, { day = '2026-03-06', branchId, options }: Asked = {}) {
  const { data } = await owner
    .rpc('run_report', {
      _report: report,
      _customer_id: tenant.id,
      _from: day,
      _to: day,
      _branch_id: branchId,
      _options: options,
    })
    .throwOnError()
  return (data as { rows: Row[] }).rows
}

/**
 * The name serves as the sku too, so it must be unique within a test. The cost of 5 is what the
 * values of idle stock below are built on.
 */
const newProduct = (name: string) =>
  insert('products', { customer_id: tenant.id, name, sku: name, cost_excl: 5 })

it('earns what the turnover without VAT leaves above the cost of that day', async () => {
  const { day, goods } = await playFriday(backend.context.db, tenant)
  // Raised after the goods were sold. The report must keep to the costs of the day, 140 and 12,
  // and not pick up the 1000.
  await backend.context.db.query('update products set cost_excl = 1000 where id = any ($1)', [
    Object.values(goods),
  ])
  const rows = await run<EarningProduct>('cogs-gp', { day })
  expect(rows.toSorted(COGS_GROSS_PROFIT.sort)).toMatchObject([
    { product: 'Coffee', revenue: 330, cost: 140 },
    { product: 'Brown bread', revenue: 18, cost: 12 },
  ])
  const margin = COGS_GROSS_PROFIT.columns.find(({ key }) => key === 'margin')!
  // The first row is just a base whose revenue and cost are replaced. A cost of 60 on revenue of
  // 100 leaves 40, and revenue of zero gives 0 where a division would have no result.
  expect([100, 0].map((revenue) => margin.accessor({ ...rows[0]!, revenue, cost: 60 }))).toEqual([40, 0])
})

it('counts as bought what came in, at what was charged and against the order that it was for', async () => {
  const { id: tenant_id, branchId: branch_id } = tenant
  const product_id = await newProduct('Rice')
  // Makes a purchase order for ten of the product at the given cost and returns its id, for a
  // delivery to refer to.
  const order = async (unit_cost: number) => {
    const id = await insert('purchase_orders', { tenant_id, branch_id })
    await insert('purchase_order_items', {
      purchase_order_id: id,
      product_id,
      description: 'Rice',
      quantity: 10,
      unit_cost,
    })
    return id
  }
  // Two suppliers share one name, so purchases must be grouped by id to stay apart.
  const suppliers = [1, 2].map(() => insert('fin_suppliers', { tenant_id, name: 'Acme' }))
  const [acme, namesake] = await Promise.all(suppliers)
  // No delivery refers to this order. If the report matched orders by product, its cost of 99
  // would turn up in the ordered value.
  await order(99)
  // The second delivery came at midnight on 6 March in South Africa and counts; the third came at
  // midnight on the 7th and does not. The draft and the cancelled one have the right day but the
  // wrong status.
  const deliveries = [
    { supplier: acme, status: 'received', purchase_order_id: await order(10), freight_amount: 20 },
    { supplier: namesake, status: 'posted', received_date: '2026-03-05T22:00:00Z' },
    { supplier: acme, status: 'received', received_date: '2026-03-06T22:00:00Z' },
    { supplier: acme, status: 'draft' },
    { supplier: acme, status: 'cancelled' },
  ]
  for (const { supplier: supplier_id, status, ...header } of deliveries) {
    // The header is spread last, so a delivery with a date of its own replaces the usual one.
    const grv_id = await insert('grv_headers', {
      tenant_id,
      branch_id,
      supplier_id,
      received_date: '2026-03-06T10:00:00Z',
      ...header,
    })
    await insert('grv_lines', {
      grv_id,
      product_id,
      quantity_ordered: 10,
      quantity_received: 8,
      unit_cost: 12.5,
      discount_percent: 10,
    })
    // Headers are inserted without a status and then moved on by updates. Posted and cancelled
    // pass through received first, so the cancelled delivery is one that had come in before it was
    // taken back.
    const steps = status === 'draft' ? [] : status === 'received' ? [status] : ['received', status]
    for (const step of steps) {
      await backend.context.db.query('update grv_headers set status = $2 where id = $1', [grv_id, step])
    }
  }
  // Eight at 12.50 less 10 percent is 90, and the freight of 20 brings the first supplier to 110.
  // The quantity is what was received, not the ten ordered.
  expect(await run('supplier-purchases')).toMatchObject([
    { id: acme, supplier: 'Acme', deliveries: 1, lines: 1, quantity: 8, spend: 110, first: '2026-03-06' },
    { id: namesake, supplier: 'Acme', deliveries: 1, lines: 1, quantity: 8, spend: 90, last: '2026-03-06' },
  ])
  const line = { product: 'Rice', ordered: 10, received: 8, received_value: 90 }
  // The ordered value takes the order's own cost, ten at 10, and is 0 for the delivery that names
  // no order. Freight is not part of the received value here.
  expect(await run('grv-variance')).toMatchObject([
    { ...line, ordered_value: 0 },
    { ...line, ordered_value: 100 },
  ])
})

it('begins after a count with what was counted, though the shop sold on until it was posted', async () => {
  const { id: tenant_id, branchId: branch_id } = tenant
  // Every movement goes in as a sale, also a positive one; the sign alone says whether goods came
  // or went. The document is what ties movements together.
  const move = (product: string, quantity: number, document: string | null = null) =>
    backend.context.db.query(`select internal.move_stock($1, $2, $3, 'sale', 'sale', $4)`, [
      branch_id,
      product,
      quantity,
      document,
    ])
  const rice = await newProduct('Rice')
  await insert('branch_stock', { branch_id, product_id: rice, quantity: 100 })
  await move(rice, -10)
  // Opened when 90 are on hand, which becomes the expected quantity. Its items are not inserted
  // here: the update below relies on their being made along with the stocktake.
  const id = await insert('stocktakes', {
    tenant_id,
    branch_id,
    scope_type: 'single_item',
    scope_details: { productId: rice },
  })
  await backend.context.db.query('update stocktake_items set counted_qty = 88 where stocktake_id = $1', [id])
  // Sold after the counting but before the posting. Posting must take off the 2 that were missing
  // and leave this sale alone, instead of setting the stock to 88.
  await move(rice, -3)
  await owner.rpc('post_stocktake', { p_stocktake_id: id }).throwOnError()
  await move(rice, -4)
  await move(rice, 6)
  // Voided.
  for (const quantity of [-5, 5]) await move(rice, quantity, tenant.id)

  const [count] = await run<{ id: string }>('last-count', { branchId: branch_id })
  expect(count).toMatchObject({ id })
  const moved = (options: Asked['options']) => run('stock-movements', { branchId: branch_id, options })
  const row = { id: rice, product: 'Rice', on_hand: 87 }
  // Measured from the count, 3 and 4 went and 6 came: 88 less 7 plus 6 is the 87 on hand.
  expect(await moved({ count: id })).toEqual([{ ...row, came: 6, went: 7 }])
  // Over seven days the opening 100 joins the 6 that came, and 10, 3, 4 and the 2 corrected by the
  // count make 19. The voided pair of 5 shows on neither side.
  expect(await moved({ days: 7 })).toEqual([{ ...row, came: 106, went: 19 }])
  // Of ninety that should have been there, two were gone.
  expect(await run('stock-variance', { day: sastDateString() })).toMatchObject([
    { product: 'Rice', expected: 90, counted: 88 },
  ])
})

it('lists what nobody has touched for so many days at any of the branches asked for', async () => {
  const { id: tenant_id, branchId } = tenant
  const depot = await insert('branches', { customer_id: tenant_id, name: 'Depot', code: 'DEP' })
  // The insert has to come first: it leaves the stock movement that the update then moves back in
  // time.
  const stock = async (branch_id: string, product_id: string, quantity: number, daysAgo: number) => {
    await insert('branch_stock', { branch_id, product_id, quantity })
    await backend.context.db.query(
      `update stock_movements set created_at = now() - make_interval(days => $3) where branch_id = $1 and product_id = $2`,
      [branch_id, product_id, daysAgo],
    )
  }
  const [jam, tea, salt] = await Promise.all(['Jam', 'Tea', 'Salt'].map(newProduct))
  await stock(branchId, jam!, 4, 61)
  await stock(branchId, tea!, 2, 90)
  // Tea has lain for 90 days at one branch but moved 3 days ago at the depot. It is idle when the
  // first branch is asked for alone, and not when both are.
  await stock(depot, tea!, 1, 3)
  // A quantity below zero is nothing that could lie idle, so salt must not appear however old it
  // is.
  await stock(branchId, salt!, -1, 90)
  const idle = async (asked: Asked) =>
    (await run<{ product: string; idle_days: number; value: number }>('slow-dead-stock', asked)).map(
      ({ product, idle_days, value }) => [product, idle_days, value],
    )
  // The values are 4 and 2 units at the cost of 5.
  expect(await idle({ branchId })).toEqual([
    ['Jam', 61, 20],
    ['Tea', 90, 10],
  ])
  expect(await idle({})).toEqual([['Jam', 61, 20]])
  // A limit of 62 days drops the jam, at 61, and keeps the tea.
  expect(await idle({ branchId, options: { days: 62 } })).toEqual([['Tea', 90, 10]])
})

it('expects from a delivery platform what it has sold less its commission, and nothing for cancelled orders', async () => {
  // The first two orders stand on the first and last second of 6 March in South Africa, and the
  // last one is at midnight of the 7th. One order has no commission yet, so null has to add
  // nothing instead of emptying the sum.
  const orders = [
    ['uber_eats', 'completed', 100, 30, '2026-03-05T22:00:00Z'],
    ['uber_eats', 'preparing', 50, null, '2026-03-06T21:59:59Z'],
    ['uber_eats', 'denied', 70, 21, '2026-03-06T10:00:00Z'],
    ['mr_d', 'cancelled', 40, 12, '2026-03-06T10:00:00Z'],
    ['mr_d', 'completed', 40, 12, '2026-03-06T22:00:00Z'],
  ]
  for (const [platform, status, order_total, platform_commission, created_at] of orders) {
    const order = { platform, status, order_total, platform_commission, created_at }
    await insert('platform_orders', { branch_id: tenant.branchId, ...order })
  }
  // Denied counts as cancelled. Such orders are in the number of orders but add neither amount nor
  // commission, which leaves 100 plus 50 gross for one platform and zero for the other.
  const rows = [
    { platform: 'mr_d', orders: 1, cancelled: 1, gross: 0, commission: 0 },
    { platform: 'uber_eats', orders: 3, cancelled: 1, gross: 150, commission: 30 },
  ]
  expect(await run('platform-orders')).toEqual(rows)
  expect(await run('platform-reconciliation')).toEqual(rows.map((row) => ({ day: '2026-03-06', ...row })))
})
