/*
 * Calls the functions behind signing in as a client would, against one test backend, and covers
 * confirmation mails, texted codes, blocked addresses, the bot check and new PINs. Requests go
 * through `call`, and the tests then look at the reply, at the messages that went out or at the
 * database rows. The backend and its data outlive a single test, so most tests make their own
 * accounts, numbers or companies. Where time has to pass, the stored timestamps are moved instead
 * of waiting.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { createAccount } from '../../auth/accounts'
import {
  type Backend,
  clientFor,
  messagesTo,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
} from '../../testing'

let backend: Backend
/**
 * Runs on through the whole file and is not reset between tests. `lastCode` finds messages by
 * number, so a number used twice would bring up the codes of an earlier test.
 */
let seat = 0
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

/**
 * Without a person the request comes from somebody who is not signed in. A refusal arrives as data
 * too, with `success: false`, so the tests compare replies and catch nothing.
 */
async function call(person: Person | undefined, name: string, body?: object) {
  const client = await clientFor(backend, person)
  return (await client.functions.invoke(name, { body })).data
}

describe('the address of somebody who has signed up', () => {
  const ask = (body: object) => call(undefined, 'confirm-email', body)
  // The row's time is up at once and its digest is merely the address, so the links that the tests
  // follow come from asking `confirm-email` for a mail.
  const signUp = async (email: string) => {
    const { db } = backend.context
    const { id } = await createAccount(db, { email, password: 'five-to-launch' })
    await db.query('insert into profiles (id, email) values ($1, $2)', [id, email])
    await db.query(
      `insert into internal.sign_ups (user_id, email, digest, expires_at) values ($1, $2, $2, now())`,
      [id, email],
    )
  }
  // Newest first, in the order that `messagesTo` gives. A mail without a link makes this throw,
  // which fails the test.
  const links = async (email: string) =>
    (await messagesTo(backend, email)).map(({ body }) => new URL(/http\S+/.exec(body)![0]))

  it('is confirmed by the newest mail, which opens nothing', async () => {
    const email = 'founder@example.co.za'
    await signUp(email)
    const signIn = async () =>
      (await clientFor(backend)).auth.signInWithPassword({ email, password: 'five-to-launch' })
    expect((await signIn()).error?.code).toBe('email_not_confirmed')
    await ask({ email })
    // The same address in capitals must reach the same account: the second mail lands beside the
    // first and makes its link worthless.
    await ask({ email: email.toUpperCase() })
    const [newest, replaced] = (await links(email)).map((link) => link.searchParams.get('confirm'))
    expect(await ask({ token: replaced })).toMatchObject({ success: false })
    const sessions = 'select count(*) from auth.sessions'
    // Counted before the link is followed and again before the password is tried, because that
    // last sign-in succeeds and would open a session of its own.
    const before = await backend.context.db.query(sessions)
    // A mail filter may have been there first.
    for (let click = 0; click < 2; click++) {
      expect(await ask({ token: newest })).toEqual({ success: true, email })
    }
    expect((await backend.context.db.query(sessions)).rows).toEqual(before.rows)
    expect((await signIn()).error).toBeNull()
  })

  it('is told by no reply, and gets no flood of mails', async () => {
    const email = 'eager@example.co.za'
    await signUp(email)
    const replies = async (to: string) => {
      const all = []
      // The address is blanked because the two runs differ in it; all else must be equal, reply by
      // reply.
      for (let count = 0; count < 6; count++) all.push({ ...(await ask({ email: to })), email: '' })
      return all
    }
    expect(await replies(email)).toEqual(await replies('nobody@example.co.za'))
    // Six were asked for. The sixth mail was held back, yet its reply was the same as for an
    // unknown address.
    expect(await links(email)).toHaveLength(5)
  })
})

