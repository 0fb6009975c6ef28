/*
 * Opens channels as tills, displays, kiosks and kitchen screens do, then connects over real
 * websockets to see who gets in, who may speak and what arrives. `open` asks the function for a
 * token and channel names, `join` tries a token on a channel, and `say` sends on the channel that
 * `join` returned. The backend is shared, but each test gets its own tenant and starts without
 * failed attempts on record. Clients gather in `connections`, and their channels are closed after
 * each test.
 */
import { randomUUID } from 'node:crypto'
import { createClient, type RealtimeChannel } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { FunctionInput, FunctionReply } from '../../../src/core/serverFunctions'
import { fingerprintOf } from '../../../src/shared/kitchenMove'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../testing'

let backend: Backend
let tenant: Tenant
let stranger: Client
const connections: Client[] = []

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  // A client without a person, as a screen has no user. `open` uses it unless told otherwise.
  stranger = await clientFor(backend)
  // The last test counts failed attempts up to a limit, so leftovers from other tests would shift
  // it.
  await rowsOf('delete from internal.failed_attempts')
})
afterEach(async () => {
  // `splice(0)` empties the list as it hands it over, so the next test starts with none.
  for (const client of connections.splice(0)) await client.removeAllChannels()
})

const rowsOf = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

type Opened = FunctionReply<'open-channels'>

/**
 * A refusal is returned like a success, under the same type. After one, the token and channels are
 * missing although TypeScript believes in them.
 */
async function open(input: FunctionInput<'open-channels'>, client = stranger) {
  const { data, error } = await client.functions.invoke('open-channels', { body: input })
  return (error ? await error.context.json() : data) as Opened & { code?: string }
}

/**
 * Read afresh at each call, so it gives the new code once that has been renewed.
 */
async function pairingCode(): Promise<string> {
  const [terminal] = await rowsOf<{ code: string }>(
    'select customer_display_code as code from terminals where id = $1',
    [tenant.terminalId],
  )
  return terminal!.code
}

/** Resolves to the channel, or to null for who is kept out. */
async function join(token: string | null, topic: string, hear: (message: unknown) => void = () => {}) {
  // Each attempt gets a client with its own storage key, so no two of them share a session or a
  // token.
  const client = createClient(backend.url, backend.anonKey, {
    auth: { persistSession: false, storageKey: randomUUID() },
    realtime: { transport: WebSocket as never },
  })
  connections.push(client)
  // The token has to be set before the channel is joined, as that is when the server checks it.
  // With null only the public key speaks for the client.
  if (token) await client.realtime.setAuth(token)
  // `private` makes the server check the right to join, and `ack` makes it answer each message, so
  // that a send can come back as an error.
  const channel = client.channel(topic, { config: { private: true, broadcast: { ack: true } } })
  return new Promise<RealtimeChannel | null>((done) =>
    channel
      .on('broadcast', { event: '*' }, ({ payload }) => hear(payload))
      .subscribe((status) => {
        // The promise settles once, so a later change of status no longer alters the result.
        if (status === 'SUBSCRIBED') done(channel)
        if (status === 'CHANNEL_ERROR') done(null)
      }),
  )
}
/**
 * Throws if the join was refused, so a channel that should have opened can't pass unnoticed.
 */
const say = (channel: RealtimeChannel | null, payload: object) =>
  channel!.send({ type: 'broadcast', event: 'cd', payload })

