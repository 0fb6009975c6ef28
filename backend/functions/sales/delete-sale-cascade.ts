/*
 * Deletes one sale for good and answers with the goods that went back and whether its invoice
 * number was freed. Locks come first, then the checks, and nothing is written until these have
 * passed. What the answer and the audit log need is gathered while the rows still exist; after
 * that the sale is voided, posted and deleted, in this order. A row lock lasts as long as its
 * transaction, so the steps count on sharing one.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/**
 * The last two fields aren't columns but are worked out by the query, under quoted names because
 * Postgres would fold the capitals.
 */
interface Sale {
  branch_id: string
  payment_status: string
  order_status: string
  is_sandbox: boolean
  invoice_number: string | null
  isClosed: boolean
  hasRefund: boolean
}

/**
 * Removes a sale as if it had never been rung up. It is voided first, so goods, points, vouchers, accounts and books follow
 * by the road that they always take. The number of a real invoice stays used: a customer may hold it on paper.
 */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ sale_id: z.uuid() }),
  async run({ sql, input, caller }) {
    const id = input.sale_id
    // Before the sale is locked: a day end that is under way locks it too.
    await sql.query('select internal.join_trading_day(branch_id) from sales where id = $1', [id])
    // Locked in a statement of its own. At Postgres's default isolation level the query below then
    // also sees what another transaction committed while this one waited.
    await sql.query('select from sales where id = $1 for update', [id])
    const { rows } = await sql.query<Sale>(
      `select
         branch_id, payment_status, order_status, is_sandbox, invoice_number,
         exists (
           select from day_end_closures as closure
           where closure.branch_id = sales.branch_id and closure.status <> 'reopened'
             and (closure.trading_date = sales.trading_date or sales.trading_date = any (covered_dates))) as "isClosed",
         exists (select from refunds where original_sale_id = sales.id or paid_sale_id = sales.id)
           as "hasRefund"
       from sales where id = $1`,
      [id],
    )
    const sale = rows[0]
    if (!sale) throw new Refusal('This sale no longer exists.')
    if (sale.isClosed)
      throw new Refusal('The day of this sale is closed. Reopen it first, or refund the sale.')
    if (sale.hasRefund) throw new Refusal('This sale belongs to a refund, which would lose it.')
    if (sale.order_status !== 'completed') {
      throw new Refusal('This order is still open. Void it at the till.')
    }

    // Goods that leave are negative movements: a sale of 2 sums to -2 and is reported as 2.
    // Products with no net outflow are left out. It is read before the voiding, while the
    // movements stand as the sale made them.
    const { rows: goods } = await sql.query<{ product_id: string; quantity: number }>(
      `select product_id, -sum(quantity)::float as quantity from stock_movements
       where reference_type = 'sale' and reference_id = $1 group by 1 having sum(quantity) < 0`,
      [id],
    )
    // Test sales leave no trace in the log. For others the sale is stored with its items and
    // payments as JSON, since the rows are about to go. Postgres runs the insert in `noted`
    // although the select never reads from it.
    if (!sale.is_sandbox) {
      await sql.query(
        `with noted as (
           insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data)
           select 'paid_sale_deleted', 'sales', sales.id, customer_id, branch_id, $2, to_jsonb(sales) || jsonb_build_object(
             'items', (select jsonb_agg(to_jsonb(sale_items)) from sale_items where sale_id = sales.id),
             'payments', (select jsonb_agg(to_jsonb(pos_payments)) from pos_payments where sale_id = sales.id))
           from sales join branches on branches.id = branch_id where sales.id = $1
         )
         select internal.note_risk(
           customer_id, branch_id, 'paid_sale_deleted', 'sale', $2, total_amount,
           'Sale ' || coalesce(order_number, sales.id::text), now())
         from sales join branches on branches.id = branch_id where sales.id = $1`,
        [id, caller.userId],
      )
    }
    await sql.query(
      `update sales set payment_status = 'voided' where id = $1 and payment_status <> 'voided'`,
      [id],
    )
    // Posted after the status has changed and before the row goes, because it works from the
    // sale's id.
    await sql.query('select internal.post_sale($1)', [id])
    await sql.query('delete from voids where sale_id = $1', [id])
    await sql.query('delete from sales where id = $1', [id])

    // The last number of a test sale is given out again.
    const { affected } = await sql.query(
      `update internal.number_counters set last_number = last_number - 1
       where $3 and name = 'invoice ' || $1 and last_number = substring($2 from '\\d+$')::bigint`,
      [sale.branch_id, sale.invoice_number, sale.is_sandbox],
    )
    // `reset` is true only for a test sale that holds the latest number: with the counter at 2,
    // INV-A-000002 takes it back to 1. Once a third is given out, or if the sale has no number,
    // the counter stays.
    return {
      success: true,
      stock_restored: goods,
      invoice_reset: { reset: affected > 0, from: sale.invoice_number },
    }
  },
})
