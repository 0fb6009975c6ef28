import type { Sql } from '../db/database'

/**
 * Slows down guessing. The first failures cost nothing, for people mistype; each further one doubles the
 * wait, from 2 s up to a minute. That leaves one address some 1,400 guesses a day.
 */
const FIRST_WAIT_S = 2
const LONGEST_WAIT_S = 60
/** After this long without a failure the count starts afresh. */
const FORGET_AFTER = '1 hour'

export interface Guarded {
  key: string
  freeFailures: number
  /** Starts afresh each hour, also while failures go on: few as they are, they would add up over the days. */
  isHourly?: boolean
}

/** What a sign-in is counted by. A right password forgives what was counted for the name. */
export interface SignInLimits {
  byName: Guarded[]
  byAddress: Guarded[]
}

/**
 * A stranger must not keep anybody out by failing in his name, so a name's failures count together with the address
 * that they come from. The name alone only stops guesses from many places: one address gets to some 70 an hour.
 */
export function signInLimits(kind: string, name: string, address: string): SignInLimits {
  return {
    // Neither name can be written so that it makes the other's key.
    byName: [
      { key: `${kind} from ${address} as ${name}`, freeFailures: 5 },
      { key: `${kind} as ${name}`, freeFailures: 600, isHourly: true },
    ],
    // All tills of a shop share one address.
    byAddress: [{ key: `${kind} from ${address}`, freeFailures: 30 }],
  }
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

export async function countFailure(sql: Sql, guarded: readonly Guarded[]): Promise<void> {
  for (const { key, freeFailures, isHourly = false } of guarded) {
    await sql.query(
      `insert into internal.failed_attempts as past (key, failures, last_at) values ($1, 1, clock_timestamp())
       on conflict (key) do update set
         failures = case when past.last_at < clock_timestamp() - $5::interval then 1 else past.failures + 1 end,
         last_at = case when $6 and past.last_at >= clock_timestamp() - $5::interval then past.last_at
                        else clock_timestamp() end,
         blocked_until = case
           when past.last_at < clock_timestamp() - $5::interval or past.failures < $2 then null
           else clock_timestamp() + make_interval(secs => least($3 * 2 ^ least(past.failures - $2, 20), $4)) end`,
      [key, freeFailures, FIRST_WAIT_S, LONGEST_WAIT_S, FORGET_AFTER, isHourly],
    )
  }
}

export async function forgive(sql: Sql, guarded: readonly Guarded[]): Promise<void> {
  await sql.query('delete from internal.failed_attempts where key = any ($1)', [
    guarded.map(({ key }) => key),
  ])
}
