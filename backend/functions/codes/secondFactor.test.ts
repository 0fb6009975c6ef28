/*
 * Tests the second factor on a started backend: what a session opens before and after a code,
 * which number codes go to, and how long a trusted browser is let in without one. Most steps sign
 * in anew with clientFor, because the proof belongs to a session and not to a person. Codes are
 * read from the messages that the backend has sent. One backend serves the whole run and keeps
 * what the tests write. Those on the number that codes go to build on one another and must run in
 * order.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { newSignInToken } from '../../auth/oneTimeTokens'
import {
  type Backend,
  type Client,
  clientFor,
  messagesTo,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../testing'
import { asker } from '../sync-terminal-data/fixtures'
import { turnOn } from './secondFactor'

let backend: Backend
/**
 * Its people are shared, and a factor switched on for one of them stays on for later tests. Hence
 * the tests that switch it on here use different people, and two others make a tenant of their
 * own.
 */
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
})
afterAll(() => backend.close())

const PHONE = '+27825550177'

/** Each asks for something that the owner surely has, and answers whether he got it. */
const doors = (owner: Client): Record<string, () => Promise<boolean>> => ({
  'a table of the company': async () => !(await owner.from('branches').select('id')).error,
  'a view of it': async () => !(await owner.from('profiles').select('id')).error,
  'a row of his own': async () => !(await owner.from('bi_saved_views').select('id')).error,
  'the switch of the factor': async () => {
    const { id } = tenant.people.customer_admin
    const { data, error } = await owner.from('user_mfa_settings').delete().eq('user_id', id).select('id')
    // A delete that got through has switched the factor off, so it is put back for the doors and
    // sessions that follow. Before the factor is on, the delete finds no row and gives no error:
    // that counts as open, and nothing is switched on.
    if (data?.length) await turnOn({ sql: backend.context.db }, id)
    return !error
  },
  'a procedure': async () =>
    !(await owner.rpc('generate_invoice_number', { p_branch_id: tenant.branchId })).error,
  'a file': async () =>
    !(
      await owner.storage
        .from('receipt-logos')
        .upload(`${tenant.id}/${Math.random()}.png`, new Blob(['x'], { type: 'image/png' }))
    ).error,
  'a function': async () => {
    const { data } = await owner.functions.invoke('reset-terminal-password', {
      body: { terminalId: tenant.terminalId },
    })
    return data?.success === true
  },
  'a channel': () =>
    new Promise((resolve) => {
      const channel = owner.channel(`orders-${Math.random()}`)
      channel.subscribe((status) => {
        // Passes over other reports, such as the one that follows when the channel is removed
        // below.
        if (status !== 'SUBSCRIBED' && status !== 'CHANNEL_ERROR') return
        resolve(status === 'SUBSCRIBED')
        void owner.removeChannel(channel)
      })
    }),
})

/**
 * Relies on the newest message coming first: trustedSecret has several codes sent to one number
 * and enters what this finds. With no message it throws, and the test fails here.
 */
const codeSentTo = async (phone: string) => /\d{6}/.exec((await messagesTo(backend, phone))[0]!.body)![0]

/** Asks for a code and enters it; answers the reply. */
async function enterCodeOf(client: Client, phone: string, more: { phone?: string; turn_on?: boolean } = {}) {
  // Without `more.phone` the field drops out of the JSON and the backend takes the number from the
  // profile. The argument `phone` just tells where to read the code.
  await client.functions.invoke('mfa-send-code', { body: { phone: more.phone } })
  const body = { otp_code: await codeSentTo(phone), ...more }
  return (await client.functions.invoke('mfa-verify-code', { body })).data
}

/**
 * Goes through the doors one by one. Side by side, the door that deletes the setting could leave
 * the factor off for a moment while others are tried. The names come back in the order of `doors`,
 * so a list can be compared with its keys.
 */
async function opened(client: Client): Promise<string[]> {
  const found: string[] = []
  for (const [name, door] of Object.entries(doors(client))) if (await door()) found.push(name)
  return found
}

