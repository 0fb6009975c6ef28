/*
 * Asks the database whether this person may take items back at this terminal. A no is an ordinary
 * reply with a reason, not a refusal.
 */
import { z } from 'zod'
import { terminalAction } from '../action'

/** What `check_staff_permission` answers, for tills of an earlier release. */
export default terminalAction({
  fields: z.object({ userId: z.uuid() }),
  async run({ sql, fields, place }) {
    const { rows } = await sql.query<{ allowed: boolean }>(
      `select internal.may_allow($1, 'return_item', $2, $3, $4) as allowed`,
      [fields.userId, place.tenantId, place.branchId, place.terminalId],
    )
    const { allowed } = rows[0]!
    return { allowed, reason: allowed ? null : 'A manager must authorise refunds for this person.' }
  },
})
