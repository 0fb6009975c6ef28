/*
 * Records that a manager opened a trading day, with check and write in one statement. The select
 * yields a row only when the named person is among the branch's till staff and has a manager
 * level, and when the branch sent is the terminal's own.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'

export const recordTradingDayOverride = terminalAction<'record_trading_day_override'>({
  fields: z.object({
    override: z.object({
      branch_id: z.uuid(),
      terminal_id: z.uuid().nullish(),
      trading_date: z.iso.date(),
      opened_by: z.uuid().nullish(),
      manager_user_id: z.uuid().nullish(),
      reason: z.string().nullish(),
    }),
  }),
  async run({ sql, fields, place }) {
    const { override } = fields
    // It opens the day for every till of the branch, so a terminal's word for the manager is not enough.
    const { affected } = await sql.query(
      `insert into trading_day_overrides
         (tenant_id, branch_id, terminal_id, trading_date, opened_by, manager_user_id, reason)
       select $1, $2, $3, $4, internal.known_person($5, $1), staff.id, $7
       from internal.till_staff($1, $2) as staff
       where staff.id = $6 and internal.manager_level(staff.roles, staff.manager_permissions) is not null
         and $2 = $8::uuid`,
      [
        place.customerId,
        place.branchId,
        place.terminalId,
        override.trading_date,
        override.opened_by ?? null,
        override.manager_user_id ?? null,
        override.reason ?? null,
        override.branch_id,
      ],
    )
    // No row means that one of the conditions failed. A missing manager ends here as well, since
    // an id never equals null.
    if (!affected) throw new Refusal('A manager of this branch must open the day', { code: 'INVALID' })
    return {}
  },
})
