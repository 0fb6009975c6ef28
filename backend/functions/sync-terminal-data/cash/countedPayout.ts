import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'

/**
 * A till takes back only what left its own drawer since that was counted last: what the count was made with stays, or the
 * cash would be missing with nothing to show for it. Managers correct it in their own name.
 */
export async function refuseCountedPayout(
  sql: Sql,
  { branchId, terminalId }: Place,
  payoutId: string,
): Promise<void> {
  if (!terminalId) return
  const { rows } = await sql.query(
    `select from drawer_payouts as payout
     where branch_id = $1 and (id::text = $3 or client_payout_id = $3)
       and (terminal_id <> $2 or internal.was_counted(payout))`,
    [branchId, terminalId, payoutId],
  )
  if (rows.length) {
    const error = 'The drawer was counted with this pay-out. Ask a manager to correct it in the back office.'
    throw new Refusal(error, { code: 'INVALID' })
  }
}
