/*
 * Runs outreach, the online list and direct messages against a real test backend, signed in as an
 * operator. The modules under test get their client from a mocked core object, which is filled
 * once the backend is up and which single tests swap to play a broken line or a person without
 * rights. Whoever swaps it must put the operator back, for the tests share it. Deliveries are
 * checked on the receiving side too: in the notifications table, the mailboxes, and what a
 * signed-in cashier hears.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  clientFor,
  messagesTo,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import {
  messagesTo as channelOf,
  OPERATOR_MESSAGE,
  type OperatorMessage,
} from '../../backoffice/notifications/operatorMessages'
import type { Client } from './clients'
import { sendDirectMessage } from './directMessage'
import { type OnlinePerson, watchPeople } from './onlinePeople'
import { reachOut } from './outreach'

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object by then.
 * The values are only placeholders until the backend has started.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown, BACKEND_URL: '', BACKEND_ANON_KEY: '' }))
vi.mock('@/core/backendClient', () => core)

// Node 20 has none of its own.
vi.stubGlobal('WebSocket', WebSocket)

const backend = await startTestBackend()
const { db } = backend.context
const agent = await newPerson(backend, 'global_admin')
const operator = await clientFor(backend, agent)
// Fills the same object instead of replacing it, since the mock has handed out this one. The
// modules read it when their functions are called, so this is early enough.
Object.assign(core, { backendClient: operator, BACKEND_URL: backend.url, BACKEND_ANON_KEY: backend.anonKey })
afterAll(() => backend.close())

/**
 * The cast will do because reachOut reads nothing of a client but the id.
 */
const asClient = ({ id }: Pick<Tenant, 'id'>) => ({ id, name: id }) as Client

/** The owner has ticked that he wants to hear of news, and has signed in. */
async function newReader(tenant: Tenant) {
  const { id, email } = tenant.people.customer_admin
  await db.query('update auth.users set last_sign_in_at = now() where id = $1', [id])
  await db.query('update profiles set marketing_consent = true where id = $1', [id])
  return { id, email }
}

it('reaches nobody twice when the e-mails fail after the announcement, and mails only who agreed to it', async () => {
  const [one, two, silent] = [await newTenant(backend), await newTenant(backend), await newTenant(backend)]
  const reader = await newReader(one)
  const formerReader = await newReader(two)
  // Has signed in and once agreed, so the missing consent alone must keep the mail from him.
  await db.query('update profiles set marketing_consent = false where id = $1', [formerReader.id])
  // He runs the other company too.
  await db.transaction(async (sql) => {
    // The third argument makes the setting last only until the transaction ends, so the insert has
    // to run in the same one to be made in the agent's name.
    await sql.query(`select set_config('request.jwt.claims', $1, true)`, [JSON.stringify({ sub: agent.id })])
    await sql.query('insert into user_assignments (user_id, customer_id) values ($1, $2)', [
      reader.id,
      two.id,
    ])
  })

  const clients = [one, two, silent].map(asClient)
  const outreach = { channel: 'both', title: 'Something new', message: 'Hello,\nlook at this.' } as const
  core.backendClient = {
    rpc: operator.rpc.bind(operator),
    functions: {
      // The request really reaches the backend and only its answer is replaced by an error. That
      // is the hard case: the sender believes it failed although the work may be done.
      async invoke(...request: Parameters<typeof operator.functions.invoke>) {
        await operator.functions.invoke(...request)
        return { data: null, error: new Error('The line is gone') }
      },
    },
  }
  // The failure leaves the id of this outreach remembered, so the identical call below goes out
  // under it again.
  await expect(reachOut(clients, outreach)).rejects.toThrow('The line is gone')
  core.backendClient = operator
  const people = [one, two, silent].flatMap((tenant) => Object.values(tenant.people))
  expect(await reachOut(clients, outreach)).toEqual({ told: people.length, sent: 1, failed: 0 })

  const { rows } = await db.query<{ count: number }>(
    'select count(*)::integer from notifications where title = $1',
    [outreach.title],
  )
  // One row for each person after two announcements: the second, under the same id, added none.
  expect(rows).toEqual([{ count: people.length }])
  expect(await messagesTo(backend, reader.email)).toMatchObject([
    {
      subject: outreach.title,
      body: expect.stringMatching(/^Hello,\nlook at this\.\n\n.*To stop them:\nhttp/s),
    },
  ])
  // One has withdrawn his consent, the other never gave it.
  for (const { email } of [formerReader, silent.people.customer_admin]) {
    expect(await messagesTo(backend, email)).toEqual([])
  }
  const histories = await db.query(
    `select tenant_id from email_audit_log where template_name = 'marketing_outreach' and recipient_email = $1`,
    [reader.email],
  )
  // One mail but two entries, as the reader belongs to two of the companies and each has it in its
  // history.
  expect(histories.rows).toHaveLength(2)

  // The same words to the others are another outreach.
  expect(await reachOut([asClient(silent)], outreach)).toMatchObject({ told: 6, sent: 0 })
})

