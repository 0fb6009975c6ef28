/*
 * Spends an amount from a voucher, once for each redemption id. The voucher is locked first, then
 * a repeat is answered from what was stored, and only a new redemption is checked against the
 * balance and written. What is left stays on the old voucher or, if the till asks for it, moves to
 * a new one. Both paths end in restOf, so a repeat gets the same kind of reply as the first call.
 */
import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { type RefundVoucher, requireShown, spendableVoucher } from './refundVoucher'

/** A cent left over is no slip of paper worth printing. */
const SMALLEST_REMAINDER = 0.01

export default terminalAction({
  fields: z.object({
    voucherId: z.uuid(),
    redemptionId: z.uuid(),
    amountToApply: z.number().positive(),
    redeemedBy: z.uuid().nullish(),
    createRemainder: z.boolean().nullish().transform(Boolean),
    saleId: z.uuid().nullish(),
    patronId: z.uuid().nullish(),
    saleClientId: z.string().nullish(),
  }),
  async run({ sql, fields, place }) {
    const { voucherId, redemptionId, amountToApply, redeemedBy, createRemainder } = fields
    await requireShown(sql, place, voucherId)
    // Locked before the redemption is looked for: a repeat that arrives at the same moment waits
    // here, and does not spend the money twice.
    await sql.query('select from refund_vouchers where id = $1 for no key update', [voucherId])
    const { rows: known } = await sql.query<{ amount: number }>(
      `select discount_amount as amount from voucher_redemptions
       where id = $1 and refund_voucher_id = $2 and tenant_id = $3`,
      [redemptionId, voucherId, place.tenantId],
    )
    if (known[0]) {
      // Its till has heard nothing of the new voucher, and has left the old one with the customer.
      if (!createRemainder) await sql.query('select internal.return_remainder($1)', [redemptionId])
      // The amount is the one stored the first time, whatever the repeat asks for.
      return { amountApplied: known[0].amount, ...(await restOf(sql, fields)), duplicate: true }
    }

    // A redemption that was given back may still arrive late, and must not take the money again.
    const { rows: returned } = await sql.query('select from internal.returned_redemptions where id = $1', [
      redemptionId,
    ])
    if (returned.length > 0) {
      throw new Refusal('This voucher was taken off the sale again', { code: 'VOUCHER_SPENT' })
    }
    // Comes after the search for a repeat, because a voucher whose rest was moved is already
    // marked as redeemed and would be refused here.
    const voucher = await spendableVoucher(sql, place.tenantId, 'id', voucherId)
    if (amountToApply > voucher.remaining_balance) {
      const left = voucher.remaining_balance.toFixed(2)
      throw new Refusal(`Only R${left} is left on this voucher`, { code: 'VOUCHER_SPENT' })
    }
    // The sale may not have arrived yet. The redemption is then kept without one.
    await sql.query(
      `insert into voucher_redemptions
         (id, tenant_id, branch_id, refund_voucher_id, patron_id, sale_id, discount_amount, redeemed_by)
       values ($1, $2, $3, $4, $5,
         (select id from sales where branch_id = $3 and (id = $6 or client_sale_id = $7) limit 1), $8,
         internal.known_person($9, $2))`,
      [
        redemptionId,
        place.tenantId,
        place.branchId,
        voucherId,
        fields.patronId ?? null,
        fields.saleId ?? null,
        fields.saleClientId ?? null,
        amountToApply,
        redeemedBy ?? null,
      ],
    )
    if (createRemainder) await moveRemainder(sql, fields)
    return { amountApplied: amountToApply, ...(await restOf(sql, fields)), duplicate: false }
  },
})

/**
 * The redemption's id also becomes the id of the new voucher, which is how restOf finds it again.
 */
interface Redemption {
  voucherId: string
  redemptionId: string
}

/**
 * The customer keeps one slip that is worth something: the new one, with a code that can't be guessed. It is good for as
 * long as the old one was, for some of these last for years.
 */
async function moveRemainder(sql: Sql, { voucherId, redemptionId }: Redemption): Promise<void> {
  // All parts of the statement see the balance as it was before, so the insert still reads the
  // rest that "emptied" sets to 0. With R70 left, the old voucher drops to 0 and the new one
  // starts at 70. With 0.01 or less, nothing changes.
  await sql.query(
    `with spent as (
       select * from refund_vouchers where id = $1 and remaining_balance > ${SMALLEST_REMAINDER}
     ), emptied as (
       update refund_vouchers set remaining_balance = 0, status = 'redeemed' where id = (select id from spent)
     )
     insert into refund_vouchers
       (id, tenant_id, branch_id, voucher_code, original_amount, remaining_balance, parent_voucher_id, issued_by,
        expires_at)
     select $2, tenant_id, branch_id, internal.new_voucher_code(), remaining_balance, remaining_balance, id, redeemed_by,
       greatest(expires_at, now() + interval '90 days')
     from spent`,
    [voucherId, redemptionId],
  )
}

async function restOf(sql: Sql, { voucherId, redemptionId }: Redemption) {
  // "And" binds tighter than "or": the old voucher is read in any state, the new one only while it
  // is active and descends from the old.
  const vouchers = await jsonRows<RefundVoucher>(
    sql,
    `select * from refund_vouchers where id = $1 or id = $2 and parent_voucher_id = $1 and status = 'active'`,
    [voucherId, redemptionId],
  )
  const remainder = vouchers.find(({ id }) => id === redemptionId)
  // The new voucher counts with what it started with. Without one, the only row is the old
  // voucher, and its own balance is the rest.
  const rest = remainder?.original_amount ?? vouchers[0]?.remaining_balance ?? 0
  return { remainingAfter: rest, remainderVoucher: remainder ?? null }
}
