/*
 * Serves the client library's sign-in requests by translating them into calls on accounts,
 * sessions, mailed tokens and limits. Handlers read the body and identify the caller, then leave
 * the work to those modules; refusals are thrown as errors in the library's format. Password
 * sign-in, renewal and mailed tokens each end in a session reply. Nothing is kept in memory
 * between requests, so what must hold together is written in one transaction, while the slow
 * password comparison stays outside of them.
 */
import { type Context, Hono } from 'hono'
import { addressOf } from '../address'
import type { BackendContext } from '../context'
import { HttpError } from '../context'
import type { Sql } from '../db/database'
import type { Caller } from '../identity'
import {
  type Account,
  type AccountChange,
  asUser,
  changeAccount,
  createAccount,
  deleteAccount,
  findAccount,
  listAccounts,
} from './accounts'
import { exchangeToken, followLink, inviteAccount, sendRecoveryLink } from './emailLinks'
import { authError } from './errors'
import { passwordMatches } from './passwords'
import {
  endSessions,
  refuseBanned,
  renewSession,
  type SignOutScope,
  sessionReply,
  startSession,
} from './sessions'
import { countFailure, forgive, secondsToWait, signInLimits } from './throttle'

const PAGE_SIZE = 50
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/**
 * Broken JSON and a literal `null` both arrive here as null. Arrays need their own test, since
 * `typeof` calls them objects too.
 */
async function jsonOf(c: Context): Promise<Record<string, unknown>> {
  const body = await c.req.json().catch(() => null)
  if (body === null || typeof body !== 'object' || Array.isArray(body)) {
    throw authError(400, 'bad_json', 'Could not parse request body as JSON')
  }
  return body
}

/**
 * A value of the wrong type counts as an empty text, so a number sent as the e-mail is answered
 * like a missing one.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The sign-in dialect of the client library, under `/auth/v1`. */
export function authRoutes(context: BackendContext): Hono {
  const { db } = context
  const app = new Hono()

  app.get('/health', (c) => c.json({ name: 'Tillora', description: 'Sign-in of the local backend' }))

  app.get('/settings', (c) =>
    c.json({
      external: { email: true, phone: true },
      disable_signup: true,
      mailer_autoconfirm: false,
      phone_autoconfirm: false,
    }),
  )

  app.post('/token', async (c) => {
    const body = await jsonOf(c)
    switch (c.req.query('grant_type')) {
      case 'password':
        return c.json(await signIn(context, body, addressOf(c)))
      case 'refresh_token':
        return c.json(await renew(context, textOf(body.refresh_token)))
      default:
        throw authError(400, 'validation_failed', 'unsupported_grant_type')
    }
  })

  app.post('/recover', async (c) => {
    const { email } = await jsonOf(c)
    const redirectTo = c.req.query('redirect_to')
    await sendRecoveryLink(context, { email: textOf(email), redirectTo, address: addressOf(c) })
    return c.json({})
  })

  app.get('/verify', async (c) => {
    // Mail filters look at a link before its reader does, and it works only once.
    if (c.req.method === 'HEAD') return c.body(null)
    const { token = '', type: kind = '', redirect_to: redirectTo } = c.req.query()
    // Failure redirects as well, with the reason in the fragment, so the reader lands on a page
    // either way. Status 303 has the browser fetch it with GET.
    return c.redirect(await followLink(context, { token, kind, redirectTo }), 303)
  })

  app.post('/verify', async (c) => {
    // Despite its name, `token_hash` carries the token itself: `redeemToken` takes the digest.
    const { token_hash: token, type: kind } = await jsonOf(c)
    return c.json(await exchangeToken(context, { token: textOf(token), kind: textOf(kind) }))
  })

  app.post('/invite', async (c) => {
    await refuseAllButServer(context, c.req.raw)
    const { email, data } = await jsonOf(c)
    const invited = { email: textOf(email), data: recordOf(data), redirectTo: c.req.query('redirect_to') }
    // Account, token and queued mail are written in one transaction, so a failure leaves no
    // account behind without its invitation.
    return c.json(asUser(await db.transaction((sql) => inviteAccount(context, sql, invited))))
  })

  app.post('/logout', async (c) => {
    const caller = await signedIn(context, c.req.raw)
    const scope = c.req.query('scope') ?? 'global'
    if (!['global', 'local', 'others'].includes(scope)) {
      throw authError(400, 'validation_failed', `Unsupported logout scope "${scope}"`)
    }
    await endSessions(db, caller.userId!, caller.claims.session_id, scope as SignOutScope)
    return c.body(null, 204)
  })

  app.get('/user', async (c) => {
    const caller = await signedIn(context, c.req.raw)
    return c.json(asUser(await ownAccount(db, caller)))
  })

  app.put('/user', async (c) => {
    const caller = await signedIn(context, c.req.raw)
    const body = await jsonOf(c)
    if (body.email || body.phone) {
      throw authError(
        422,
        'validation_failed',
        'The address and the phone number are changed by an administrator',
      )
    }
    const password = body.password === undefined ? undefined : textOf(body.password)
    const before = await ownAccount(db, caller)
    // Compared before the transaction opens, since deriving the key is slow on purpose. An invited
    // person without a password passes, because a null hash never matches.
    if (password && (await passwordMatches(password, before.encrypted_password))) {
      throw authError(422, 'same_password', 'New password should be different from the old password.')
    }
    // If the change is refused, the other sessions survive too.
    const account = await db.transaction(async (sql) => {
      // Whoever knew the old password is out; the device that changed it stays signed in.
      if (password) await endSessions(sql, before.id, caller.claims.session_id, 'others')
      return changeAccount(sql, before.id, { password, user_metadata: recordOf(body.data) })
    })
    return c.json(asUser(account))
  })

  app.route('/admin/users', administratorRoutes(context))
  return app
}

