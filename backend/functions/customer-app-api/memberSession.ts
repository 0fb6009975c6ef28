import type { Sql } from '../../db/database'
import { digestOf, newSecret } from '../codes/secrets'
import { refusal } from './route'

/** For as long as somebody takes over a form. */
const LIFE_MINUTES = 60

/** Answers the token of whoever has entered the code of a number. It opens what is his as a member, and nothing else. */
export async function beginSession(
  sql: Sql,
  tenantId: string,
  phone: string,
  until?: string | null,
): Promise<string> {
  const token = newSecret()
  await sql.query('delete from internal.member_sessions where expires_at < now()')
  await sql.query(
    `insert into internal.member_sessions (digest, tenant_id, phone, expires_at)
     values ($1, $2, $3, least(now() + make_interval(mins => $4), $5))`,
    [await digestOf(token), tenantId, phone, LIFE_MINUTES, until ?? null],
  )
  return token
}

/** The number of the member who asks. */
export async function phoneOfCaller(sql: Sql, tenantId: string, request: Request): Promise<string> {
  const token = /^Bearer (.+)$/i.exec(request.headers.get('authorization') ?? '')?.[1] ?? ''
  const { rows } = await sql.query<{ phone: string }>(
    'select phone from internal.member_sessions where digest = $1 and tenant_id = $2 and expires_at > now()',
    [await digestOf(token), tenantId],
  )
  if (!rows[0]) throw refusal(401, 'session_expired', 'Your session expired — please start again')
  return rows[0].phone
}
