import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'

export type Table = Row<'pos_tables'>

/** What every change of a table names. */
export const tableChange = {
  /** Made before the first attempt: asked again under it, nothing happens twice. */
  requestId: z.uuid(),
  /** The table's status as the waiter saw it. Refused when another till has changed it since. */
  status: z.string(),
}

export async function isRepeated(sql: Sql, place: Place, requestId: string): Promise<boolean> {
  const { rows } = await sql.query<{ known: boolean }>('select internal.is_repeated($1, $2) as known', [
    requestId,
    place.branchId,
  ])
  return rows[0]!.known
}

/**
 * Locks tables with their open orders, and gives both in the order of the ids. Orders come before tables: so does every
 * payment.
 */
export async function lockTables(
  sql: Sql,
  place: Place,
  ids: string[],
): Promise<{ table: Table; orderIds: string[] }[]> {
  await sql.query('select internal.lock_table_name($1)', [ids])
  const { rows } = await sql.query<{ id: string; orderIds: string[] }>(
    `select id, internal.lock_orders_at(place) as "orderIds" from pos_tables as place
     where id = any ($1) and branch_id = $2 order by id`,
    [ids, place.branchId],
  )
  const { rows: tables } = await sql.query<{ id: string; table: Table }>(
    `select id, to_jsonb(place) as table from pos_tables as place
     where id = any ($1) and branch_id = $2 order by id for no key update`,
    [ids, place.branchId],
  )
  return ids.map((id) => {
    const found = tables.find((row) => row.id === id)
    if (!found) throw new Refusal('This table is not on the floor any more.', { code: 'CHANGED' })
    return { table: found.table, orderIds: rows.find((row) => row.id === id)!.orderIds }
  })
}

export function expectStatus({ table_number, status }: Table, seen: string): void {
  if (status === seen) return
  throw new Refusal(`Table ${table_number} was changed on another till. Please look at the floor again.`, {
    code: 'CHANGED',
  })
}
