import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { type RefundVoucher, requireShown } from './refundVoucher'

/**
 * Takes a voucher off a sale that is not paid yet, and puts its money back. Also for a redemption that got no answer:
 * should it still arrive, it is refused.
 */
export default terminalAction({
  fields: z.object({ voucherId: z.uuid(), redemptionId: z.uuid() }),
  async run({ sql, fields, place }) {
    const { voucherId, redemptionId } = fields
    await requireShown(sql, place, voucherId)
    await sql.query('select from refund_vouchers where id = $1 for no key update', [voucherId])
    // Read only once it is held: a sale may be noting at this moment that it was paid with it.
    const { rows } = await sql.query<{ saleId: string | null }>(
      'select sale_id as "saleId" from voucher_redemptions where id = $1 and refund_voucher_id = $2 for update',
      [redemptionId, voucherId],
    )
    const { rows: paid } = await sql.query(`select from sales where id = $1 and payment_status <> 'voided'`, [
      rows[0]?.saleId ?? null,
    ])
    if (paid.length) throw new Refusal('This voucher has paid for a sale.', { code: 'VOUCHER_SPENT' })
    const [voucher] = await jsonRows<RefundVoucher>(sql, 'select * from internal.return_redemption($1, $2)', [
      redemptionId,
      voucherId,
    ])
    return { voucher: voucher! }
  },
})
