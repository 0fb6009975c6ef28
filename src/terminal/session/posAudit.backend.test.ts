import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { newDevice, signInTerminal } from '@/testing/device'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, newTenant, startTestBackend, trustDevice } from '../../../backend/testing'
import { posAudit, syncWaitingAudits, waitingAudits } from './posAudit'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
newDevice()
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

// Most tills run without a back-office user: an override that is written down only with one is never written down.
it('writes an override down, whether or not somebody is signed in to the back office, and without a line', async () => {
  const tenant = await newTenant(backend)
  const { cashier, branch_manager: manager } = tenant.people
  signInTerminal(await trustDevice(backend, tenant))
  localStorage.setItem(`tillora.lastStaff.${tenant.branchId}`, JSON.stringify({ id: cashier.id }))
  const request = fetch
  for (const [person, isAnswered] of [
    [undefined, true],
    [cashier, true],
    [undefined, false],
  ] as const) {
    till.client = await clientFor(backend, person)
    if (!isAnswered) {
      vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
        await request(...call)
        throw new TypeError('Failed to fetch')
      })
    }
    await posAudit({
      actionType: 'till_opened',
      customerId: tenant.id,
      branchId: tenant.branchId,
      terminalId: tenant.terminalId,
      override: { method: 'manager_pin', authorizedById: manager.id, level: 'Branch Manager' },
      extra: { reason: 'change' },
    })
  }
  expect(waitingAudits()).toHaveLength(1)
  vi.stubGlobal('fetch', request)
  expect(await syncWaitingAudits()).toEqual({ synced: 1, failed: 0 })
  expect(waitingAudits()).toEqual([])
  const { rows } = await backend.context.db.query(
    `select user_id, branch_id, new_data from audit_logs where customer_id = $1 and action_type = 'till_opened'`,
    [tenant.id],
  )
  const row = {
    user_id: cashier.id,
    branch_id: tenant.branchId,
    new_data: expect.objectContaining({
      terminal_id: tenant.terminalId,
      authorized_by_id: manager.id,
      reason: 'change',
    }),
  }
  expect(rows).toEqual([row, row, row])
})
