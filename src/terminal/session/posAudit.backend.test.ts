/*
 * Sends audit entries through `posAudit` to a started backend and reads the resulting rows back
 * from its database. `till.client` decides who is signed in to the back office, and a stubbed
 * `fetch` plays the broken line. Both tests share one backend but have a tenant each, and their
 * queries are limited to it.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { decideOnPin } from '@/device/staff/managerOverride'
import { newDevice, signInTerminal } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, newTenant, startTestBackend, trustDevice } from '../../../backend/testing'
import { allowedBy, posAudit, syncWaitingAudits, waitingAudits } from './posAudit'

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
  // Two of the three rounds have no back-office session, and `posAudit` then takes the last member
  // of staff at this branch. Without this entry their rows could not name the cashier.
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
        // The request does reach the backend, and only its answer is lost. `send` takes the error
        // for a missing connection and leaves the entry waiting, although its row has been
        // written.
        await request(...call)
        throw new TypeError('Failed to fetch')
      })
    }
    await posAudit({
      actionType: 'till_opened',
      tenantId: tenant.id,
      branchId: tenant.branchId,
      terminalId: tenant.terminalId,
      override: { method: 'manager_pin', authorizedById: manager.id, level: 'Branch Manager' },
      extra: { reason: 'change' },
    })
  }
  // The first two entries were forgotten once they were answered, so only the third waits.
  expect(await waitingAudits()).toHaveLength(1)
  vi.stubGlobal('fetch', request)
  // This sends the third entry again under the same id. The backend must know it by that id: three
  // entries in four sendings leave three rows below, not four.
  expect(await syncWaitingAudits()).toEqual({ synced: 1, failed: 0 })
  expect(await waitingAudits()).toEqual([])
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
      // Nobody has checked his PIN but the device.
      manager_confirmed: false,
      reason: 'change',
    }),
  }
  expect(rows).toEqual([row, row, row])
})

it('says whose word the backend had, for what he was asked and once', async () => {
  const tenant = await newTenant(backend)
  const { branch_manager: manager, waiter } = tenant.people
  await signedInTill(backend, tenant)
  const decision = await decideOnPin({ pin: manager.waiterCode!, permission: 'open_drawer_anytime' })
  if (!decision.ok) throw new Error(decision.error)
  const { approver } = decision
  const override = allowedBy(approver, 'open_drawer_anytime')
  // The order counts. The approval serves only once, so both false claims come before the true
  // one; after it they would fail merely because it was used up. The last claim repeats the true
  // one to show just that.
  for (const [actionType, claimed] of [
    ['for another right', allowedBy(approver, 'void_transactions')],
    ['for another person', { ...override, authorizedById: waiter.id }],
    ['opened', override],
    ['opened again', override],
  ] as const) {
    await posAudit({ actionType, branchId: tenant.branchId, override: claimed })
  }
  const { rows } = await backend.context.db.query(
    `select action_type from audit_logs
     where customer_id = $1 and new_data @> jsonb_build_object('manager_confirmed', true, 'authorized_by_id', $2::text)`,
    [tenant.id, manager.id],
  )
  // All four calls pass without an error, since `posAudit` does not throw over a claim that is not
  // confirmed. Only the confirmed mark tells them apart.
  expect(rows).toEqual([{ action_type: 'opened' }])
  // Whoever looks through what managers have allowed finds it beside refunds and voids.
  const overrides = await backend.context.db.query(
    `select entity from manager_overrides where customer_id = $1 and status = 'approved'`,
    [tenant.id],
  )
  expect(overrides.rows).toEqual([{ entity: 'Opened' }])
})
