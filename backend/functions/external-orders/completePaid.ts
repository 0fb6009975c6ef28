import type { SaleSyncPayload } from '../../../src/sale/saleRows'
import type { Sql } from '../../db/database'
import type { Place } from '../runtime/terminals'

interface PaidTab {
  orderId: string
  saleId: string
  place: Pick<Place, 'branchId' | 'terminalId'>
  /** What else the sale settles. */
  settles?: Pick<SaleSyncPayload, 'woo_order_ids'>
}

/** Completes a tab whose money came in at the shop where its customer ordered, so no drawer has it. */
export async function completePaid(
  sql: Sql,
  { orderId, saleId, place, settles = {} }: PaidTab,
): Promise<void> {
  await sql.query(
    `select internal.record_sale($2, $3, $5::jsonb || jsonb_build_object(
       'open_sale_id', id,
       'sale', to_jsonb(sales) - '{id,created_at,trading_date,cash_session_id}'::text[] || jsonb_build_object(
         'client_sale_id', 'external_' || $4::text, 'payment_method', 'paid_online', 'payment_status', 'completed'),
       'sale_items', (select jsonb_agg(to_jsonb(sale_items)) from sale_items where sale_id = sales.id),
       'order_items', '[]'::jsonb,
       'pos_payments', jsonb_build_array(jsonb_build_object(
         'id', $4::text, 'payment_method', 'paid_online', 'amount', total_amount))))
     from sales where id = $1`,
    [saleId, place.branchId, place.terminalId, orderId, JSON.stringify(settles)],
  )
}
