import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import type { RefundVoucher } from './refundVoucher'
import { jsonRows } from './rows'

/**
 * Takes a voucher off a sale that is not paid yet, and puts its money back. Also for a redemption that got no answer:
 * should it still arrive, it is refused.
 */
export default terminalAction({
  fields: z.object({ voucherId: z.uuid(), redemptionId: z.uuid() }),
  async run({ sql, fields, place }) {
    const { voucherId, redemptionId } = fields
    const { rows } = await sql.query<{ isPaid: boolean }>(
      `select exists (
         select from voucher_redemptions join sales on sales.id = sale_id
         where voucher_redemptions.id = $3 and payment_status <> 'voided') as "isPaid"
       from refund_vouchers where id = $1 and tenant_id = $2 for no key update`,
      [voucherId, place.tenantId, redemptionId],
    )
    if (!rows[0]) throw new Refusal('This voucher is not known here.', { code: 'INVALID' })
    if (rows[0].isPaid) throw new Refusal('This voucher has paid for a sale.', { code: 'VOUCHER_SPENT' })
    const [voucher] = await jsonRows<RefundVoucher>(sql, 'select * from internal.return_redemption($1, $2)', [
      redemptionId,
      voucherId,
    ])
    return { voucher: voucher! }
  },
})
