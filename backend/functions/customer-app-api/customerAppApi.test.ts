/*
 * Calls the members' API over HTTP as a phone would, and looks into the database for what the
 * replies don't show. Most of the tests follow one path: ask for a code, read it from the message
 * that was sent, verify it, and use the access token to complete the form. Each test gets a new
 * shop, while the backend and the phone number are shared by all of them. Tills and staff come in
 * through their own functions, to show that both sides see the same members, vouchers and
 * credentials.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  type Backend,
  clientFor,
  messagesTo,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../testing'
import { digestOf } from '../codes/secrets'
import { reviewDigestOf } from './reviewCredential'

let backend: Backend
let shop: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop()
  // The tests share one number and one machine, so codes left by an earlier test could count
  // towards the limits that a later one measures.
  await rowsOf('delete from internal.member_codes')
})

const PHONE = '+27821234567'

async function rowsOf<Row>(text: string, params: unknown[] = []) {
  return (await backend.context.db.query<Row>(text, params)).rows
}

async function openShop(): Promise<Tenant> {
  const tenant = await newTenant(backend)
  // The 50 points that a new member is expected to have come from here.
  await rowsOf('insert into loyalty_settings (customer_id, welcome_points) values ($1, 50)', [tenant.id])
  return tenant
}

/**
 * Without a token the call goes out with the anonymous key, as from a guest who has not proved his
 * number.
 */
async function ask(method: string, path: string, { body, token = backend.anonKey }: Asking = {}) {
  const response = await fetch(`${backend.url}/functions/v1/customer-app-api/customer/v1${path}`, {
    method,
    headers: {
      apikey: backend.anonKey,
      authorization: `Bearer ${token}`,
      'content-type': 'application/json',
    },
    body: body && JSON.stringify(body),
  })
  const reply = (await response.json()) as Record<string, unknown>
  // A status in the body replaces the HTTP status: a voucher answers 'available' where others show
  // 200. A reply that is a list is spread into the keys 0, 1 and so on.
  return { status: response.status, ...reply } as Reply
}
interface Asking {
  body?: object
  token?: string
}
interface Reply {
  status: number | string
  challengeId: string
  accessToken: string
  profile: object
  valueExpiresAt: string
}

/**
 * Trusts a device of the current shop for each call and returns the bare body, without the HTTP
 * status.
 */
async function askAtTill(action: string, fields: object): Promise<Record<string, Record<string, unknown>>> {
  const terminalAuth = await trustDevice(backend, shop)
  const response = await fetch(`${backend.url}/functions/v1/sync-terminal-data`, {
    method: 'POST',
    body: JSON.stringify({ action, terminalAuth, ...fields }),
  })
  return response.json()
}

/**
 * The defaults are worked out at each call, so shop is the one that beforeEach has just opened.
 */
const requestCode = (mobileNumber = PHONE, tenant = shop.id) =>
  ask('POST', `/auth/otp/request?tenant=${tenant}`, { body: { mobileNumber } })

const verify = (challengeId: string, code: string, tenant = shop.id) =>
  ask('POST', `/auth/otp/verify?tenant=${tenant}`, { body: { challengeId, code } })

/**
 * Takes the first message as the newest. Gives an empty string if there is none or it holds no six
 * digits in a row.
 */
const newestCode = async (phone = PHONE) =>
  /\d{6}/.exec((await messagesTo(backend, phone))[0]?.body ?? '')?.[0] ?? ''

/**
 * Goes through both steps anew each time, so a second call stands for the same person signing in
 * again.
 */
async function proveNumber(): Promise<Reply> {
  const { challengeId } = await requestCode()
  return verify(challengeId, await newestCode())
}

const FORM = {
  fullName: 'Thandi Dlamini',
  preferredStoreId: null,
  termsAccepted: true,
  consents: { orderUpdates: true, marketing: false },
  source: 'receipt_qr',
  termsVersion: '2.1',
  privacyVersion: '1.0',
}
/**
 * What a test passes in form comes last and wins over FORM and the branch. consents is replaced as
 * a whole, so both of its fields have to be given.
 */
const complete = (token: string, form: object = {}, tenant = shop.id) =>
  ask('PATCH', `/me?tenant=${tenant}`, { token, body: { ...FORM, branchId: shop.branchId, ...form } })

const members = () =>
  rowsOf<{ name: string; points: number }>(
    'select name, loyalty_points as points from patrons where customer_id = $1',
    [shop.id],
  )

