/*
 * Checks sign-in by passkey and by face through the server functions that a browser would call.
 * One backend is started before the tests and closed after them, while a new person is made for
 * each test. The tests enrol a key or a face, try to sign in without a session, and trade the
 * token of a successful reply for a session to see whose it is. State that can't be reached
 * through a call, such as an expired challenge or a changed role, is written straight into the
 * database.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  type Backend,
  clientFor,
  messagesTo,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
} from '../../testing'
import { softwareKey } from './softwareKey'

let backend: Backend
let person: Person
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// Somebody new each time, so that passkeys, counters, failed attempts and messages of one test
// don't count in the next.
beforeEach(async () => {
  person = await newPerson(backend, 'branch_manager')
})

const query = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)

/**
 * Without a caller the client has no session, as before any sign-in. Only the reply's data is
 * passed on, so a test reads a refusal from its `success` and `error`.
 */
async function call(caller: Person | undefined, name: string, body: object) {
  const client = await clientFor(backend, caller)
  return (await client.functions.invoke(name, { body })).data
}

/** Whose session the token of a reply opens. */
async function openedBy({ token_hash }: { token_hash: string }) {
  // Redeemed by a client that nobody is signed in to, so the id can only come from the token. A
  // token that opens nothing gives undefined, which equals no person's id.
  const { data } = await (await clientFor(backend)).auth.verifyOtp({ token_hash, type: 'magiclink' })
  return data.user?.id
}

