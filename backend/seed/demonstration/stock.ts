/*
 * Brings goods into a store, for the opening stock and for the later deliveries. The two differ in
 * the query that says which products come and how many. A shared receiver turns that into vouchers
 * by supplier, marks them as received and moves the resulting stock movements to the day of
 * delivery.
 */
import type { Sql } from '../../db/database'
import { at } from '../generate'
import type { Demonstration, Store } from './company'
import { INGREDIENT_STOCK, planOf } from './goods'

/** Fills a store's shelves: one voucher for each supplier. */
export async function openStock(
  sql: Sql,
  demo: Demonstration,
  store: Store,
  dayOffset: number,
): Promise<void> {
  const { departments } = planOf(demo.businessType)
  // Each product takes the quantity of its department. Departments without one are left out here.
  const stock = departments.flatMap(({ goods, stock: quantity }) =>
    quantity ? goods.map(([name]) => ({ name, quantity })) : [],
  )
  // Products are matched by name. An ingredient that is not in the list gets the standard quantity
  // through coalesce; any other product outside the list is filtered out.
  await receive(
    sql,
    demo,
    store,
    dayOffset,
    `select products.id, coalesce(wanted.quantity, ${INGREDIENT_STOCK})
     from products left join jsonb_to_recordset($5) as wanted (name text, quantity numeric) using (name)
     where customer_id = $1 and (wanted.name is not null or product_type = 'ingredient')`,
    JSON.stringify(stock),
  )
  // Works from the quantities on the shelf at this moment, so it has to follow the delivery: 40 in
  // stock gives a minimum of 10 and a maximum of 60.
  await sql.query(
    `update branch_stock set min_quantity = ceil(quantity * 0.25), max_quantity = ceil(quantity * 1.5) where branch_id = $1`,
    [store.id],
  )
}

/** Brings what was sold since the last delivery. */
export const restock = (sql: Sql, demo: Demonstration, store: Store, dayOffset: number) =>
  receive(
    sql,
    demo,
    store,
    dayOffset,
    `select product_id, ceil(-sum(quantity)) from stock_movements
     where branch_id = $2 and reference_type = 'sale' and balance_after is not null and created_at >= $5::timestamptz
     group by product_id having sum(quantity) < 0`,
    at(dayOffset - 7, '06:30'),
  )

/**
 * `goods` is a select of product id and quantity that becomes part of the statement's text. It may
 * use $1 for the tenant, $2 for the store, $3 for the moment, $4 for the voucher number and $5 for
 * `argument`.
 */
async function receive(
  sql: Sql,
  demo: Demonstration,
  store: Store,
  dayOffset: number,
  goods: string,
  argument: string,
): Promise<void> {
  // A store code ending in ABC0001, 23 days back, gives its second supplier the number
  // GRV-ABC000123-2.
  await sql.query(
    `with delivered (product_id, quantity) as (${goods}),
     line as (
       select product_id, quantity, supplier_id, name, cost_excl
       from delivered join products on products.id = product_id where quantity > 0
     ),
     voucher as (
       insert into grv_headers (
         tenant_id, branch_id, supplier_id, grv_number, supplier_invoice_number, received_date, created_at, updated_at)
       select $1, $2, supplier_id, 'GRV-' || $4 || '-' || place, 'INV-' || $4 || '-' || place, $3, $3, $3
       from (
         select supplier_id, row_number() over (order by supplier_id) as place from line group by supplier_id
       ) as suppliers
       returning id, supplier_id
     )
     insert into grv_lines (
       grv_id, product_id, product_name, quantity_ordered, quantity_received, unit_cost, created_at)
     select voucher.id, product_id, name, quantity, quantity, cost_excl, $3 from line join voucher using (supplier_id)`,
    [demo.id, store.id, at(dayOffset, '06:30'), `${store.code.slice(-7)}${-dayOffset}`, argument],
  )
  // Follows the lines, so that a voucher is complete when its status changes. It takes all drafts
  // of the store.
  await sql.query(`update grv_headers set status = 'received' where branch_id = $1 and status = 'draft'`, [
    store.id,
  ])
  await dateMovements(sql, store, 'grv', at(dayOffset, '06:30'))
}

/** The triggers book everything now, and the books follow when the transaction ends: both are to say when it happened. */
async function dateMovements(sql: Sql, store: Store, kind: string, moment: string): Promise<void> {
  // now() stands still within a transaction, so this finds what was booked since the transaction
  // began and passes over movements already moved into the past. Booking and dating must therefore
  // share one transaction.
  await sql.query(
    `update stock_movements set created_at = $3, moved_at = $3
     where branch_id = $1 and reference_type = $2 and created_at >= now()`,
    [store.id, kind, moment],
  )
}
