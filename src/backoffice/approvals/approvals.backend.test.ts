import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { till as page } from '@/testing/tillClient'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { actOnApprovalRequest, createApprovalRequest, type NewRequest } from './approvals'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
})
afterAll(() => backend.close())

const request = (): NewRequest => ({
  tenantId: tenant.id,
  storeId: tenant.branchId,
  requestType: 'price_exception',
  entityType: 'store_request',
  payload: { description: 'Cheaper pies' },
})
const events = async () =>
  (
    await backend.context.db.query(
      `select event_type, entity_id, payload, actor_user_id from events where tenant_id = $1 order by created_at`,
      [tenant.id],
    )
  ).rows

it('tells the story of a request by its events, and none of one that was not stored', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  page.client = await clientFor(backend, tenant.people.cashier)
  expect(await createApprovalRequest(request())).toBeNull()
  expect(await events()).toEqual([])

  const { customer_admin: owner } = tenant.people
  const partner = await newPerson(backend, 'customer_admin', { tenantId: tenant.id })
  page.client = await clientFor(backend, owner)
  const id = await createApprovalRequest(request())
  page.client = await clientFor(backend, partner)
  await actOnApprovalRequest(id!, 'rejected', ' ')
  await expect(actOnApprovalRequest(id!, 'approved')).rejects.toMatchObject({
    message: 'This request has been decided already.',
  })
  const type = { request_type: 'price_exception' }
  expect(await events()).toEqual([
    {
      event_type: 'approval_requested',
      entity_id: id,
      payload: { ...type, description: 'Cheaper pies' },
      actor_user_id: owner.id,
    },
    { event_type: 'approval_rejected', entity_id: id, payload: type, actor_user_id: partner.id },
  ])
})
