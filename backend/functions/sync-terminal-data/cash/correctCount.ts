import { z } from 'zod'
import { managerApproval, redeemApproval } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

/**
 * Corrects what a till has counted, until a day end banks it: after the next float nobody can count that drawer again.
 * The first count stays in the log, with the difference. On a till it takes a manager's PIN; in the back office only
 * managers may ask.
 */
export default terminalAction({
  fields: z.object({
    /** The Z-read, and the count that stands there as the manager sees it. */
    drawerId: z.uuid(),
    seen: z.number(),
    cash: z.number().nonnegative(),
    reason: z.string().trim().min(1),
    approval: managerApproval.nullish(),
  }),
  async run({ sql, fields, place, caller }) {
    const { drawerId, seen, cash, reason, approval } = fields
    if (!approval && place.terminalId) {
      throw new Refusal('A manager has to allow this.', { code: 'APPROVAL_NEEDED' })
    }
    await sql.query('select internal.lock_day_end($1)', [place.branchId])
    const { rows } = await sql.query<{ isBanked: boolean; counted: number }>(
      `select day_end_id is not null as "isBanked", cash_counted::float8 as counted from terminal_shift_closures
       where id = $1 and branch_id = $2 and closure_status <> 'skipped_offline'`,
      [drawerId, place.branchId],
    )
    const [drawer] = rows
    if (!drawer) throw new Refusal('This drawer was counted again. Please look at the new count.')
    if (drawer.isBanked) {
      throw new Refusal('The day is closed, and this count is banked. Reopen its day end to correct it.', {
        code: 'CLOSED',
      })
    }
    // Asked again, it is done.
    if (drawer.counted === cash) return { counted: cash }
    if (drawer.counted !== seen) throw new Refusal('Somebody has corrected this count already.')
    const managerId = approval
      ? (await redeemApproval(sql, approval, place, 'correct_count')).id
      : caller.userId
    await sql.query('select internal.correct_count($1, $2, $3, $4)', [drawerId, cash, reason, managerId])
    return { counted: cash }
  },
})
