import { z } from 'zod'
import { terminalAction } from './action'
import { drawerHistory, type SalesHistory, salesWithRows } from './salesHistory'

const time = z.iso.datetime({ offset: true })

/** The completed sales of a time, or all that were rung up in it, with their lines and payments. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({ windowStartIso: time, windowEndIso: time, anyStatus: z.boolean().default(false) }),
  async run({ sql, fields, place }): Promise<SalesHistory> {
    const { windowStartIso: start, windowEndIso: end, anyStatus } = fields
    const sold = await salesWithRows(
      sql,
      // The cash of a discarded sale is still in the drawer.
      `${anyStatus ? 'not is_historical' : "(payment_status = 'completed' or offline_sync_status = 'discarded')"}
         and created_at > $2 and created_at <= $3 order by created_at`,
      [place.branchId, start, end],
    )
    return {
      ...sold,
      ...(await drawerHistory(sql, place.branchId, start, end)),
      nextSinceISO: null,
      cursorISO: null,
    }
  },
})
