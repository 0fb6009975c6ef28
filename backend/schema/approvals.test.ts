/*
 * Tests how a decision on an approval request reaches the refund, void or store request that waits
 * for it. One person asks and another decides by inserting into approval_actions, and the database
 * then updates the request, the waiting row and the events. The helpers share the backend, tenant,
 * people and clients as variables, so a company must be opened before anyone signs in, and both
 * must happen before a request is made. A second block, run only with a server database, lets two
 * people decide at once.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startServerBackend,
  startTestBackend,
  type Tenant,
} from '../testing'

let backend: Backend
let tenant: Tenant
let asking: Person
let other: Person
let clients: [Client, Client]
afterAll(() => backend.close())

/**
 * Both people are admins of the same company, so a refusal to one of them comes from having asked,
 * not from a lesser role.
 */
async function openCompany() {
  tenant = await newTenant(backend)
  asking = tenant.people.customer_admin
  other = await newPerson(backend, 'customer_admin', { tenantId: tenant.id })
}
/**
 * Kept apart from openCompany because one test depends on the second person never having signed
 * in.
 */
async function signBothIn() {
  clients = [await clientFor(backend, asking), await clientFor(backend, other)]
}

const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** Asks, with a refund or a void that waits for the answer. */
async function request(kind: 'refund' | 'void' | 'price_exception', entity: string | null = 'thing') {
  const { data, error } = await clients[0]
    .from('approval_requests')
    .insert({
      tenant_id: tenant.id,
      store_id: tenant.branchId,
      request_type: kind,
      entity_type: kind,
      entity_id: entity,
      requested_by: asking.id,
      payload: { amount: 500 },
    })
    .select('id')
    .single()
  if (error) throw error
  // Each request gets both a pending refund and a pending void, whatever its kind, so a test can
  // see that the decision moves only the matching one.
  for (const table of ['refunds', 'voids']) {
    await rows(
      `insert into ${table} (tenant_id, branch_id, status, approval_request_id) values ($1, $2, 'pending', $3)`,
      tenant.id,
      tenant.branchId,
      data.id,
    )
  }
  return data.id
}

/**
 * The number picks both the client and the person named in acted_by, so the two always agree.
 * Refusals come back as text instead of being thrown.
 */
const decide = async (by: 0 | 1, requestId: string, action: string) => {
  const acted_by = [asking, other][by]!.id
  const { error } = await clients[by]
    .from('approval_actions')
    .insert({ request_id: requestId, action, acted_by })
  return error?.message ?? 'done'
}

/**
 * Collects everything a decision may touch in one row. The id is compared as text for events,
 * unlike the other tables, where it is a uuid.
 */
const outcomeOf = async (id: string) =>
  (
    await rows<Record<string, unknown>>(
      `select status,
         (select status from refunds where approval_request_id = $1::uuid) as refund,
         (select status from voids where approval_request_id = $1::uuid) as void,
         (select count(*)::int from approval_actions where request_id = $1::uuid) as actions,
         array(select event_type from events where entity_id = $1::text) as events
       from approval_requests where id = $1::uuid`,
      id,
    )
  )[0]!

describe('a request for approval', () => {
  beforeAll(async () => {
    backend = await startTestBackend()
  })
  beforeEach(openCompany)

  it('carries its decision to what waits for it, once, by somebody else', async () => {
    await signBothIn()
    // The columns are kind, entity, action, and the expected states of refund and void. An
    // approved refund becomes processed only if the request names an entity; without one it stays
    // pending. A rejection carries over without an entity, and a price exception moves neither
    // row.
    const cases = [
      ['refund', 'thing', 'approved', 'processed', 'pending'],
      ['refund', null, 'approved', 'pending', 'pending'],
      ['refund', null, 'rejected', 'rejected', 'pending'],
      ['void', 'thing', 'approved', 'pending', 'approved'],
      ['void', null, 'rejected', 'pending', 'rejected'],
      ['price_exception', 'thing', 'approved', 'pending', 'pending'],
    ] as const
    for (const [kind, entity, action, refund, voided] of cases) {
      const id = await request(kind, entity)
      expect(await decide(0, id, action)).toContain('your own request')
      expect(await decide(1, id, action)).toBe('done')
      expect(await decide(1, id, 'rejected')).toContain('decided already')
      // Three decisions were tried, but a single action and a single event may remain, so the
      // refused ones must leave no trace.
      expect(await outcomeOf(id), `${kind} ${action}`).toEqual({
        status: action,
        refund,
        void: voided,
        actions: 1,
        events: [`approval_${action}`],
      })
    }
  })

  it('is decided by whoever asked while nobody else has ever signed in', async () => {
    const client = await clientFor(backend, asking)
    // Both places hold the asker's client. The other admin exists but has not signed in, and that
    // is what allows deciding one's own request here.
    clients = [client, client]
    const id = await request('refund')
    expect(await decide(0, id, 'approved')).toBe('done')
  })

  it('is answered to the store that asked, and changed by nobody', async () => {
    await signBothIn()
    const [wish] = await rows<{ id: string }>(
      `insert into store_requests (tenant_id, store_id) values ($1, $2) returning id`,
      tenant.id,
      tenant.branchId,
    )
    const id = await request('price_exception', wish!.id)
    // The helper cannot make this type, so the request is pointed at the store request directly in
    // the database, which the clients below are not able to do.
    await rows(`update approval_requests set entity_type = 'store_request' where id = $1`, id)
    for (const change of [{ status: 'approved' }, { payload: { amount: 99_999 } }]) {
      const { data } = await clients[1].from('approval_requests').update(change).eq('id', id).select('id')
      // A refused update gives null data and a filtered one gives an empty list; both mean that
      // nothing was changed.
      expect(data ?? []).toEqual([])
    }
    expect(await decide(1, id, 'rejected')).toBe('done')
    expect(await rows('select status from store_requests where id = $1', wish!.id)).toEqual([
      { status: 'rejected' },
    ])
  })
})

describe.runIf(process.env.DATABASE_URL)('two who decide in the same moment', () => {
  // The first backend has to be closed here, because the variable is about to be overwritten and
  // afterAll closes only the last one.
  beforeAll(async () => {
    await backend.close()
    backend = await startServerBackend()
  })

  it('leave one decision', async () => {
    // Called by hand, since the beforeEach that opens a company belongs to the other block.
    await openCompany()
    const third = await newPerson(backend, 'customer_admin', { tenantId: tenant.id })
    await signBothIn()
    const thirdClient = await clientFor(backend, third)
    // Either person may win, so the race is run five times, each with a new request.
    for (let round = 0; round < 5; round++) {
      const id = await request('refund')
      const outcomes = await Promise.all([
        decide(1, id, 'approved'),
        thirdClient
          .from('approval_actions')
          .insert({ request_id: id, action: 'rejected', acted_by: third.id })
          .then(({ error }) => error?.message ?? 'done'),
      ])
      // Sorting makes the result independent of who won: capital letters sort before small ones,
      // so the refusal comes first.
      expect(outcomes.sort()).toEqual(['This request has been decided already.', 'done'])
      expect(await outcomeOf(id)).toMatchObject({ actions: 1, events: [expect.any(String)] })
    }
  })
})