it('keeps a member whom the till knows, however his number was written, with his points', async () => {
  // Written with blanks and without the country code, while the phone asks with +27821234567. Both
  // have to lead to the same row.
  await rowsOf(
    `insert into patrons (customer_id, name, phone_number, loyalty_points) values ($1, 'T. Dlamini', '082 123 4567', 120)`,
    [shop.id],
  )
  const { profile, accessToken } = await proveNumber()
  expect(profile).toMatchObject({ displayName: 'T. Dlamini', registrationComplete: false })
  expect(await complete(accessToken)).toMatchObject({ status: 200, registrationComplete: true })
  // The name from the form replaces the till's, and the 120 points stay as they were: no welcome
  // points are added for somebody who was a member already.
  expect(await members()).toEqual([{ name: 'Thandi Dlamini', points: 120 }])
  // Next time he has nothing to fill in, and a till finds the same one.
  expect((await proveNumber()).profile).toMatchObject({ registrationComplete: true })
  // A third way to write the number. 23505 is what PostgreSQL reports for a breach of a unique
  // key, and the patron who is there comes along with it.
  const known = await askAtTill('register_patron', { name: 'T.', phone: '27821234567' })
  expect(known).toMatchObject({
    code: '23505',
    patron: { name: 'Thandi Dlamini', loyalty_points: 120 },
  })
})

it('makes a new member once the form is complete, with welcome points and each consent as a row', async () => {
  const { accessToken, profile } = await proveNumber()
  expect(profile).toEqual({
    displayName: '',
    email: '',
    preferredStoreId: '',
    registrationComplete: false,
  })
  // A proved number alone makes no member; that waits for the form.
  expect(await members()).toEqual([])
  // Both forms are refused, one for its email and one for the terms, and neither may leave a
  // member behind.
  expect(await complete(accessToken, { email: 'thandi' })).toMatchObject({ status: 400 })
  expect(await complete(accessToken, { termsAccepted: false })).toMatchObject({ status: 400 })
  const joined = await complete(accessToken, { email: 'thandi@example.com' })
  expect(joined).toMatchObject({
    displayName: 'Thandi Dlamini',
    email: 'thandi@example.com',
    preferredStoreId: shop.branchId,
  })
  // The answer was lost, and he presses again; later he changes his mind.
  await complete(accessToken)
  await complete(accessToken, { consents: { orderUpdates: true, marketing: true } })
  // Three forms were accepted, yet there is one member and the welcome points were given once.
  expect(await members()).toEqual([{ name: 'Thandi Dlamini', points: 50 }])
  const consents = await rowsOf<{ said: string }>(
    `select kind || ' ' || is_given || ' ' || version as said from internal.member_consents
     join patrons on patrons.id = patron_id where customer_id = $1 order by member_consents.id`,
    [shop.id],
  )
  // The first form writes four rows, the repeated one none, and the last only the marketing
  // consent that changed. The earlier no stays, so the rows tell what was agreed to and in which
  // order.
  expect(consents.map(({ said }) => said)).toEqual([
    'terms true 2.1',
    'privacy true 1.0',
    'order_updates true 1.0',
    'marketing false 1.0',
    'marketing true 1.0',
  ])
})

it('lets nobody in without the code of that number, at that company, and keeps no token that can be read', async () => {
  const other = await openShop()
  const { challengeId } = await requestCode()
  const code = await newestCode()
  // The right code, but asked for at another company.
  expect(await verify(challengeId, code, other.id)).toMatchObject({ status: 400 })
  for (let wrong = 0; wrong < 5; wrong++) {
    // One above the real code, so it can't be right by chance. The remainder takes 999999 to 0,
    // and the padding makes that 000000.
    const guess = String((Number(code) + 1) % 1_000_000).padStart(6, '0')
    expect(await verify(challengeId, guess)).toMatchObject({ status: 400, error: 'refused' })
  }
  // After five wrong guesses even the right code is refused.
  expect(await verify(challengeId, code)).toMatchObject({
    status: 400,
    message: expect.stringContaining('Too many wrong codes'),
  })
  // A new request gives a new challenge, which the spent one doesn't block.
  const { accessToken } = await proveNumber()
  // The anonymous key is no session, and a session of one company is none at another.
  for (const [token, tenant] of [
    [backend.anonKey, shop.id],
    [accessToken, other.id],
  ]) {
    expect(await complete(token!, {}, tenant)).toMatchObject({ status: 401, error: 'session_expired' })
  }
  const [session] = await rowsOf<{ digest: string }>('select digest from internal.member_sessions')
  expect(session!.digest).not.toBe(accessToken)
  await rowsOf(`update internal.member_sessions set expires_at = now()`)
  expect(await complete(accessToken)).toMatchObject({ status: 401 })
  expect(await members()).toEqual([])
})

