import { z } from 'zod'
import { fingerprintOf } from '../../../src/shared/kitchenMove'
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal } from '../runtime/define'

/** What stands in the link of a kitchen screen. Whatever somebody typed there is refused and no fault of the request. */
export const stationLink = z.object({
  branchId: z.string().max(100),
  stationId: z.string().max(100),
  token: z.string().max(200),
})

type LinkRefusal = 'token_expired' | 'rate_limited' | 'access_denied'

interface OpenedStation {
  id: string
  name: string
}

/** A link that is in use has this long again, and is written down for it once an hour. */
const LASTS = '48 hours'
const LENGTHENED_BELOW = '47 hours'

/**
 * The station that a link opens, or why it opens none. The right token always passes, whatever others have tried at the
 * same address, and an old one is no attack: the kitchen was only closed for too long. While a screen asks by it, it never
 * gets old.
 */
export async function stationOfLink({
  sql,
  input: { branchId, stationId, token },
  address,
  keep,
}: Pick<FunctionCall<z.infer<typeof stationLink>>, 'sql' | 'input' | 'address' | 'keep'>): Promise<
  OpenedStation | LinkRefusal
> {
  const { rows } = await sql.query<OpenedStation & { isRight: boolean; isValid: boolean; isAgeing: boolean }>(
    `select id, name, coalesce(kds_token_hash = $3, false) as "isRight",
       coalesce(kds_token_expires_at > now(), false) as "isValid",
       coalesce(kds_token_expires_at < now() + $4::interval, false) as "isAgeing"
     from kitchen_stations where id::text = $2 and branch_id::text = $1`,
    [branchId, stationId, await fingerprintOf(token), LENGTHENED_BELOW],
  )
  const station = rows[0]
  if (!station) return 'access_denied'
  if (station.isRight) {
    if (!station.isValid) return 'token_expired'
    if (station.isAgeing) {
      await sql.query(
        'update kitchen_stations set kds_token_expires_at = now() + $2::interval where id = $1',
        [station.id, LASTS],
      )
    }
    return { id: station.id, name: station.name }
  }
  const failures = await countWrongToken(sql, `kitchen station ${station.id} from ${address}`)
  await keep()
  return failures > WRONG_TOKENS ? 'rate_limited' : 'access_denied'
}

const WRONG_TOKENS = 5
const WINDOW = '15 minutes'

async function countWrongToken(sql: Sql, key: string): Promise<number> {
  const { rows } = await sql.query<{ failures: number }>(
    `insert into internal.failed_attempts as past (key, failures, last_at) values ($1, 1, now())
     on conflict (key) do update set last_at = now(),
       failures = case when past.last_at < now() - $2::interval then 1 else past.failures + 1 end
     returning failures`,
    [key, WINDOW],
  )
  return rows[0]!.failures
}

const REFUSALS: Record<LinkRefusal, string> = {
  token_expired: 'This KDS link has expired.',
  rate_limited: 'Too many failed access attempts.',
  access_denied: 'Invalid or expired KDS access token.',
}

/** For a screen that is open already: a refusal brings its `reason`, by which the screen says what to do. */
export async function requireStation(call: Parameters<typeof stationOfLink>[0]): Promise<OpenedStation> {
  const station = await stationOfLink(call)
  if (typeof station === 'string') throw new Refusal(REFUSALS[station], { reason: station })
  return station
}

interface WorkflowStation {
  id: string
  name: string
  workflow_order: number | null
}

/** Those that take part in the work, without their tokens. */
export async function stationsOf(sql: Sql, branchId: string): Promise<WorkflowStation[]> {
  const { rows } = await sql.query<WorkflowStation>(
    `select id, name, workflow_order from kitchen_stations
     where branch_id = $1 and is_active order by workflow_order, display_order`,
    [branchId],
  )
  return rows
}
