import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { eventFamilyOf, type StreamedEvent, withNewEvent } from '@/backoffice/approvals/eventStream'
import { decide, readRequest } from '@/backoffice/approvals/inbox'
import { till as page } from '@/testing/tillClient'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../backend/testing'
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

it('tells who comes second by whom and how it was decided, and who heard no answer that it is done', async () => {
  const [first, second] = [
    await newPerson(backend, 'customer_admin', { tenantId: tenant.id }),
    tenant.people.customer_admin,
  ]
  page.client = await clientFor(backend, second)
  const id = (await createApprovalRequest(request()))!
  const open = { request: { id }, action: 'rejected', reason: 'Ask in March' } as const
  await expect(decide(open)).rejects.toMatchObject({ message: expect.stringContaining('your own request') })

  page.client = await clientFor(backend, first)
  await decide(open)
  await decide(open)
  page.client = await clientFor(backend, second)
  await expect(decide({ ...open, action: 'approved' })).rejects.toMatchObject({
    message: expect.stringMatching(/^Test customer admin rejected this request already, on /),
  })

  const storyFor = async (person: Person) => {
    page.client = await clientFor(backend, person)
    return (await readRequest(id))?.approval_actions
  }
  const story = [{ action: 'rejected', reason: 'Ask in March', profiles: { full_name: first.fullName } }]
  expect(await storyFor(tenant.people.branch_manager)).toMatchObject(story)
  const { id: branchId } = (
    await backend.context.db.query<{ id: string }>(
      `insert into branches (customer_id, name, code) values ($1, 'Next door', 'ND') returning id`,
      [tenant.id],
    )
  ).rows[0]!
  const neighbour = await newPerson(backend, 'branch_manager', { tenantId: tenant.id, branchId })
  expect(await storyFor(neighbour)).toBeUndefined()
  const { data } = await (page.client as Client).from('approval_actions').select('id')
  expect(data).toEqual([])
})

it('puts new events on top of the list that they belong to, once', () => {
  const event = (id: string, event_type: string) => ({ id, event_type, status: 'pending' }) as StreamedEvent
  const all = { family: '', status: '' }
  const full = Array.from({ length: 200 }, (_, n) => event(`${n}`, 'void_processed'))
  const approved = event('new', 'approval_approved')
  expect(withNewEvent(full, approved, all)).toEqual([approved, ...full.slice(0, -1)])
  for (const [wanted, given] of [
    [all, full[7]!],
    [{ family: 'Risk', status: '' }, approved],
    [{ family: '', status: 'processed' }, approved],
  ] as const) {
    expect(withNewEvent(full, given, wanted)).toBe(full)
  }
  expect(eventFamilyOf('something_new')).toBe('Other')
})
