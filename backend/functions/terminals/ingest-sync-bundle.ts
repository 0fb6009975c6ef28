/*
 * Stores the synchronisation events of one company from an uploaded bundle. All events are checked
 * first against the company's branches and terminals, and one foreign name refuses the whole
 * bundle. Then a single insert gives each event an id made from its content, so known ones are
 * skipped and the answer counts only new rows.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'

/**
 * Keys not listed here stay in the event and count for its id, so the same event with one key more
 * is another.
 */
const event = z.looseObject({
  terminal_id: z.uuid().nullish(),
  branch_id: z.uuid().nullish(),
  direction: z.string().nullish(),
  entity: z.string().nullish(),
  row_count: z.int32().min(0).nullish(),
  status: z.string().nullish(),
  error: z.string().nullish(),
  started_at: z.iso.datetime({ offset: true }),
  finished_at: z.iso.datetime({ offset: true }).nullish(),
})

/**
 * Takes in what terminals without a line have noted of their synchronisation and somebody has carried here as a file.
 * Files overlap, and the same one may come twice: an event is known by all that it says.
 */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.looseObject({ customer_id: z.uuid(), bundle_id: z.uuid().nullish(), events: z.array(event) }),
  async run({ sql, input: { customer_id, bundle_id, events } }) {
    await mustBelongTo(sql, customer_id, events)
    // Two equal events in one file get the numbers 1 and 2, and both stay; the same file again
    // makes the same ids and adds 0. The bundle's id is not in the hash, so overlapping files
    // agree.
    const { affected } = await sql.query(
      `insert into sync_events
         (id, terminal_id, branch_id, direction, entity, row_count, status, error, bundle_id, started_at, finished_at)
       select
         md5(concat($1::text, event, row_number() over (partition by event)))::uuid, terminal_id,
         coalesce(branch_id, (select terminals.branch_id from terminals where terminals.id = terminal_id)),
         direction, entity, coalesce(row_count, 0), status, error, $2, started_at, finished_at
       from jsonb_array_elements($3::jsonb) as event, jsonb_populate_record(null::sync_events, event)
       on conflict (id) do nothing`,
      [customer_id, bundle_id ?? null, JSON.stringify(events)],
    )
    return { ok: true, added: affected }
  },
})

/**
 * Where an event names both a terminal and a branch, the terminal must stand at that branch;
 * without a branch, at any of the company's.
 */
async function mustBelongTo(sql: Sql, companyId: string, events: z.infer<typeof event>[]): Promise<void> {
  const { rows } = await sql.query(
    `select from jsonb_populate_recordset(null::sync_events, $2) as event
     where event.branch_id not in (select id from branches where customer_id = $1)
       or event.terminal_id not in (
         select terminals.id from terminals join branches on branches.id = branch_id where customer_id = $1
           and branch_id = coalesce(event.branch_id, branch_id))
     limit 1`,
    [companyId, JSON.stringify(events)],
  )
  if (rows.length > 0) {
    throw new Refusal('The bundle names terminals or branches that don’t belong to its company.')
  }
}
