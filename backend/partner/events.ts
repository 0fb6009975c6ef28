import type { BackendContext } from '../context'
import type { Database, Sql } from '../db/database'
import { hex } from '../functions/codes/secrets'
import { unseal } from '../storefront/sealed'

/*
 * What the partner's site is told of our companies. Whoever causes an event writes it down in the same transaction
 * (`noteForPartner`), and it is sent afterwards. Until the site is connected, events wait.
 */

type Setting = BackendContext['setting']

/** As the tables call the two sides. */
export const US = 'tillora'
export const PARTNER = 'tqonline'

export async function noteForPartner(
  sql: Sql,
  type: 'trial_started' | 'lead_sync_trial_signup' | 'lead_sync_paid_signup',
  { tenantId, payload }: { tenantId: string; payload: Record<string, unknown> },
): Promise<void> {
  await sql.query('select internal.note_for_partner($1, $2, $3)', [type, tenantId, JSON.stringify(payload)])
}

/** What the site gets. It may come twice: its id tells. */
export interface PartnerEvent {
  id: string
  event_type: string
  entity_type: 'tenant' | 'test'
  entity_id: string | null
  created_at: string
  payload: unknown
}

/** The columns of `integration_events` as `event` that make a `PartnerEvent`. */
export const EVENT_COLUMNS = `event.id, event.event_type, event.tenant_id as entity_id, event.payload,
  case when event.tenant_id is null then 'test' else 'tenant' end as entity_type, event.created_at`

/** The secret of the connection that is in force, which signs all that we send. */
export const SEALED_SECRET = `(select keys.sealed from internal.partner_keys as keys
  join integration_connections as connection on connection.id = keys.connection_id
  where connection.partner_system = '${PARTNER}' and connection.is_active)`

export interface Delivery {
  isDelivered: boolean
  response: unknown
  error: string | null
}

const TIME_LIMIT_MS = 10_000

/** Null while there is nowhere to send it to. */
export async function deliver(
  event: PartnerEvent,
  sealed: string | null,
  setting: Setting,
): Promise<Delivery | null> {
  const address = setting('TQ_ONLINE_EVENTS_URL')
  if (!address || !sealed) return null
  const failed = (error: string, response: unknown = null) => ({ isDelivered: false, response, error })
  const key = await unseal<{ secret: string }>(sealed, PARTNER, setting('SEALING_KEY')).catch(() => null)
  if (!key) return failed('The sealing key has changed. Disconnect TQ Online and connect it again.')
  const body = JSON.stringify(event)
  try {
    const answer = await fetch(address, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        'x-tillora-signature': await signatureOf(body, key.secret),
      },
      body,
      redirect: 'manual',
      signal: AbortSignal.timeout(TIME_LIMIT_MS),
    })
    const response = await answer.json().catch(() => null)
    if (answer.ok) return { isDelivered: true, response, error: null }
    return failed(`TQ Online answered with status ${answer.status}.`, response)
  } catch (error) {
    const isLate = (error as Error).name === 'TimeoutError'
    return failed(isLate ? 'TQ Online did not answer in time.' : 'TQ Online could not be reached.')
  }
}

export async function signatureOf(body: string, secret: string): Promise<string> {
  const encoder = new TextEncoder()
  const algorithm = { name: 'HMAC', hash: 'SHA-256' }
  const key = await crypto.subtle.importKey('raw', encoder.encode(secret), algorithm, false, ['sign'])
  return hex(await crypto.subtle.sign('HMAC', key, encoder.encode(body)))
}

/** Most of a day, each pause twice as long as the last. */
const MOST_ATTEMPTS = 11

/**
 * Writes down how it went, and answers whether it is tried again. What has arrived once stays so, whatever a second try says.
 */
export async function noteDelivery(sql: Sql, id: string, delivery: Delivery): Promise<boolean> {
  const { isDelivered, response, error } = delivery
  const { rows } = await sql.query<{ attempts: number; tenant_id: string | null }>(
    `update integration_events set
       status = case when $2 then 'delivered' else 'failed' end, response = $3, error_message = $4, attempts = attempts + 1,
       next_try_at = case when not $2 and attempts + 1 < $5 then now() + power(2, attempts) * interval '1 minute' end
     where id = $1 and status <> 'delivered'
     returning attempts, tenant_id`,
    [id, isDelivered, JSON.stringify(response), error, MOST_ATTEMPTS],
  )
  const [event] = rows
  if (!event) return false
  if (!isDelivered) {
    await sql.query(
      `insert into integration_failures
         (event_id, system, failure_type, error_message, retry_count, max_retries, severity)
       values ($1, $2, 'delivery', $3, $4::int - 1, $5::int - 1, case when $4 < $5 then 'medium' else 'high' end)
       on conflict (event_id) do update set status = 'open', error_message = excluded.error_message,
         retry_count = excluded.retry_count, severity = excluded.severity`,
      [id, PARTNER, error, event.attempts, MOST_ATTEMPTS],
    )
    return event.attempts < MOST_ATTEMPTS
  }
  await sql.query(`update integration_failures set status = 'resolved' where event_id = $1`, [id])
  const theirId = (response as { entity_id?: unknown } | null)?.entity_id
  if (!event.tenant_id || typeof theirId !== 'string' || !theirId) return false
  await sql.query(
    `insert into integration_entity_links (entity_type, tillora_id, tqonline_id, shared_id, source_system)
     values ('tenant', $1, $2, $1, $3)
     on conflict (entity_type, shared_id) do update set tqonline_id = excluded.tqonline_id`,
    [event.tenant_id, theirId, US],
  )
  return false
}

/** Longer than a try takes: whoever began it was killed. */
const LEASE = '2 minutes'

/** Sends what is due, until something fails: the site may be away, and the rest would only wait for it. */
export async function sendPartnerEvents(db: Database, setting: Setting): Promise<void> {
  if (!setting('TQ_ONLINE_EVENTS_URL')) return
  for (;;) {
    const { rows } = await db.query<PartnerEvent & { sealed: string }>(
      `update integration_events as event set status = 'processing', next_try_at = now() + $1::interval
       from (
         select due.id, secret.sealed from integration_events as due, (select ${SEALED_SECRET} as sealed) as secret
         where next_try_at <= now() and secret.sealed is not null
           -- Somebody may have signed up with another's address. He is named to nobody before he has proved that it is his.
           and not exists (select from internal.sign_ups where customer_id = due.tenant_id and confirmed_at is null)
         order by next_try_at limit 1 for update of due skip locked
       ) as next
       where event.id = next.id
       returning ${EVENT_COLUMNS}, next.sealed`,
      [LEASE],
    )
    if (!rows[0]) return
    const { sealed, ...event } = rows[0]
    const delivery = await deliver(event, sealed, setting)
    if (delivery) await db.transaction((sql) => noteDelivery(sql, event.id, delivery))
    if (!delivery?.isDelivered) return
  }
}
