import type { Sql } from '../db/database'

/**
 * Slows down guessing. The first failures cost nothing, for people mistype; each further one doubles the
 * wait, from 2 s up to a minute. That leaves some 1,400 guesses a day; a longer wait would let a stranger
 * keep a person out of the own account.
 */
const FIRST_WAIT_S = 2
const LONGEST_WAIT_S = 60
/** After this long without a failure the count starts afresh. */
const FORGET_AFTER = '1 hour'

export interface Guarded {
  key: string
  freeFailures: number
}

/** The seconds to wait before another attempt may be made; 0 lets it pass. */
export async function secondsToWait(sql: Sql, guarded: readonly Guarded[]): Promise<number> {
  const { rows } = await sql.query<{ seconds: number }>(
    `select coalesce(ceil(extract(epoch from max(blocked_until) - clock_timestamp())), 0)::integer as seconds
     from internal.failed_attempts where key = any ($1)`,
    [guarded.map(({ key }) => key)],
  )
  return Math.max(0, rows[0]!.seconds)
}

export async function countFailure(sql: Sql, { key, freeFailures }: Guarded): Promise<void> {
  await sql.query(
    `insert into internal.failed_attempts as past (key, failures, last_at) values ($1, 1, clock_timestamp())
     on conflict (key) do update set
       failures = case when past.last_at < clock_timestamp() - $5::interval then 1 else past.failures + 1 end,
       last_at = clock_timestamp(),
       blocked_until = case
         when past.last_at < clock_timestamp() - $5::interval or past.failures < $2 then null
         else clock_timestamp() + make_interval(secs => least($3 * 2 ^ least(past.failures - $2, 20), $4)) end`,
    [key, freeFailures, FIRST_WAIT_S, LONGEST_WAIT_S, FORGET_AFTER],
  )
}

export async function forgive(sql: Sql, key: string): Promise<void> {
  await sql.query('delete from internal.failed_attempts where key = $1', [key])
}