function recordOf(value: unknown): Record<string, unknown> | undefined {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : undefined
}

async function signIn(context: BackendContext, body: Record<string, unknown>, address: string) {
  const { db } = context
  const by = body.phone ? 'phone' : 'email'
  const typed = textOf(body[by]).trim().toLowerCase()
  // "+27821234567" and "27821234567" become one name, for the lookup as well as for the count of
  // failures.
  const name = by === 'phone' ? typed.replace(/^\+/, '') : typed
  const { byName, byAddress } = signInLimits('sign-in', name, address)

  const account = await db.transaction(async (sql) => {
    // Thrown before anything is counted, so a try made during the wait does not add to the
    // failures.
    const seconds = await secondsToWait(sql, [...byName, ...byAddress])
    if (seconds > 0) {
      throw authError(
        429,
        'over_request_rate_limit',
        `Too many failed sign-ins. Please try again in ${seconds} ${seconds === 1 ? 'second' : 'seconds'}.`,
      )
    }
    // Counted before the password is compared: else many guesses sent at once would all pass.
    await countFailure(sql, byName)
    // Returning commits the count, so sign-ins sent at the same moment see it before the
    // comparison starts.
    return findAccount(sql, by, name)
  })

  // The comparison comes first so that it also runs for an unknown name. Testing `!account` ahead
  // of it would answer such names faster and show who has an account.
  if (!(await passwordMatches(textOf(body.password), account?.encrypted_password ?? null)) || !account) {
    // Written outside a transaction, because the throw that follows would roll it back.
    await countFailure(db, byAddress)
    throw authError(400, 'invalid_credentials', 'Invalid login credentials')
  }
  // Takes back the failure counted in advance. Those of the address stay, so one good sign-in does
  // not clear the guesses made at other names. What comes after may tell the state of the account,
  // since the password was right.
  await forgive(db, byName)
  refuseBanned(account)
  if (by === 'email' && !account.email_confirmed_at) {
    throw authError(400, 'email_not_confirmed', 'Email not confirmed')
  }
  // The account is read again because the first copy dates from before the slow comparison.
  const started = await db.transaction(async (sql) => ({
    tokens: await startSession(sql, account.id),
    account: await findAccount(sql, 'id', account.id),
  }))
  return sessionReply(context, started.account!, started.tokens)
}

