import { createHash, randomBytes } from 'node:crypto'
import type { Sql } from '../db/database'
import { type Account, changeAccount, findAccount } from './accounts'
import { authError } from './errors'
import { isBanned, refuseBanned, startSession, type Tokens } from './sessions'

/** The first two are read in an e-mail; the last is handed to the page of somebody whom the server has recognised. */
export type TokenKind = 'recovery' | 'invite' | 'magiclink'

/**
 * An invitation may be read on the next working day, and whoever forgot a password is waiting for the mail. A page
 * hands its token in at once.
 */
const LIFETIME: Record<TokenKind, string> = {
  recovery: '1 hour',
  invite: '24 hours',
  magiclink: '5 minutes',
}

const digestOf = (token: string) => createHash('sha256').update(token).digest('base64url')

export async function newToken(sql: Sql, userId: string, kind: TokenKind): Promise<string> {
  const token = randomBytes(24).toString('base64url')
  await sql.query(
    `insert into auth.one_time_tokens (user_id, kind, digest, expires_at) values ($1, $2, $3, now() + $4::interval)
     on conflict (user_id, kind) do update set digest = excluded.digest, expires_at = excluded.expires_at`,
    [userId, kind, digestOf(token), LIFETIME[kind]],
  )
  return token
}

/** Another way than the password, and open to the same people. */
export async function newSignInToken(sql: Sql, userId: string): Promise<string> {
  const account = await findAccount(sql, 'id', userId)
  if (!account) throw authError(404, 'user_not_found', 'User not found')
  refuseBanned(account)
  if (!account.email_confirmed_at) throw authError(400, 'email_not_confirmed', 'Email not confirmed')
  return newToken(sql, userId, 'magiclink')
}

/** Opens a session for the token's person; null where it is used up, too old or not of this kind. */
export async function redeemToken(
  sql: Sql,
  token: string,
  kind: string,
): Promise<{ account: Account; tokens: Tokens } | null> {
  const { rows } = await sql.query<{ user_id: string; valid: boolean }>(
    `delete from auth.one_time_tokens where digest = $1 and kind = $2
     returning user_id, expires_at > now() as valid`,
    [digestOf(token), kind],
  )
  if (!rows[0]?.valid) return null
  // Whoever reads the mail has shown that the address is theirs. The other kind is made for confirmed ones only.
  const account = await changeAccount(sql, rows[0].user_id, { email_confirm: true })
  return isBanned(account) ? null : { account, tokens: await startSession(sql, account.id) }
}
