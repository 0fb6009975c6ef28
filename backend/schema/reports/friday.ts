/*
 * Fills a company with two products and six orders on one fixed day, using plain SQL, and hands
 * back that day and the product ids. The products go in first because the sale lines point at
 * their ids. The orders run one after another, each going from a pending sale to its line, then a
 * payment if it was completed, and last its final status.
 */
import { randomUUID } from 'node:crypto'
import type { Sql } from '../../db/database'

const DAY = '2026-03-06'

/**
 * One Friday of a shop whose figures everybody knows, for whatever shows turnover: R397.50 with VAT of R49.50, 4 sales of
 * R99.38 each, R23 refunded; cash R225, card R115, account R57.50; standard-rated 330 and 49.50, zero-rated 18. One more
 * order, of R100, was voided before it was paid.
 */
export async function playFriday(sql: Sql, { id: companyId, branchId }: { id: string; branchId: string }) {
  const product = async (name: string, vatType: string, cost: number) => {
    const id = randomUUID()
    await sql.query(
      'insert into products (id, customer_id, name, sku, vat_type, cost_excl) values ($1, $2, $3, $3, $4, $5)',
      [id, companyId, name, vatType, cost],
    )
    return id
  }
  const goods = {
    coffee: await product('Coffee', 'standard', 20),
    bread: await product('Brown bread', 'zero_rated', 12),
  }
  const sell = async (
    line: [product: keyof typeof goods, quantity: number, price: number],
    total: number,
    tax: number,
    method: string,
    { tip = 0, status = 'completed', hour = 10 } = {},
  ) => {
    const id = randomUUID()
    const [name, quantity, price] = line
    // Prices include VAT, so the subtotal is the total less the tax: 230 - 30 = 200. The time is
    // stored two hours before the given hour, so hour 9 becomes 07:00 on the day.
    await sql.query(
      `insert into sales (id, branch_id, total_amount, subtotal, tax_amount, tip_amount, payment_method, trading_date, created_at,
         payment_status, order_status)
       values ($1, $2, $3, $3 - $4::numeric, $4, $5, $6, $7, $7::date + $8 * interval '1 hour', 'pending', 'pending')`,
      [id, branchId, total, tax, tip, method, DAY, hour - 2],
    )
    await sql.query(
      `insert into sale_items (sale_id, product_id, product_name, quantity, unit_price, subtotal)
       values ($1, $2, $3, $4, $5, $6)`,
      [id, goods[name], name, quantity, price, quantity * price],
    )
    // The voided order gets no payment row, so its R100 is never in pos_payments.
    if (status === 'completed')
      await sql.query('insert into pos_payments (sale_id, payment_method, amount) values ($1, $2, $3)', [
        id,
        method,
        total,
      ])
    await sql.query(`update sales set order_status = 'completed', payment_status = $2 where id = $1`, [
      id,
      status,
    ])
    return id
  }
  await sell(['coffee', 4, 57.5], 230, 30, 'cash', { hour: 9 })
  await sell(['coffee', 2, 57.5], 115, 15, 'card', { tip: 10, hour: 12 })
  await sell(['coffee', 1, 57.5], 57.5, 7.5, 'account', { hour: 12 })
  await sell(['bread', 1, 18], 18, 0, 'cash', { hour: 17 })
  // The refund is a sale with a negative price, which brings cash to 230 + 18 - 23 = 225 and VAT
  // to 52.50 - 3 = 49.50.
  await sell(['coffee', 1, -23], -23, -3, 'cash', { hour: 18 })
  await sell(['coffee', 1, 100], 100, 13.04, 'cash', { status: 'voided' })
  return { day: DAY, goods }
}
