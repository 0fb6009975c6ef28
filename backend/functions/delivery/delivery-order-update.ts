/*
 * Applies one step to a platform's order. The action picks a pair from STEPS; the order must be in
 * the from status, and is then written with the to status.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/** Each step, and what it follows on. */
const STEPS = {
  accept: { from: 'received', to: 'accepted' },
  deny: { from: 'received', to: 'denied' },
  preparing: { from: 'accepted', to: 'preparing' },
  ready: { from: 'preparing', to: 'ready' },
  complete: { from: 'ready', to: 'completed' },
} as const

/** Moves an order of a delivery platform on by one step, for whoever works at its branch. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    order_id: z.uuid(),
    action: z.enum(['accept', 'deny', 'preparing', 'ready', 'complete']),
  }),
  async run({ sql, input }): Promise<{ ok: true; status: string }> {
    const { from, to } = STEPS[input.action]
    // The row lock makes simultaneous requests wait for each other. If accept and deny arrive
    // together on a received order, the second reads the status the first has left, no longer
    // matches received, and is refused.
    const { rows: found } = await sql.query<{ status: string }>(
      `select status from platform_orders
       where id = $1 and branch_id = any (access.branches()) for no key update`,
      [input.order_id],
    )
    const [order] = found
    if (!order) throw new Refusal('This order is not at your branches, or no longer there.')
    if (order.status !== from) {
      // The status is worded for people: picked_up becomes "picked up".
      const now = order.status.replace('_', ' ')
      throw new Refusal(`Somebody was faster: this order is ${now} now.`, { code: 'CHANGED' })
    }
    await sql.query('update platform_orders set status = $2 where id = $1', [input.order_id, to])
    return { ok: true, status: to }
  },
})