async function renew(context: BackendContext, refreshToken: string) {
  // The verdicts "unknown" and "stolen" are returned and only turned into errors afterwards: a
  // throw in here would undo whatever `renewSession` wrote.
  const { renewed, account } = await context.db.transaction(async (sql) => {
    const renewed = await renewSession(sql, refreshToken)
    return {
      renewed,
      account: typeof renewed === 'string' ? undefined : await findAccount(sql, 'id', renewed.userId),
    }
  })
  if (renewed === 'unknown') {
    throw authError(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found')
  }
  if (renewed === 'stolen') {
    throw authError(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
  }
  refuseBanned(account!)
  return sessionReply(context, account!, renewed)
}

/**
 * Puts a refused token into the format of these routes: "JWT expired" becomes `bad_jwt` with
 * "invalid JWT: JWT expired". Other errors pass through unchanged.
 */
async function identified(context: BackendContext, request: Request): Promise<Caller> {
  try {
    return await context.callerOf(request)
  } catch (error) {
    if (!(error instanceof HttpError)) throw error
    throw authError(401, 'bad_jwt', `invalid JWT: ${error.message}`)
  }
}

async function signedIn(context: BackendContext, request: Request): Promise<Caller> {
  const caller = await identified(context, request)
  // Also refuses a valid token without a `sub`, whose user id is null.
  if (!caller.userId) throw authError(401, 'no_authorization', 'This endpoint requires a signed-in user')
  return caller
}

async function refuseAllButServer(context: BackendContext, request: Request): Promise<void> {
  const caller = await identified(context, request)
  // Signed tokens yield "authenticated" or "anon" whatever role they claim, so no user's token
  // gets past this.
  if (caller.role !== 'service_role') throw authError(403, 'not_admin', 'User not allowed')
}

/** A token outlives its session by up to an hour; whoever signed out must not be answered as signed in. */
async function ownAccount(sql: Sql, caller: Caller): Promise<Account> {
  // The id is compared as text, so a malformed claim finds no row instead of failing as a uuid.
  // The query selects no columns, as only the number of rows matters.
  const session = await sql.query('select from auth.sessions where id::text = $1 and user_id = $2', [
    caller.claims.session_id ?? null,
    caller.userId,
  ])
  const account = await findAccount(sql, 'id', caller.userId!)
  if (!session.rows.length || !account) {
    throw authError(403, 'session_not_found', 'Session from session_id claim in JWT does not exist')
  }
  refuseBanned(account)
  return account
}

function administratorRoutes(context: BackendContext): Hono {
  const { db } = context
  const app = new Hono()

  // Must stay ahead of the routes: Hono runs handlers in the order of registration.
  app.use(async (c, next) => {
    await refuseAllButServer(context, c.req.raw)
    await next()
  })

  app.get('/', async (c) => {
    // Missing, zero and non-numeric values fall back to the default, and negative ones are raised
    // to 1.
    const page = Math.max(1, Number(c.req.query('page')) || 1)
    const perPage = Math.max(1, Number(c.req.query('per_page')) || PAGE_SIZE)
    const { accounts, total } = await listAccounts(db, page, perPage)
    const last = Math.max(1, Math.ceil(total / perPage))
    const link = (to: number, rel: string) => `<${c.req.path}?page=${to}&per_page=${perPage}>; rel="${rel}"`
    c.header('x-total-count', String(total))
    // With 120 accounts at 50 a page the last page is 3: page 2 names page 3 as both next and
    // last, and page 3 has no next.
    c.header('link', [...(page < last ? [link(page + 1, 'next')] : []), link(last, 'last')].join(', '))
    return c.json({ users: accounts.map(asUser), aud: 'authenticated' })
  })

  app.post('/', async (c) => {
    const body = (await jsonOf(c)) as AccountChange
    return c.json(asUser(await db.transaction((sql) => createAccount(sql, body))))
  })

  app.use('/:id', async (c, next) => {
    if (!UUID.test(c.req.param('id'))) throw authError(404, 'validation_failed', 'user_id must be an UUID')
    await next()
  })

  app.get('/:id', async (c) => {
    const account = await findAccount(db, 'id', c.req.param('id'))
    if (!account) throw authError(404, 'user_not_found', 'User not found')
    return c.json(asUser(account))
  })

  app.put('/:id', async (c) => {
    const body = (await jsonOf(c)) as AccountChange
    return c.json(asUser(await db.transaction((sql) => changeAccount(sql, c.req.param('id'), body))))
  })

  app.delete('/:id', async (c) => {
    await deleteAccount(db, c.req.param('id'))
    return c.json({})
  })

  return app
}
