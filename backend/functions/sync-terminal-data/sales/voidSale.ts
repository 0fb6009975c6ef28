/*
 * Turns a sale to 'voided' and answers with what has to go back to the customer. The run locks the
 * sale's row, reads in one query all that could forbid the void, refuses case by case, and asks
 * for the permission last. Only then does it write the status, the void with its event, and the
 * release of the table. A repeated request finds the status already 'voided' and gets the earlier
 * void's id, with nothing written. Both ways end in the same helper, so a till can treat either
 * answer alike.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { allowedBy, personAllowing } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { PAYS_BACK } from '../orders/deleteOrder'
import type { RefundVoucher } from '../refunds/refundVoucher'
import { jsonRows } from '../rows'

/**
 * What one read tells of the sale once its row is locked. The flags are worked out by the
 * database; `voidId` is the oldest void of the sale, or null where there is none.
 */
interface Voided {
  status: string
  refunded: number
  paidOut: boolean
  isUnderReview: boolean
  isUnpaidExternal: boolean
  paysBack: boolean
  voidId: string | null
}

/**
 * Voids an open order or a paid sale, with its record and event. Stock, points, account, wallet and vouchers follow the
 * status; cash and card are for the cashier to hand back.
 */
export default terminalAction({
  fields: z.object({ saleId: z.uuid(), reason: z.string().trim().min(1), allowed: allowedBy }),
  async run(call) {
    const { sql, fields, place, caller } = call
    const { saleId, reason, allowed } = fields
    // By itself: what stands beside the row would be read as it was before a refund that we wait for.
    await sql.query('select from sales where id = $1 and branch_id = $2 for no key update', [
      saleId,
      place.branchId,
    ])
    const { rows } = await sql.query<Voided>(
      `select payment_status as status, internal.refunded(id) as refunded,
         exists (select from refunds where paid_sale_id = sales.id) as "paidOut",
         exists (select from late_sales_reconciliation_queue where sale_id = sales.id and status = 'awaiting_review')
           as "isUnderReview",
         payment_status = 'pending' and exists (select from external_orders where tillora_sale_id = sales.id)
           as "isUnpaidExternal",
         payment_status = 'pending' and exists (
           select from sale_items where sale_id = sales.id and cart_line ? 'refundRef') as "paysBack",
         (select id from voids where sale_id = sales.id order by created_at limit 1) as "voidId"
       from sales where id = $1 and branch_id = $2`,
      [saleId, place.branchId],
    )
    const sale = rows[0]
    // A sale of another branch gives no row either, so its answer is the same as for an unknown
    // id.
    if (!sale) throw new Refusal('This sale is not known at this branch.', { code: 'INVALID' })
    // By the first attempt, whose answer was lost.
    if (sale.status === 'voided') return { voidId: sale.voidId, duplicate: true, ...(await handBack()) }
    // The check for a sale already voided must stay above these refusals: a repeat has to get its
    // answer, not a refusal or a second question for approval. Here a sale of 100 of which 30 went
    // back stops, while 0 refunded goes on.
    if (sale.refunded > 0) {
      throw new Refusal('A part of this sale was refunded. Refund the rest instead.', { code: 'INVALID' })
    }
    if (sale.paidOut) {
      throw new Refusal('This sale paid out a refund. Ring the goods up again instead.', { code: 'INVALID' })
    }
    // The books don't have it yet, though its drawer was banked with its cash.
    if (sale.isUnderReview) {
      const error =
        'This sale came after its day was closed. Discard it under Late-Arriving Sales, or refund it.'
      throw new Refusal(error, { code: 'INVALID' })
    }
    if (sale.paysBack) throw new Refusal(PAYS_BACK, { code: 'INVALID' })
    // Holds only while the payment is pending. Once the same order is paid, the flag is false and
    // it can be voided like another sale.
    if (sale.isUnpaidExternal) {
      const error = 'Recall & Pay this app/web order — it cannot be voided or deleted.'
      throw new Refusal(error, { code: 'INVALID' })
    }
    // Stands before the first write, and after the refusals that no permission could lift.
    const person = await personAllowing(call, allowed, 'void_transactions')
    await sql.query(`update sales set payment_status = 'voided' where id = $1`, [saleId])
    // At a terminal the request names the member of staff, or nobody; elsewhere it is the
    // signed-in caller. The insert passes this through `known_staff` and stores what that returns.
    const staffId = place.terminalId ? (allowed.staffId ?? null) : caller.userId
    // One statement, so the event can take the new void's id and actor from `written`. Postgres
    // runs `raised` to its end although nothing selects from it. The void's reason carries the
    // override, as in '[Manager Override: <id>] Wrong table', while the event keeps the bare
    // 'Wrong table' and the id in a field of its own. The casts are needed because
    // `jsonb_build_object` takes arguments of any type and can't tell that of a parameter.
    const { rows: voids } = await sql.query<{ id: string }>(
      `with written as (
         insert into voids (tenant_id, branch_id, sale_id, void_type, reason, status, voided_by, approved_by)
         values ($1, $2, $3, 'full', $4, 'approved', internal.known_staff($5, $2), $6) returning id, voided_by
       ), raised as (
         insert into events (tenant_id, store_id, event_type, entity_type, entity_id, payload, actor_user_id)
         select $1, $2, 'void_processed', 'void', written.id, jsonb_build_object(
           'orderNumber', order_number, 'totalAmount', total_amount, 'reason', $7::text, 'overrideBy', $8::uuid), voided_by
         from written, sales where sales.id = $3
       )
       select id from written`,
      [
        place.tenantId,
        place.branchId,
        saleId,
        allowed.approval ? `[Manager Override: ${person.id}] ${reason}` : reason,
        staffId,
        person.id,
        reason,
        allowed.approval ? person.id : null,
      ],
    )
    // Without a table no row matches, and the function isn't called.
    await sql.query(
      'select internal.leave_table(table_id, now()) from sales where id = $1 and table_id is not null',
      [saleId],
    )
    return { voidId: voids[0]!.id, duplicate: false, ...(await handBack()) }

    /** What went back to a voucher needs a slip again, for the till has kept the old one. */
    async function handBack() {
      return {
        payments: await jsonRows<Pick<Row<'pos_payments'>, 'payment_method' | 'amount'>>(
          sql,
          'select payment_method, amount from pos_payments where sale_id = $1',
          [saleId],
        ),
        vouchers: await jsonRows<
          Pick<RefundVoucher, 'id' | 'voucher_code' | 'remaining_balance' | 'expires_at'>
        >(
          sql,
          `select voucher.id, voucher_code, remaining_balance, expires_at
           from internal.returned_redemptions as returned join refund_vouchers as voucher on voucher.id = refund_voucher_id
           where returned.sale_id = $1`,
          [saleId],
        ),
      }
    }
  },
})
