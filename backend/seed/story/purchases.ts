/*
 * Takes goods from order to shelf. An order is written with its lines and totals; receiving it
 * makes a voucher that copies the order's lines, and each new voucher is then booked into stock by
 * the database. Ids link the steps: the order's id is returned to the caller, who passes it on
 * when the goods come. Products, suppliers and managers must exist already.
 */
import { roundCents } from '../../../src/shared/money'
import { addDays, type TradingDate } from '../../../src/shared/tradingDay'
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_TENANT_ID, type SeededBranch } from '../company'
import { staffOf } from '../people'
import { day, insertRows } from '../rows'

const managerOf = (branch: SeededBranch) => staffOf(branch, 'branch_manager')[0]!.id

/** Sent to the supplier on that day. */
export async function orderGoods(
  sql: Sql,
  branch: SeededBranch,
  supplier_id: string,
  order_date: string,
  goods: [product: string, quantity: number][],
): Promise<string> {
  const id = crypto.randomUUID()
  // Each line is rounded by itself: 48 at 7.35 make 352.80, with 52.92 tax.
  const lines = goods.map(([name, quantity]) => {
    const { id: product_id, cost } = productNamed(name)
    const subtotal = roundCents(cost * quantity)
    return {
      purchase_order_id: id,
      product_id,
      description: name,
      quantity,
      unit_cost: cost,
      subtotal,
      vat_amount: roundCents(subtotal * 0.15),
      quantity_received: 0,
    }
  })
  // Adds up the rounded lines, so the order's totals match what its lines show to the cent.
  const sum = (of: 'subtotal' | 'vat_amount') => roundCents(lines.reduce((all, line) => all + line[of], 0))
  const { rows } = await sql.query<{ number: string }>(
    `select next_document_number($1, $2, 'purchase_order', 'PO') as number`,
    [DEMO_TENANT_ID, branch.id],
  )
  // The order date is pasted into the timestamp and so must be a plain year-month-day text. The
  // fixed offset keeps the hour the same whatever time zone the server runs in. The total leaves
  // out the tax, which has its own column.
  await insertRows(sql, 'purchase_orders', [
    {
      id,
      tenant_id: DEMO_TENANT_ID,
      branch_id: branch.id,
      supplier_id,
      po_number: rows[0]!.number,
      order_date,
      expected_delivery_date: addDays(order_date as TradingDate, 3),
      status: 'sent',
      total_amount: sum('subtotal'),
      total_vat: sum('vat_amount'),
      created_by: managerOf(branch),
      created_at: `${order_date}T10:40+02:00`,
    },
  ])
  await insertRows(sql, 'purchase_order_items', lines)
  return id
}

/** The first lines of an order have come; the supplier owes the rest. */
export async function receive(
  sql: Sql,
  order: string,
  { note, lines }: { note: string; lines: number },
): Promise<void> {
  // Lines are ranked by description, not in the order they were entered. With two lines out of
  // cola, ginger beer and orange juice the first two come in full and the juice with 0, which
  // keeps it visible as owed. An unknown order gives no voucher.
  const { rows } = await sql.query<{ id: string }>(
    `with voucher as (
       insert into grv_headers (
         tenant_id, branch_id, supplier_id, purchase_order_id, grv_number, supplier_invoice_number, received_date, received_by)
       select tenant_id, branch_id, supplier_id, id, next_document_number(tenant_id, branch_id, 'grv', 'GRV'), $2, now(), created_by
       from purchase_orders where id = $1 returning id
     ),
     lines as (
       insert into grv_lines (grv_id, product_id, product_name, quantity_ordered, quantity_received, unit_cost)
       select voucher.id, product_id, description, quantity, case when place <= $3 then quantity else 0 end, unit_cost
       from voucher, (
         select item.*, row_number() over (order by description) as place
         from purchase_order_items as item where purchase_order_id = $1
       ) as item
     )
     select id from voucher`,
    [order, note, lines],
  )
  // Needs a statement of its own: inside the query above, the lines just inserted would not be
  // visible yet.
  for (const { id } of rows) await takeIn(sql, id)
}

/** Puts what a voucher lists on the shelf, with a batch number where the goods have one. */
export async function takeIn(sql: Sql, voucher: string): Promise<void> {
  // Only products tracked by batch get an entry, with a number made of today's date and the sku
  // and an expiry forty days on. If there are none the list is '[]' instead of null.
  await sql.query(
    `select internal.receive_goods(id, (
       select coalesce(jsonb_agg(jsonb_build_object(
         'lineId', line.id, 'batchNumber', 'L' || to_char(now(), 'YYMMDD') || '-' || sku, 'expiry', $2::date)), '[]')
       from grv_lines as line join products on products.id = product_id where grv_id = grv.id and tracking_mode = 'batch'
     ), received_by, true)
     from grv_headers as grv where id = $1`,
    [voucher, day(40)],
  )
}
