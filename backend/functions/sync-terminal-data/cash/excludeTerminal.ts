import { z } from 'zod'
import { managerApproval, redeemApproval } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

/**
 * Leaves a till out of a day end. Its shift stays open: it is counted when the till is back, and the next day end banks
 * it. On a till it takes a manager's PIN; in the back office only managers may ask.
 */
export default terminalAction({
  fields: z.object({
    terminalId: z.uuid(),
    tradingDate: z.iso.date(),
    reasonCode: z.string().min(1),
    notes: z.string().trim().nullish(),
    approval: managerApproval.nullish(),
  }),
  async run({ sql, fields, place, caller }) {
    const { terminalId, tradingDate, reasonCode, notes, approval } = fields
    if (!approval && place.terminalId) {
      throw new Refusal('A manager has to allow this.', { code: 'APPROVAL_NEEDED' })
    }
    const managerId = approval
      ? (await redeemApproval(sql, approval, place, 'exclude_terminal')).id
      : caller.userId
    const { rows } = await sql.query<{ id: string }>(
      `insert into terminal_shift_closures (
         branch_id, terminal_id, terminal_label, trading_date, closed_by, closed_by_name, closed_at, notes,
         closure_status, excluded_reason, excluded_by, excluded_at, offline_sync_status, offline_synced_at, created_at
       )
       select terminals.branch_id, terminals.id, terminal_code, $3, manager.id, manager.full_name, now(), $4, 'skipped_offline', $5,
         manager.id, now(), 'synced', now(), clock_timestamp()
       from terminals left join profiles as manager on manager.id = $6
       where terminals.id = $1 and terminals.branch_id = $2
       returning id`,
      [
        terminalId,
        place.branchId,
        tradingDate,
        notes || null,
        `[${reasonCode}] ${notes ?? ''}`.trim(),
        managerId,
      ],
    )
    if (!rows[0]) throw new Refusal('This terminal belongs to another branch.', { code: 'OTHER_BRANCH' })
    return { closureId: rows[0].id }
  },
})
