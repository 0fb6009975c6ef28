/*
 * Leaves open work for people to practise on: a purchase order to receive, a damaged item and
 * reservations in a store, and a client's sales order for the company. Products are picked through
 * branch_stock, so stock has to be in place before either function runs. Dates are relative to
 * today, so the tasks look current whenever they are seeded.
 */
import type { Sql } from '../../db/database'
import { day, insertRows } from '../generate'
import type { Demonstration, Store } from './company'

/** What waits in each store for whoever trains there: goods on their way, something thrown away, and guests for tonight. */
export async function fillDesk(sql: Sql, demo: Demonstration, store: Store): Promise<void> {
  // Orders up to four products from the supplier of the first product by name that has one. All of
  // them share that supplier, so the grouping makes a single order, and joining it with every
  // wanted product gives each line the right order. At a cost of 10, a line comes to 240 plus 36
  // VAT. If no product has a supplier, nothing is written.
  await sql.query(
    `with wanted as (
       select products.id, name, supplier_id, cost_excl, 24 as quantity, round(cost_excl * 24, 2) as subtotal
       from branch_stock join products on products.id = product_id
       where branch_id = $2 and supplier_id = (
         select supplier_id from branch_stock join products on products.id = product_id
         where branch_id = $2 and supplier_id is not null order by name limit 1)
       order by name limit 4
     ),
     placed as (
       insert into purchase_orders (
         tenant_id, branch_id, supplier_id, po_number, order_date, expected_delivery_date, status, total_amount, total_vat)
       select $1, $2, supplier_id, next_document_number($1, $2, 'purchase_order', 'PO'), $3, $4, 'sent', sum(subtotal),
         round(sum(subtotal) * 0.15, 2)
       from wanted group by supplier_id returning id
     )
     insert into purchase_order_items (
       purchase_order_id, product_id, description, quantity, unit_cost, subtotal, vat_amount, quantity_received)
     select placed.id, wanted.id, name, quantity, cost_excl, subtotal, round(subtotal * 0.15, 2), 0 from placed, wanted`,
    [demo.id, store.id, day(-1), day(1)],
  )
  // Asking for more than 2 in stock means that taking 2 away can't bring it to zero. The person
  // stays null if the company has no staff.
  await sql.query(
    `insert into stock_adjustments (branch_id, product_id, quantity_change, adjustment_type, notes, adjusted_by)
     select $1, product_id, -2, 'damage', 'Fell from the shelf', $2
     from branch_stock join products on products.id = product_id where branch_id = $1 and quantity > 2 order by name limit 1`,
    [store.id, demo.staff[0]?.id ?? null],
  )
  const { rows: tables } = await sql.query<{ table_number: string }>(
    'select table_number from pos_tables where branch_id = $1 order by table_number limit 2',
    [store.id],
  )
  const guests = ['Amahle Ndlovu', 'Johan Botha']
  // The first table is booked today for two, the second tomorrow for four. A store without tables
  // gets no reservations.
  await insertRows(
    sql,
    'reservations',
    tables.map(({ table_number }, index) => ({
      tenant_id: demo.id,
      branch_id: store.id,
      customer_name: guests[index],
      party_size: 2 + index * 2,
      reservation_date: day(index),
      reservation_time: '19:00',
      table_number,
    })),
  )
}

/** A client with an order to confirm, pick, deliver and bill. */
export async function addClient(sql: Sql, { id, bookId, stores }: Demonstration): Promise<void> {
  // The ids are made here so that the order can name its client, and the lines their order,
  // without reading anything back.
  const [client, order] = [crypto.randomUUID(), crypto.randomUUID()]
  await sql.query(
    `insert into fin_customers (id, tenant_id, book_id, client_code, name, client_type, credit_limit)
     values ($1, $2, $3, next_document_number($2, null, 'client', 'CL'), 'Practice Primary School', 'account', 10000)`,
    [client, id, bookId],
  )
  await sql.query(
    `insert into sales_orders (id, tenant_id, branch_id, book_id, client_id, order_number, order_date, required_date)
     values ($1, $2, $3, $4, $5, next_document_number($2, $3, 'sales_order', 'SO'), $6, $7)`,
    [order, id, stores[0]!.id, bookId, client, day(-1), day(3)],
  )
  // Twelve each of two products at the standard rate. The shelf price includes VAT and the line
  // wants it without, so 115 becomes 100.
  await sql.query(
    `insert into sales_order_lines (
       tenant_id, sales_order_id, line_no, product_id, description, quantity_ordered, unit_price_excl, vat_rate)
     select $1, $2, row_number() over (order by name), id, name, 12, round(retail_incl / 1.15, 4), 15
     from (
       select products.id, name, retail_incl from branch_stock join products on products.id = product_id
       where branch_id = $3 and retail_incl > 0 and vat_type = 'standard' order by name limit 2
     ) as goods`,
    [id, order, stores[0]!.id],
  )
  // Runs last, once the order has its lines.
  await sql.query('select internal.total_draft($1)', [order])
}
