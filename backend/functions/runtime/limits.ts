import type { Sql } from '../../db/database'

/** No limit looks further back. */
const REMEMBERED = '1 day'

export interface Limit {
  most: number
  minutes: number
}

export const aDay = (most: number): Limit => ({ most, minutes: 24 * 60 })

/**
 * Counts what was asked for under this key, such as an e-mail to somebody, unless it was so often lately. What a function
 * refuses later isn't counted, but for what it has kept.
 */
export async function isWithinLimit(sql: Sql, key: string, { most, minutes }: Limit): Promise<boolean> {
  // One after the other: many sent at once would else all find that none was counted yet.
  await sql.query('select pg_advisory_xact_lock(hashtextextended($1, 0))', [key])
  await sql.query(
    `delete from internal.counted_requests where id in (
       select id from internal.counted_requests where at < now() - $1::interval for update skip locked)`,
    [REMEMBERED],
  )
  const { rows } = await sql.query(
    `insert into internal.counted_requests (key)
     select $1 where (
       select count(*) from internal.counted_requests where key = $1 and at > now() - make_interval(mins => $3)
     ) < $2
     returning key`,
    [key, most, minutes],
  )
  return rows.length > 0
}