// Each row names the limit under test, its size, and an SQL expression for the numbers to fill in.
// The word phone there stands for a different number in each row, so that the limit per number is
// not what stops the request.
it.each([
  ['phone', 10, `'${PHONE}'`],
  ['address', 100, 'phone'],
  ['company', 300, 'phone'],
])('sends no more codes once too many that nobody entered went to one %s', async (by, most, phone) => {
  await requestCode()
  // A real request shows under which address the server files this machine. Its row is then
  // removed so that it doesn't count.
  const [asked] = await rowsOf<{ address: string }>('select address from internal.member_codes')
  await rowsOf('delete from internal.member_codes')
  const fill = (count: number, isEntered: boolean) =>
    rowsOf(
      `insert into internal.member_codes (tenant_id, phone, address, is_entered)
       select $1, ${phone === 'phone' ? "'+2760' || n" : phone}, $2, $4 from generate_series(1, $3::int) n`,
      [shop.id, by === 'address' ? asked!.address : 'elsewhere', count, isEntered],
    )
  // Twice the limit in codes that were entered must not count. With most - 1 that were not,
  // exactly one more may go out: for one number 9 are there, the tenth is sent and the eleventh
  // refused.
  await fill(most * 2, true)
  await fill(most - 1, false)
  const before = (await messagesTo(backend, PHONE)).length
  expect(await requestCode()).toMatchObject({ status: 200 })
  expect(await requestCode()).toMatchObject({ status: 429, error: 'too_many_codes' })
  expect(await messagesTo(backend, PHONE)).toHaveLength(before + 1)
})

it('tells strangers the name of the shop and where guests can buy, and no more', async () => {
  // One branch that is closed, one demo and one sandbox, beside the ordinary one of the shop.
  // Guests may hear only of the last.
  await rowsOf(
    `insert into branches (customer_id, name, code, is_active, is_demo, is_sandbox) values
       ($1, 'Closed', 'C', false, false, false), ($1, 'Demo', 'D', true, true, false), ($1, 'Test', 'T', true, false, true)`,
    [shop.id],
  )
  await rowsOf(
    `insert into customer_app_settings (customer_id, terms_url, support_email) values ($1, 'javascript:alert(1)', 'help@example.com')`,
    [shop.id],
  )
  const [test] = await rowsOf<{ id: string }>(
    `select id from branches where customer_id = $1 and code = 'T'`,
    [shop.id],
  )
  const resolve = (query: string) => ask('GET', `/registration/resolve?customerId=${query}`)
  const [company] = await rowsOf<{ name: string }>('select name from customers where id = $1', [shop.id])
  const { name } = company!
  // Compared with toEqual, so a further field in the reply would fail the test. The javascript
  // link for the terms must not come through, hence the empty legal. A company without a slug goes
  // by its id.
  const known = {
    status: 200,
    tenantSlug: shop.id,
    registrationEnabled: true,
    brand: { displayName: name },
    legal: {},
    supportEmail: 'help@example.com',
  }
  // The link of a sandbox branch still leads to the company, but the branch is not named.
  expect(await resolve(`${shop.id}&branchId=${test!.id}`)).toEqual(known)
  expect(await resolve(`${shop.id}&branchId=${shop.branchId}`)).toEqual({
    ...known,
    branch: { id: shop.branchId, name: expect.stringMatching(/^Branch/) },
  })
  const stores = await ask('GET', `/stores?tenant=${shop.id}`)
  // The list has come as keys of the reply, so a second store would show up as 1.
  expect(stores).toEqual({ status: 200, 0: { id: shop.branchId, name: expect.any(String) } })

  // A company can't call itself by another one's id.
  const thief = await openShop()
  await rowsOf('insert into customer_app_settings (customer_id, tenant_slug) values ($1, $2)', [
    thief.id,
    shop.id,
  ])
  expect(await resolve(shop.id)).toMatchObject({ brand: { displayName: name } })

  // With the programme switched off the link still resolves, but no code can be asked for.
  await rowsOf('update loyalty_settings set is_enabled = false where customer_id = $1', [shop.id])
  expect(await resolve(shop.id)).toMatchObject({ registrationEnabled: false })
  expect(await requestCode()).toMatchObject({ status: 403 })
  await rowsOf('update customers set is_active = false where id = $1', [shop.id])
  // A closed company, an id that nobody has, a stray quotation mark and an unknown name all get
  // the same answer.
  for (const unknown of [shop.id, randomUUID(), "'", 'tillora-demo'])
    expect(await resolve(unknown)).toMatchObject({ status: 404, error: 'unknown_link' })
  expect(await ask('GET', '/constructor')).toMatchObject({ status: 404 })
})

