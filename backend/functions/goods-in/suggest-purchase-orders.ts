/*
 * Checks the branch and the caller's right to its goods received, then leaves the reckoning to a
 * database function and passes its result on.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/** Works out what a branch should order, by what it has sold and what it has or expects. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    branch_id: z.uuid(),
    tenant_id: z.uuid(),
    lookback_days: z.number().int().min(1).max(365).default(30),
    cover_days: z.number().int().min(1).max(365).default(14),
  }),
  async run({ sql, input, caller }) {
    // The service role needs no right of its own, but for it too the branch has to belong to the
    // named company.
    const { rows } = await sql.query(
      `select from branches where id = $1 and customer_id = $2
         and ($3 or id = any (access.branches('manager', '{edit_goods_received}')))`,
      [input.branch_id, input.tenant_id, caller.role === 'service_role'],
    )
    if (rows.length === 0) throw new Refusal('You have no right to order for this branch.')
    const { rows: runs } = await sql.query<{ suggested: number }>(
      'select internal.suggest_purchase_orders($1, $2, $3) as suggested',
      [input.branch_id, input.lookback_days, input.cover_days],
    )
    return { ok: true, suggested: runs[0]!.suggested }
  },
})
