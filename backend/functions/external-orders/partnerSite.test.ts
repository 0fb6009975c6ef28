import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { noteForPartner, sendPartnerEvents } from '../../partner/events'
import { type StandInSite, startStandInSite } from '../../partner/standIn'
import { type Backend, type Client, clientFor, newPerson, newTenant, startTestBackend } from '../../testing'

let backend: Backend
let site: StandInSite
let operator: Client
beforeAll(async () => {
  // Each side needs the other's address. The site starts first because its eventsUrl goes into the
  // backend's settings, and it takes the backend's address as a function, since backend has no
  // value until the next line is done.
  site = await startStandInSite({ backendUrl: () => backend.url })
  backend = await startTestBackend({ settings: { TQ_ONLINE_EVENTS_URL: site.eventsUrl } })
  operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
})
afterAll(async () => {
  await site.close()
  await backend.close()
})
beforeEach(async () => {
  // Emptied in place, so that the array stays the same one the site holds.
  site.received.length = 0
  await query('delete from integration_events')
  await query('delete from integration_connections')
  // Claims are counted per address, and those of one test would otherwise use up the ten tries of
  // the next.
  await query('delete from internal.counted_requests')
})

const query = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows
const work = () => sendPartnerEvents(backend.context.db, backend.context.setting)

/**
 * Gives the reply's data when the call succeeds, but just the status when it fails, so refusals
 * can be compared as { status: 403 }.
 */
async function call(client: Client, name: string, body: object) {
  const { data, error } = await client.functions.invoke(name, { body })
  return error ? { status: error.context.status } : data
}
const newCode = () => call(operator, 'integration-pair', { action: 'initiate' })
/**
 * Asks by a plain GET without a client, which also covers reading the action from the query
 * string.
 */
const stateOf = async (id: string) =>
  (
    await (
      await fetch(`${backend.url}/functions/v1/integration-pair?action=status&connection_id=${id}`)
    ).json()
  ).status

async function connect() {
  const { pairing_code, connection_id } = await newCode()
  expect((await site.claim(pairing_code)).status).toBe(200)
  return connection_id as string
}

it('connects a site by a code that is good once, for half an hour, and cannot be guessed', async () => {
  const owner = await clientFor(backend, (await newTenant(backend)).people.customer_admin)
  // Neither the administrator of a customer nor somebody who is not signed in may ask for a code.
  for (const client of [owner, await clientFor(backend)]) {
    expect(await call(client, 'integration-pair', { action: 'initiate' })).toEqual({ status: 403 })
  }
  // Three codes are open at once: asking for another does not end those before it. One is claimed,
  // one runs out, and one replaces the first connection.
  const [first, late, next] = [await newCode(), await newCode(), await newCode()]
  expect(await query('select from integration_connections where is_active')).toEqual([])
  expect(await stateOf(first.connection_id)).toBe('waiting')

  // Typed in small letters and in groups of four, such as "abcd efgh jkmn ", the code must still
  // be accepted.
  expect((await site.claim(first.pairing_code.toLowerCase().replace(/(....)/g, '$1 '))).status).toBe(200)
  expect(await stateOf(first.connection_id)).toBe('paired')
  expect((await site.claim(first.pairing_code)).status).toBe(403)

  // Moves the end of the code into the past instead of waiting half an hour.
  await query(
    `update internal.partner_keys set code_expires_at = now() - interval '1 second' where connection_id = $1`,
    late.connection_id,
  )
  expect((await site.claim(late.pairing_code)).status).toBe(403)
  expect(await stateOf(late.connection_id)).toBe('expired')

  // The site knows its last key only, so that connection is the one in force.
  expect((await site.claim(next.pairing_code)).status).toBe(200)
  expect(await stateOf(first.connection_id)).toBe('disconnected')

  // Four claims went before: two good ones, one repeated and one expired. These six make ten, the
  // most that is allowed, so the eleventh is refused with 429 although its code is fresh.
  for (let guess = 0; guess < 6; guess++) expect((await site.claim('AAAABBBBCCCC')).status).toBe(403)
  expect((await site.claim((await newCode()).pairing_code)).status).toBe(429)
})

