/*
 * Opens, sells in and closes shifts on the device, sends them to a started backend and compares
 * both sides. A shift lives in the same store as the queued sales, and a sale names it by the id
 * that the device gave it. `syncPendingSessions` therefore runs before `uploadQueuedSales`: it
 * notes the backend's id on the shift as `server_session_id`. Each test begins with a new shop, an
 * empty store and a till that is signed in.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, startTestBackend, type Tenant } from '../../../backend/testing'
import { randomFrom } from '../../../drills/random'
import { openShop, ringUp, type Shop } from '../../../drills/shop'
import { queueOfflineSale } from '../queue/offlineQueue'
import { uploadQueuedSales } from '../queue/uploadSales'
import { closeCachedOpenSession, createOfflineSession, findOpenLocalSession } from './offlineCashSessions'
import { readCachedOpenSession } from './rememberedSession'
import { syncPendingSessions } from './syncSessions'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let shop: Shop
let tenant: Tenant
const device = newDevice()
for (const method of ['warn', 'info', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  // The store outlasts a test. A shift left in it could be sent along with the next one and upset
  // the counts.
  await offlineStorage.clear(STORES.PENDING_SALES)
  shop = await openShop(backend)
  tenant = shop.tenant
  await signedInTill(backend, tenant)
})

/**
 * `more` is spread last, so a test can replace any of these values, as `{ userId: null }` does
 * with the cashier.
 */
const openShift = (openingBalance: number, more = {}) => {
  const { branchId, terminalId, people } = tenant
  return createOfflineSession({ branchId, terminalId, userId: people.cashier.id, openingBalance, ...more })
}

async function sellIn(sessionId: string) {
  const record = ringUp(shop, randomFrom(1))
  await queueOfflineSale({ ...record, sale: { ...record.sale, cash_session_id: sessionId } })
}

/**
 * Ordered by opening time, so that tests can compare the list by position. The casts to float and
 * int make the amounts and counts arrive as numbers.
 */
const sessionsOnline = async () =>
  (
    await backend.context.db.query<Record<string, unknown>>(
      `select id, status, opening_balance::float, closing_balance::float, opened_at, user_id, session_number,
         (select count(*)::int from sales where cash_session_id = cash_register_sessions.id) as sales
       from cash_register_sessions where terminal_id = $1 order by opened_at`,
      [tenant.terminalId],
    )
  ).rows

const queued = async (id: string) =>
  (await offlineStorage.get<Record<string, unknown>>(STORES.PENDING_SALES, id))!

it.each([
  ['the terminal itself', true, null],
  ['a manager on a device that was never registered', false, 'branch_manager'],
  ['a manager on a device that is no longer trusted', 'revoked', 'branch_manager'],
] as const)('becomes one session online, sent by %s', async (_, isTrusted, role) => {
  // 'revoked' counts as true here: that device keeps its own proof of trust, and only the
  // backend's record is withdrawn below.
  if (!isTrusted) localStorage.removeItem('terminal_device_trust')
  if (isTrusted === 'revoked') {
    await backend.context.db.query(
      'update terminal_trusted_devices set revoked_at = now() where terminal_id = $1',
      [tenant.terminalId],
    )
  }
  if (role) till.client = await clientFor(backend, tenant.people[role])
  const shift = await openShift(350)
  // The till asks again after a restart, and goes on with the shift that it has.
  expect(await openShift(999)).toMatchObject({ id: shift.id, opening_balance: 350 })

  expect(await syncPendingSessions()).toEqual({ synced: 1, failed: 0 })
  // An attempt whose answer was lost looks like this to the device.
  await offlineStorage.set(STORES.PENDING_SALES, shift)
  // The record put back is the one from before the first sending, without the backend's id. It is
  // sent again and counted as synced, yet must lead to the same session. The third run finds
  // nothing left to send.
  expect(await syncPendingSessions()).toEqual({ synced: 1, failed: 0 })
  expect(await syncPendingSessions()).toEqual({ synced: 0, failed: 0 })

  const [session, ...others] = await sessionsOnline()
  expect(others).toEqual([])
  expect(session).toMatchObject({
    status: 'open',
    opening_balance: 350,
    user_id: tenant.people.cashier.id,
    session_number: `S-${Date.parse(shift.opened_at)}`,
  })
  // The backend must keep the time at which the shift was opened on the device, not the time at
  // which it was sent.
  expect(new Date(session!.opened_at as string).toISOString()).toBe(shift.opened_at)
  expect(await queued(shift.id)).toMatchObject({ server_session_id: session!.id })
  // The till's remembered session has to move to the backend's id as well, not only the queued
  // record.
  expect(readCachedOpenSession(tenant.branchId, tenant.terminalId)).toMatchObject({ id: session!.id })
})

