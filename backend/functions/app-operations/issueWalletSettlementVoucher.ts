/*
 * Turns what is left in a wallet into a voucher and sends the member its link. The request is held
 * and the wallet locked before the balance is read, so of two calls at once the later one finds
 * nothing left and answers with the voucher already made. Otherwise the voucher is inserted, the
 * same cents leave the wallet, the link is sent and the trail notes how that went.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { type Delivery, holdRequest, sendLink, vouchersOf } from './settlementVouchers'
import { noteInTrail } from './trail'

/** Empties the wallet of a member who asked to be forgotten into a voucher, which any till of the company takes. */
export default centreAction({
  right: 'administrator',
  fields: z.object({ deletionRequestId: z.uuid() }),
  async run(call): Promise<{ reused: boolean; delivery: Delivery }> {
    const { sql, caller, scope, fields } = call
    const request = await holdRequest(call, fields.deletionRequestId)
    const wallets = await sql.query<{ id: string }>(
      `select wallet.id from patron_wallets as wallet join patron_app_profiles as profile on profile.id = wallet.patron_id
       where profile.patron_id = $1 for no key update of wallet`,
      [request.patronId],
    )
    const walletId = wallets.rows[0]?.id ?? null
    // In whole cents: 45.99 comes back as 4599, and the insert below divides by 100 again.
    const held = await sql.query<{ cents: number }>(
      'select round(internal.wallet_balance($1) * 100)::int as cents',
      [walletId],
    )
    const { cents } = held.rows[0]!
    if (!walletId || cents <= 0) {
      // A redeemed or superseded voucher doesn't match, so an empty wallet with only those is
      // refused.
      const [last] = (await vouchersOf(sql, request.id)).filter(({ status }) => /^(re)?issued$/.test(status))
      if (last) return { reused: true, delivery: { status: last.delivery_status } }
      throw new Refusal('There is nothing in this wallet to settle.', { code: 'INVALID' })
    }

    const { rows } = await sql.query<{ id: string }>(
      `insert into refund_vouchers (tenant_id, voucher_code, original_amount, remaining_balance, issued_by)
       values ($1, internal.new_voucher_code(), $2, $2, $3) returning id`,
      [scope.customerId, cents / 100, caller.userId],
    )
    const voucherId = rows[0]!.id
    // Takes out exactly what the voucher is worth, here -45.99. The key holds the voucher's id, so
    // each voucher has a movement of its own.
    await sql.query(
      `select internal.move_wallet($1, jsonb_populate_record(null::patron_wallet_transactions, $2), '1160')`,
      [
        walletId,
        JSON.stringify({
          amount: -cents / 100,
          transaction_type: 'settlement_voucher',
          reason: 'Store voucher for a closed wallet',
          idempotency_key: `voucher_${voucherId}`,
          metadata: {},
          created_by: caller.userId,
        }),
      ],
    )
    const delivery = await sendLink(call, { request, voucherId, cents, reissueCount: 0 })
    await noteInTrail(call, {
      action: 'wallet.voucher_issued',
      entityType: 'voucher',
      entityId: voucherId,
      metadata: { deletion_request: request.id, amount_cents: cents, delivery: delivery.status },
    })
    return { reused: false, delivery }
  },
})