describe('texted codes', () => {
  let person: Person
  let phone: string
  beforeEach(async () => {
    person = await newPerson(backend, 'branch_manager')
    // The first test gets +27825551001 and stores it as 0825551001. The code still has to go out
    // to the full form, for `lastCode` looks there.
    phone = `+2782555${1000 + ++seat}`
    await backend.context.db.query('update profiles set phone = $2 where id = $1', [
      person.id,
      // As the profile form stores it.
      phone.replace('+27', '0'),
    ])
  })

  const send = () => call(person, 'mfa-send-code')
  const verify = (otp_code: string) => call(person, 'mfa-verify-code', { otp_code })
  const lastCode = async () => /\d{6}/.exec((await messagesTo(backend, phone))[0]!.body)![0]
  // Always six digits and never the code itself: 000041 gives 000042, and 999999 wraps round to
  // 000000.
  const wrong = (code: string) => String((Number(code) + 1) % 1_000_000).padStart(6, '0')

  it('pass once, the latest only, and only for their person', async () => {
    expect(await send()).toMatchObject({ masked_phone: `+27•••••${phone.slice(-3)}` })
    const first = await lastCode()
    await send()
    const code = await lastCode()
    // Tried while the code is still unused, so the refusal can't come from its having been spent.
    expect(
      await call(await newPerson(backend, 'cashier'), 'mfa-verify-code', { otp_code: code }),
    ).toMatchObject({
      success: false,
    })
    // Two random codes may be equal by chance, and then the first would be accepted and use up the
    // second. Otherwise this try counts against the latest code, which has five.
    if (first !== code) expect(await verify(first)).toMatchObject({ success: false })
    expect(await verify(code)).toEqual({ success: true })
    expect(await verify(code)).toMatchObject({ success: false })
  })

  it('lock after five wrong ones, also for the right one', async () => {
    await send()
    const code = await lastCode()
    // The tries raise `attempts` from 1 to 5, and each is still compared. The sixth makes it 6,
    // which is refused before the comparison, so even the right code fails.
    for (let tries = 0; tries < 5; tries++) {
      expect(await verify(wrong(code))).toMatchObject({ error: expect.stringContaining('not right') })
    }
    expect(await verify(code)).toMatchObject({ success: false, error: expect.stringContaining('Too many') })
  })

  it('expire, and do not prove a number that was changed since', async () => {
    await send()
    const code = await lastCode()
    await backend.context.db.query(`update profiles set phone = '+27825559999' where id = $1`, [person.id])
    expect(await verify(code)).toMatchObject({ success: false })
    // The number is put back so that only the expiry can be the reason for the next refusal.
    await backend.context.db.query('update profiles set phone = $2 where id = $1', [person.id, phone])
    await backend.context.db.query(
      `update internal.texted_codes set expires_at = now() - interval '1 second'`,
    )
    expect(await verify(code)).toMatchObject({ success: false, error: expect.stringContaining('expired') })
  })

  it('stay good for a page that is opened again, until they are used up', async () => {
    const reopen = () => call(person, 'mfa-send-code', { unless_good: true })
    expect(await reopen()).toMatchObject({ sent: true })
    const code = await lastCode()
    expect(await reopen()).toMatchObject({ sent: false, masked_phone: expect.stringContaining('+27') })
    expect(await verify(code)).toEqual({ success: true })
    expect(await reopen()).toMatchObject({ sent: true })
    const next = await lastCode()
    // Five wrong tries leave `attempts` at 5, and `hasGoodCode` wants fewer than that, so opening
    // the page again sends a new code.
    for (let tries = 0; tries < 5; tries++) await verify(wrong(next))
    expect(await reopen()).toMatchObject({ sent: true })
  })

  it('are not sent without end, and are nowhere to be read but on the phone', async () => {
    // Whoever has entered one has the phone, and may go on to his next device.
    await send()
    await verify(await lastCode())
    // The code entered before is used and doesn't count in the row. The fifth of these finds four
    // unused ones and passes; the next finds five and is refused, which makes six messages in all.
    for (let count = 0; count < 5; count++) expect(await send()).toMatchObject({ success: true })
    expect(await send()).toMatchObject({ success: false, error: expect.stringContaining('15 minutes') })
    expect(await messagesTo(backend, phone)).toHaveLength(6)
    const { rows } = await backend.context.db.query('select * from internal.texted_codes')
    // The quotes match a whole field only: a salt or digest in hex may contain the same six digits
    // by chance.
    expect(JSON.stringify(rows)).not.toContain(`"${await lastCode()}"`)
  })
})

describe('the log of sign-ins', () => {
  const attempt = (success: boolean) =>
    call(undefined, 'log-login-attempt', {
      email: 'naledi@example.co.za',
      success,
      failure_reason: success ? undefined : 'Invalid login credentials',
    })
  // Names no e-mail address, so the answer can only depend on where the request comes from.
  const isBlocked = async () => (await call(undefined, 'log-login-attempt', { action: 'pre-check' })).blocked

  it('blocks an address after too many failures for 15 minutes, or until the operator releases it', async () => {
    await attempt(true)
    // The success before doesn't count: 49 failures leave the address open and the 50th blocks it.
    for (let count = 0; count < 49; count++) await attempt(false)
    expect(await isBlocked()).toBe(false)
    await attempt(false)
    expect(await isBlocked()).toBe(true)

    const { db } = backend.context
    // Each call moves the block further into the past, so 14 and then 1 add up to the full 15
    // minutes.
    const later = (minutes: number) =>
      db.query('update blocked_ips set blocked_at = blocked_at - make_interval(mins => $1)', [minutes])
    await later(14)
    expect(await isBlocked()).toBe(true)
    await later(1)
    expect(await isBlocked()).toBe(false)

    // Blocks afresh from now, so that the release below, and not the time, is what ends it.
    await db.query('update blocked_ips set is_active = true, blocked_at = now(), released_at = null')
    expect(await isBlocked()).toBe(true)
    await db.query('update blocked_ips set is_active = false, released_at = now()')
    expect(await isBlocked()).toBe(false)
    // One more mistake must not undo what the operator has just done.
    await attempt(false)
    // There are 51 failures by now, more than it took to block. Those from before the release must
    // not count again.
    expect(await isBlocked()).toBe(false)
  })
})