describe('a passkey', () => {
  // Needs a person who already has a passkey: for anyone else the reply is a refusal without a
  // challenge.
  const challengeOf = async ({ email }: Person): Promise<string> =>
    (await call(undefined, 'biometric-signin', { email })).challenge

  const signIn = async ({ email }: Person, assertion: object) =>
    call(undefined, 'biometric-signin', { email, assertion })

  async function newKey(owner: Person, type?: 'ec' | 'rsa') {
    const key = softwareKey(type)
    // Expected here, so that a failed registration shows at once and not later as a refused
    // sign-in, which some tests would take for a success.
    expect(await call(owner, 'register-passkey', key.registration)).toEqual({ success: true })
    return key
  }

  it.each(['ec', 'rsa'] as const)('signs its owner in, be it an %s key', async (type) => {
    const key = await newKey(person, type)
    // The function puts the address in lower case before it looks for the person, so capitals must
    // find the same key.
    const asked = await call(undefined, 'biometric-signin', { email: person.email.toUpperCase() })
    expect(asked.credential_ids).toEqual([key.registration.credential_id])
    const signed = key.sign({ challenge: asked.challenge, origin: backend.url, counter: 1 })
    expect(await openedBy(await signIn(person, signed))).toBe(person.id)
    const { rows } = await query(
      'select counter::int, last_used_at is not null as used from webauthn_credentials where user_id = $1',
      person.id,
    )
    expect(rows).toEqual([{ counter: 1, used: true }])
    // A thief would else keep his own key after the password was changed.
    expect((await messagesTo(backend, person.email))[0]?.subject).toContain('passkey')
  })

  it('opens nothing by an answer that is old, copied, or made elsewhere or by somebody else', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const neighbour = await newPerson(backend, 'branch_manager')
    const [key, othersKey] = [await newKey(person), await newKey(neighbour)]
    const origin = backend.url
    // Leaves 5 as the key's stored counter, against which the answers below are measured.
    const first = key.sign({ challenge: await challengeOf(person), origin, counter: 5 })
    expect(await signIn(person, first)).toMatchObject({ success: true })

    const challenge = () => challengeOf(person)
    const expired = await challenge()
    await query('update internal.passkey_challenges set expires_at = now() where challenge = $1', expired)
    // Counter 9 is above the stored 5, so this answer and the others with 9 can't be refused for
    // their count. Here only the signature is wrong: it is a genuine one of the same key, but made
    // over the first challenge.
    const forged = key.sign({ challenge: await challenge(), origin, counter: 9 })
    forged.response.signature = first.response.signature
    const answers = {
      'the same once more': first,
      'a copy, which has signed less often': key.sign({ challenge: await challenge(), origin, counter: 5 }),
      'a key without a count, which had one': key.sign({ challenge: await challenge(), origin, counter: 0 }),
      'a page elsewhere': key.sign({
        challenge: await challenge(),
        origin: 'https://tillora.example',
        counter: 9,
      }),
      "somebody else's key": othersKey.sign({ challenge: await challenge(), origin, counter: 9 }),
      "somebody else's challenge": key.sign({ challenge: await challengeOf(neighbour), origin, counter: 9 }),
      'nobody who touched it': key.sign({
        challenge: await challenge(),
        origin,
        counter: 9,
        isVerified: false,
      }),
      'an old challenge': key.sign({ challenge: expired, origin, counter: 9 }),
      'a made-up challenge': key.sign({ challenge: 'x'.repeat(43), origin, counter: 9 }),
      'another signature': forged,
    }
    for (const [kind, answer] of Object.entries(answers)) {
      const reply = await signIn(person, answer)
      expect(reply, kind).toMatchObject({ success: false })
      expect(reply, kind).not.toHaveProperty('token_hash')
    }
    // Had a refused answer with counter 9 been stored, 6 would now be too low. That it is accepted
    // shows that refusals leave the counter at 5 and don't lock the owner out.
    const next = key.sign({ challenge: await challenge(), origin, counter: 6 })
    expect(await signIn(person, next)).toMatchObject({ success: true })
  })

  it('is asked for in the same words whether somebody has none or is unknown', async () => {
    // The person is new and has registered no key, so the two replies may not tell which address
    // has an account.
    const replies = [person.email, 'nobody@example.co.za'].map((email) =>
      call(undefined, 'biometric-signin', { email }),
    )
    const [known, unknown] = await Promise.all(replies)
    expect(known).toEqual(unknown)
    expect(known.success).toBe(false)
  })

  it('belongs to whoever registered it first, and is a key that can be checked', async () => {
    const { registration } = await newKey(person)
    const thief = await newPerson(backend, 'cashier')
    expect(await call(thief, 'register-passkey', registration)).toMatchObject({ success: false })
    // Valid base64, but of plain text, so it decodes and still is no public key. The rest comes
    // from a fresh key, not from the one already taken.
    const noKey = { ...softwareKey().registration, public_key: btoa('no key') }
    expect(await call(thief, 'register-passkey', noKey)).toMatchObject({ success: false })
  })
})

