/*
 * Checks a shop's rows in the backend against the list of sales that the shop object remembers.
 * Sales are compared as whole sets, then the stock of each product, then the patron's points. It
 * only reads, and it expects that nothing is still on its way.
 */
import { expect } from 'vitest'
import type { Backend } from '../backend/testing'
import { ON_THE_SHELF, type Shop } from './shop'

/**
 * Adding decimals leaves noise, as 0.1 + 0.2 gives 0.30000000000000004; two places make it 0.3. An
 * empty list gives 0.
 */
const sum = (numbers: number[]) => Number(numbers.reduce((total, number) => total + number, 0).toFixed(2))

/** Every sale is there once and whole, and money, points and stock are what was sold. */
export async function expectAllArrived(backend: Backend, { tenant, products, patron, sold }: Shop) {
  const read = async <Row>(text: string, params: unknown[]) =>
    (await backend.context.db.query<Row>(text, params)).rows
  // Counts come from subqueries, because joining lines, tips and payments together would multiply
  // the rows.
  const sales = await read<Record<string, unknown>>(
    `select client_sale_id, order_status, total_amount::float8 as total, tax_amount::float8 as tax,
       tip_amount::float8 as tip, order_number,
       (select count(*)::int from sale_items where sale_id = sales.id) as lines,
       (select count(*)::int from sale_modifiers join sale_items on sale_items.id = sale_item_id
        where sale_id = sales.id) as modifiers,
       (select count(*)::int from order_items where sale_id = sales.id) as dishes,
       (select count(*)::int from order_discounts where sale_id = sales.id) as discounts,
       (select count(*)::int from waiter_tips where sale_id = sales.id) as tips,
       (select coalesce(sum(amount), 0)::float8 from pos_payments where sale_id = sales.id) as paid
     from sales where branch_id = $1`,
    [tenant.branchId],
  )
  const wanted = sold.map(({ sale, ...record }) => ({
    client_sale_id: record.client_sale_id,
    order_status: 'completed',
    total: sale.total_amount,
    tax: sale.tax_amount,
    tip: sale.tip_amount,
    lines: record.sale_items.length,
    modifiers: record.sale_items.flatMap((item) => item.modifiers ?? []).length,
    dishes: record.order_items.length,
    discounts: record.discount ? 1 : 0,
    tips: record.tip ? 1 : 0,
    paid: sale.total_amount,
  }))
  // Neither side has a fixed order, so both are sorted by id. A sale that arrived twice makes the
  // list longer and fails, as does a missing one.
  const byId = (rows: { client_sale_id?: unknown }[]) =>
    rows.toSorted((a, b) => String(a.client_sale_id).localeCompare(String(b.client_sale_id)))
  // The order number is taken out because the expected records don't include it; it is checked by
  // itself below.
  expect(byId(sales.map(({ order_number, ...sale }) => sale))).toEqual(byId(wanted))
  // Two sales with one number can't be told apart on a receipt.
  expect(new Set(sales.map((sale) => sale.order_number)).size).toBe(sold.length)

  // Goes through all products, so one that was never sold must still have its full stock.
  for (const product of products) {
    const [stock] = await read<{ quantity: number }>(
      'select quantity::float8 as quantity from branch_stock where branch_id = $1 and product_id = $2',
      [tenant.branchId, product.id],
    )
    // A product can stand on several lines: 2 on one and 1 on another mean 3 off the shelf.
    const units = sold
      .flatMap(({ sale_items }) => sale_items)
      .filter((item) => item.product_id === product.id)
    expect(ON_THE_SHELF - stock!.quantity, product.name).toBe(sum(units.map((item) => Number(item.quantity))))
  }
  const [member] = await read<{ points: number; awards: number }>(
    `select loyalty_points::float8 as points,
       (select count(*)::int from loyalty_transactions where patron_id = patrons.id) as awards
     from patrons where id = $1`,
    [patron.id],
  )
  // Sales without points add nothing to the list, so they must not have left a loyalty transaction
  // either.
  const awards = sold.flatMap(({ loyalty }) => (loyalty?.points_to_award ? [loyalty.points_to_award] : []))
  expect(member).toEqual({ points: sum(awards), awards: awards.length })
}
