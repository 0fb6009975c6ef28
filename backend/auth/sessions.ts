import { createHash, randomBytes } from 'node:crypto'
import type { BackendContext } from '../context'
import type { Sql } from '../db/database'
import { type Account, asUser } from './accounts'
import { authError } from './errors'

const ACCESS_TOKEN_S = 3600
/** Two tabs that wake together both send the token that one of them has just exchanged. */
const REUSE_GRACE = '10 seconds'

/** A screen that stays open exchanges a token each hour. A copy that is older than this is unknown instead of stolen. */
const EXCHANGED_KEPT = '1 day'
/** Nobody signed out there, and nobody has come back since. */
const UNUSED_KEPT = '90 days'

const digestOf = (token: string) => createHash('sha256').update(token).digest('base64url')

async function addRefreshToken(sql: Sql, sessionId: string, parent: string | null): Promise<string> {
  const token = randomBytes(24).toString('base64url')
  await sql.query('insert into auth.refresh_tokens (digest, session_id, parent) values ($1, $2, $3)', [
    digestOf(token),
    sessionId,
    parent,
  ])
  return token
}

export interface Tokens {
  sessionId: string
  refreshToken: string
}

export async function startSession(sql: Sql, userId: string): Promise<Tokens> {
  await sql.query(
    `delete from auth.sessions as session
     where user_id = $1 and created_at < now() - $2::interval and not exists (
       select from auth.refresh_tokens as token
       where session_id = session.id and greatest(token.created_at, used_at) > now() - $2::interval)`,
    [userId, UNUSED_KEPT],
  )
  const { rows } = await sql.query<{ id: string }>(
    'insert into auth.sessions (user_id) values ($1) returning id',
    [userId],
  )
  const sessionId = rows[0]!.id
  await sql.query('update auth.users set last_sign_in_at = now() where id = $1', [userId])
  return { sessionId, refreshToken: await addRefreshToken(sql, sessionId, null) }
}

/**
 * Exchanges a refresh token for the next one. A token that was exchanged before passes while none of its
 * successors was used: the reply that carried the successor may never have arrived at a till on a bad line.
 * Afterwards somebody else holds a copy, and `stolen` is answered.
 */
export async function renewSession(
  sql: Sql,
  refreshToken: string,
): Promise<(Tokens & { userId: string }) | 'unknown' | 'stolen'> {
  const digest = digestOf(refreshToken)
  const { rows } = await sql.query<{ session_id: string; user_id: string; superseded: boolean }>(
    `select t.session_id, s.user_id,
            exists (select from auth.refresh_tokens next
                    where next.parent = t.digest and next.used_at < now() - $2::interval) as superseded
     from auth.refresh_tokens t join auth.sessions s on s.id = t.session_id
     where t.digest = $1`,
    [digest, REUSE_GRACE],
  )
  const found = rows[0]
  if (!found) return 'unknown'
  if (found.superseded) {
    await endSessions(sql, found.user_id, found.session_id, 'local')
    return 'stolen'
  }
  await sql.query('update auth.refresh_tokens set used_at = coalesce(used_at, now()) where digest = $1', [
    digest,
  ])
  await sql.query(
    'delete from auth.refresh_tokens where session_id = $1 and digest <> $2 and used_at < now() - $3::interval',
    [found.session_id, digest, EXCHANGED_KEPT],
  )
  return {
    sessionId: found.session_id,
    userId: found.user_id,
    refreshToken: await addRefreshToken(sql, found.session_id, digest),
  }
}

export type SignOutScope = 'global' | 'local' | 'others'

export async function endSessions(
  sql: Sql,
  userId: string,
  sessionId: unknown,
  scope: SignOutScope,
): Promise<void> {
  await sql.query(
    `delete from auth.sessions where user_id = $1 and case $3
       when 'local' then id::text = $2 when 'others' then id::text is distinct from $2 else true end`,
    [userId, sessionId ?? null, scope],
  )
}

export function isBanned(account: Account): boolean {
  return account.banned_until !== null && new Date(account.banned_until) > new Date()
}

export function refuseBanned(account: Account): void {
  if (isBanned(account)) {
    throw authError(400, 'user_banned', 'User is banned')
  }
}

/** The reply to a sign-in or a renewal. */
export async function sessionReply(context: BackendContext, account: Account, tokens: Tokens) {
  const user = asUser(account)
  const claims = {
    sub: account.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: user.email,
    phone: user.phone,
    app_metadata: user.app_metadata,
    user_metadata: user.user_metadata,
    aal: 'aal1',
    session_id: tokens.sessionId,
    is_anonymous: false,
  }
  return {
    access_token: await context.signToken(claims, ACCESS_TOKEN_S),
    token_type: 'bearer',
    expires_in: ACCESS_TOKEN_S,
    expires_at: Math.floor(Date.now() / 1000) + ACCESS_TOKEN_S,
    refresh_token: tokens.refreshToken,
    user,
  }
}
