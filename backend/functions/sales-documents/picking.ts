/*
 * Makes, completes and cancels the picking slips of an order. Each of these steps first holds the
 * order through holdOrder, and only then trusts what it reads about the slip, so steps on the same
 * order take turns. Completing and cancelling share holdOpenSlip, which lets only an open slip
 * through; making one can be repeated with the same slipId.
 */
import { type FunctionCall, Refusal } from '../runtime/define'
import type { RequestOf } from './input'
import { holdOrder } from './rights'

type Call = Pick<FunctionCall<unknown>, 'sql' | 'caller'>

/** Goods are set aside when an order is confirmed, and gone once it is delivered. */
const PICKABLE = ['confirmed', 'allocated', 'picking', 'part_delivered']

export async function makeSlip({ sql, caller }: Call, { orderId, slipId }: RequestOf<'pick'>) {
  const order = await holdOrder(sql, orderId)
  const made = await sql.query<{ number: string }>(
    'select slip_number as number from picking_slips where id = $1 and sales_order_id = $2',
    [slipId, orderId],
  )
  // Comes before the status check, so a repeated request gets its slip number even if the order
  // can no longer be picked.
  if (made.rows[0]) return made.rows[0]
  if (!PICKABLE.includes(order.status)) throw new Refusal('Nothing left to pick on this order')
  const { rows } = await sql.query<{ number: string }>(
    'select internal.make_slip(o, $2, $3) as number from sales_orders o where id = $1',
    [orderId, slipId, caller.userId],
  )
  return rows[0]!
}

/** The slip, with its order held for the caller. */
async function holdOpenSlip({ sql }: Call, slipId: string): Promise<void> {
  // This first read serves only to find the order that has to be held.
  const slip = await sql.query<{ orderId: string }>(
    'select sales_order_id as "orderId" from picking_slips where id = $1',
    [slipId],
  )
  if (!slip.rows[0]) throw new Refusal('Slip not found')
  await holdOrder(sql, slip.rows[0].orderId)
  // Read once more: somebody may have completed it while this waited for the order.
  const { rows } = await sql.query<{ status: string }>('select status from picking_slips where id = $1', [
    slipId,
  ])
  const status = rows[0]?.status
  if (status !== 'open') throw new Refusal(`Slip is already ${status}`)
}

export async function completeSlip(call: Call, { slipId, picks }: RequestOf<'complete_pick'>) {
  await holdOpenSlip(call, slipId)
  await call.sql.query('select internal.complete_slip(s, $2, $3) from picking_slips s where id = $1', [
    slipId,
    JSON.stringify(picks),
    call.caller.userId,
  ])
  return {}
}

export async function cancelSlip(call: Call, { slipId, reason }: RequestOf<'cancel_pick'>) {
  // Without this, a slip that was completed in the meantime could be overwritten as cancelled,
  // since the update itself does not look at the status.
  await holdOpenSlip(call, slipId)
  await call.sql.query(
    `update picking_slips set status = 'cancelled', cancelled_at = now(), cancelled_by = $2, cancel_reason = $3
     where id = $1`,
    [slipId, call.caller.userId, reason],
  )
  return {}
}
