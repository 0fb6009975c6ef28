/*
 * Finds a voucher by the digest of its link's token, and answers what it is worth and whether it
 * can be spent. The query judges the voucher and the link apart, each by its own expiry. The code
 * after it joins the two into one status, and gives out the voucher's code only while both are
 * good.
 */
import { z } from 'zod'
import { digestOf } from '../codes/secrets'
import { refusal, route } from './route'

interface LinkedVoucher {
  code: string
  state: string
  cents: number
  original: number
  isGood: boolean
  isLinkGood: boolean
  hasSuccessor: boolean
  expires: string | null
  company: string
}

/** A voucher for whoever holds its link. Tills redeem it by its code, as they do one that was printed. */
export default route({
  fields: z.object({ token: z.string() }),
  async run({ sql, fields }) {
    const { rows } = await sql.query<LinkedVoucher>(
      `select voucher_code as code, voucher.status as state,
         round(remaining_balance * 100)::int as cents, round(original_amount * 100)::int as original,
         voucher.status = 'active' and remaining_balance > 0
           and coalesce(voucher.expires_at > now(), true) as "isGood",
         link.expires_at > now() as "isLinkGood",
         exists (
           select from refund_vouchers newer where parent_voucher_id = voucher.id and status = 'active'
             and coalesce(newer.expires_at > now(), true)
         ) as "hasSuccessor",
         to_json(voucher.expires_at) #>> '{}' as expires,
         coalesce(nullif(business_display_name, ''), name) as company
       from internal.voucher_links link
       join refund_vouchers voucher on voucher.id = voucher_id
       join customers on customers.id = tenant_id
       where digest = $1`,
      [await digestOf(fields.token)],
    )
    const voucher = rows[0]
    if (!voucher) throw refusal(404, 'unknown_link', 'This link is not valid.')
    const { state, isGood, isLinkGood } = voucher
    const isAvailable = isGood && isLinkGood
    const isSettled = state === 'redeemed' || state === 'replaced'
    // A voucher of R100 with R40 left shows 4000 while it is good, even behind an old link, and
    // 10000 once it isn't. Behind an old link it counts as 'expired' but can be reissued; a
    // replaced one can only while a successor is active and unexpired.
    return {
      amount: { minor: isGood ? voucher.cents : voucher.original, currency: 'ZAR' },
      status: isAvailable ? 'available' : isSettled ? state : 'expired',
      code: isAvailable ? voucher.code : undefined,
      reissueAvailable: state === 'replaced' ? voucher.hasSuccessor : isGood && !isLinkGood,
      valueExpiresAt: voucher.expires,
      notice: `Good at every store of ${voucher.company}.`,
    }
  },
})
