/*
 * Lets tests order backups and put them back through the functions that clients call, while
 * `backUp` itself does the work of the timed job.
 */
import { filesOf } from '../../storage/files'
import type { Backend, Client } from '../../testing'
import { makeBackups } from './make'
import type { RestoreReport } from './restore'

type Scope = 'global' | 'customer' | 'branch' | 'terminal'

/** Orders backups and waits until the timed job has made them. Gives their ids. */
export async function backUp(backend: Backend, client: Client, scope: Scope = 'customer'): Promise<string[]> {
  const { db } = backend.context
  const known = await db.query<{ id: string }>('select id from system_backups')
  const { data, error } = await client.functions.invoke('create-system-backup', { body: {} })
  if (error || !data.dispatched) throw new Error(`Nothing was ordered: ${JSON.stringify(data)}`)
  // One run of `makeBackups` may stop at its time limit with work left, so it is called again
  // until no reading waits.
  for (;;) {
    const { rows } = await db.query('select from internal.backup_readings limit 1')
    if (rows.length === 0) break
    await makeBackups(db, () => filesOf(backend.context))
  }
  // What was there before the order is left out, so only new backups of the wanted scope count.
  const { rows } = await db.query<{ id: string }>(
    'select id from system_backups where backup_scope = $1 and id <> all ($2)',
    [scope, known.rows.map(({ id }) => id)],
  )
  return rows.map(({ id }) => id)
}

/** Asks until it is done, as the page does. A refusal is thrown. */
export async function restore(client: Client, backupId: string, dryRun = false): Promise<RestoreReport> {
  // The first call sends no `restoreId`; the answer brings one, and sending it back makes the next
  // call go on with the same restore.
  for (let restoreId: string | undefined; ; ) {
    const { data, error } = await client.functions.invoke('restore-system-backup', {
      body: { backupId, dryRun, restoreId },
    })
    if (error) throw new Error(JSON.stringify(await error.context.json()))
    if (data.ok === false) throw new Error(data.error)
    if (data.done) return data
    restoreId = data.restoreId
  }
}
