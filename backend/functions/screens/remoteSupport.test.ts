/*
 * Tries the support sessions for a screen against a running test backend, from the agent's side,
 * the device's side and that of people who belong to neither. `openDevice` gets a device its
 * proof, its realtime token and its key; `request` inserts a session for that key as an agent, and
 * `ask` answers it as the device through `support-session`. `join` opens real sockets for the
 * private channels and leaves them in `connections`, which is emptied after each test. The backend
 * and the agent serve all tests, while tenant and device are new for each.
 */
import { randomUUID } from 'node:crypto'
import { createClient, type RealtimeChannel } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../testing'

let backend: Backend
let tenant: Tenant
let device: Client
let agent: Person
const connections: Client[] = []
beforeAll(async () => {
  backend = await startTestBackend()
  agent = await newPerson(backend, 'global_admin')
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  device = await clientFor(backend)
  await rowsOf(`update terminals set kind = 'kiosk' where id = $1`, [tenant.terminalId])
})
afterEach(async () => {
  // `splice(0)` hands over the clients and empties the list in one step, so the next test doesn't
  // close them a second time.
  for (const client of connections.splice(0)) await client.removeAllChannels()
})

/**
 * Goes straight to the database for what no client here does by himself, such as giving out
 * permissions or moving a request into the past.
 */
const rowsOf = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * The key is cut out of the topic that the server names: `support-mirror-req:pos:7` would give
 * `pos:7`. It has to equal what `deviceKeyOf` makes of the same `terminalAuth`, because
 * `support-session` finds a session only by that key.
 */
async function openDevice(at = tenant) {
  const terminalAuth = await trustDevice(backend, at)
  const { data } = await device.functions.invoke('open-channels', {
    body: { terminalAuth, forSupport: true },
  })
  const topic: string = data.channels.mirrorRequests
  return { terminalAuth, token: data.token as string, key: topic.replace('support-mirror-req:', '') }
}

/**
 * Inserts through the client of the person himself, so his own rights decide. `more` is spread
 * last and may replace the columns before it. A refusal comes back in `error` and isn't thrown,
 * which lets a test look at its code.
 */
async function request(key: string, more: object = {}, by = agent) {
  const client = await clientFor(backend, by)
  return client
    .from('support_screen_sessions')
    .insert({ device_key: key, device_label: 'Anything', agent_user_id: by.id, mode: 'mirror', ...more })
    .select('id, tenant_id, branch_id, device_label, status')
    .single()
}

/**
 * The proof goes along with each call, so the one `device` client can also speak for a neighbour's
 * terminal. The tests read a refusal from the body, as `ok: false` with its code.
 */
const ask = async (terminalAuth: object, step: string, more: object) =>
  (await device.functions.invoke('support-session', { body: { terminalAuth, step, ...more } })).data

/** Resolves to the channel, or to null for who is kept out. */
async function join(who: string | Person | null, topic: string, heard: unknown[] = []) {
  // A person is signed in for his access token, a string is used as the token it is, and null
  // joins with the anonymous key alone.
  const token =
    who && typeof who === 'object'
      ? (await (await clientFor(backend, who)).auth.getSession()).data.session!.access_token
      : who
  // Each call gets a client with a storage key of its own, so people who join at the same time
  // don't share a session.
  const client = createClient(backend.url, backend.anonKey, {
    auth: { persistSession: false, storageKey: randomUUID() },
    realtime: { transport: WebSocket as never },
  })
  connections.push(client as Client)
  // A private channel checks rights when it is joined, so the token has to be set before
  // `subscribe`.
  if (token) await client.realtime.setAuth(token)
  // With `ack`, `send` waits for the server's answer; otherwise its 'ok' would not show that the
  // server took the message.
  const channel = client.channel(topic, { config: { private: true, broadcast: { ack: true } } })
  return new Promise<RealtimeChannel | null>((done) =>
    channel
      .on('broadcast', { event: '*' }, ({ payload }) => heard.push(payload))
      .subscribe((status) => {
        if (status === 'SUBSCRIBED') done(channel)
        if (status === 'CHANNEL_ERROR') done(null)
      }),
  )
}

it('lets the agent and the device of a session into its channel, and nobody else', async () => {
  const own = await openDevice()
  const neighbour = await openDevice(await newTenant(backend))
  const { data: session, error } = await request(own.key)
  expect(error).toBeNull()
  // Where the screen stands is not for the one who asks to say.
  expect(session).toMatchObject({ tenant_id: tenant.id, branch_id: tenant.branchId, status: 'requested' })
  expect(session!.device_label).not.toBe('Anything')
  const topic = `support-mirror:${session!.id}`
  const heard: unknown[] = []
  // The agent has to be in the channel before the device sends, since this join asks for no
  // earlier messages.
  const atAgent = await join(agent, topic, heard)
  const atDevice = await join(own.token, topic)
  expect(await atDevice!.send({ type: 'broadcast', event: 'events', payload: { batch: [1] } })).toBe('ok')
  // The acknowledgement comes from the server and says nothing of the agent's socket, hence the
  // waiting.
  await vi.waitFor(() => expect(heard).toEqual([{ batch: [1] }]))
  expect(atAgent).not.toBeNull()

  const { cashier, branch_manager, customer_admin } = tenant.people
  // The branch manager holds both permissions as rows and is still expected to stay outside:
  // neither channel opens for him, and his request fails below.
  await rowsOf(
    `insert into user_permissions (user_id, permission) select $1, unnest('{global_admin_support,global_admin_remote_control}'::text[])`,
    [branch_manager.id],
  )
  const second = await newPerson(backend, 'global_admin')
  const strangers = [null, neighbour.token, cashier, branch_manager, customer_admin, second]
  const into = async (channel: string, all: typeof strangers) =>
    (await Promise.all(all.map((who) => join(who, channel)))).map((joined) => joined !== null)
  expect(await into(topic, strangers)).toEqual(strangers.map(() => false))
  // Leaves out the last one, the second admin. The session's channel is closed to him because
  // another agent asked, but the topic for requests hangs on the device and not on one agent's
  // session.
  const others = strangers.slice(0, -1)
  expect(await into(`support-mirror-req:${own.key}`, others)).toEqual(others.map(() => false))
  expect((await request(own.key, {}, branch_manager)).error).toMatchObject({ code: '42501' })
})

