import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'

/** Notes a step of this terminal's updater. The updater repeats what got no answer, and its id keeps it from standing there twice. */
export default terminalAction({
  openToKiosks: true,
  fields: z.object({
    id: z.uuid(),
    /** What it follows; none where the till's own people have chosen to update. */
    forceUpdateId: z.uuid().nullish(),
    phase: z.string().min(1).max(50),
    /** "success" and "failed" end an update. */
    status: z.string().min(1).max(50),
    fromVersion: z.string().max(50).nullish(),
    toVersion: z.string().max(50).nullish(),
    detail: z.string().max(2000).nullish(),
  }),
  async run({ sql, place, fields }) {
    if (!place.terminalId) throw new Refusal('Only a terminal can tell this.', { code: 'OTHER_BRANCH' })
    await sql.query(
      `insert into desktop_update_events
         (id, terminal_id, force_update_id, phase, status, from_version, to_version, detail, forced)
       values ($1, $2, (select id from desktop_force_updates where id = $3 and customer_id = $4),
         $5, $6, $7, $8, $9, $3 is not null)
       on conflict do nothing`,
      [
        fields.id,
        place.terminalId,
        fields.forceUpdateId ?? null,
        place.tenantId,
        fields.phase,
        fields.status,
        fields.fromVersion ?? null,
        fields.toVersion ?? null,
        fields.detail ?? null,
      ],
    )
    return {}
  },
})
