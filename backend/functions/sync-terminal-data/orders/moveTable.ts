import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { expectStatus, isRepeated, lockTables, tableChange } from './tables'

/**
 * Guests take another table, with all their open orders, their waiter and the time since when they sit. A tab without a
 * table gets one the same way.
 */
export default terminalAction({
  fields: z.object({
    ...tableChange,
    /** `status` is this table's. Not for a tab. */
    tableId: z.uuid().nullish(),
    /** A tab that goes to a table. */
    orderId: z.uuid().nullish(),
    /** Has to be free. */
    toTableId: z.uuid(),
    /** Takes them over. */
    waiterId: z.uuid().nullish(),
    /** What the new table is called from then on; else as the old one was. */
    newStatus: z.enum(['occupied']).nullish(),
  }),
  async run({ sql, fields, place }) {
    const { tableId, orderId, toTableId } = fields
    if (await isRepeated(sql, place, fields.requestId)) return {}
    const [target, source] = await lockTables(sql, place, tableId ? [toTableId, tableId] : [toTableId])
    if (source) expectStatus(source.table, fields.status)
    if (target!.table.status !== 'available' || target!.orderIds.length > 0) {
      throw new Refusal('Destination table must be available', { code: 'CHANGED' })
    }
    const waiterId = fields.waiterId ?? null
    const { affected } = await sql.query(
      `update sales set table_id = $2, table_number = $3, waiter_id = coalesce(internal.known_person($4, $6), waiter_id)
       where id = any ($1) and branch_id = $5 and payment_status = 'pending'`,
      [
        source?.orderIds ?? [orderId ?? null],
        toTableId,
        target!.table.table_number,
        waiterId,
        place.branchId,
        place.tenantId,
      ],
    )
    if (!source && affected === 0) {
      throw new Refusal('This tab was paid or voided on another till.', { code: 'ORDER_SETTLED' })
    }
    await sql.query(
      `update pos_tables as target set
         status = coalesce($3, source.status, 'occupied'),
         guest_count = coalesce(nullif(source.guest_count, 0), 1),
         seated_at = coalesce(source.seated_at, now()),
         occupied_at = case when $3::text is null then coalesce(source.occupied_at, now()) else now() end,
         assigned_waiter_id = coalesce(internal.known_person($4, $5), source.assigned_waiter_id)
       from (select) as one left join pos_tables as source on source.id = $2
       where target.id = $1`,
      [toTableId, tableId ?? null, fields.newStatus ?? null, waiterId, place.tenantId],
    )
    if (tableId) await sql.query('select internal.empty_table($1)', [tableId])
    return {}
  },
})
