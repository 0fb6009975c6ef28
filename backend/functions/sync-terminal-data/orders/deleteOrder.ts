import { z } from 'zod'
import { allowedBy, personAllowing } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { noteVoided } from '../sales/noteVoided'

/** Its customer would not get what his refund says. */
export const PAYS_BACK =
  'Refunded goods are on this order. Pay it out, or ring the same goods up again if that was a mistake.'

/** Removes an unpaid order with all that hangs on it. What stood on it is left in the audit log alone. */
export default terminalAction({
  fields: z.object({ orderId: z.uuid(), allowed: allowedBy }),
  async run(call) {
    const { sql, fields, place } = call
    const { orderId } = fields
    const person = await personAllowing(call, fields.allowed, 'void_transactions')
    const { rows } = await sql.query<{ isOpen: boolean; isExternal: boolean; paysBack: boolean }>(
      `select payment_status = 'pending' and access.is_unpaid(id) as "isOpen",
         exists (select from sale_items where sale_id = sales.id and cart_line ? 'refundRef') as "paysBack",
         exists (select from external_orders where tillora_sale_id = sales.id) as "isExternal"
       from sales where id = $1 and branch_id = $2 for update`,
      [orderId, place.branchId],
    )
    // Deleted by the first attempt, whose answer was lost.
    if (!rows[0]) return {}
    if (!rows[0].isOpen) {
      throw new Refusal('This tab was paid or voided on another till.', { code: 'ORDER_SETTLED' })
    }
    if (rows[0].isExternal) {
      throw new Refusal('Recall & Pay this app/web order — it cannot be voided or deleted.', {
        code: 'INVALID',
      })
    }
    if (rows[0].paysBack) throw new Refusal(PAYS_BACK, { code: 'INVALID' })
    await noteVoided(call, 'open_order_deleted', [orderId], person)
    await sql.query('delete from sales where id = $1', [orderId])
    return {}
  },
})
