/*
 * Changes a company's app settings for the actions that save them, and records old and new values
 * in the trail. It makes sure there is a row, locks and reads it, writes the fields that differ,
 * and reads it again.
 */
import type { Row } from '../../../src/core/writes'
import { jsonRows } from '../sync-terminal-data/rows'
import type { CentreCall } from './action'
import { noteInTrail } from './trail'

type Settings = Row<'customer_app_settings'>

/** Writes what was changed and no more: somebody else may change the rest at the same time. Answers all as it stands then. */
export async function changeSettings(
  call: Pick<CentreCall<unknown>, 'sql' | 'caller' | 'scope'>,
  action: string,
  patch: Partial<Settings>,
): Promise<Settings> {
  const { sql, scope } = call
  // A company without settings gets its row first; otherwise there would be nothing to lock or
  // update.
  await sql.query('insert into customer_app_settings (customer_id) values ($1) on conflict do nothing', [
    scope.customerId,
  ])
  const read = 'select * from customer_app_settings where customer_id = $1'
  // The lock makes a second change wait, so `before` is still true when the trail is written. It
  // lasts until the transaction ends.
  const [before] = await jsonRows<Settings>(sql, `${read} for no key update`, [scope.customerId])
  const names = Object.keys(patch) as (keyof Settings)[]
  const changed = names.filter((name) => patch[name] !== before![name])
  // A patch that changes nothing writes no update and no trail entry.
  if (changed.length === 0) return before!
  await sql.query(
    `update customer_app_settings as settings set ${changed.map((name) => `"${name}" = wanted."${name}"`).join()}
     from jsonb_populate_record(null::customer_app_settings, $2) as wanted where settings.customer_id = $1`,
    [scope.customerId, JSON.stringify(patch)],
  )
  // Read back so that the answer and the trail show the values as the database holds them.
  const [after] = await jsonRows<Settings>(sql, read, [scope.customerId])
  await noteInTrail(call, {
    action,
    entityType: 'app_settings',
    entityId: scope.customerId,
    metadata: Object.fromEntries(changed.map((name) => [name, { from: before![name], to: after![name] }])),
  })
  return after!
}
