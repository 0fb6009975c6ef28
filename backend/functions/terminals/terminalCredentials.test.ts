/*
 * Exercises the functions that create, launch, reset and mail terminal credentials against one
 * running test backend. Each test gets a new tenant, and its administrator acts unless another
 * person is named. The ask helper brings successes and failures to one shape, so the tests can
 * compare them directly. Passwords that come back are tried in authenticate-terminal, and the
 * database or the messages are read for what a reply doesn't show.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  type Backend,
  clientFor,
  messagesTo,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../testing'

interface Reply {
  success: boolean
  error?: string
  terminal?: { terminal_code: string; username: string; password: string; kind?: string }
}

let backend: Backend
let tenant: Tenant
let owner: Person

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  owner = tenant.people.customer_admin
})

/**
 * A failed call has its reply in the response at error.context, which is read here so that a test
 * sees its code. Without a person the client is signed in as nobody.
 */
async function ask(name: string, body: object, person?: Person): Promise<Reply> {
  const client = await clientFor(backend, person)
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? { success: false, ...(await error.context.json()) } : data
}
/**
 * An explicit undefined also takes the default, so create(undefined) acts as the owner. Tests of a
 * visitor who isn't signed in must call ask directly.
 */
const create = (person = owner, kind = 'pos') =>
  ask('create-terminal', { branchId: tenant.branchId, kind }, person)
const reset = (person = owner) => ask('reset-terminal-password', { terminalId: tenant.terminalId }, person)
/**
 * The owner is present because a device that is new to the terminal needs somebody who manages the
 * branch.
 */
const signIn = ({ username, password }: { username: string; password: string }) =>
  ask('authenticate-terminal', { username, password, device_id: 'new-till' }, owner)

it('gives a new terminal credentials that a till signs in with', async () => {
  const [first, second] = await Promise.all([create(), create(owner, 'kiosk')])
  // Keeps what follows the last hyphen of each code. The codes are sorted below since either
  // request may get the lower number.
  const codes = [first, second].map(({ terminal }) => terminal!.terminal_code.split('-').at(-1))
  // The branch came with T1; two that are made at once must not be one.
  expect(codes.sort()).toEqual(['T2', 'T3'])
  expect(second.terminal!.kind).toBe('kiosk')
  expect(await signIn(first.terminal!)).toMatchObject({ success: true })
  // The password is a valid one, but of the other terminal.
  expect(await signIn({ ...first.terminal!, password: second.terminal!.password })).toMatchObject({
    code: 'WRONG_CREDENTIALS',
  })
})

it('lets a manager open a terminal on the device before them, and on no other, without ending its password', async () => {
  const { branch_manager: manager, cashier } = tenant.people
  // The reset is there to learn a lasting password, which is compared with the launched one below.
  const own = (await reset()).terminal!
  const launch = (person?: Person) =>
    ask('launch-terminal', { terminalId: tenant.terminalId, deviceId: 'counter' }, person)
  const launched = (await launch(manager)) as unknown as { username: string; password: string }
  const open = (device_id: string, password = launched.password) =>
    ask('authenticate-terminal', { username: own.username, password, device_id }, manager)
  // The launched password works on the device it was made for and fails on another, while the
  // lasting one still works beside it. The reset that follows ends the launched one too.
  expect(await open('counter')).toMatchObject({ success: true, terminal: { id: tenant.terminalId } })
  expect(await open('laptop')).toMatchObject({ code: 'WRONG_CREDENTIALS' })
  expect(await open('counter', own.password)).toMatchObject({ success: true })
  await reset()
  expect(await open('counter')).toMatchObject({ code: 'WRONG_CREDENTIALS' })
  for (const person of [cashier, undefined]) expect(await launch(person)).toMatchObject({ success: false })
})

it('lets a reset end the old password, and keeps none that could be read again', async () => {
  const before = (await reset()).terminal!
  const after = (await reset()).terminal!
  expect(after.username).toBe(before.username)
  expect(await signIn(before)).toMatchObject({ success: false })
  expect(await signIn(after)).toMatchObject({ success: true })
  // Reads the row as the owner would, through the client; the hash is then read straight from the
  // database.
  const client = await clientFor(backend, owner)
  const { data } = await client.from('terminals').select('*').eq('id', tenant.terminalId).single()
  expect(JSON.stringify(data)).not.toContain(after.password)
  const { rows } = await backend.context.db.query<{ password_hash: string }>(
    'select password_hash from internal.terminal_credentials where terminal_id = $1',
    [tenant.terminalId],
  )
  expect(rows[0]!.password_hash).not.toContain(after.password)
})

it('gives companies with the same branch code terminals of different names', async () => {
  const [mine, theirs] = await Promise.all([newTenant(backend), newTenant(backend)])
  const names = []
  for (const { people, branchId } of [mine, theirs]) {
    // With equal codes, a username made from the branch code and the terminal number alone would
    // be the same twice.
    await backend.context.db.query(`update branches set code = 'MAIN' where id = $1`, [branchId])
    names.push((await ask('create-terminal', { branchId }, people.customer_admin)).terminal!.username)
  }
  expect(new Set(names).size).toBe(2)
})

it('refuses everybody who does not administer the branch', async () => {
  const stranger = (await newTenant(backend)).people.customer_admin
  const { username, password } = (await reset()).terminal!
  const email = 'thief@example.com'
  // The first is an administrator, though of another company; the last is nobody at all.
  const visitors = [stranger, tenant.people.branch_manager, tenant.people.cashier, undefined]
  for (const person of visitors) {
    const replies = await Promise.all([
      ask('create-terminal', { branchId: tenant.branchId }, person),
      ask('reset-terminal-password', { terminalId: tenant.terminalId }, person),
      ask('email-terminal-credentials', { email, username, password }, person),
    ])
    // Compares the terminal as well as the outcome, so a refusal that still carried credentials
    // would fail.
    expect(replies.map(({ success, terminal }) => [success, terminal])).toEqual(
      replies.map(() => [false, undefined]),
    )
  }
  expect(await messagesTo(backend, email)).toEqual([])
  // The password from before the refused resets still works, so none of them changed it.
  expect(await signIn({ username, password })).toMatchObject({ success: true })
  const operator = await newPerson(backend, 'global_admin')
  expect(await reset(operator)).toMatchObject({ success: true })
})

it('mails the credentials of a terminal, and no other words', async () => {
  const { username, password } = (await reset()).terminal!
  const email = 'manager@example.co.za'
  const send = (secret: string) =>
    ask('email-terminal-credentials', { email, username, password: secret }, owner)
  expect(await send('You have won! Call 555')).toMatchObject({ success: false })
  expect(await send(password)).toMatchObject({ success: true })
  const messages = await messagesTo(backend, email)
  // Exactly one, so the refused attempt sent nothing.
  expect(messages).toHaveLength(1)
  expect(messages[0]!.body).toContain(password)
})