describe('a face', () => {
  /** Its distance from the face of all zeros. */
  const faceAt = (distance: number) => [distance, ...Array(127).fill(0)]
  // What `more` holds replaces the defaults: another embedding adds a look, and a `browser_secret`
  // enrols it in a browser already known.
  const enrol = (caller: Person, more: object = {}) =>
    call(caller, 'enroll-face', { embedding: faceAt(0), sample_count: 3, ...more })
  // The default 0.2 is near enough to the enrolled face of zeros; 0.46 is refused below.
  const signIn = ({ email }: Person, browser_secret: string, distance = 0.2) =>
    call(undefined, 'face-signin', { email, browser_secret, embedding: faceAt(distance) })

  it('opens the browser in which it was enrolled, and no other', async () => {
    const { browser_secret: secret } = await enrol(person)
    expect(await openedBy(await signIn(person, secret))).toBe(person.id)
    expect((await messagesTo(backend, person.email))[0]?.subject).toContain('face')

    const neighbour = await newPerson(backend, 'branch_manager')
    const { browser_secret: elsewhere } = await enrol(neighbour)
    const refusals = [
      await signIn(person, ''),
      await signIn(person, elsewhere),
      await signIn(person, secret, 0.46),
      await signIn({ ...person, email: 'nobody@example.co.za' }, secret),
    ]
    // A wrong secret, a face too far off and an unknown address must read alike, or the reply
    // would tell which of them was wrong.
    for (const refusal of refusals) expect(refusal).toEqual(refusals[0])
    // No digit in the error, so it can't give away how near the face came.
    expect(refusals[0]).toMatchObject({ success: false, error: expect.not.stringMatching(/\d/) })
  })

  it('is known in one browser by each of its looks, and slows down who tries many', async () => {
    const { browser_secret } = await enrol(person)
    const second = await enrol(person, { embedding: faceAt(1), browser_secret })
    expect(second.browser_secret).toBe(browser_secret)
    // 0.9 is too far from the first look at 0, but only 0.1 from the second at 1, so it is the
    // second that matches.
    expect(await signIn(person, browser_secret, 0.9)).toMatchObject({ success: true })
    // A face at 5 is at least 4 from either look. After these misses even the matching face of the
    // next line is turned away.
    for (let count = 0; count < 6; count++) await signIn(person, browser_secret, 5)
    expect(await signIn(person, browser_secret)).toMatchObject({ error: expect.stringMatching(/^Too many/) })
  })

  it('opens nothing of the platform’s staff, also of who became one later', async () => {
    expect(await enrol(await newPerson(backend, 'global_admin'))).toMatchObject({ success: false })
    const { browser_secret } = await enrol(person)
    // The face was enrolled while the person was still a branch manager, so the role has to be
    // looked at on each sign-in and not only at enrolment.
    await query(`update user_roles set role = 'super_admin' where user_id = $1`, person.id)
    expect(await signIn(person, browser_secret)).toMatchObject({ success: false })
  })

  it('goes with the password that it stood for', async () => {
    const { browser_secret } = await enrol(person)
    const client = await clientFor(backend, person)
    expect((await client.auth.updateUser({ password: 'another-long-one' })).error).toBeNull()
    expect(await signIn(person, browser_secret)).toMatchObject({ success: false })
  })

  it('that an administrator enrolled waits until its owner has entered his password there', async () => {
    const { people } = await newTenant(backend)
    const [owner, manager] = [people.customer_admin, people.branch_manager]
    const enrolFor = (caller: Person, target: Person) =>
      call(caller, 'enroll-face-for-user', {
        target_user_id: target.id,
        embedding: faceAt(0),
        sample_count: 3,
      })
    // Neither a manager for the owner, nor an owner for somebody outside the tenant, may enrol a
    // face.
    expect(await enrolFor(manager, owner)).toMatchObject({ success: false })
    expect(await enrolFor(owner, person)).toMatchObject({ success: false })

    const { browser_secret, email } = await enrolFor(owner, manager)
    expect(email).toBe(manager.email)
    expect(await signIn(manager, browser_secret)).toMatchObject({
      error: expect.stringContaining('password'),
    })
    // The owner enrolled the face but it isn't his, so his confirmation doesn't release it for the
    // manager.
    await call(owner, 'confirm-faces', { browser_secret })
    expect(await signIn(manager, browser_secret)).toMatchObject({ success: false })
    // Enrolled without a secret, so it gets one of its own. Once the manager has said that it
    // isn't his, confirming it afterwards doesn't bring it back.
    const other = await enrolFor(owner, manager)
    await call(manager, 'confirm-faces', { browser_secret: other.browser_secret, are_own: false })
    await call(manager, 'confirm-faces', { browser_secret: other.browser_secret })
    expect(await signIn(manager, other.browser_secret)).toMatchObject({ success: false })
    // The first enrolment still waits, untouched by the refusal of the second, and its owner's own
    // confirmation opens it.
    await call(manager, 'confirm-faces', { browser_secret })
    expect(await openedBy(await signIn(manager, browser_secret))).toBe(manager.id)
    // Counts over the whole test: two enrolments, one disowned and one confirmed, leave a single
    // message.
    expect(await messagesTo(backend, manager.email)).toHaveLength(1)
  })
})
