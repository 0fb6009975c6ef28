import { z } from 'zod'
import { kitchenMove, statusBefore } from '../../../src/shared/kitchenMove'
import { Refusal, serverFunction } from '../runtime/define'
import { requireStation, stationLink, stationsOf } from './stationLink'

/** Moves one line on, from a screen that nobody signs in on. */
export default serverFunction({
  access: 'anyone',
  input: z.object({
    ...stationLink.shape,
    itemId: z.uuid(),
    newStatus: z.enum(['preparing', 'ready', 'cancelled']),
    /** Where the screen shows the line. Two cooks may touch it at once, at two screens. */
    currentStationId: z.uuid().nullish(),
  }),
  async run(call) {
    const { sql, input } = call
    const station = await requireStation(call)
    // Not the station itself, unless the screen showed it there: what it took over since has to begin anew.
    const shownAt = input.currentStationId === undefined ? station.id : input.currentStationId
    if (shownAt !== null && shownAt !== station.id) throw new Refusal('This line belongs to another station.')
    const move = kitchenMove(input.newStatus, shownAt, await stationsOf(sql, input.branchId))
    const { rows } = await sql.query(
      `update order_items i set status = $3, kitchen_station_id = coalesce($4, i.kitchen_station_id),
         prepared_at = case when $5 then now() else prepared_at end
       from sales s
       where i.id = $1 and s.id = i.sale_id and s.branch_id = $2 and i.status = $6
         and i.kitchen_station_id is not distinct from $7
       returning i.id`,
      [
        input.itemId,
        input.branchId,
        move.status,
        move.stationId ?? null,
        move.isPrepared,
        statusBefore(input.newStatus),
        shownAt,
      ],
    )
    if (rows.length === 0) throw new Refusal('Somebody else has changed this line already.')
    return { success: true }
  },
})
