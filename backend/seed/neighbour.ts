/*
 * Gives a second company a small range of goods with prices and stock, one cash sale and the
 * day-end closure that matches it. The goods are put together once with their ids, and all later
 * inserts read from that list. The sale, its item, the payment and the closure share one price and
 * one day, so the books agree.
 */
import type { Sql } from '../db/database'
import { NEIGHBOUR_TENANT_ID, PADSTAL } from './company'
import { staffOf } from './people'
import { at, idOf, insertRows } from './rows'
import { terminalsOf } from './terminals'

const GOODS: [name: string, price: number, stock: number][] = [
  ['Kudu biltong 100 g', 65, 30],
  ['Ginger beer home-made 1 l', 38, 24],
  ['Fig preserve 450 g', 72, 18],
  ['Olives in brine 400 g', 68, 20],
  ['Roosterkoek with cheese', 45, 12],
  ['Mohair socks', 145, 15],
]

/** Just enough to notice when one company sees something of the other. */
export async function seedNeighbour(sql: Sql): Promise<void> {
  const tenant = { customer_id: NEIGHBOUR_TENANT_ID }
  const department = idOf('department', 'Padstal')
  const category = idOf('category', 'Padstal')
  await insertRows(sql, 'department_groups', [
    { id: department, tenant_id: NEIGHBOUR_TENANT_ID, name: 'Farm stall' },
  ])
  await insertRows(sql, 'product_categories', [{ ...tenant, id: category, name: 'Farm stall' }])
  // The first entry of GOODS is also the one that is sold below, so moving it changes the sale.
  const goods = GOODS.map(([name, price, stock], index) => ({
    id: idOf('padstal', name),
    name,
    price,
    stock,
    index,
  }))
  // Without VAT, base_price and retail_incl are the same. The cost is 60% of the price: 39 for
  // goods of 65.
  await insertRows(
    sql,
    'products',
    goods.map(({ id, name, price, index }) => ({
      ...tenant,
      id,
      sku: `PAD-${index + 1}`,
      name,
      department_group_id: department,
      category_id: category,
      retail_incl: price,
      // The company is too small to charge VAT.
      base_price: price,
      vat_type: 'no_vat',
      cost_excl: price * 0.6,
    })),
  )
  await insertRows(
    sql,
    'branch_products',
    goods.map(({ id, price }) => ({ branch_id: PADSTAL.id, product_id: id, price })),
  )
  await insertRows(
    sql,
    'branch_stock',
    goods.map(({ id, stock }) => ({ branch_id: PADSTAL.id, product_id: id, quantity: stock })),
  )

  const sale = idOf('sale', 'Padstal')
  const { id, name, price } = goods[0]!
  // One moment yesterday serves the sale, its item and its payment, and gives the closure its
  // trading date.
  const soldAt = at(-1, '11:20')
  await insertRows(sql, 'sales', [
    {
      id: sale,
      client_sale_id: 'pos_padstal_1',
      branch_id: PADSTAL.id,
      terminal_id: terminalsOf(PADSTAL)[0]!.id,
      user_id: staffOf(PADSTAL, 'cashier')[0]!.id,
      customer_name: 'Sarie Naudé',
      order_type: 'takeaway',
      subtotal: price,
      total_amount: price,
      payment_method: 'cash',
      payment_status: 'completed',
      created_at: soldAt,
      updated_at: soldAt,
    },
  ])
  await insertRows(sql, 'sale_items', [
    {
      sale_id: sale,
      product_id: id,
      product_name: name,
      unit_price: price,
      subtotal: price,
      created_at: soldAt,
    },
  ])
  // For the 65 due, 100 is handed over; amount holds what was owed, not the note. A first product
  // above 100 would need more tendered.
  await insertRows(sql, 'pos_payments', [
    { sale_id: sale, payment_method: 'cash', amount: price, tendered: 100, created_at: soldAt },
  ])
  // The first ten characters of the moment are its local date, with no conversion to UTC. Expected
  // and counted cash are both the price of the one sale, hence no variance.
  await insertRows(sql, 'day_end_closures', [
    {
      branch_id: PADSTAL.id,
      trading_date: soldAt.slice(0, 10),
      closed_at: at(-1, '23:58'),
      cash_expected: price,
      cash_counted: price,
      variance: 0,
      total_revenue: price,
      cash_sales: price,
      transaction_count: 1,
    },
  ])
}
