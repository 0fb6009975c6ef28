import { z } from 'zod'
import { managerApproval, managerNoted, redeemApproval } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

/**
 * Corrects how a paid sale was paid, which takes a manager's PIN. It is refused for the lack of one only when nothing else
 * stands in the way, so a till asks without him first.
 */
export default terminalAction({
  fields: z.object({
    saleId: z.uuid(),
    method: z.enum(['cash', 'card', 'eft', 'voucher', 'account']),
    reason: z.string().trim().min(1),
    approval: managerApproval.nullish(),
    staffId: z.uuid().nullish(),
  }),
  async run({ sql, fields, place, caller }) {
    const { saleId, method, reason, approval, staffId } = fields
    const { rows } = await sql.query<{ was: string | null; status: string; isCounted: boolean }>(
      `select payment_method as was, payment_status as status,
         exists (
           select from terminal_shift_closures as shift
           where shift.terminal_id = sales.terminal_id and shift.closed_at > sales.created_at
         ) or exists (
           select from day_end_closures as day
           where day.branch_id = sales.branch_id and day.trading_date = sales.trading_date and day.status <> 'reopened'
         ) as "isCounted"
       from sales where id = $1 and branch_id = $2 for no key update`,
      [saleId, place.branchId],
    )
    const sale = rows[0]
    if (sale?.status !== 'completed') {
      throw new Refusal('Only the payment of a paid sale of this branch can be corrected.', {
        code: 'INVALID',
      })
    }
    // By the first attempt, whose answer was lost.
    if (sale.was === method) return { was: method, isCounted: sale.isCounted, duplicate: true }
    await sql.query('select internal.correct_tender(sales, $2) from sales where id = $1', [saleId, method])
    if (!approval) throw new Refusal('Please enter a manager PIN.', { code: 'APPROVAL_NEEDED' })
    const manager = await redeemApproval(sql, approval, place, 'change_payment_type')
    await sql.query(
      `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
       select 'till_opened', 'pos_terminal', id, $2, $3, internal.known_staff($4, $3), $5::jsonb || jsonb_build_object(
         'order_number', order_number, 'total_amount', total_amount)
       from sales where id = $1`,
      [
        saleId,
        place.tenantId,
        place.branchId,
        place.terminalId ? (staffId ?? null) : caller.userId,
        JSON.stringify({
          terminal_id: place.terminalId,
          context: 'correct_payment_type',
          override_method: 'manager_pin',
          ...managerNoted(manager),
          sale_id: saleId,
          old_method: sale.was,
          new_method: method,
          reason,
        }),
      ],
    )
    /** Its drawer was counted with the old payment, and that count stays as it is. */
    return { was: sale.was, isCounted: sale.isCounted, duplicate: false }
  },
})