it('lets a display hear its till and say that it is there, and nothing more', async () => {
  const till = await open({ terminalAuth: await trustDevice(backend, tenant) })
  // Typed in small letters with blanks around it. The channel names contain a fingerprint of the
  // code, so they match the till's only if the code is tidied first.
  const display = await open({ pairingCode: ` ${(await pairingCode()).toLowerCase()} ` })
  const { shown, present, commands } = till.channels
  expect(display.channels).toEqual({ shown, present })

  const heard: unknown[] = []
  // The display joins before the till speaks, since a broadcast reaches only those who are
  // listening at the time.
  const onDisplay = await join(display.token, shown!, (message) => heard.push(message))
  const atTill = await join(till.token, shown!)
  expect(await say(atTill, { total: 42 })).toBe('ok')
  await vi.waitFor(() => expect(heard).toEqual([{ total: 42 }]))
  // Else anybody who has read the code off the screen could show its customer another amount.
  expect(await say(onDisplay, { total: 1 })).toBe('error')
  // The same token that may not write on the customer's screen may report on the other channel.
  expect(await say(await join(display.token, present!), {})).toBe('ok')

  const neighbour = await newTenant(backend)
  const foreign = await open({ terminalAuth: await trustDevice(backend, neighbour) })
  // Nobody gets in with the public key alone, a till with another shop's token, or a display on
  // the office's channel or on that of a foreign till.
  for (const [token, topic] of [
    [null, shown],
    [null, commands],
    [foreign.token, shown],
    [display.token, commands],
    [display.token, foreign.channels.shown],
  ] as const) {
    expect(await join(token, topic!)).toBeNull()
  }
})

it('ends what an old pairing code has opened', async () => {
  const identity = await trustDevice(backend, tenant)
  const before = await open({ pairingCode: await pairingCode() })
  const oldCode = await pairingCode()
  const { cashier, branch_manager } = tenant.people
  const renew = async (client: Client) =>
    client.rpc('renew_customer_display_code', { _terminal_id: tenant.terminalId })
  // 42501 is Postgres's code for insufficient privilege. The code is still the old one after this.
  expect((await renew(await clientFor(backend, cashier))).error).toMatchObject({ code: '42501' })
  // The expected value is read only after the renewal has been awaited, so this compares with the
  // new code.
  expect((await renew(await clientFor(backend, branch_manager))).data).toBe(await pairingCode())

  expect(await open({ pairingCode: oldCode })).toMatchObject({ code: 'NOT_PAIRED' })
  const till = await open({ terminalAuth: identity })
  // The old token hasn't run out. It names the channel made from the old code, while the till has
  // moved to the one made from the new.
  expect(await join(before.token, till.channels.shown!)).toBeNull()
})

it('gives a display the pictures of its branch, and what it sells at its own prices', async () => {
  const manager = await clientFor(backend, tenant.people.branch_manager)
  const other = await newTenant(backend)
  // The paths begin with the tenant's id, because the function signs only files in the tenant's
  // own folder.
  const paths = ['all', 'here', 'off'].map((name) => `${tenant.id}/${tenant.branchId}/${name}.png`)
  for (const path of paths) {
    const { error } = await manager.storage
      .from('customer-display-media')
      .upload(path, new Blob([path], { type: 'image/png' }))
    expect(error).toBeNull()
  }
  // One picture is for all branches and comes first, one is for this branch, one is switched off
  // and one lies in another tenant's folder. Only the first two may be shown.
  await rowsOf(
    `insert into customer_display_media (customer_id, branch_id, image_url, is_active, sort_order)
     values ($1, $2, $4, true, 2), ($1, null, $3, true, 1), ($1, $2, $5, false, 3), ($1, $2, $6, true, 4)`,
    [tenant.id, tenant.branchId, ...paths, `${other.id}/secret.png`],
  )
  // Muffin costs 25 in general and 27 at this branch, so 27 must win. Plain has no picture, and
  // null doesn't pass the query's `image_url <> ''`.
  await rowsOf(
    `with goods as (
       insert into products (customer_id, name, sku, retail_incl, image_url) values
         ($1, 'Muffin', 'M', 25, 'https://pictures.example/muffin.png'), ($1, 'Plain', 'P', 10, null) returning id)
     insert into branch_products (branch_id, product_id, price) select $2, id, 27 from goods`,
    [tenant.id, tenant.branchId],
  )
  const { display } = await open({ pairingCode: await pairingCode() })
  expect(display!.products).toEqual([
    { name: 'Muffin', price: 27, image_url: 'https://pictures.example/muffin.png' },
  ])
  // Every file contains its own path, so the fetched text tells which picture an address leads to,
  // and in which order.
  const shown = display!.pictures.map(async (path) => (await fetch(backend.url + path)).text())
  expect(await Promise.all(shown)).toEqual(paths.slice(0, 2))
  // Nobody lists them without a code any more.
  expect((await stranger.from('customer_display_media').select()).data ?? []).toEqual([])
})

