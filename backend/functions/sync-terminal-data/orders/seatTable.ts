/*
 * Seats guests at a table, provided its status is still the one that the waiter saw.
 */
import { z } from 'zod'
import { terminalAction } from '../action'
import { expectStatus, isRepeated, lockTables, tableChange } from './tables'

export default terminalAction({
  fields: z.object({
    ...tableChange,
    tableId: z.uuid(),
    guests: z.int().positive(),
    waiterId: z.uuid().nullish(),
  }),
  async run({ sql, fields, place }) {
    // Comes before the status check: the first attempt left the table 'seated', so a repeat that
    // still names 'available' would be refused as CHANGED.
    if (await isRepeated(sql, place, fields.requestId)) return {}
    const [found] = await lockTables(sql, place, [fields.tableId])
    expectStatus(found!.table, fields.status)
    await sql.query(
      `update pos_tables set status = 'seated', guest_count = $2, seated_at = now(), occupied_at = now(),
         assigned_waiter_id = internal.known_person($3, $4)
       where id = $1`,
      [fields.tableId, fields.guests, fields.waiterId ?? null, place.tenantId],
    )
    return {}
  },
})
