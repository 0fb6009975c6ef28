import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { readStoreHealth } from './healthScores'
import { submitStoreRequest } from './storeRequests'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('asks head office for a store, or leaves nothing behind', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const client = await clientFor(backend, people.customer_admin)
  core.backendClient = client
  const values = {
    store_id: branchId,
    request_type: 'price_exception',
    product_name: '',
    description: 'Cheaper bread',
    reason: '',
  }
  const submit = () =>
    submitStoreRequest(tenantId)({ id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} })
  await submit()
  const { data: asked } = await client.from('approval_requests').select('entity_type, payload').throwOnError()
  expect(asked).toMatchObject([{ entity_type: 'store_request', payload: { description: 'Cheaper bread' } }])

  await backend.context.db.exec(
    'alter table approval_requests add constraint full_up check (false) not valid',
  )
  await expect(submit()).rejects.toThrow('could not be asked')
  const { data: requests } = await client.from('store_requests').select('id').throwOnError()
  expect(requests).toHaveLength(1)
})

it('shows each store with its newest score, those in need first', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  await backend.context.db.query(
    `with other as (insert into branches (customer_id, name, code) values ($1, 'Unscored', $3) returning id)
     insert into health_scores (tenant_id, store_id, calculated_at, overall_score)
     select $1, $2::uuid, now() - days * interval '1 day', 60 + days from unnest(array[0, 5]) as days, other`,
    [tenantId, branchId, `U${tenantId.slice(0, 6)}`],
  )
  core.backendClient = await clientFor(backend, people.customer_admin)
  const stores = await readStoreHealth(tenantId)
  expect(stores.map(({ score }) => score?.overall_score ?? null)).toEqual([null, 60])
})