it('lets whoever reviews the app in by his own code, until he guesses or the company disables it', async () => {
  const salt = 'salt'
  // The credential keeps a digest made with the salt, and the plain code 482615 is known only to
  // the test.
  const [{ id: credentialId }] = (await rowsOf<{ id: string }>(
    `insert into internal.review_credentials (customer_id, phone, salt, digest, valid_until)
     values ($1, $2, $3, $4, now() + interval '30 minutes') returning id`,
    [shop.id, PHONE, salt, await reviewDigestOf('482615', salt)],
  )) as [{ id: string }]
  const before = (await messagesTo(backend, PHONE)).length
  const { challengeId } = await requestCode()
  // The code is fixed beforehand, so asking for one sends no message to this number.
  expect(await messagesTo(backend, PHONE)).toHaveLength(before)
  for (let wrong = 0; wrong < 5; wrong++) {
    expect(await verify(challengeId, '000000')).toMatchObject({ status: 400, error: 'refused' })
  }
  // The right code comes too late here: five wrong ones have locked the credential.
  expect(await verify(challengeId, '482615')).toMatchObject({ status: 429 })
  // Ends the lock without waiting for it. The same challenge can then still be used.
  await rowsOf('update internal.review_credentials set locked_until = now()')
  const { accessToken } = await verify(challengeId, '482615')
  const [session] = await rowsOf<{ ends: boolean }>(
    `select expires_at <= now() + interval '30 minutes' as ends from internal.member_sessions where phone = $1`,
    [PHONE],
  )
  expect(session).toEqual({ ends: true })

  const owner = await clientFor(backend, shop.people.customer_admin)
  // Asks as the company's administrator through the function for staff, and gives back only the
  // data.
  const inCentre = async (action: string, fields: object = {}) =>
    (await owner.functions.invoke('app-operations', { body: { action, customerId: shop.id, ...fields } }))
      .data
  const shown = await inCentre('app_review_credentials')
  // The five wrong guesses are no longer counted once the right code has been accepted.
  expect(shown.credentials).toMatchObject([{ phone: PHONE, enabled: true, failed_attempts: 0 }])
  expect(JSON.stringify(shown)).not.toContain(salt)
  expect(shown.events[0]).toMatchObject({ event_type: 'signed_in' })
  expect(await inCentre('disable_app_review_credential', { credentialId })).toMatchObject({
    sessionsRevoked: true,
  })
  // Disabling works at once in both directions: the session already open ends, and the code opens
  // no new one.
  expect(await complete(accessToken)).toMatchObject({ status: 401 })
  expect(await verify(challengeId, '482615')).toMatchObject({ status: 400 })
})

it("doesn't open a membership again that the company has closed", async () => {
  // In the local spelling, so the closed membership has to be found although the phone asks with
  // +27.
  await rowsOf(
    `insert into patrons (customer_id, phone_number, is_active) values ($1, '0821234567', false)`,
    [shop.id],
  )
  // The code is the right one; it is the closed membership that is refused.
  expect(await proveNumber()).toMatchObject({ status: 403, error: 'membership_closed' })
})