it('keeps events until the site can have them, and tries again while it is away', async () => {
  const { id: tenantId } = await newTenant(backend)
  await backend.context.db.transaction((sql) =>
    noteForPartner(sql, 'trial_started', { tenantId, payload: { company_name: 'Padstal' } }),
  )
  const state = async () => (await query('select status, attempts from integration_events'))[0]
  const faults = () => query('select status, retry_count from integration_failures')
  // With no connection there is nowhere to send to, and the round must not use up an attempt.
  await work()
  expect(await state()).toEqual({ status: 'pending', attempts: 0 })

  await connect()
  site.isAway = true
  // Two rounds follow each other, yet one attempt is counted: after a failure the event is not due
  // again at once.
  await work()
  await work()
  expect(await state()).toEqual({ status: 'failed', attempts: 1 })
  const [{ id } = {}] = await query('select id from integration_events')
  const retry = () => call(operator, 'tqonline-inbound', { action: 'retry_event', event_id: id })
  // A retry by hand does not wait until the event is due. It is the second attempt, and it raises
  // the count on the fault that is already open.
  expect(await retry()).toMatchObject({ success: false })
  expect(await faults()).toEqual([{ status: 'open', retry_count: 1 }])

  site.isAway = false
  // Makes the event due now. The delivery that follows is the third attempt, after one failed
  // round and one failed retry by hand.
  await query('update integration_events set next_try_at = now()')
  await work()
  expect(await state()).toEqual({ status: 'delivered', attempts: 3 })
  expect(await faults()).toEqual([{ status: 'resolved', retry_count: 1 }])
  expect(site.received).toMatchObject([{ id, event_type: 'trial_started', entity_id: tenantId }])
  expect(await query('select tillora_id, tqonline_id from integration_entity_links')).toEqual([
    { tillora_id: tenantId, tqonline_id: `company-${tenantId.slice(0, 8)}` },
  ])
  // A delivered event is no longer found for a retry, so the operator gets a refusal and the site
  // does not get it twice.
  expect(await retry()).toMatchObject({ ok: false })
})

it('names nobody to the site before he has proved that the address is his', async () => {
  await connect()
  const { id: tenantId } = await newTenant(backend)
  // A sign-up whose confirmed_at is still empty: the event for this tenant has to wait, although
  // the site is connected.
  await query(
    `insert into internal.sign_ups (user_id, customer_id, email, digest, expires_at)
     values ($1, $2, 'naledi@padstal.example', $3, now())`,
    randomUUID(),
    tenantId,
    randomUUID(),
  )
  await backend.context.db.transaction((sql) =>
    noteForPartner(sql, 'lead_sync_trial_signup', { tenantId, payload: { email: 'naledi@padstal.example' } }),
  )
  await work()
  expect(site.received).toEqual([])
  // Confirming the address is the one thing that changes between the two rounds, so it alone
  // releases the event.
  await query('update internal.sign_ups set confirmed_at = now()')
  await work()
  expect(site.received).toHaveLength(1)
})

it('writes down what the site tells, once, and only while it is connected', async () => {
  const deal = { event_id: 'deal-7', event_type: 'deal_won', payload: { company_name: 'Padstal' } }
  // No code has been claimed yet, so the site has no key that the backend knows.
  expect(await site.tell(deal)).toBe(401)
  const id = await connect()
  expect(await site.tell(deal)).toBe(200)
  expect(await site.tell(deal)).toBe(200)
  // The site may not tell this type, which goes the other way. The event is refused and leaves no
  // row, as the single one below shows.
  expect(await site.tell({ ...deal, event_id: 'deal-8', event_type: 'trial_started' })).toBe(400)
  expect(await query('select direction, event_type, status, payload from integration_events')).toEqual([
    { direction: 'inbound', event_type: 'deal_won', status: 'delivered', payload: deal.payload },
  ])
  // The key itself stays as it was; switching the connection off is enough to have it refused.
  await operator.from('integration_connections').update({ is_active: false }).eq('id', id).throwOnError()
  expect(await site.tell({ ...deal, event_id: 'deal-9' })).toBe(401)
})
