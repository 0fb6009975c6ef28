import { afterAll, expect, it, vi } from 'vitest'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import {
  breachesOf,
  closeBreach,
  decideRequest,
  logBreach,
  mayBecome,
  noteRegulatorTold,
  privacyConfig,
  privacyFigures,
  requestsOf,
  savePrivacyConfig,
} from './privacy'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const operator = await newPerson(backend, 'global_admin')
core.backendClient = await clientFor(backend, operator)
afterAll(() => backend.close())
await db.query('delete from dsar_requests')

const company = (name: string, more: object = {}) =>
  insert(db, 'customers', { name, code: name.toUpperCase(), contact_email: `${name}@x.test`, ...more })

const figures = (tenantId?: string) => privacyFigures(tenantId).queryFn()

const { all: seeded } = (await figures()).companies
const cafe = await company('Cafe')
const shop = await company('Shop')
await company('Demo', { is_demo: true })

it('lists what any company has to answer, and takes each request through its states once', async () => {
  const request = (tenant_id: string, requester_name: string, more: object) =>
    insert(db, 'dsar_requests', { tenant_id, requester_name, request_type: 'access', ...more })
  await request(cafe, 'Answered', { status: 'completed', due_date: '2026-12-01' })
  const id = await request(shop, 'Due tomorrow', { due_date: '2027-01-03T08:00:00Z' })
  await request(cafe, 'Due later', { status: 'in_progress', due_date: '2027-01-20' })
  const names = async (tenantId?: string) => {
    const { data } = await requestsOf(tenantId)()
    return data!.map(({ requester_name, company }) => [requester_name, company?.name]).sort()
  }
  expect(await names()).toEqual([
    ['Due later', 'Cafe'],
    ['Due tomorrow', 'Shop'],
  ])
  expect(await names(cafe)).toEqual([
    ['Answered', 'Cafe'],
    ['Due later', 'Cafe'],
  ])
  expect(await figures()).toMatchObject({
    requests: { open: 2, next_due: '2027-01-03T08:00:00+00:00' },
    companies: { all: seeded + 2, published: 0 },
  })
  expect(await figures(cafe)).toMatchObject({ requests: { open: 1 }, config: null })

  const started = await decideRequest({ request: { id, status: 'pending' }, status: 'in_progress' })
  expect(started.completed_at).toBeNull()
  // Another operator still sees it as new.
  await expect(decideRequest({ request: { id, status: 'pending' }, status: 'rejected' })).rejects.toThrow(
    'changed in the meantime',
  )
  const done = await decideRequest({ request: started, status: 'completed' })
  expect(done.completed_at).not.toBeNull()
  expect(['in_progress', 'rejected', 'completed'].filter((next) => mayBecome(done, next))).toEqual([])
})

it('notes a breach at the time that was picked, until it is reported and closed', async () => {
  const values = {
    breach_date: '2027-01-02T10:00',
    description: 'Laptop stolen',
    severity: 'high',
    data_subjects_affected: null,
    data_types_affected: ' names, , ID numbers ,',
  }
  const breach = { id: crypto.randomUUID(), values }
  const { id } = await logBreach(shop, operator.id)(breach)
  // The answer was lost, and the form sent again.
  await logBreach(shop, operator.id)(breach)
  const { data } = await breachesOf()()
  expect(data).toMatchObject([
    {
      company: { name: 'Shop' },
      breach_date: '2027-01-02T08:00:00+00:00',
      data_subjects_affected: 0,
      data_types_affected: ['names', 'ID numbers'],
      reported_by: operator.id,
      status: 'open',
    },
  ])
  expect((await figures()).breaches).toEqual({ open: 1, to_report: 1 })
  await noteRegulatorTold(id)
  expect((await figures()).breaches).toEqual({ open: 1, to_report: 0 })
  await closeBreach(id)
  expect((await figures()).breaches).toEqual({ open: 0, to_report: 0 })
  expect((await breachesOf(shop)()).data).toMatchObject([{ regulator_notified: true, status: 'closed' }])
})

it('overwrites no text that another operator has saved meanwhile', async () => {
  const read = () => privacyConfig(cafe).queryFn()
  const text = (privacy_policy_text: string) => ({
    id: crypto.randomUUID(),
    changes: { privacy_policy_text },
    seen: {},
  })
  const first = await savePrivacyConfig(cafe, null)(text('First'))
  await expect(savePrivacyConfig(cafe, null)(text('Begun at once'))).rejects.toThrow('Somebody else')
  await savePrivacyConfig(cafe, first)(text('Second'))
  await expect(savePrivacyConfig(cafe, first)(text('Third'))).rejects.toThrow('Somebody else')
  expect(await read()).toMatchObject({ privacy_policy_text: 'Second', is_published: false })
  expect((await figures(cafe)).config).toEqual({ is_published: false, has_text: true })
})
