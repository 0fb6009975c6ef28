import type { Sql } from './db/database'

/** Who sends a request. The database's row rules read the claims through `auth.uid()` and `auth.jwt()`. */
export interface Caller {
  role: 'anon' | 'authenticated' | 'service_role'
  userId: string | null
  claims: Record<string, unknown>
}

export const ANONYMOUS: Caller = { role: 'anon', userId: null, claims: { role: 'anon' } }

/** The server itself: passes every row rule. */
export const SERVER: Caller = { role: 'service_role', userId: null, claims: { role: 'service_role' } }

/** From here to the end of the transaction the database sees the caller's role and claims. */
export async function actAs(sql: Sql, caller: Caller): Promise<void> {
  await sql.query(`select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)`, [
    caller.role,
    JSON.stringify(caller.claims),
  ])
}

/** Whether the session was opened with the password alone, although its person has a second factor. */
export async function owesCode(sql: Sql, { userId, claims }: Caller): Promise<boolean> {
  if (!userId) return false
  const { rows } = await sql.query<{ owes: boolean }>('select access.owes_code($1, $2) as owes', [
    userId,
    claims.session_id ?? null,
  ])
  return rows[0]!.owes
}

export async function isBlocked(sql: Sql, { userId }: Caller): Promise<boolean> {
  if (!userId) return false
  const { rows } = await sql.query<{ is: boolean }>('select access.is_blocked($1) as is', [userId])
  return rows[0]!.is
}

/**
 * A token outlives its session by up to an hour. Whoever was dismissed, blocked, or shut out by a new password, would use it to make
 * himself another way in.
 */
export async function hasEnded(sql: Sql, { userId, claims }: Caller): Promise<boolean> {
  if (!userId) return false
  const { rows } = await sql.query('select from auth.sessions where id::text = $1 and user_id = $2', [
    claims.session_id ?? null,
    userId,
  ])
  return rows.length === 0
}