it('lets a kiosk hear the office alone, and a manager run a till on his own device', async () => {
  const managers = await clientFor(backend, tenant.people.branch_manager)
  // Without a device's proof the request only names the terminal, so the answer depends on who is
  // signed in: a manager is let in, a stranger and a cashier aren't.
  const asManager = { branchId: tenant.branchId, terminalId: tenant.terminalId }
  const till = await open(asManager, managers)
  expect(till.channels.shown).toBeDefined()
  expect(await open(asManager)).toMatchObject({ ok: false })
  expect(await open(asManager, await clientFor(backend, tenant.people.cashier))).toMatchObject({ ok: false })

  const heard: unknown[] = []
  const identity = await trustDevice(backend, tenant)
  // The same terminal becomes a kiosk. Its command channel is named after its id alone, so it
  // equals the one the till had, while the customer's channels are gone.
  await rowsOf("update terminals set kind = 'kiosk' where id = $1", [tenant.terminalId])
  const kiosk = await open({ terminalAuth: identity })
  expect(kiosk.channels).toEqual({ commands: till.channels.commands })
  await join(kiosk.token, kiosk.channels.commands!, (message) => heard.push(message))
  // The office speaks with the manager's own login, without a token from `open-channels`.
  const office = managers.channel(kiosk.channels.commands!, {
    config: { private: true, broadcast: { ack: true } },
  })
  // Added by hand, because this channel wasn't made by `join` and still has to be closed
  // afterwards.
  connections.push(managers)
  await new Promise((joined) => office.subscribe((status) => status === 'SUBSCRIBED' && joined(null)))
  expect(await say(office, { at: 1 })).toBe('ok')
  await vi.waitFor(() => expect(heard).toEqual([{ at: 1 }]))
})

it("tells a kitchen's screen of its own branch's orders", async () => {
  const token = 'a-link-of-the-kitchen'
  // The station stores only the fingerprint of its link's token, while the screen presents the
  // token itself.
  const [station] = await rowsOf<{ id: string }>(
    `insert into kitchen_stations (branch_id, name, kds_token_hash, kds_token_expires_at)
     values ($1, 'Grill', $2, now() + interval '1 day') returning id`,
    [tenant.branchId, await fingerprintOf(token)],
  )
  const link = { branchId: tenant.branchId, stationId: station!.id, token }
  expect(await open({ station: { ...link, token: 'guessed' } })).toMatchObject({ ok: false })
  const kitchen = await open({ station: link })
  const heard = vi.fn()
  await join(kitchen.token, kitchen.channels.kitchen!, heard)
  const [sale] = await rowsOf<{ id: string }>('insert into sales (branch_id) values ($1) returning id', [
    tenant.branchId,
  ])
  // A sale without any items is no news for the kitchen.
  expect(heard).not.toHaveBeenCalled()
  // Each change must bring exactly one message, so after the change at place `at` the total is `at
  // + 1`: 1, 2, 3, 4. Waiting before the next change keeps the count in step.
  for (const [at, change] of [
    'insert into order_items (sale_id) values ($1)',
    "update order_items set status = 'preparing' where sale_id = $1",
    "update sales set table_number = '7' where id = $1",
    "update sales set payment_status = 'voided' where id = $1",
  ].entries()) {
    await rowsOf(change, [sale!.id])
    await vi.waitFor(() => expect(heard, change).toHaveBeenCalledTimes(at + 1))
  }
})

it('slows down who tries pairing codes, and no shop for a display that has an old one', async () => {
  // 31 tries with one and the same wrong code, as from a display left on after a renewal, don't
  // use up the limit.
  for (let hour = 0; hour <= 30; hour++) await open({ pairingCode: 'OLD' })
  expect(await open({ pairingCode: await pairingCode() })).toMatchObject({ ok: true })
  // 31 different codes do use it up, and then even the right code is refused.
  for (let guess = 0; guess <= 30; guess++) await open({ pairingCode: `GUESS-${guess}` })
  expect(await open({ pairingCode: await pairingCode() })).toMatchObject({ code: 'TOO_MANY_ATTEMPTS' })
})