it('has a session taken up once, by its own device, while somebody waits', async () => {
  const { terminalAuth, key } = await openDevice()
  const { data: session } = await request(key, { remote_control_enabled: false })
  const sessionId = session!.id
  const neighbour = await trustDevice(backend, await newTenant(backend))
  // The neighbour's proof leads to another device key, so the query finds no row, just as for a
  // session that doesn't exist.
  expect(await ask(neighbour, 'start', { sessionId })).toMatchObject({ ok: false, code: 'NOT_FOUND' })
  expect(await ask(terminalAuth, 'look', { sessionId })).toMatchObject({
    session: { agentName: agent.fullName, remoteControl: false, mode: 'mirror' },
  })
  expect(await ask(terminalAuth, 'start', { sessionId })).toMatchObject({ ok: true })
  // The first start made the status 'active', and only 'requested' can be started.
  expect(await ask(terminalAuth, 'start', { sessionId })).toMatchObject({ ok: false, code: 'CHANGED' })
  expect(await ask(neighbour, 'end', { sessionId })).toMatchObject({ ok: false, code: 'NOT_FOUND' })
  // `end` changes only rows that are 'requested' or 'active'. The late repeat therefore touches
  // none, and the first reason stays.
  await ask(terminalAuth, 'end', { sessionId, reason: 'device_restarted' })
  // A repeat that was late.
  await ask(terminalAuth, 'end', { sessionId, reason: 'device_ended' })
  expect(
    await rowsOf('select status, decline_reason from support_screen_sessions where id = $1', [sessionId]),
  ).toEqual([{ status: 'ended', decline_reason: 'device_restarted' }])
  const client = await clientFor(backend, agent)
  const again = await client
    .from('support_screen_sessions')
    .update({ status: 'requested' })
    .eq('id', sessionId)
  // The agent can't revive an ended session by setting its status back; he has to insert a new
  // request.
  expect(again.error).not.toBeNull()

  const { data: old } = await request(key)
  // Three minutes is past the two that a request lives. The status is still 'requested', so only
  // the age can bring about the refusal.
  await rowsOf(
    `update support_screen_sessions set requested_at = now() - interval '3 minutes' where id = $1`,
    [old!.id],
  )
  expect(await ask(terminalAuth, 'start', { sessionId: old!.id })).toMatchObject({
    ok: false,
    code: 'CHANGED',
  })
})

it('keeps what an agent did, and takes the verdict of the device once', async () => {
  const { key } = await openDevice()
  const { data: session, error } = await request(key, { remote_control_enabled: true })
  expect(error).toBeNull()
  const client = await clientFor(backend, agent)
  const id = randomUUID()
  const log = client.from('support_remote_input_log')
  const input = { id, session_id: session!.id, agent_user_id: agent.id, event_kind: 'click' }
  expect((await log.insert(input)).error).toBeNull()
  // `select('id')` returns the rows that were changed. Without it, an update that matches no row
  // would look like a success, as it gives no error.
  const verdict = (reason: string) =>
    log.update({ blocked: true, block_reason: reason }).eq('id', id).select('id')
  expect((await verdict('target_not_found')).data).toHaveLength(1)
  // 42501 is the PostgreSQL code for missing privileges. The first verdict stands, even against
  // the agent whose client wrote it.
  expect((await verdict('another')).error).toMatchObject({ code: '42501' })
  expect((await log.update({ event_kind: 'scroll' }).eq('id', id)).error).not.toBeNull()
  // Without its session it would tell of no screen.
  const removal = await client.from('support_screen_sessions').delete().eq('id', session!.id)
  expect(removal.error).toMatchObject({ code: '42501' })
})

it('takes no sender of a ticket from who writes it', async () => {
  const cashier = await clientFor(backend, tenant.people.cashier)
  const { data } = await cashier
    .from('support_tickets')
    .insert({
      ticket_number: 'TK-1',
      subject: 'Hello',
      created_by: tenant.people.cashier.id,
      source: 'email',
      email_from: 'victim@example.com',
    })
    .select('source, email_from')
  // The insert goes through, but both columns come back empty: a claimed sender is dropped, and
  // the ticket isn't refused for it.
  expect(data).toEqual([{ source: null, email_from: null }])
})
