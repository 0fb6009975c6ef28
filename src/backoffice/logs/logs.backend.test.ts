import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { type AdminAction, countRiskyEvents, readDetails, securityEventsOf } from './logs'
import { faultsOf, probeTable, probeWrites } from './rlsDiagnostics'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('tells who voided a paid sale, to managers of the branch and to nobody else', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  await backend.context.db.query(
    `with sold as (
       insert into sales (branch_id, order_status, payment_status, total_amount)
       values ($1, 'completed', 'paid', 500) returning id)
     insert into voids (tenant_id, branch_id, sale_id, reason, voided_by)
     select $2, $1, id, 'Guest left', $3 from sold`,
    [branchId, tenantId, people.waiter.id],
  )
  const seenBy = async (person: keyof typeof people) => {
    core.backendClient = await clientFor(backend, people[person])
    const { data } = await securityEventsOf({ tenantId, branchId })()
    return { events: data, risky: await countRiskyEvents({ tenantId }) }
  }
  for (const manager of ['customer_admin', 'branch_manager'] as const) {
    expect(await seenBy(manager)).toMatchObject({
      events: [
        { action_words: 'Void After Payment', user_name: 'Test waiter', amount: 500, reason: 'Guest left' },
      ],
      risky: 1,
    })
  }
  expect(await seenBy('cashier')).toEqual({ events: [], risky: 0 })
})

it.each([
  ['{"name": "Thandi", "was": "cashier", "role": "waiter"}', 'Thandi', 'was: cashier; role: waiter'],
  ['{"given": ["a", "b"], "at": {"x": 1}}', '1b7d241d', 'given: a, b; at: {"x":1}'],
  ['"done"', '1b7d241d', '"done"'],
  [null, '1b7d241d', '—'],
])('reads the details %s', (details, target, changes) => {
  const action = { details, record_id: '1b7d241d-0000' } as AdminAction
  expect(readDetails(action)).toEqual({ target, changes })
})

it('finds rules that let foreign rows in, though a missing product stops the row itself', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const { id: userId } = people.branch_manager
  core.backendClient = await clientFor(backend, people.branch_manager)
  const probe = () => probeWrites({ tenantId, branchId, userId, isOperator: false })
  expect((await probe()).map(({ status }) => status)).toEqual(['pass', 'pass', 'pass', 'pass'])
  const stock = { table: 'branch_stock', scope: 'branch' } as const
  expect(await probeTable(stock)).toMatchObject({ status: 'ok', rlsEnabled: true })

  await backend.context.db.exec(
    'create policy try_out on branch_stock for insert to authenticated with check (true)',
  )
  expect((await probe())[0]).toMatchObject({ expected: 'deny', outcome: 'allow', status: 'fail' })
  expect(await probeTable(stock)).toMatchObject({
    status: 'fail',
    detail: 'The rules let you insert rows of anybody.',
  })
})

it('takes other branches for a fault only where a table belongs to one', () => {
  const found = { rls_enabled: true, other_branches: 3 }
  expect(faultsOf('tenant', found)).toBe('')
  expect(faultsOf('branch', found)).toBe('Rows of branches where you don’t work: 3.')
})
