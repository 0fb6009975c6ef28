/*
 * Closes a table: a repeated request is answered with nothing voided; otherwise the table is
 * locked, its status compared with the one that the till sent, its open orders voided, and the
 * table emptied. The comparison has to follow the lock, because it judges the row which that
 * returns.
 */
import { z } from 'zod'
import { allowedBy, personAllowing } from '../../runtime/approvals'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { noteVoided } from '../sales/noteVoided'
import { expectStatus, isRepeated, lockTables, tableChange } from './tables'

/** Frees a table. What was ordered there and not paid is voided, which takes somebody who may void. */
export default terminalAction({
  fields: z.object({ ...tableChange, tableId: z.uuid(), allowed: allowedBy.nullish() }),
  async run(call) {
    const { sql, fields, place } = call
    if (await isRepeated(sql, place, fields.requestId)) return { voided: 0 }
    const [found] = await lockTables(sql, place, [fields.tableId])
    const { table, orderIds } = found!
    expectStatus(table, fields.status)
    if (orderIds.length > 0) {
      const { rows } = await sql.query('select from external_orders where tillora_sale_id = any ($1)', [
        orderIds,
      ])
      if (rows.length)
        throw new Refusal('Recall & Pay the app/web order of this table first.', { code: 'INVALID' })
      // Asked for just where orders are open, so an empty table closes without approval; three
      // orders need one approval and give `voided: 3`.
      const person = await personAllowing(call, fields.allowed ?? {}, 'void_transactions')
      await noteVoided(call, 'table_force_closed', orderIds, person)
      await sql.query(
        `update sales set payment_status = 'voided', payment_method = 'voided' where id = any ($1)`,
        [orderIds],
      )
    }
    await sql.query('select internal.empty_table($1)', [fields.tableId])
    return { voided: orderIds.length }
  },
})