it('proves the number for the tills too, which then ask for no code of their own', async () => {
  const { kitchen_user: cook } = tenant.people
  const { db } = backend.context
  // Saved in the local spelling on purpose: the code goes to +27825550178, and entering it writes
  // that form back with the time of proof, though the factor itself stays off.
  await db.query(`update profiles set phone = '082 555 0178' where id = $1`, [cook.id])
  await enterCodeOf(await clientFor(backend, cook), '+27825550178')
  const { rows } = await db.query(
    'select phone, phone_mfa_verified_at is not null as proved from profiles where id = $1',
    [cook.id],
  )
  expect(rows).toEqual([{ phone: '+27825550178', proved: true }])
})

it('opens nothing for the password alone, and everything after the code, also with a renewed token', async () => {
  const { customer_admin: owner } = tenant.people
  await backend.context.db.query('update profiles set phone = $2 where id = $1', [owner.id, PHONE])
  // A table without rows has nothing to refuse.
  await backend.context.db.query(`insert into bi_saved_views (user_id, name) values ($1, 'Mine')`, [owner.id])
  const office = await clientFor(backend, owner)
  const all = Object.keys(doors(office))
  // The starting point: he can open everything while the factor is off, so an empty list later is
  // the factor's doing and not a missing right.
  expect(await opened(office)).toEqual(all)

  // He goes on working where he switched it on.
  expect(await enterCodeOf(office, PHONE, { turn_on: true })).toMatchObject({ success: true })
  expect(await opened(office)).toEqual(all)

  // The same owner with a second session, which has entered no code.
  const arriving = await clientFor(backend, owner)
  expect(await opened(arriving)).toEqual([])
  // The doors answer just yes or no. This looks at the reason, so that some other failure can't
  // pass for the refusal.
  const { error } = await arriving.from('branches').select('id')
  expect(error).toMatchObject({ code: '42501', message: expect.stringContaining('second factor') })
  // By this the sign-in knows that it must ask for the code.
  const setting = await arriving.from('user_mfa_settings').select('sms_mfa_enabled').single()
  expect(setting.data).toEqual({ sms_mfa_enabled: true })
  // The till in the shop is the shop's, whoever just signs in on it.
  const till = asker(arriving, { terminalAuth: await trustDevice(backend, tenant) })
  expect(await till('lookup_waiter_by_code', { code: tenant.people.waiter.waiterCode! })).toMatchObject({
    ok: true,
  })

  expect(await enterCodeOf(arriving, PHONE)).toMatchObject({ success: true })
  expect(await opened(arriving)).toEqual(all)
  // A renewed token keeps its session id, and the proof is stored under that id.
  await arriving.auth.refreshSession()
  expect(await opened(arriving)).toEqual(all)
  // One more sign-in starts with nothing, although two sessions of the same owner have been let in
  // by now.
  expect(await opened(await clientFor(backend, owner))).toEqual([])

  // Whoever was recognised by a passkey or his face owes the code as well.
  const recognised = await clientFor(backend)
  const token_hash = await newSignInToken(backend.context.db, owner.id)
  const { data } = await recognised.auth.verifyOtp({ token_hash, type: 'magiclink' })
  expect(data.user?.id).toBe(owner.id)
  expect(await opened(recognised)).toEqual([])
  expect(await enterCodeOf(recognised, PHONE)).toMatchObject({ success: true })
  expect(await opened(recognised)).toEqual(all)
})

