import { z } from 'zod'
import type { Sql } from '../../db/database'
import { serverFunction } from '../runtime/define'

/**
 * All tills and offices of a shop share one address. One person who keeps guessing is made to wait by the sign-in
 * itself, long before this many.
 */
const FAILURES_TO_BLOCK = 50
/** Anyone may call this, so it must not fill the table. */
const ATTEMPTS_TO_STORE = 300
const WINDOW = '15 minutes'

const cut = (length: number) => z.string().transform((text) => text.slice(0, length))

export default serverFunction({
  access: 'anyone',
  input: z.union([
    z.object({ action: z.literal('pre-check') }),
    z.object({ email: cut(320), success: z.boolean(), failure_reason: cut(500).nullish() }),
  ]),
  async run({ sql, input, address }) {
    const blocked = await isBlocked(sql, address)
    if ('action' in input) return { blocked }
    // A blocked address has been told so and has nothing more to report.
    if (blocked) return { ok: true }

    const { failures, attempts } = await countLately(sql, address)
    if (attempts >= ATTEMPTS_TO_STORE) return { ok: true }
    await sql.query(
      'insert into login_attempts (email, ip_address, success, failure_reason) values ($1, $2, $3, $4)',
      [input.email, address, input.success, input.success ? null : input.failure_reason],
    )
    if (!input.success && failures + 1 >= FAILURES_TO_BLOCK) await block(sql, address)
    return { ok: true }
  },
})

async function isBlocked(sql: Sql, address: string): Promise<boolean> {
  await sql.query('select internal.end_blocks()')
  const { rows } = await sql.query('select from blocked_ips where ip_address = $1 and is_active limit 1', [
    address,
  ])
  return rows.length > 0
}

/** What happened before the operator released an address no longer counts against it. */
async function countLately(sql: Sql, address: string) {
  const { rows } = await sql.query<{ failures: number; attempts: number }>(
    `select count(*) filter (where not success and created_at > coalesce(released, '-infinity'))::int as failures,
       count(*)::int as attempts
     from login_attempts, (select max(released_at) as released from blocked_ips where ip_address = $1) block
     where ip_address = $1 and created_at > now() - $2::interval`,
    [address, WINDOW],
  )
  return rows[0]!
}

async function block(sql: Sql, address: string): Promise<void> {
  await sql.query(`insert into blocked_ips (ip_address, reason, auto_blocked) values ($1, $2, true)`, [
    address,
    `${FAILURES_TO_BLOCK} failed sign-ins within ${WINDOW}`,
  ])
  await sql.query(
    `insert into security_incidents (incident_type, ip_address, severity) values ('too_many_failed_sign_ins', $1, 'high')`,
    [address],
  )
}
