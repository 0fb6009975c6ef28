import { SignJWT } from 'jose'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type Backend, clientFor, serviceClient, startTestBackend } from '../testing'
import { newSignInToken } from './oneTimeTokens'
import { countFailure, secondsToWait, signInLimits } from './throttle'

const PASSWORD = 'braai-at-sunset'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

let made = 0
async function newAccount(): Promise<{ id: string; email: string; password: string }> {
  const email = `person-${++made}@example.co.za`
  const { data } = await serviceClient(backend).auth.admin.createUser({
    email,
    password: PASSWORD,
    email_confirm: true,
    user_metadata: { full_name: 'Naledi Khumalo' },
  })
  return { id: data.user!.id, email, password: PASSWORD }
}

async function signedIn(account: { email: string; password: string }) {
  const client = await clientFor(backend)
  const { data, error } = await client.auth.signInWithPassword(account)
  if (error) throw error
  return { client, session: data.session }
}

describe('signing in', () => {
  it('opens a session that knows its person', async () => {
    const account = await newAccount()
    const { client } = await signedIn({ ...account, email: account.email.toUpperCase() })
    const { data } = await client.auth.getUser()
    expect(data.user).toMatchObject({
      id: account.id,
      email: account.email,
      user_metadata: { full_name: 'Naledi Khumalo' },
    })
  })

  it('answers a wrong password and an unknown address alike', async () => {
    const { email } = await newAccount()
    const client = await clientFor(backend)
    for (const tried of [email, 'nobody@example.co.za']) {
      const { error } = await client.auth.signInWithPassword({ email: tried, password: 'wrong' })
      expect([error?.status, error?.code]).toEqual([400, 'invalid_credentials'])
    }
  })

  it('makes guesses wait, the right password too, and nobody else', async () => {
    const account = await newAccount()
    const client = await clientFor(backend)
    // Sent at once: guesses must not slip through while the first ones are being compared.
    const guesses = await Promise.all(
      Array.from({ length: 8 }, () => client.auth.signInWithPassword({ ...account, password: 'wrong' })),
    )
    expect(guesses.filter(({ error }) => error?.code === 'invalid_credentials')).toHaveLength(6)
    // A slow machine may take longer for the comparisons than the first wait lasts.
    const shift = (by: string) =>
      backend.context.db.query(
        'update internal.failed_attempts set blocked_until = now() + $1::interval where key = $2',
        [by, `sign-in from 127.0.0.1 as ${account.email}`],
      )
    await shift('1 minute')
    const { error } = await client.auth.signInWithPassword(account)
    expect([error?.status, error?.code]).toEqual([429, 'over_request_rate_limit'])
    await shift('-1 second')
    expect((await client.auth.signInWithPassword(account)).error).toBeNull()
    await signedIn(await newAccount())
  })

  it('lets nobody keep a person out from elsewhere, and still ends a guess from everywhere', async () => {
    const account = await newAccount()
    const from = (place: number) => signInLimits('sign-in', account.email, `10.0.0.${place}`)
    const { db } = backend.context
    const fail = async (place: number, times: number) => {
      for (let count = 0; count < times; count++) await countFailure(db, from(place).byName)
    }
    await fail(1, 20)
    expect(await secondsToWait(db, from(1).byName)).toBeGreaterThan(50)
    await signedIn(account)
    // As many as one address gets to within days, then as many as only a crowd does within an hour.
    await fail(1, 590)
    await db.query(
      `update internal.failed_attempts set last_at = last_at - interval '61 minutes' where key = $1`,
      [`sign-in as ${account.email}`],
    )
    await fail(1, 100)
    expect(await secondsToWait(db, from(2).byName)).toBe(0)
    await fail(1, 510)
    expect(await secondsToWait(db, from(2).byName)).toBeGreaterThan(50)
  })

  it('refuses a banned person, also at the next renewal', async () => {
    const account = await newAccount()
    const { client } = await signedIn(account)
    await serviceClient(backend).auth.admin.updateUserById(account.id, { ban_duration: '24h' })
    expect((await client.auth.refreshSession()).error?.code).toBe('user_banned')
    expect((await client.auth.signInWithPassword(account)).error?.code).toBe('user_banned')
  })
})

describe('a one-time token', () => {
  const tokenFor = (id: string) => newSignInToken(backend.context.db, id)
  const exchange = async (token_hash: string, type: 'magiclink' | 'recovery' = 'magiclink') => {
    const { data, error } = await (await clientFor(backend)).auth.verifyOtp({ token_hash, type })
    return error?.code ?? data.user?.id
  }

  it('signs its person in once, for a few minutes, and is kept by its digest alone', async () => {
    const { id } = await newAccount()
    const replaced = await tokenFor(id)
    const token = await tokenFor(id)
    const { rows } = await backend.context.db.query('select * from auth.one_time_tokens')
    expect(JSON.stringify(rows)).not.toContain(token)
    expect(await exchange(replaced)).toBe('otp_expired')
    expect(await exchange(token, 'recovery')).toBe('otp_expired')
    expect(await exchange(token)).toBe(id)
    expect(await exchange(token)).toBe('otp_expired')

    const old = await tokenFor(id)
    await backend.context.db.query(
      `update auth.one_time_tokens set expires_at = expires_at - interval '5 minutes'`,
    )
    expect(await exchange(old)).toBe('otp_expired')
  })

  it('is made for nobody whom his password would not let in', async () => {
    const { admin } = serviceClient(backend).auth
    const { data } = await admin.createUser({ email: 'unproved@example.co.za', password: PASSWORD })
    await expect(tokenFor(data.user!.id)).rejects.toThrow('Email not confirmed')
    const { id } = await newAccount()
    const token = await tokenFor(id)
    await admin.updateUserById(id, { ban_duration: '24h' })
    await expect(tokenFor(id)).rejects.toThrow('banned')
    expect(await exchange(token)).toBe('otp_expired')
  })
})

