import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { placeOf } from '../runtime/terminals'

const beat = z.object({
  terminal_id: z.uuid(),
  branch_id: z.uuid(),
  /** Absent where a back-office user runs the till on a device of his own: then his rights count. */
  device_id: z.string().min(1).nullish(),
  app_version: z.string().max(50).nullish(),
  metrics: z.looseObject({
    status: z.enum(['healthy', 'warning', 'critical']),
    // Absent in the beats of an earlier release. That a till lives counts also where it says something odd.
    queue_depth: z.int32().min(0).nullish().catch(null),
    last_sync_at: z.iso.datetime().nullish().catch(null),
  }),
})

/** Notes that a terminal is alive and how it fares. A plain GET only tells a page that there is a line. */
export default serverFunction({
  access: 'anyone',
  input: beat.or(z.object({})),
  async run({ sql, caller, request, input, address }) {
    if (request.method !== 'POST') return { ok: true }
    if (!('metrics' in input)) throw new Refusal('This is not a heartbeat.', { code: 'INVALID' })
    const { terminal_id, branch_id, device_id, app_version, metrics } = input
    const { tenantId } = await placeOf(
      { sql, caller },
      {
        branchId: branch_id,
        terminalAuth: device_id
          ? { terminalId: terminal_id, branchId: branch_id, deviceId: device_id }
          : null,
      },
      { openToKiosks: true },
    )
    const { affected } = await sql.query(
      'update terminals set last_activity = now() where id = $1 and branch_id = $2',
      [terminal_id, branch_id],
    )
    if (affected === 0)
      throw new Refusal('This terminal belongs to another branch.', { code: 'OTHER_BRANCH' })
    await sql.query(
      `insert into terminal_heartbeats
         (terminal_id, branch_id, customer_id, status, metrics, app_version, queue_depth, last_sync_at, is_online)
       values ($1, $2, $3, $4, $5, $6, $7, $8, true)
       on conflict (terminal_id) do update set
         branch_id = excluded.branch_id, customer_id = excluded.customer_id, status = excluded.status,
         metrics = excluded.metrics, app_version = excluded.app_version, queue_depth = excluded.queue_depth,
         -- Its page knows of none since it was loaded.
         last_sync_at = coalesce(excluded.last_sync_at, terminal_heartbeats.last_sync_at), is_online = true,
         offline_since = null, offline_alert_level = 'none', updated_at = now()`,
      [
        ...[terminal_id, branch_id, tenantId, metrics.status, JSON.stringify(metrics), app_version ?? null],
        ...[metrics.queue_depth ?? null, metrics.last_sync_at ?? null],
      ],
    )
    await sql.query('select internal.note_address($1)', [address])
    const { rows } = await sql.query<{ version: number }>(
      'select version::float8 from catalogue_versions where branch_id = $1',
      [branch_id],
    )
    // For a till whose live channel is dead without its knowing.
    return { ok: true, catalogueVersion: rows[0]?.version ?? 0 }
  },
})