describe('the bot check', () => {
  const check = (token: string) => call(undefined, 'verify-turnstile', { token })

  it("asks the provider, and is left out only by the server's own setting", async () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    expect(await check('bypass')).toMatchObject({ success: false })

    const asked: string[] = []
    const provider = createServer((request, response) => {
      request.on('data', (part) => asked.push(String(part)))
      request.on('end', () => {
        // Stands in for the provider's judgement: only the token `person` passes.
        const success = asked.at(-1)!.includes('response=person')
        response.end(
          JSON.stringify(success ? { success } : { success, 'error-codes': ['timeout-or-duplicate'] }),
        )
      })
    })
    // Port 0 lets the system pick a free one, which is read back below for the URL.
    await new Promise<void>((resolve) => provider.listen(0, '127.0.0.1', resolve))
    vi.stubEnv('TURNSTILE_SECRET_KEY', 'hush')
    vi.stubEnv('TURNSTILE_VERIFY_URL', `http://127.0.0.1:${(provider.address() as AddressInfo).port}`)
    expect(await check('person')).toEqual({ success: true })
    expect(asked.at(-1)).toContain('secret=hush')
    expect(await check('bypass')).toEqual({ success: false, errors: ['timeout-or-duplicate'] })
    // `close` waits for open connections, and `fetch` may keep its own alive.
    provider.closeAllConnections()
    await new Promise((resolve) => provider.close(resolve))
    // Nobody listens on that port any more, so even a person is turned away.
    expect(await check('person')).toEqual({ success: false, errors: ['internal-error'] })
    const { rows } = await backend.context.db.query(
      'select sum(passed)::int as passed, sum(failed)::int as failed from internal.bot_checks',
    )
    // Only the two checks that the provider answered are counted, not the one without a secret nor
    // the one that couldn't reach it.
    expect(rows).toEqual([{ passed: 1, failed: 1 }])

    vi.stubEnv('TURNSTILE_BYPASS', 'true')
    expect(await check('anything')).toEqual({ success: true })
    log.mockRestore()
    vi.unstubAllEnvs()
  })
})

describe('new PINs', () => {
  // Without a third argument the caller sets his own PIN.
  const setPin = (caller: Person, pin: string, { id: userId } = caller) =>
    call(caller, 'manage-user', { action: 'set_pin', userId, pin })
  const codeOf = async ({ id }: Person) =>
    (await backend.context.db.query('select waiter_code from profiles where id = $1', [id])).rows[0]!
      .waiter_code

  it('are set by the person and by who may administer him, and are nobody else’s in the company', async () => {
    const {
      cashier,
      waiter,
      branch_manager: manager,
      customer_admin: owner,
    } = (await newTenant(backend)).people
    // Has the same role as `owner`, but in another company.
    const stranger = (await newTenant(backend)).people.customer_admin
    for (const colleague of [cashier, manager, stranger]) {
      expect(await setPin(colleague, '7305', waiter)).toMatchObject({ success: false })
    }
    expect(await setPin(cashier, '1234')).toMatchObject({ success: false })
    expect(await setPin(cashier, waiter.waiterCode!)).toMatchObject({
      error: expect.stringContaining('already in use'),
    })
    // Read from the database, to show that the refused attempts changed nothing.
    expect([await codeOf(cashier), await codeOf(waiter)]).toEqual([cashier.waiterCode, waiter.waiterCode])
    expect(await setPin(cashier, '7305')).toEqual({ success: true })
    expect(await setPin(owner, '7306', waiter)).toEqual({ success: true })
    expect([await codeOf(cashier), await codeOf(waiter)]).toEqual(['7305', '7306'])
  })

  // Who could try all PINs as his own would know those of the managers.
  it('are found out by nobody: a free number counts like one in use', async () => {
    const { cashier, waiter, customer_admin: owner } = (await newTenant(backend)).people
    for (let guess = 0; guess < 5; guess++) {
      expect(await setPin(cashier, `73${10 + guess}`)).toEqual({ success: true })
    }
    expect(await setPin(cashier, '7399')).toMatchObject({ code: '1004' })
    // Twenty changes pass here, where the cashier was stopped after five: that limit is on
    // changing one's own PIN.
    for (let given = 0; given < 20; given++) {
      expect(await setPin(owner, `74${10 + given}`, waiter)).toEqual({ success: true })
    }
  })
})
