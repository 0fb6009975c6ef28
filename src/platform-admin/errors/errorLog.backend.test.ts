import { afterAll, expect, it, vi } from 'vitest'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import { deleteDemoRequests } from './deleteDemoRequests'
import { deleteErrors, demoRequests, errorsOf, resolveError } from './errorLog'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const operator = await newPerson(backend, 'global_admin')
core.backendClient = await clientFor(backend, operator)
afterAll(() => backend.close())

it('lists errors by who met them, and says when none could be deleted', async () => {
  const met = (error_type: string, user_email: string | null) =>
    insert(db, 'error_logs', { error_type, error_message: error_type, user_email })
  const crash = await met('REACT_CRASH', 'a@b.test')
  await met('SYNC', null)
  await met('DEMO_SEED_FAILED', 'a@b.test')
  await met('DEMO_RESET_FAILED', null)
  const types = async (list: keyof typeof errorsOf) =>
    (await errorsOf[list]().order('error_type').throwOnError()).data.map(({ error_type }) => error_type)
  expect(await types('all')).toHaveLength(4)
  expect(await types('demo')).toEqual(['DEMO_RESET_FAILED', 'DEMO_SEED_FAILED'])
  expect(await types('user')).toEqual(['REACT_CRASH'])
  expect(await types('system')).toEqual(['SYNC'])

  expect(await resolveError(crash)).toMatchObject({
    is_resolved: true,
    resolved_by: operator.id,
    notes: null,
  })
  expect(await deleteErrors([crash])).toBe(1)
  await expect(deleteErrors([crash])).rejects.toThrow('No matching error logs were deleted.')
})

it('deletes the demo companies that may go, and never the client for whom one was made', async () => {
  const company = (name: string, more: object) =>
    insert(db, 'customers', { name, code: name.toUpperCase(), contact_email: `${name}@x.test`, ...more })
  const demo = await company('Demo', { is_demo: true })
  const client = await company('Client', { demo_tenant_id: demo })
  const armoury = await company('Armoury', { is_demo: true })
  await insert(db, 'fc_cfr_returns', {
    tenant_id: armoury,
    branch_id: await insert(db, 'branches', { customer_id: armoury, name: 'Vault', code: 'VAULT' }),
    return_type: 'saps_350a',
    period_start: '2026-01-05',
    period_end: '2026-01-11',
  })
  // The newest first: the seeded ones come after them.
  const requests = (await demoRequests.queryFn()).slice(0, 3)
  expect(requests.map(({ name, stores }) => [name, stores])).toEqual([
    ['Armoury', 1],
    ['Client', 0],
    ['Demo', 0],
  ])
  await expect(deleteDemoRequests(requests, () => {})).rejects.toThrow(
    'Armoury: This company has a firearms register',
  )
  const { rows } = await db.query(
    'select id, demo_tenant_id from customers where id = any ($1) order by name',
    [[armoury, client, demo]],
  )
  expect(rows).toEqual([
    { id: armoury, demo_tenant_id: null },
    { id: client, demo_tenant_id: null },
  ])
})
