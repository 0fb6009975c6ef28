import { z } from 'zod'
import { terminalAction } from '../action'
import { refuseCountedPayout } from './countedPayout'

/** Takes a pay-out back, also one that is still on its way here. The till may name it by its own id. */
export default terminalAction({
  fields: z.object({ payoutId: z.string().min(1), staffId: z.uuid().nullish() }),
  async run({ sql, fields, place, caller }) {
    await refuseCountedPayout(sql, place, fields.payoutId)
    await sql.query('select internal.void_drawer_payout($1, $2, internal.known_staff($3, $2))', [
      fields.payoutId,
      place.branchId,
      place.terminalId ? (fields.staffId ?? null) : caller.userId,
    ])
    return {}
  },
})
