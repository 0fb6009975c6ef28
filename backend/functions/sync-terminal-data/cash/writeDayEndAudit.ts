import { z } from 'zod'
import { terminalAction } from '../action'

/** Writes down what a till did on the way to its day end, once, however often it is sent. */
export default terminalAction({
  fields: z.object({
    id: z.uuid(),
    actionType: z.string().min(1).max(100),
    tradingDate: z.iso.date().nullish(),
    cashSessionId: z.string().nullish(),
    staffId: z.uuid().nullish(),
    notes: z.string().nullish(),
    metadata: z.record(z.string(), z.unknown()).default({}),
  }),
  async run({ sql, fields, place, caller }) {
    await sql.query(
      `insert into day_end_audit_log
         (id, branch_id, terminal_id, cash_session_id, trading_date, action, performed_by, performed_by_name, notes, metadata)
       select $1, $2, $3, $4, coalesce($5, internal.day_of(now())), $6, person.id, person.full_name, $8, $9
       from (select internal.known_staff($7, $2) as id) as named left join profiles as person using (id)
       on conflict (id) do nothing`,
      [
        fields.id,
        place.branchId,
        place.terminalId,
        fields.cashSessionId ?? null,
        fields.tradingDate ?? null,
        fields.actionType,
        // Whoever asks without a terminal speaks for himself alone.
        place.terminalId ? (fields.staffId ?? null) : caller.userId,
        fields.notes ?? null,
        JSON.stringify(fields.metadata),
      ],
    )
    return {}
  },
})
