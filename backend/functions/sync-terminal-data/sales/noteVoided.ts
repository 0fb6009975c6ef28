/*
 * Copies each given order, with its lines, into the audit log in a single statement. It reads the
 * rows as they stand, so it has to run before the orders are deleted or changed; an id that
 * matches no sale leaves no entry.
 */
import type { Sql } from '../../../db/database'
import type { Person } from '../../runtime/approvals'
import type { Place } from '../../runtime/terminals'

/** Writes down what stood on unpaid orders that nobody will pay, and who allowed it, if anybody did. */
export async function noteVoided(
  { sql, place }: { sql: Sql; place: Place },
  action: 'table_force_closed' | 'open_order_deleted' | 'external_order_cancelled' | 'open_order_forgotten',
  orderIds: string[],
  person: Person | null,
  reason?: string | null,
): Promise<void> {
  // Without a reason, the table stands in for it, such as "Table 7". `concat_ws` skips a null
  // table number, which leaves just "Table".
  await sql.query(
    `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data, new_data)
     select $1, 'pos_terminal', id, $3, branch_id, $4,
       to_jsonb(sales) || jsonb_build_object('sale_items', (
         select jsonb_agg(to_jsonb(sale_items) - 'cart_line') from sale_items where sale_id = sales.id)),
       jsonb_build_object(
         'terminal_id', $5::uuid, 'order_number', order_number, 'total_amount', total_amount,
         'authorized_by_id', $4::uuid, 'authorized_by_name', $6::text,
         'reason', coalesce($7, concat_ws(' ', 'Table', table_number)))
     from sales where id = any ($2)`,
    [
      action,
      orderIds,
      place.tenantId,
      person?.id ?? null,
      place.terminalId,
      person?.name ?? null,
      reason ?? null,
    ],
  )
}
