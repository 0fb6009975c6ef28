import { z } from 'zod'
import { terminalAction } from '../action'
import { receiverOf } from './goodsIn'

/** Another voucher with the supplier's same number: whoever captures a delivery learns early that somebody else has. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    /** Of the voucher that is being captured. */
    id: z.uuid(),
    supplierId: z.uuid(),
    reference: z.string().trim().min(1),
    staffId: z.uuid().nullish(),
  }),
  async run(call) {
    const { sql, place, fields } = call
    await receiverOf(call, fields.staffId)
    const { rows } = await sql.query<{ number: string; status: string }>(
      `select grv_number as number, status from grv_headers
       where tenant_id = $1 and supplier_id = $2 and id <> $3 and status <> 'cancelled'
         and lower(trim(supplier_invoice_number)) = lower($4)
       order by created_at desc limit 1`,
      [place.tenantId, fields.supplierId, fields.id, fields.reference],
    )
    return { same: rows[0] ?? null }
  },
})
