import { countFailure, type Guarded, secondsToWait } from '../../auth/throttle'
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal } from '../runtime/define'
import { digestOf, newSecret } from './secrets'

const TRUSTED_FOR_HOURS = 24
/** A browser offers its secret once and then forgets it when it was refused, so nobody honest fails more often. */
const FREE_FAILURES = 5

/** Answers the secret by which the person's browser is known again. It is kept nowhere else. */
export async function trustBrowser(sql: Sql, userId: string): Promise<string> {
  const secret = newSecret()
  await sql.query('delete from internal.trusted_browsers where expires_at < now()')
  await sql.query(
    `insert into internal.trusted_browsers (digest, user_id, expires_at)
     values ($1, $2, now() + make_interval(hours => $3))`,
    [await digestOf(secret), userId, TRUSTED_FOR_HOURS],
  )
  return secret
}

export async function endTrust(sql: Sql, secret: string): Promise<void> {
  await sql.query('delete from internal.trusted_browsers where digest = $1', [await digestOf(secret)])
}

/** Accepts the secret of a trusted browser in place of a code, or refuses. */
export async function acceptBrowser(
  { sql, keep }: Pick<FunctionCall<unknown>, 'sql' | 'keep'>,
  userId: string,
  secret: string,
): Promise<void> {
  const guesses: Guarded = { key: `trusted browser of ${userId}`, freeFailures: FREE_FAILURES }
  const refusal = new Refusal(
    'This browser is not trusted. Please enter the code that is sent to your phone.',
  )
  // One guess after the other: many sent at once would else all find that none has failed yet.
  await sql.query('select pg_advisory_xact_lock(hashtext($1))', [guesses.key])
  if ((await secondsToWait(sql, [guesses])) > 0) throw refusal
  const { rows } = await sql.query(
    'select from internal.trusted_browsers where digest = $1 and user_id = $2 and expires_at > now()',
    [await digestOf(secret), userId],
  )
  if (rows.length > 0) return
  await countFailure(sql, [guesses])
  await keep()
  throw refusal
}
