import type { Database, Sql } from '../../db/database'
import { deletePart } from '../companies/deletePart'

/** Real tills wait for each part. */
const AT_MOST = '120 ms'

/** Deletes the next part of a company in which another one trains, and says whether to go on. */
export async function deleteDemonstrationPart(sql: Sql, id: string): Promise<boolean> {
  const { rows: found } = await sql.query<{ isBegun: boolean }>(
    'select deleting_since is not null as "isBegun" from customers where id = $1 and is_demo for update',
    [id],
  )
  if (!found[0]) throw new Error('Only a demonstration is deleted like this')
  if (!found[0].isBegun) {
    await sql.query('update customers set is_active = false, deleting_since = now() where id = $1', [id])
    return true
  }
  const { rows: open } = await sql.query(
    'select from branches where customer_id = $1 and deleting_since is null limit 2',
    [id],
  )
  const isMore = await deletePart(sql, id, AT_MOST)
  // With its last store switched off, nobody leaves new ones.
  if (open.length === 1) await sql.query('select internal.clear_traces($1)', [id])
  if (isMore) return true
  await sql.query('select internal.delete_cleared_company($1)', [id])
  // The platform's log is of real companies.
  await sql.query(
    `delete from audit_logs
     where customer_id is null and table_name = 'customers' and record_id = $1 and created_at >= now()`,
    [id],
  )
  return false
}

/** The same for the first of those in which nobody trains any more, of one company or of all. Says whether there are more. */
export async function deleteDiscardedPart(sql: Sql, homeId: string | null = null): Promise<boolean> {
  const { rows } = await sql.query<{ id: string }>(
    `select id from internal.discarded_demonstrations() where $1::uuid is null or demo_tenant_id = $1
     order by deleting_since, id limit 1`,
    [homeId],
  )
  const [discarded] = rows
  if (!discarded) return false
  await deleteDemonstrationPart(sql, discarded.id)
  return true
}

/** The embedded database serves tills in between. */
const PAUSE_MS = 50

/** Those whose page was closed too early. */
export async function deleteDiscardedDemonstrations(db: Database): Promise<void> {
  while (await db.transaction((sql) => deleteDiscardedPart(sql))) {
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }
}
