import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { saveRow } from '../../core/writes'
import { ownBalancesOf } from './leaveBalances'
import {
  cancelLeave,
  decideLeave,
  leaveRequestsOf,
  ownRequestsOf,
  teamOf,
  teamRequestsOf,
} from './leaveRequests'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

const YEAR_MS = 365 * 86_400_000
const inAYear = new Date(Date.now() + YEAR_MS)
/** The Monday and the Friday of a week that is still to come. */
const weekday = (day: number) =>
  new Date(inAYear.getTime() + (day - inAYear.getUTCDay()) * 86_400_000).toISOString().slice(0, 10)

it('lets a leader decide once, and shows what is left', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  const { db } = backend.context
  const hire = async (number: string, user: string, leader: string | null = null) => {
    const { rows } = await db.query<{ id: string }>(
      `insert into hr_employees
         (tenant_id, branch_id, employee_number, first_name, last_name, user_id, reports_to_employee_id)
       values ($1, $2, $3, 'Thandi', $3, $4, $5) returning id`,
      [tenantId, branchId, number, user, leader],
    )
    return rows[0]!.id
  }
  const leader = await hire('E1', people.cashier.id)
  const waiter = await hire('E2', people.waiter.id, leader)
  const { rows: types } = await db.query<{ id: string }>(
    `insert into hr_leave_types (tenant_id, code, name) values ($1, 'ANNUAL', 'Annual leave') returning id`,
    [tenantId],
  )
  const leave_type_id = types[0]!.id
  await db.query(
    `insert into hr_leave_balances
       (tenant_id, employee_id, leave_type_id, cycle_start_date, cycle_end_date, accrued_days)
     select $1, $2, $3, start, start + 729, days
     from (values (current_date - 730, 20), (current_date, 15)) as cycle(start, days)`,
    [tenantId, waiter, leave_type_id],
  )
  const asWaiter = await clientFor(backend, people.waiter)
  const asLeader = await clientFor(backend, people.cashier)
  const ask = async () => {
    core.backendClient = asWaiter
    const values = {
      employee_id: waiter,
      leave_type_id,
      start_date: weekday(1),
      end_date: weekday(5),
      reason: '',
    }
    const id = crypto.randomUUID()
    await saveRow('hr_leave_requests', { tenant_id: tenantId, branch_id: branchId })({
      id,
      isNew: true,
      changes: values,
      seen: {},
    })
    return id
  }
  const left = async () => (await ownBalancesOf(waiter).queryFn()).map(({ balance_days }) => balance_days)

  const taken = await ask()
  const { rows: asked } = await db.query('select submitted_by from hr_leave_requests where id = $1', [taken])
  expect(asked).toEqual([{ submitted_by: people.waiter.id }])
  await expect(decideLeave({ id: taken, status: 'approved' })).rejects.toThrow('Somebody else decides')
  core.backendClient = asLeader
  expect(await teamOf(leader).queryFn()).toMatchObject([{ id: waiter, last_name: 'E2' }])
  expect(await teamRequestsOf(leader).queryFn()).toMatchObject([{ id: taken, total_days: 5 }])
  await decideLeave({ id: taken, status: 'approved' })
  await expect(decideLeave({ id: taken, status: 'rejected' })).rejects.toThrow('decided or cancelled')
  core.backendClient = asWaiter
  // The finished cycle has nothing to give any more.
  expect(await left()).toEqual([10])
  await cancelLeave('Cancelled by employee')(taken)
  expect(await left()).toEqual([15])

  const regretted = await ask()
  await cancelLeave('Cancelled by employee')(regretted)
  core.backendClient = asLeader
  await expect(decideLeave({ id: regretted, status: 'approved' })).rejects.toThrow('decided or cancelled')
  expect(await teamRequestsOf(leader).queryFn()).toEqual([])
  core.backendClient = asWaiter
  expect((await ownRequestsOf(waiter).queryFn()).map(({ status }) => status)).toEqual([
    'cancelled',
    'cancelled',
  ])

  core.backendClient = await clientFor(backend, people.customer_admin)
  expect((await leaveRequestsOf(tenantId, branchId)()).data).toHaveLength(2)
  expect((await leaveRequestsOf(tenantId, null)()).data).toEqual([])
})
