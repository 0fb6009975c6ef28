import type { Sql } from '../../db/database'
import type { Caller } from '../../identity'

/** Who reports, by his session. Whom a report itself names may be anybody. */
export async function reporterOf(sql: Sql, { userId }: Caller) {
  if (!userId) return undefined
  const { rows } = await sql.query<{ email: string | null; customer_id: string | null }>(
    'select email, customer_id from profiles where id = $1',
    [userId],
  )
  return rows[0]
}
