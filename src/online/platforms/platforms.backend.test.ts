import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { readPlatformOrders } from '../orders/platformOrders'
import { addPlatform, linkStore, platformsOf, storesOf } from './deliveryPlatforms'
import { PLATFORMS } from './platformNames'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)
vi.mock('@/core/backendAddress', () => ({ BACKEND_URL: '' }))

const backend = await startTestBackend()
afterAll(() => backend.close())

it('shows a store that was linked, and refuses one that belongs to another company', async () => {
  core.backendClient = await clientFor(backend, await newPerson(backend, 'super_admin'))
  const [ours, theirs] = [await newTenant(backend), await newTenant(backend)]
  for (const { id } of [ours, theirs]) {
    expect((await addPlatform(id, PLATFORMS[0])).made).toMatch(/^\w{64}$/)
  }
  const [platform] = await platformsOf(ours.id).queryFn()
  await linkStore(platform!, ours.branchId, ' abc ')
  const stores = await storesOf(ours.id).queryFn()
  expect(stores).toMatchObject([{ platform_store_id: 'abc', branches: { name: expect.any(String) } }])
  const [other] = await platformsOf(theirs.id).queryFn()
  await expect(linkStore(other!, theirs.branchId, 'abc')).rejects.toThrow('linked already')
})

it('lists the orders of the place that is open, also for who sees all companies', async () => {
  core.backendClient = await clientFor(backend, await newPerson(backend, 'super_admin'))
  const [ours, theirs] = [await newTenant(backend), await newTenant(backend)]
  await backend.context.db.query(
    `insert into platform_orders (branch_id, platform, platform_order_id, status)
     select branch_id::uuid, 'mr_d', status, status
     from unnest($1::text[]) branch_id, unnest('{received, ready, picked_up, denied}'::text[]) status`,
    [[ours.branchId, theirs.branchId]],
  )
  const statuses = async (...request: Parameters<typeof readPlatformOrders>) =>
    (await readPlatformOrders(...request)).map(({ status }) => status).sort()
  expect(await statuses({ tenantId: ours.id }, 'all')).toEqual(['denied', 'picked_up', 'ready', 'received'])
  expect(await statuses({ tenantId: ours.id, branchId: ours.branchId }, 'active')).toEqual([
    'ready',
    'received',
  ])
  expect(await statuses({ branchId: theirs.branchId }, 'completed')).toEqual(['denied', 'picked_up'])
})