describe('the number that codes go to', () => {
  // They differ in the last three digits, which the masked reply shows: +27825550301 comes back as
  // +27•••••301.
  const [OLD, NEW, FOUND] = ['+27825550301', '+27825550302', '+27825550303']
  let others: Tenant
  let owner: Person
  let office: Client
  beforeAll(async () => {
    others = await newTenant(backend)
    owner = others.people.customer_admin
    office = await clientFor(backend, owner)
  })
  const send = async (client: Client, body: object = {}) =>
    (await client.functions.invoke('mfa-send-code', { body })).data
  // Signs in anew and has a code sent, since the masked reply tells which number is in force.
  // Every call therefore texts that number.
  const numberAtTheDoor = async () => (await send(await clientFor(backend, owner))).masked_phone
  // Writes to the table directly, while `setFor` goes through manage-user. Both ways have to be
  // refused alike. The query runs when it is awaited, so callers can still add throwOnError.
  const save = (phone: string) => office.from('profiles').update({ phone }).eq('id', owner.id)
  const setFor = async (client: Client, phone: string) => {
    const body = { action: 'update_profile', userId: owner.id, updates: { phone } }
    return (await client.functions.invoke('manage-user', { body })).data
  }

  it('is one that its owner has entered a code for', async () => {
    const row = { user_id: owner.id, sms_mfa_enabled: true }
    // He can't write the setting himself, which would switch the factor on for a number without
    // proof.
    expect((await office.from('user_mfa_settings').insert(row)).error?.code).toBe('42501')
    await save(OLD).throwOnError()
    await send(office)
    // Picks a code that is surely wrong: 000000, or 000001 should 000000 be the one that was sent.
    const wrong = { otp_code: (await codeSentTo(OLD)) === '000000' ? '000001' : '000000', turn_on: true }
    expect((await office.functions.invoke('mfa-verify-code', { body: wrong })).data.success).toBe(false)
    expect((await office.from('user_mfa_settings').select('id')).data).toEqual([])
    expect(await enterCodeOf(office, OLD, { turn_on: true })).toMatchObject({ success: true })

    const refused = 'Enter the code that is sent to the new one first'
    expect((await save(NEW)).error?.message).toContain(refused)
    expect((await setFor(office, NEW)).error).toContain(refused)
    // Knows the password but has entered no code, so he can't have codes sent to a number of his
    // choice. The empty list below shows that no message left.
    const thief = await clientFor(backend, owner)
    expect(await send(thief, { phone: NEW })).toMatchObject({ success: false })
    expect(await messagesTo(backend, NEW)).toEqual([])

    expect(await send(office, { phone: '082 555 0302' })).toMatchObject({ success: true })
    // Asking for a code on the new number changes nothing yet. Sign-ins go on using the old one
    // until the new one's code is entered.
    expect(await numberAtTheDoor()).toContain('301')
    expect(await enterCodeOf(office, NEW, { phone: NEW })).toMatchObject({ success: true })
    expect(await numberAtTheDoor()).toContain('302')
    // It may have been somebody at a page that he left open.
    expect((await messagesTo(backend, owner.email)).map(({ body }) => body)).toEqual([
      expect.stringContaining('****0302'),
    ])
  })

  it('is changed by the operator when the phone of the only administrator is lost, who is told', async () => {
    const manager = await clientFor(backend, others.people.branch_manager)
    expect(await setFor(manager, FOUND)).toMatchObject({ success: false })
    const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
    // The second press saves the number that is already there, and must not send a second mail.
    for (let press = 0; press < 2; press++) {
      expect(await setFor(operator, FOUND)).toMatchObject({ success: true })
    }
    expect(await numberAtTheDoor()).toContain('303')
    const mails = await messagesTo(backend, owner.email)
    // The mailbox still holds the mail about 0302 from the test before, hence the filter.
    expect(mails.filter(({ body }) => body.includes('****0303'))).toHaveLength(1)
  })

  it('is asked no more once its owner has switched the factor off', async () => {
    await office.from('user_mfa_settings').delete().eq('user_id', owner.id).throwOnError()
    expect((await (await clientFor(backend, owner)).from('branches').select('id')).error).toBeNull()
    // The same direct write was refused while the factor was on.
    await save(OLD).throwOnError()
  })
})

it('is no way to fill a stranger’s phone with codes, however many people name it, nor to keep its owner out', async () => {
  const STRANGER = '+27825550401'
  const { people } = await newTenant(backend)
  // The victim is left out, so that the messages counted below were all asked for by others.
  const { customer_admin: victim, ...gang } = people
  for (const person of Object.values(gang)) {
    const client = await clientFor(backend, person)
    for (let count = 0; count < 5; count++) {
      await client.functions.invoke('mfa-send-code', { body: { phone: STRANGER } })
    }
  }
  expect(await messagesTo(backend, STRANGER)).toHaveLength(20)
  await backend.context.db.query('update profiles set phone = $2 where id = $1', [victim.id, STRANGER])
  await turnOn({ sql: backend.context.db }, victim.id)
  // He owes a code, so mfa-send-code skips the limit on messages to this number. Otherwise the
  // others' requests could keep him out.
  expect(await enterCodeOf(await clientFor(backend, victim), STRANGER)).toMatchObject({ success: true })
})