it('opens a voucher by its link for three years, with the code that any till takes', async () => {
  const [voucher] = await rowsOf<{ id: string }>(
    `insert into refund_vouchers (tenant_id, branch_id, voucher_code, original_amount, remaining_balance)
     values ($1, $2, 'RV-LINKED', 123.45, 123.45) returning id`,
    [shop.id, shop.branchId],
  )
  // The table holds the digest of the link's token, so the link can't be read back from it.
  await rowsOf('insert into internal.voucher_links (digest, voucher_id) values ($1, $2)', [
    await digestOf('secret'),
    voucher!.id,
  ])
  const read = () => ask('GET', '/voucher-links?token=secret')
  const change = (set: string) => rowsOf(`update refund_vouchers set ${set} where id = $1`, [voucher!.id])
  const opened = await read()
  // 123.45 rand are 12345 cents.
  expect(opened).toMatchObject({
    status: 'available',
    code: 'RV-LINKED',
    amount: { minor: 12345, currency: 'ZAR' },
  })
  // Counts in years of 365 days, so a leap day makes three years about 3.003. One decimal place
  // allows 0.05 either way, some 18 days.
  const yearsUntil = (day: unknown) => (Date.parse(String(day)) - Date.now()) / (365 * 24 * 3600_000)
  expect(yearsUntil(opened.valueExpiresAt)).toBeCloseTo(3, 1)

  // Only the link has run out, not the voucher, so a new link may be had. The code is held back
  // meanwhile.
  await rowsOf('update internal.voucher_links set expires_at = now()')
  expect(await read()).toMatchObject({ status: 'expired', reissueAvailable: true })
  expect(await read()).not.toHaveProperty('code')
  // Now the voucher itself is over, and a new link would be of no use.
  await change(`expires_at = now()`)
  expect(await read()).toMatchObject({ status: 'expired', reissueAvailable: false })
  await change(`expires_at = now() + interval '3 years'`)
  // The till finds the code in small letters too, and doesn't mind that the link has run out.
  expect(await askAtTill('lookup_refund_voucher', { code: 'rv-linked' })).toMatchObject({ ok: true })
  // 100 of 123.45 leaves 23.45, which goes into a voucher of its own that also lasts about three
  // years.
  const redemption = { voucherId: voucher!.id, redemptionId: randomUUID(), amountToApply: 100 }
  const { remainderVoucher } = await askAtTill('redeem_refund_voucher', {
    ...redemption,
    createRemainder: true,
  })
  expect(yearsUntil(remainderVoucher!.expires_at)).toBeCloseTo(3, 1)
  // Redeemed goes before expired, although the link is still past its time. The amount is the
  // original one, not what was left.
  expect(await read()).toMatchObject({
    status: 'redeemed',
    amount: { minor: 12345 },
    reissueAvailable: false,
  })
  // The state after a voucher was replaced is set by hand: the old one is marked, and the newer
  // one names it as its parent.
  await change(`status = 'replaced'`)
  await rowsOf(
    `insert into refund_vouchers (tenant_id, voucher_code, original_amount, remaining_balance, parent_voucher_id)
     values ($1, 'RV-NEWER', 123.45, 123.45, $2)`,
    [shop.id, voucher!.id],
  )
  expect(await read()).toMatchObject({ status: 'replaced', reissueAvailable: true })
  expect(await ask('GET', '/voucher-links?token=other')).toMatchObject({
    status: 404,
    message: 'This link is not valid.',
  })
})

it('shows the policies of a company that has published them, and leads there from where guests join', async () => {
  const policies = () => ask('GET', `/policies?customerId=${shop.id}`)
  const legal = async () =>
    (await ask('GET', `/registration/resolve?customerId=${shop.id}`)) as unknown as { legal: object }
  await rowsOf(
    `insert into popia_config (tenant_id, information_officer_name, privacy_policy_text) values ($1, 'Lindiwe', 'Ours')`,
    [shop.id],
  )
  // The texts are there but not published, which answers like having none.
  expect(await policies()).toMatchObject({ status: 404 })
  expect((await legal()).legal).toEqual({})

  await rowsOf('update popia_config set is_published = true where tenant_id = $1', [shop.id])
  expect(await policies()).toMatchObject({ status: 200, officer: 'Lindiwe', privacy: 'Ours', terms: null })
  // The pattern ends after the id, so a link to the terms would not match.
  expect((await legal()).legal).toEqual({ privacyUrl: expect.stringMatching(`/policies/${shop.id}$`) })

  // A text of blanks counts as none, so the link to the privacy policy goes and only the one to
  // the terms is left.
  await rowsOf(
    `update popia_config set privacy_policy_text = ' ', terms_of_service_text = 'Pay' where tenant_id = $1`,
    [shop.id],
  )
  expect((await legal()).legal).toEqual({ termsUrl: expect.stringMatching(`/policies/${shop.id}#terms$`) })
  // Once the company is closed, its published policies are no longer shown.
  await rowsOf('update customers set is_active = false where id = $1', [shop.id])
  expect(await policies()).toMatchObject({ status: 404 })
})
