/*
 * Moves what is left on a settlement voucher to a new voucher and sends a link for it. The request
 * behind the voucher is found and held first, then the voucher is locked, then the old row is
 * emptied and the new one made in a single statement. Only after that is the link sent and the
 * exchange noted in the trail.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { type Delivery, holdRequest, sendLink } from './settlementVouchers'
import { noteInTrail } from './trail'

/**
 * `id` and `cents` are those of the new voucher, not of the one it replaces.
 */
interface Replaced {
  id: string
  cents: number
  reissueCount: number
}

/** For a link that was lost: a new voucher with what is left, under a new code. The old code is worth nothing then. */
export default centreAction({
  right: 'administrator',
  fields: z.object({ settlementVoucherId: z.uuid() }),
  async run(call): Promise<{ delivery: Delivery }> {
    const { sql, caller, scope, fields } = call
    // Only a voucher of this company whose link belongs to a request gets past here; any other id
    // is answered as not found.
    const links = await sql.query<{ requestId: string }>(
      `select request_id as "requestId" from internal.voucher_links join refund_vouchers as voucher on voucher.id = voucher_id
       where voucher.id = $1 and tenant_id = $2 and request_id is not null`,
      [fields.settlementVoucherId, scope.customerId],
    )
    if (!links.rows[0]) throw new Refusal('This voucher no longer exists.', { code: 'NOT_FOUND' })
    const request = await holdRequest(call, links.rows[0].requestId)
    // A till may be taking it right now.
    await sql.query('select from refund_vouchers where id = $1 for no key update', [
      fields.settlementVoucherId,
    ])
    // Both changes draw on `old`, which is empty for a voucher that is spent, expired or no longer
    // active, so then nothing is emptied and nothing is made. All parts see the row as it was
    // before the update, which is why the insert still reads the full balance. Of a voucher for
    // 100 with 45.99 left, the new one has 45.99 as original and remaining amount, and `cents` is
    // 4599.
    const { rows } = await sql.query<Replaced>(
      `with old as (
         select * from refund_vouchers
         where id = $1 and status = 'active' and remaining_balance > 0 and expires_at > now()
       ), emptied as (
         update refund_vouchers set remaining_balance = 0, status = 'replaced' where id = (select id from old)
       )
       insert into refund_vouchers
         (tenant_id, voucher_code, original_amount, remaining_balance, parent_voucher_id, issued_by)
       select tenant_id, internal.new_voucher_code(), remaining_balance, remaining_balance, id, $2 from old
       returning id, round(original_amount * 100)::int as cents,
         (select max(reissue_count) + 1 from internal.voucher_links where voucher_id = $1) as "reissueCount"`,
      [fields.settlementVoucherId, caller.userId],
    )
    const made = rows[0]
    if (!made) {
      throw new Refusal('This voucher was used or replaced meanwhile.', { code: 'VOUCHER_SPENT' })
    }
    const { id: voucherId, cents, reissueCount } = made
    const delivery = await sendLink(call, { request, voucherId, cents, reissueCount })
    // The note is filed under the new voucher and names the old one in `replaces`, so the chain
    // can be followed backwards.
    await noteInTrail(call, {
      action: 'wallet.voucher_reissued',
      entityType: 'voucher',
      entityId: voucherId,
      metadata: {
        deletion_request: request.id,
        replaces: fields.settlementVoucherId,
        delivery: delivery.status,
      },
    })
    return { delivery }
  },
})
