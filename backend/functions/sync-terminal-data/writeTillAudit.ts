import { z } from 'zod'
import { terminalAction } from './action'

/** Writes down a guarded action of a till on which nobody is signed in to the back office. */
export const writeTillAudit = terminalAction<'write_till_audit'>({
  fields: z.object({
    actionType: z.string().min(1).max(100),
    staffId: z.uuid().nullish(),
    details: z.record(z.string(), z.unknown()),
  }),
  async run({ sql, fields: { actionType, staffId, details }, place }) {
    await sql.query(
      `insert into audit_logs (action_type, table_name, customer_id, branch_id, user_id, new_data)
       values ($1, 'pos_terminal', $2, $3,
         (select user_id from user_assignments where user_id = $4 and customer_id = $2 limit 1), $5)`,
      [
        actionType,
        place.customerId,
        place.branchId,
        staffId ?? null,
        // Whatever the till says it is, this is the one that wrote.
        JSON.stringify({ ...details, terminal_id: place.terminalId ?? details.terminal_id ?? null }),
      ],
    )
    return {}
  },
})