it('keeps the shifts of an outage apart, and the till in the last one', async () => {
  const { branchId, terminalId } = tenant
  // Its day end waits on the device too, and is sent after the sales.
  await backend.context.db.query(
    `insert into cash_register_sessions (branch_id, terminal_id, opening_balance, opened_at)
     values ($1, $2, 250, now() - interval '1 day')`,
    [branchId, terminalId],
  )
  const morning = await openShift(300)
  await sellIn(morning.id)
  await closeCachedOpenSession(branchId, terminalId, { closing_balance: 1200, expected_balance: 1210 })
  // Were the morning still found here, the next `openShift` would hand it back with its 300
  // instead of opening one with 500.
  expect(await findOpenLocalSession(branchId, terminalId)).toBeNull()
  const evening = await openShift(500)
  await sellIn(evening.id)
  await sellIn(evening.id)
  await syncPendingSessions()
  await uploadQueuedSales()
  // Yesterday's session is still open under the same terminal, and neither new shift may be merged
  // into it. The three sales fall as they were rung up: none, one and two.
  expect(await sessionsOnline()).toMatchObject([
    { status: 'open', opening_balance: 250, sales: 0 },
    { status: 'closed', opening_balance: 300, closing_balance: 1200, sales: 1 },
    { status: 'open', opening_balance: 500, sales: 2 },
  ])
  const { server_session_id } = await queued(evening.id)
  expect((await queued(morning.id)).server_session_id).not.toBe(server_session_id)
  expect(readCachedOpenSession(branchId, terminalId)).toMatchObject({ id: server_session_id })

  // No id is passed, so the remembered session decides which shift is closed. That is the
  // evening's by now, and the morning must keep its 1200 rather than take the 800.
  await closeCachedOpenSession(branchId, terminalId, { closing_balance: 800 })
  expect(await queued(morning.id)).toMatchObject({ closing_balance: 1200 })
})

it('waits for a member of staff when nobody is named in it', async () => {
  const shift = await openShift(100, { userId: null })
  // The failure is counted on the shift, but the shift stays queued, so the later run can still
  // send it.
  expect(await syncPendingSessions()).toEqual({ synced: 0, failed: 1 })
  expect(await queued(shift.id)).toMatchObject({
    attempts: 1,
    last_error: 'Staff PIN required before syncing opening shift',
  })
  const { id } = tenant.people.waiter
  localStorage.setItem(`tillora.lastStaff.${tenant.branchId}`, JSON.stringify({ id }))
  // Nothing in the shift was changed in between. The missing name is looked up when it is sent,
  // and the session online goes to the waiter.
  expect(await syncPendingSessions()).toEqual({ synced: 1, failed: 0 })
  expect(await sessionsOnline()).toMatchObject([{ user_id: id }])
})

it.each([
  ['the terminal itself', null],
  ['a manager on a device that was never registered', 'branch_manager'],
] as const)('does not hold its sales back when the backend never takes it, sent by %s', async (_, role) => {
  if (role) {
    localStorage.removeItem('terminal_device_trust')
    till.client = await clientFor(backend, tenant.people[role])
  }
  const shift = await openShift(100, { userId: 'a name from an old release' })
  await sellIn(shift.id)
  expect(await syncPendingSessions()).toEqual({ synced: 0, failed: 1 })
  // Neither synced nor failed: the sale is held back while its shift still has a chance, and that
  // does not count against it.
  expect(await uploadQueuedSales()).toMatchObject({ synced: 0, failed: 0 })
  // With the run above this makes five failed attempts. After them the sale goes up although its
  // shift never did.
  for (let run = 0; run < 4; run++) await syncPendingSessions()
  expect(await uploadQueuedSales()).toMatchObject({ synced: 1, failed: 0 })
})

it('begins a new shift when the last one was forgotten more than a week ago', async () => {
  const old = await openShift(100)
  const longAgo = new Date(Date.now() - 8 * 24 * 3_600_000).toISOString()
  // Stored under the same id, so this ages the shift by eight days instead of adding a second one.
  await offlineStorage.set(STORES.PENDING_SALES, { ...old, opened_at: longAgo, created_at: longAgo })
  // Takes away the remembered session too, so that the old shift could only be found in the store,
  // where its age rules it out. In the first test a fresh shift is handed back instead.
  localStorage.clear()
  expect((await openShift(200)).id).not.toBe(old.id)
})
