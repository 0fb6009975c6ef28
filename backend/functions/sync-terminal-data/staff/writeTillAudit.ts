import { z } from 'zod'
import { managerApproval, managerNoted, takeApproval } from '../../runtime/approvals'
import { terminalAction } from '../action'

/** What administrators do is written by the functions that do it. */
const OF_THE_SERVER = /^admin_/i

/**
 * Writes down a guarded action of a till, once, however often it is sent. A terminal names the staff of its branch;
 * a person who asks without one writes in his own name.
 */
export default terminalAction({
  fields: z.object({
    id: z.uuid().optional(),
    actionType: z
      .string()
      .min(1)
      .max(100)
      .refine((type) => !OF_THE_SERVER.test(type), 'is written by the server alone'),
    staffId: z.uuid().nullish(),
    /** Whom it is about; else it is about the till. */
    patronId: z.uuid().nullish(),
    details: z.record(z.string(), z.unknown()),
    /** With the right that his dialog has named. A till of an earlier release may have none. */
    approval: managerApproval.extend({ permission: z.string().nullable() }).nullish(),
  }),
  async run({ sql, fields: { id, actionType, staffId, patronId, details, approval }, place, caller }) {
    const manager = approval?.permission && (await takeApproval(sql, approval, place, approval.permission))
    await sql.query(
      `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data, id)
       values ($1, case when $8::text is null then 'pos_terminal' else 'patrons' end, $8, $2, $3,
         (select id from profiles where id = $4 and (id = $7 or exists (
           select from user_assignments
           where user_id = $4 and customer_id = $2 and (branch_id is null or branch_id = $3)))),
         $5, coalesce($6, gen_random_uuid()))
       on conflict (id) do nothing`,
      [
        actionType,
        place.tenantId,
        place.branchId,
        place.terminalId || !caller.userId ? (staffId ?? null) : caller.userId,
        // Whatever the till says it is, this is the one that wrote.
        JSON.stringify({
          ...details,
          ...(details.override_method === 'manager_pin' && managerNoted(manager || null)),
          terminal_id: place.terminalId ?? details.terminal_id ?? null,
        }),
        id ?? null,
        // The platform's own people work for no company.
        caller.userId,
        patronId ?? null,
      ],
    )
    return {}
  },
})
