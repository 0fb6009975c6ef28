import { z } from 'zod'
import { terminalAction } from '../action'

export interface DueDesktopUpdate {
  id: string
  targetVersion: string
  /** How long the cashier is warned before it is installed. */
  countdownSeconds: number
}

/**
 * What the updater of this terminal's Windows program is ordered to install. A terminal that has the version already is asked no
 * more: it may move on, and must not be pulled back.
 */
export default terminalAction({
  openToKiosks: true,
  fields: z.object({ version: z.string().max(50) }),
  async run({ sql, place, fields: { version } }): Promise<{ update: DueDesktopUpdate | null }> {
    const { rows } = await sql.query<DueDesktopUpdate>(
      `select id, target_version as "targetVersion", countdown_seconds as "countdownSeconds"
       from internal.due_desktop_update($1) where id is not null`,
      [place.terminalId],
    )
    const update = rows[0]
    if (update?.targetVersion !== version) return { update: update ?? null }
    // Of two questions at once both may come here.
    await sql.query(
      `insert into desktop_update_events
         (id, terminal_id, force_update_id, phase, from_version, to_version, status, detail, forced)
       values (md5($1 || $2)::uuid, $1::uuid, $2::uuid, 'complete', $3, $3, 'success', 'Was installed already', true)
       on conflict do nothing`,
      [place.terminalId, update.id, version],
    )
    return { update: null }
  },
})
