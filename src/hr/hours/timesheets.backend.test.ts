import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { saveHours, timesheetsOf } from './timesheets'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

const WEEK = { from: '2027-01-11', to: '2027-01-17' }

it('corrects the hours of a day, and leaves them on the Sunday on which they lay', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  core.backendClient = await clientFor(backend, people.branch_manager)
  const { db } = backend.context
  const { rows } = await db.query<{ id: string }>(
    `insert into hr_employees (tenant_id, branch_id, employee_number, first_name, last_name)
     values ($1, $2, 'E1', 'Thandi', 'Botha') returning id`,
    [tenantId, branchId],
  )
  const employee_id = rows[0]!.id
  const save = saveHours(tenantId)
  const type = (work_date: string, worked_hours: number, id: string = crypto.randomUUID(), isNew = true) => {
    const values = { employee_id, work_date, worked_hours }
    return save({ id, isNew, values, changes: isNew ? values : { worked_hours }, seen: {} })
  }
  const read = async () => {
    const found = await timesheetsOf(tenantId, branchId, WEEK).queryFn()
    return found.map((row) => [row.work_date, row.worked_hours, row.overtime_hours, row.sunday_hours])
  }

  for (const day of ['11', '12', '13', '14', '15']) await type(`2027-01-${day}`, 11)
  expect((await read())[0]).toEqual(['2027-01-15', 11, 10, 0])
  // Typed once more, the same day is corrected; its overtime no longer fits into it.
  await type('2027-01-15', 3)
  // The clock knows of a night that began on the Saturday and lay on the Sunday for the most part.
  const night = crypto.randomUUID()
  await db.query(
    `insert into hr_timesheets (id, tenant_id, employee_id, work_date, worked_hours, sunday_hours, source, status)
     values ($1, $2, $3, '2027-01-16', 12.5, 12.5, 'clock', 'review')`,
    [night, tenantId, employee_id],
  )
  await type('2027-01-16', 8, night, false)
  expect((await read()).slice(0, 3)).toEqual([
    ['2027-01-16', 8, 0, 8],
    ['2027-01-15', 3, 2, 0],
    ['2027-01-14', 11, 0, 0],
  ])
})
