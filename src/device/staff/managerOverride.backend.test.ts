/*
 * Runs decideOnPin and the roster sync against a test backend that is started once for all tests.
 * Each test begins with empty storage, a line and a till signed in anew. The tests usually sync
 * the roster first and then change rights, cut the line or swap the client, which shows whether
 * the backend or the list on the device has decided.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, type Person, startTestBackend, type Tenant } from '../../../backend/testing'
import { decideOnPin } from './managerOverride'
import { type ApprovablePermission, GUARDED_PERMISSIONS } from './managerRights'
import { findOfflineWaiterByCode, readOfflineRoster } from './offlineRoster'
import { syncOfflineWaiterRoster } from './syncRoster'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  tenant = await signedInTill(backend)
})

/**
 * The type lets a person's code be null, so null is accepted here and passed on as it is.
 */
const decide = (pin: string | null) =>
  decideOnPin({ pin: pin!, branchId: tenant.branchId, permission: 'exit_pos' })
const sql = (text: string, params: unknown[]) => backend.context.db.query(text, params)

it('knows the managers of the branch online, and the same ones offline', async () => {
  const { branch_manager, cashier } = tenant.people
  expect(await syncOfflineWaiterRoster(tenant.branchId, tenant.id)).toBe(5)
  // The line is cut in the second round, when the roster has to give the same answers from what
  // was synced above.
  for (const onLine of [true, false]) {
    device.onLine = onLine
    expect(await decide(branch_manager.waiterCode)).toMatchObject({
      ok: true,
      offline: !onLine,
      approver: { userId: branch_manager.id, fullName: branch_manager.fullName, level: 'Branch Manager' },
    })
    expect(await decide(cashier.waiterCode)).toMatchObject({ ok: false })
  }
})

it('takes the PIN of who holds a right for that right alone, online and offline', async () => {
  const { cashier, branch_manager, waiter } = tenant.people
  const grant = (id: string, permission: string) =>
    sql('insert into user_permissions (user_id, permission) values ($1, $2)', [id, permission])
  // The grants have to come before the sync, or the roster would lack them in the offline round.
  await grant(cashier.id, 'open_drawer_anytime')
  for (const permission of GUARDED_PERMISSIONS) await grant(waiter.id, permission)
  await syncOfflineWaiterRoster(tenant.branchId, tenant.id)
  const { waiters } = await readOfflineRoster(tenant.branchId)
  const rights = waiters.find(({ id }) => id === waiter.id)!.manager_permissions
  // Sorted on both sides, because the order of the rights carries no meaning.
  expect(rights.toSorted()).toEqual(GUARDED_PERMISSIONS.toSorted())

  for (const onLine of [true, false]) {
    device.onLine = onLine
    const allowed = async (person: Person, asked: ApprovablePermission[]) => {
      const pin = person.waiterCode!
      // All three are asked at once. Offline a try is counted before the roster is read, so they
      // stand as three tries until one passes and clears them.
      const decisions = asked.map((permission) => decideOnPin({ pin, branchId: tenant.branchId, permission }))
      return (await Promise.all(decisions)).map(({ ok }) => ok)
    }
    const asked = ['void_transactions', 'manage_day_end', 'open_drawer_anytime'] as const
    // The cashier passes for the one right granted above. The manager was granted nothing here and
    // passes for all three by role.
    expect(await allowed(cashier, [...asked])).toEqual([false, false, true])
    expect(await allowed(branch_manager, [...asked])).toEqual([true, true, true])
  }
})

it('never overrules a refusal of the backend with the list on the device', async () => {
  const { id, waiterCode } = tenant.people.branch_manager
  await syncOfflineWaiterRoster(tenant.branchId, tenant.id)
  // Changed after the sync, so the device's list still names a manager. Falling back to it would
  // approve the PIN.
  await sql(`update user_roles set role = 'cashier' where user_id = $1`, [id])
  expect(await decide(waiterCode)).toMatchObject({ ok: false })
  // Now the till itself is refused, and that too must stand against the list.
  await sql('update terminal_trusted_devices set revoked_at = now() where branch_id = $1', [tenant.branchId])
  expect(await decide(waiterCode)).toMatchObject({ ok: false })
})

it('asks the list on the device when nobody answers, or a server in trouble does', async () => {
  const { waiterCode } = tenant.people.branch_manager
  await syncOfflineWaiterRoster(tenant.branchId, tenant.id)
  const { functions } = till.client as { functions: { invoke: unknown } }
  // Either failure has to end as NETWORK in verifyManagerOverride, the one code after which
  // decideOnPin goes on to the roster.
  for (const context of [new TypeError('Failed to fetch'), new Response('', { status: 502 })]) {
    till.client = { functions: { ...functions, invoke: async () => ({ data: null, error: { context } }) } }
    expect(await decide(waiterCode)).toMatchObject({ ok: true, offline: true })
  }
})

it('gives no more guesses to whoever pulls the cable out', async () => {
  const { waiterCode } = tenant.people.branch_manager
  await syncOfflineWaiterRoster(tenant.branchId, tenant.id)
  // The guesses 0000 to 0004 are made online, yet they use up the tries on the device as well. The
  // right PIN offline is then refused by the lock, before the roster is looked at.
  for (let guess = 0; guess < 5; guess++) expect(await decide(`000${guess}`)).toMatchObject({ ok: false })
  device.onLine = false
  expect(await decide(waiterCode)).toMatchObject({ ok: false, error: expect.stringContaining('locked') })
})

it("builds the roster from what a manager may read, and never from a cashier's view of it", async () => {
  const { branchId, id, people } = tenant
  // With the device's trust gone, the first sync has to fail instead of passing for a roster.
  localStorage.removeItem('terminal_device_trust')
  await expect(syncOfflineWaiterRoster(branchId, id)).rejects.toThrow()
  till.client = await clientFor(backend, people.branch_manager)
  await syncOfflineWaiterRoster(branchId, id)
  till.client = await clientFor(backend, people.cashier)
  await syncOfflineWaiterRoster(branchId, id)
  // The cashier's sync did not throw, but the five people from the manager's sync are still there.
  expect((await readOfflineRoster(branchId)).waiters).toHaveLength(5)
  expect(await findOfflineWaiterByCode(branchId, people.waiter.waiterCode!)).toMatchObject({
    id: people.waiter.id,
    roles: ['waiter'],
  })
})