describe('a trusted browser', () => {
  // Keeps one number per person over repeated calls: the first gets +27825552000, the next
  // +27825552001.
  const phones = new Map<string, string>()
  const query = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)

  /** The reply to a new sign-in that hands something in, and whether the session then opens anything. */
  async function arrive(person: Person, body: object) {
    // A fresh session for every try, because one that was let in before would open the table
    // whatever it handed in.
    const client = await clientFor(backend, person)
    const { data } = await client.functions.invoke('mfa-verify-code', { body })
    return { ...data, isIn: !(await client.from('branches').select('id')).error }
  }

  async function trustedSecret(person: Person): Promise<string> {
    const phone = phones.get(person.id) ?? `+2782555${2000 + phones.size}`
    phones.set(person.id, phone)
    // Also puts the number back after the ending below that changes it.
    await query('update profiles set phone = $2 where id = $1', person.id, phone)
    await query(
      `insert into user_mfa_settings (user_id, sms_mfa_enabled) values ($1, true)
       on conflict (user_id) do update set sms_mfa_enabled = true`,
      person.id,
    )
    // One session asks for the code and another enters it, which works because the code is kept
    // for the person.
    await (await clientFor(backend, person)).functions.invoke('mfa-send-code')
    const otp_code = await codeSentTo(phone)
    const { isIn, browser_secret } = await arrive(person, { otp_code, trust_browser: true })
    expect(isIn).toBe(true)
    return browser_secret
  }

  it('needs no code for a day, while password, number and setting stay as they were', async () => {
    const { branch_manager: manager, cashier } = tenant.people
    const secret = await trustedSecret(manager)
    expect(await arrive(manager, { browser_secret: secret })).toEqual({ success: true, isIn: true })
    // The secret itself must not stand in the table, where whoever reads it could use it.
    const { rows } = await query('select * from internal.trusted_browsers')
    expect(JSON.stringify(rows)).not.toContain(secret)

    // Switches the factor on for the cashier. Without it his session would be open anyway, and the
    // refusal of the manager's secret would show nothing.
    await trustedSecret(cashier)
    expect(await arrive(cashier, { browser_secret: secret })).toMatchObject({ success: false, isIn: false })

    const forgotten = await trustedSecret(cashier)
    // Nobody is signed in here: holding the secret is enough to end the trust.
    const visitor = await clientFor(backend)
    await visitor.functions.invoke('mfa-forget-browser', { body: { browser_secret: forgotten } })
    expect(await arrive(cashier, { browser_secret: forgotten })).toMatchObject({
      success: false,
      isIn: false,
    })

    // Each statement takes the person's id as $1. The day is not waited for; the expiry is moved
    // back instead.
    const endings: Record<string, string> = {
      'a day': `update internal.trusted_browsers set expires_at = expires_at - interval '1 day' where user_id = $1`,
      'a new password': `update auth.users set encrypted_password = 'another' where id = $1`,
      'a new number': `update profiles set phone = '+27825550000' where id = $1`,
      'the setting, off and on again': `update user_mfa_settings set enrolled_at = now() where user_id = $1`,
    }
    for (const [name, change] of Object.entries(endings)) {
      // Needs a new secret in each round, since the ending before has made the last one useless.
      // The name given to expect tells which ending failed.
      const browser_secret = await trustedSecret(manager)
      await query(change, manager.id)
      expect(await arrive(manager, { browser_secret }), name).toMatchObject({ success: false, isIn: false })
    }
  })

  it('is not found by guessing', async () => {
    const { waiter } = tenant.people
    const browser_secret = await trustedSecret(waiter)
    // Counts from 0 to 5, which makes six wrong guesses. After them even the right secret is
    // refused.
    for (let count = 0; count <= 5; count++) await arrive(waiter, { browser_secret: `guess ${count}` })
    expect(await arrive(waiter, { browser_secret })).toMatchObject({ success: false, isIn: false })
  })
})