describe('renewing a session', () => {
  const renew = async (refresh_token: string) =>
    (await clientFor(backend)).auth.refreshSession({ refresh_token })

  it('accepts an exchanged token again while its successor was never used', async () => {
    const { session } = await signedIn(await newAccount())
    expect((await renew(session.refresh_token)).error).toBeNull()
    // The reply got lost on a bad line: the device only has the old token.
    expect((await renew(session.refresh_token)).error).toBeNull()
  })

  it('ends the session when a token comes back long after its successor was used', async () => {
    const { session } = await signedIn(await newAccount())
    const second = (await renew(session.refresh_token)).data.session!
    const third = (await renew(second.refresh_token)).data.session!
    await backend.context.db.query(`update auth.refresh_tokens set used_at = used_at - interval '1 minute'`)
    expect((await renew(session.refresh_token)).error?.code).toBe('refresh_token_already_used')
    expect((await renew(third.refresh_token)).error?.code).toBe('refresh_token_not_found')
  })

  it('keeps no pile of tokens of a screen that stays open, nor sessions to which nobody came back', async () => {
    const account = await newAccount()
    const { db } = backend.context
    const age = (by: string) =>
      db.query(
        `with session as (
           update auth.sessions set created_at = created_at - $2::interval where user_id = $1 returning id
         )
         update auth.refresh_tokens set created_at = created_at - $2::interval, used_at = used_at - $2::interval
         where session_id in (select id from session)`,
        [account.id, by],
      )
    const count = async (what: string) =>
      (
        await db.query<{ count: number }>(`select count(*) from auth.sessions ${what} where user_id = $1`, [
          account.id,
        ])
      ).rows[0]!.count
    const tokens = 'join auth.refresh_tokens on session_id = sessions.id'
    let { session } = await signedIn(account)
    for (let day = 0; day < 5; day++) {
      session = (await renew(session.refresh_token)).data.session!
      await age('25 hours')
    }
    expect(await count(tokens)).toBe(2)
    await age('80 days')
    await signedIn(account)
    expect(await count('')).toBe(2)
    await age('20 days')
    await signedIn(account)
    expect(await count('')).toBe(2)
  })
})

describe('the own account', () => {
  it('changes the password and signs the other devices out', async () => {
    const account = await newAccount()
    const here = await signedIn(account)
    const elsewhere = await signedIn(account)

    const refused = async (password: string) => (await here.client.auth.updateUser({ password })).error?.code
    expect(await refused('short')).toBe('weak_password')
    expect(await refused(PASSWORD)).toBe('same_password')

    expect((await here.client.auth.updateUser({ password: 'a-new-password' })).error).toBeNull()
    expect((await here.client.auth.getUser()).error).toBeNull()
    expect((await elsewhere.client.auth.refreshSession()).error?.code).toBe('refresh_token_not_found')
    expect((await here.client.auth.signInWithPassword(account)).error?.code).toBe('invalid_credentials')
  })

  it('no longer answers a token whose session was signed out', async () => {
    const { client, session } = await signedIn(await newAccount())
    await client.auth.signOut()
    const { data } = await (await clientFor(backend)).auth.getUser(session.access_token)
    expect(data.user).toBeNull()
  })

  it('refuses expired and forged tokens', async () => {
    const { id } = await newAccount()
    const claims = { sub: id, role: 'authenticated' }
    const forged = await new SignJWT(claims)
      .setProtectedHeader({ alg: 'HS256' })
      .setIssuer('tillora')
      .setExpirationTime('1h')
      .sign(new TextEncoder().encode('a secret of somebody else'))
    for (const token of [await backend.context.signToken(claims, -1), forged, 'no.token.atall']) {
      const { error } = await (await clientFor(backend)).auth.getUser(token)
      expect([error?.status, error?.code]).toEqual([401, 'bad_jwt'])
      await expect(
        backend.context.callerOf(new Request(backend.url, { headers: { authorization: `Bearer ${token}` } })),
      ).rejects.toMatchObject({ status: 401, body: { code: 'PGRST301' } })
    }
  })
})

describe('the administrator', () => {
  it('makes, lists and deletes accounts, one for each address', async () => {
    const { admin } = serviceClient(backend).auth
    const account = await newAccount()
    expect((await admin.createUser({ email: account.email, password: PASSWORD })).error?.code).toBe(
      'email_exists',
    )
    const { data } = await admin.listUsers({ page: 1, perPage: 1 })
    expect(data).toMatchObject({ users: [{ id: account.id }], nextPage: 2 })
    expect((await admin.deleteUser(account.id)).error).toBeNull()
    expect((await admin.getUserById(account.id)).error?.code).toBe('user_not_found')
  })

  it.each([
    'thabo@localhost',
    'thabo@example..za',
    'thabo.@example.co.za',
    'a<b>@example.co.za',
    `${'x'.repeat(250)}@example.co.za`,
  ])('makes no account for %s', async (email) => {
    const { error } = await serviceClient(backend).auth.admin.createUser({ email, password: PASSWORD })
    expect([error?.status, error?.code]).toEqual([400, 'validation_failed'])
  })

  it('is not everybody', async () => {
    const { client, session } = await signedIn(await newAccount())
    const response = await fetch(`${backend.url}/auth/v1/admin/users`, {
      headers: { apikey: backend.anonKey, authorization: `Bearer ${session.access_token}` },
    })
    expect(response.status).toBe(403)
    expect((await client.auth.admin.listUsers()).error?.code).toBe('not_admin')
  })
})
