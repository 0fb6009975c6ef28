/*
 * Calls functions from a folder of test functions through a real client and checks what is left
 * afterwards: the reply, the rows in `trials` and the messages in the outbox. One backend and its
 * database serve all the tests, so both tables are emptied before each. The PIN sent to
 * `check-pin` picks the outcome, from success to a refusal, a crash or a deadlock.
 */
import { join } from 'node:path'
import { inspect } from 'node:util'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { type Backend, clientFor, messagesTo, serviceClient, startTestBackend } from '../../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend({ functionsDir: join(import.meta.dirname, '../../testFunctions') })
  await backend.context.db.exec('create table trials (what text)')
})
beforeEach(() => backend.context.db.exec('truncate trials, internal.outbox'))
afterAll(() => backend.close())

const trials = async () =>
  (await backend.context.db.query<{ what: string }>('select what from trials')).rows.map((row) => row.what)
const checkPin = async (pin: unknown) =>
  (await clientFor(backend)).functions.invoke('check-pin', { body: { pin } })

it('saves what a successful call wrote, its messages too', async () => {
  expect((await checkPin('right')).data).toMatchObject({ ok: true })
  expect(await trials()).toEqual(['counted', 'half done'])
  expect(await messagesTo(backend, '+27820000000')).toMatchObject([
    { kind: 'sms', body: 'Your code is 123456' },
  ])
})

// The second one's failed statement has spoiled the transaction; the count must survive all the same.
it.each(['wrong', 'sql refused'])(
  'keeps the count of a refused call (%s) but not what it left half done',
  async (pin) => {
    const { data, error } = await checkPin(pin)
    // A `Refusal` has status 200 unless it is given another, so the client sees no error and the
    // refusal is read from the data.
    expect(error).toBeNull()
    expect(data).toEqual({ ok: false, success: false, error: 'Wrong PIN', attempts_left: 2 })
    expect(await trials()).toEqual(['counted'])
    expect(await messagesTo(backend, '+27820000000')).toEqual([])
  },
)

// "sql" swallows a failed statement: a reply of success would report what was never saved.
it.each(['crash', 'sql'])(
  'undoes everything after an error (%s) and gives away only its number',
  async (pin) => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    const { error } = await checkPin(pin)
    const text = await error.context.text()
    expect(error.context.status).toBe(500)
    expect(text).not.toContain('secret')
    expect(log.mock.calls[0]![0]).toContain(JSON.parse(text).error_id)
    // Unlike a refusal, an unexpected error is thrown on out of the transaction, which undoes even
    // what `keep` had secured.
    expect(await trials()).toEqual([])
    log.mockRestore()
  },
)

it('refuses a character that no table holds, and keeps the values of failed statements out of the log', async () => {
  // JSON carries this character as an escape, so the body parses and it is the database that
  // refuses it, which `runFunction` answers with 400.
  expect((await checkPin('47\0')).error.context.status).toBe(400)
  // "4719" has 4 characters, so the divisor is 4 - 4 = 0 and the statement fails while it holds a
  // value to look for.
  const failed = backend.context.db.query('select 1 / (length($1) - 4)', ['4719'])
  const shown = inspect(await failed.catch((error) => error))
  expect(shown).toContain('division by zero')
  expect(shown).not.toContain('4719')
})

it('begins again when it and another call waited for each other', async () => {
  expect((await checkPin('deadlocks')).data).toMatchObject({ ok: true })
  // One row of each kind and one message, although the function ran more than once: the undone
  // attempt left nothing behind.
  expect(await trials()).toEqual(['counted', 'half done'])
  expect(await messagesTo(backend, '+27820000000')).toHaveLength(1)
})

it('refuses input of the wrong kind with a text that names the field', async () => {
  // A number fails the schema before `run` is called, hence no row in `trials`.
  expect((await checkPin(2468)).data).toMatchObject({ ok: false, error: expect.stringContaining('pin') })
  expect(await trials()).toEqual([])
})

it('lets only signed-in callers reach what needs a person, who is known to triggers too', async () => {
  const { data } = await serviceClient(backend).auth.admin.createUser({ email: 'thabo@example.co.za' })
  const client = await clientFor(backend, data.user!)
  expect((await client.functions.invoke('who-am-i/orders/7')).data).toEqual({
    id: data.user!.id,
    path: '/orders/7',
  })
  // Made without a user, this client is turned away by `callerFor` before the function's
  // transaction begins.
  const visitor = await clientFor(backend)
  expect((await visitor.functions.invoke('who-am-i')).error.context.status).toBe(401)
})
