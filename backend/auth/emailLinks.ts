import type { BackendContext } from '../context'
import type { Sql } from '../db/database'
import { aDay, isWithinLimit } from '../functions/runtime/limits'
import { queueEmail } from '../outbox'
import { type Account, changeAccount, createAccount, findAccount } from './accounts'
import { authError } from './errors'
import { newToken, redeemToken, type TokenKind } from './oneTimeTokens'
import { sessionReply } from './sessions'
import { countFailure, secondsToWait } from './throttle'

/**
 * The page that a link leads to. Only the path is taken from the request: a link that signs somebody in must
 * never hand the session to another site.
 */
export function pageOf(context: Pick<BackendContext, 'publicUrl'>, redirectTo: string | undefined): URL {
  const page = new URL(context.publicUrl())
  if (redirectTo && URL.canParse(redirectTo, page.href)) {
    const { pathname, search } = new URL(redirectTo, page)
    page.pathname = pathname
    page.search = search
  }
  return page
}

async function newLink(
  context: BackendContext,
  sql: Sql,
  userId: string,
  kind: TokenKind,
  redirectTo: string | undefined,
): Promise<string> {
  const token = await newToken(sql, userId, kind)
  const link = new URL(`${context.publicUrl()}/auth/v1/verify`)
  link.search = new URLSearchParams({
    token,
    type: kind,
    redirect_to: pageOf(context, redirectTo).href,
  }).toString()
  return link.href
}

/**
 * Each link fills somebody's mailbox and ends the last one. A stranger must neither do that all day nor use up what its
 * owner may ask for elsewhere.
 */
const LINKS_A_DAY = { fromOnePlace: 6, fromAnywhere: 30 }

/** Answers alike whether or not somebody has the address, the limits included. */
export async function sendRecoveryLink(
  context: BackendContext,
  request: { email: string; redirectTo?: string; address: string },
): Promise<void> {
  const email = request.email.trim().toLowerCase()
  if (!email) throw authError(400, 'validation_failed', 'Password recovery requires an email')
  const limits = [
    { key: `recovery ${email}`, freeFailures: 3 },
    { key: `recovery from ${request.address}`, freeFailures: 30 },
  ]
  await context.db.transaction(async (sql) => {
    const seconds = await secondsToWait(sql, limits)
    if (seconds > 0) {
      throw authError(
        429,
        'over_email_send_rate_limit',
        `For security purposes, you can only request this after ${seconds} ${seconds === 1 ? 'second' : 'seconds'}.`,
      )
    }
    await countFailure(sql, limits)
    const { fromOnePlace, fromAnywhere } = LINKS_A_DAY
    const mayAsk =
      (await isWithinLimit(sql, `links to ${email} from ${request.address}`, aDay(fromOnePlace))) &&
      (await isWithinLimit(sql, `links to ${email}`, aDay(fromAnywhere)))
    if (!mayAsk) {
      throw authError(
        429,
        'over_email_send_rate_limit',
        'Too many links were sent to this address today. Please use the latest one, or try again tomorrow.',
      )
    }
    const account = await findAccount(sql, 'email', email)
    if (account) await mailRecoveryLink(context, sql, account, request.redirectTo)
  })
}

export async function mailRecoveryLink(
  context: BackendContext,
  sql: Sql,
  account: Account,
  redirectTo: string | undefined,
): Promise<void> {
  const link = await newLink(context, sql, account.id, 'recovery', redirectTo)
  await queueEmail(sql, {
    to: account.email!,
    template: 'password_reset',
    subject: 'Reset your Tillora password',
    text: [
      'Somebody asked to reset the password of your Tillora account.',
      `To choose a new password, open this link within an hour. It works once.\n${link}`,
      'If it was not you, you need not do anything: your password stays as it is.',
    ].join('\n\n'),
  })
}

export interface Invitation {
  /** Of a new account; that of his profile where he has one. */
  id?: string
  email: string
  data?: Record<string, unknown>
  redirectTo?: string
}

/** Makes the account, unless an earlier invitation did, and sends its owner the way in. */
export async function inviteAccount(
  context: BackendContext,
  sql: Sql,
  invited: Invitation,
): Promise<Account> {
  const before = await findAccount(sql, 'email', invited.email)
  if (before?.email_confirmed_at) {
    throw authError(422, 'email_exists', 'A user with this email address has already been registered')
  }
  const change = { email: invited.email, user_metadata: invited.data }
  const account = before
    ? await changeAccount(sql, before.id, change)
    : await createAccount(sql, { ...change, id: invited.id })
  const link = await newLink(context, sql, account.id, 'invite', invited.redirectTo)
  await queueEmail(sql, {
    to: account.email!,
    template: 'invitation',
    subject: 'You have been invited to Tillora',
    text: [
      'You have been invited to Tillora.',
      `To choose your password, open this link within 24 hours. It works once.\n${link}`,
      'If the link has expired, ask the person who invited you for a new one.',
    ].join('\n\n'),
  })
  return account
}

const EXPIRED = 'Email link is invalid or has expired'

/** The same for a page that holds the token itself. */
export async function exchangeToken(
  context: BackendContext,
  { token, kind }: { token: string; kind: string },
) {
  const opened = await context.db.transaction((sql) => redeemToken(sql, token, kind))
  if (!opened) throw authError(403, 'otp_expired', EXPIRED)
  return sessionReply(context, opened.account, opened.tokens)
}

/** Where the reader of an e-mail goes next, with a new session or the reason why there is none. */
export async function followLink(
  context: BackendContext,
  { token, kind, redirectTo }: { token: string; kind: string; redirectTo?: string },
): Promise<string> {
  const page = pageOf(context, redirectTo)
  const opened = await context.db.transaction((sql) => redeemToken(sql, token, kind))
  if (!opened) {
    return withFragment(page, {
      error: 'access_denied',
      error_code: 'otp_expired',
      error_description: EXPIRED,
    })
  }
  const { access_token, expires_in, expires_at, refresh_token, token_type } = await sessionReply(
    context,
    opened.account,
    opened.tokens,
  )
  return withFragment(page, {
    access_token,
    expires_at: String(expires_at),
    expires_in: String(expires_in),
    refresh_token,
    token_type,
    type: kind,
  })
}

/** A fragment stays in the browser; a query would end up in the logs of every server on the way. */
function withFragment(page: URL, values: Record<string, string>): string {
  page.hash = new URLSearchParams(values).toString()
  return page.href
}
