import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { ownAccountOf, ownRecordOf } from './ownRecord'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('finds the job that somebody has now, and whether he leads anybody', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const { db } = backend.context
  const hire = (number: string, userId: string | null, more: { left?: string; reportsTo?: string } = {}) =>
    db
      .query<{ id: string }>(
        `insert into hr_employees (
          tenant_id, branch_id, user_id, employee_number, first_name, last_name, employment_status, is_active,
          date_engaged, date_terminated, reports_to_employee_id)
        values ($1, $2, $3, $4, 'Thandi', 'Botha', $5, $6, $7, $8, $9) returning id`,
        [
          ...[tenantId, branchId, userId, number, more.left ? 'terminated' : 'active', !more.left],
          ...[more.left ? '2024-01-01' : '2026-01-01', more.left ?? null, more.reportsTo ?? null],
        ],
      )
      .then(({ rows }) => rows[0]!.id)
  const { id: userId } = people.branch_manager
  const before = await hire('EMP-1', userId, { left: '2025-06-30' })
  const read = () => ownRecordOf(userId).queryFn()
  core.backendClient = await clientFor(backend, people.branch_manager)

  // Whoever has left still gets at his payslips.
  expect(await read()).toMatchObject({ id: before, leads: false })
  const now = await hire('EMP-2', userId)
  await hire('EMP-3', null, { reportsTo: now })
  expect(await read()).toMatchObject({ id: now, leads: true })

  const accounts = [
    ['62001234567', '2026-05-31'],
    ['62007654321', null],
  ]
  for (const [number, until] of accounts) {
    await db.query(
      `insert into hr_banking_details (tenant_id, employee_id, bank_name, account_holder, account_number, effective_to)
       values ($1, $2, 'absa', 'T Botha', $3, $4)`,
      [tenantId, now, number, until],
    )
  }
  expect((await ownAccountOf(now).queryFn())?.account_number_masked).toBe('*******4321')
})