it('names who is online by what the backend knows of him, whatever he says, and lets only operators see it', async () => {
  const { people, id } = await newTenant(backend)
  // Every list that is told gets appended, so the last one is the present state.
  const lists: OnlinePerson[][] = []
  const stop = watchPeople({ onPeople: (online) => lists.push(online), onLine: () => {} })
  const cashier = await clientFor(backend, people.cashier)
  const seen = vi.fn()
  const channel = cashier
    .channel('marketing-presence', { config: { private: true, presence: { key: 'cashier', enabled: true } } })
    .on('presence', { event: 'join' }, seen)
  await new Promise((done) => channel.subscribe((status) => status === 'SUBSCRIBED' && done(null)))
  // He claims another name here, while the list below must show the one from the backend. Only the
  // time is taken from what he says.
  await channel.track({
    user_id: people.cashier.id,
    full_name: 'The owner',
    online_at: '2027-01-02T08:00:00Z',
  })
  await vi.waitFor(
    () =>
      expect(lists.at(-1)).toMatchObject([
        {
          id: people.cashier.id,
          name: people.cashier.fullName,
          customerId: id,
          onlineAt: '2027-01-02T08:00:00Z',
        },
      ]),
    5000,
  )
  await cashier.removeAllChannels()
  await vi.waitFor(() => expect(lists.at(-1)).toEqual([]), 5000)
  // Checked last, after he has come and gone, so that a join let through to him would have had
  // time to arrive.
  expect(seen).not.toHaveBeenCalled()
  stop()
})

it('writes to one person who is online, and says so when that is refused', async () => {
  const { people } = await newTenant(backend)
  const cashier = await clientFor(backend, people.cashier)
  const heard: OperatorMessage[] = []
  const channel = cashier
    .channel(channelOf(people.cashier.id), { config: { private: true } })
    .on('broadcast', { event: OPERATOR_MESSAGE }, ({ payload }) => heard.push(payload))
  await new Promise((done) => channel.subscribe((status) => status === 'SUBSCRIBED' && done(null)))
  // The agent's account has no full name, which is why the e-mail address is expected as the
  // sender below.
  const { user } = (await operator.auth.getSession()).data.session!
  await sendDirectMessage(people.cashier.id, 'How is it going?', user)
  await vi.waitFor(
    () => expect(heard).toEqual([{ message: 'How is it going?', from_name: agent.email }]),
    5000,
  )

  // A waiter may not write to the cashier's channel, so the call must reject instead of passing
  // for sent.
  core.backendClient = await clientFor(backend, people.waiter)
  await expect(sendDirectMessage(people.cashier.id, 'Give me your PIN', null)).rejects.toThrow(
    'Failed to send message',
  )
  core.backendClient = operator
  // Still only the operator's message: the refused one did not get through.
  expect(heard).toHaveLength(1)
  await cashier.removeAllChannels()
})
