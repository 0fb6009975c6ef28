/*
 * Records that a manager has opened a trading day at the branch. The request must name the
 * caller's own branch and carry an approval; that is redeemed first, because the stored row takes
 * its manager from it.
 */
import { z } from 'zod'
import { managerApproval, redeemApproval } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

export default terminalAction({
  fields: z.object({
    override: z.object({
      branch_id: z.uuid(),
      terminal_id: z.uuid().nullish(),
      trading_date: z.iso.date(),
      opened_by: z.uuid().nullish(),
      manager_user_id: z.uuid().nullish(),
      reason: z.string().nullish(),
    }),
    approval: managerApproval.nullish(),
  }),
  async run({ sql, fields: { override, approval }, place }) {
    if (override.branch_id !== place.branchId) {
      throw new Refusal('This day belongs to another branch', { code: 'OTHER_BRANCH' })
    }
    // It opens the day for every till of the branch, so a terminal's word for the manager is not enough.
    if (!approval)
      throw new Refusal('A manager of this branch must open the day', { code: 'APPROVAL_NEEDED' })
    const manager = await redeemApproval(sql, approval, place, 'open_closed_day')
    // Branch and terminal are taken from `place`, and the manager from the redeemed approval. The
    // `terminal_id` and `manager_user_id` of the request are accepted but not stored, so changing
    // them has no effect on the row.
    await sql.query(
      `insert into trading_day_overrides
         (tenant_id, branch_id, terminal_id, trading_date, opened_by, manager_user_id, reason)
       values ($1, $2, $3, $4, internal.known_person($5, $1), $6, $7)`,
      [
        place.tenantId,
        place.branchId,
        place.terminalId,
        override.trading_date,
        override.opened_by ?? null,
        manager.id,
        override.reason ?? null,
      ],
    )
    return {}
  },
})
