/*
 * Runs the device's own sync of shift closures and day ends against a started test backend, whose
 * tables the tests also read and change directly through SQL. A test closes shifts or days,
 * disturbs one side, such as by going offline or deleting rows, syncs, and then compares what the
 * backend stores with what the device still holds. The backend and the tenant are shared
 * variables: the hooks must have set them before a helper such as zRead or stored is called.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { getLatestClosure, mirrorClosureToCache } from '@/device/history/closureCache'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { isAnythingWaiting } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, startTestBackend, type Tenant } from '../../backend/testing'
import { forceRefreshClosures } from './refreshClosures'
import {
  forceRefreshShiftClosures,
  queueTerminalShiftClose,
  reconcileLocalShiftClosuresWithCloud,
  syncQueuedShiftClosures,
} from './syncShiftClosures'
import { listLocalShiftClosures } from './terminalShiftClosures'

// The synced code gets its client from this module, so a test can change who is calling by
// replacing till.client.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
// A busy machine may take longer than a cashier would wait.
vi.mock('@/shared/withTimeout', () => ({ withTimeout: (work: Promise<unknown>) => work }))
// Answers from navigator.onLine instead of the network, so a test alone decides whether the till
// is offline.
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))

let backend: Backend
let tenant: Tenant
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})
const TODAY = sastDateString()

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

// The order matters: localStorage also holds the terminal's trust, so it is cleared before
// signedInTill and not after. The closure store is emptied because leftovers of an earlier test
// would be listed or sent in the next.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await offlineStorage.clear(STORES.TERMINAL_SHIFT_CLOSURES)
  tenant = await signedInTill(backend)
})

const sql = async <Row>(text: string, params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Closes a shift of today on the tenant's terminal. The counted cash is the only thing that
 * varies, so the checks tell shifts apart by it.
 */
const zRead = (cash_counted: number) =>
  queueTerminalShiftClose({
    tenant_id: tenant.id,
    branch_id: tenant.branchId,
    terminal_id: tenant.terminalId,
    trading_date: TODAY,
    closed_by: tenant.people.cashier.id,
    cash_counted,
  })

const stored = () =>
  sql(
    `select shift_number, cash_counted::int, offline_sync_status from terminal_shift_closures
     where branch_id = $1 order by shift_number`,
    [tenant.branchId],
  )

describe.each([
  ['nobody signed in on a trusted terminal', null],
  ['a manager signed in on a device that is not trusted', 'branch_manager'],
] as const)('a Z-read, with %s', (_, role) => {
  // Runs after the outer hook, so the tenant is already there. Without a role the terminal's own
  // sign-in stays; with one, the trust is removed and the client becomes that person's.
  beforeEach(async () => {
    if (!role) return
    localStorage.removeItem('terminal_device_trust')
    till.client = await clientFor(backend, tenant.people[role])
  })

  it('arrives once, and each shift of a day for itself', async () => {
    device.onLine = false
    expect(await zRead(100)).toMatchObject({ status: 'pending_sync', shift_number: 1 })
    // The till must go on trying: without it the branch can't close its day.
    expect(await isAnythingWaiting()).toBe(true)
    device.onLine = true
    // Closing the second shift online also delivers the first, which was still waiting, so the
    // explicit sync that follows finds nothing to do and reports 0.
    expect(await zRead(200)).toMatchObject({ status: 'synced', shift_number: 2 })
    expect(await syncQueuedShiftClosures()).toEqual({ synced: 0, failed: 0 })
    // Both have arrived, but the first keeps the mark of having been closed offline.
    const both = [
      { shift_number: 1, cash_counted: 100, offline_sync_status: 'offline_committed' },
      { shift_number: 2, cash_counted: 200, offline_sync_status: 'synced' },
    ]
    expect(await stored()).toEqual(both)
    expect(await isAnythingWaiting()).toBe(false)

    // The answer was lost: to the device it looks as if nothing had arrived.
    const [first] = await listLocalShiftClosures()
    await offlineStorage.set(STORES.TERMINAL_SHIFT_CLOSURES, { ...first, status: 'failed' })
    // The repeat counts as synced, yet the backend still has two rows: it must recognise the
    // closure it already holds.
    expect(await syncQueuedShiftClosures()).toEqual({ synced: 1, failed: 0 })
    expect(await stored()).toHaveLength(2)
  })

  it('is rescued when the backend has lost it, and dropped when a manager has cleared it', async () => {
    const { branchId } = tenant
    await zRead(100)
    const { client_closure_id } = await zRead(200)
    // Nothing is missing on the backend yet, so nothing may be sent.
    expect(await reconcileLocalShiftClosuresWithCloud({ branchId })).toEqual({ synced: 0, failed: 0 })

    await sql('delete from terminal_shift_closures where client_closure_id = $1', [client_closure_id])
    // Returns 1 for the row that is left. A deletion leaves a record of the clearing, so the shift
    // with 200 is dropped from the device too and not sent again.
    expect(await forceRefreshShiftClosures(branchId)).toBe(1)
    expect(await stored()).toMatchObject([{ cash_counted: 100 }])
    expect(await listLocalShiftClosures()).toMatchObject([{ cash_counted: 100 }])

    // A restored backup knows of no clearing either.
    await sql('delete from terminal_shift_closures where branch_id = $1', [branchId])
    await sql('delete from internal.cleared_shift_closures', [])
    // With the records of clearing gone as well, the same absence counts as a loss: the device's
    // one copy, with 100, is sent again.
    expect(await reconcileLocalShiftClosuresWithCloud({ branchId })).toEqual({ synced: 1, failed: 0 })
    expect(await stored()).toMatchObject([{ cash_counted: 100 }])
  })
})

it('forgets what the other terminals of a cleared day had closed, and sends none of it again', async () => {
  const { branchId } = tenant
  const [other] = await sql<{ id: string }>(
    `insert into terminals (branch_id, terminal_code) values ($1, 'T2') returning id`,
    [branchId],
  )
  // One row has a client_closure_id and the other has none, so forgetting them can't depend on
  // that id alone.
  await sql(
    `insert into terminal_shift_closures
       (client_closure_id, branch_id, terminal_id, trading_date, closed_at, cash_counted, closure_status) values
       ($4, $1, $2, $3, now(), 300, 'closed'),
       (null, $1, $2, $3, now(), 0, 'skipped_offline')`,
    [branchId, other!.id, TODAY, `of the other till ${branchId}`],
  )
  expect(await forceRefreshShiftClosures(branchId)).toBe(2)
  await sql('delete from terminal_shift_closures where branch_id = $1', [branchId])
  // The first refresh brought both rows onto this device. This one has to drop them, neither
  // keeping them nor taking them for losses to be rescued.
  await forceRefreshShiftClosures(branchId)
  expect(await stored()).toEqual([])
  expect(await isAnythingWaiting()).toBe(false)
  expect(await listLocalShiftClosures()).toEqual([])
})

it('knows the branch by its latest day end, and forgets one that was reopened elsewhere', async () => {
  const { branchId } = tenant
  const YESTERDAY = addDays(TODAY, -1)
  const close = (trading_date: string, closed_at: string, cash_counted: number) =>
    sql(
      `insert into day_end_closures (branch_id, trading_date, closed_at, cash_counted) values ($1, $2, $3, $4)`,
      [branchId, trading_date, closed_at, cash_counted],
    )
  await close(YESTERDAY, `${YESTERDAY}T18:00:00Z`, 500)
  // Only this device knows of this day end, and it is a day older than the one on the backend. The
  // refresh must neither count it nor remove it, so it returns 1 and yesterday's remains the
  // latest.
  await mirrorClosureToCache({
    id: 'waits here',
    branch_id: branchId,
    trading_date: addDays(TODAY, -2),
    closed_at: `${addDays(TODAY, -2)}T18:00:00Z`,
    pending: true,
  })
  expect(await forceRefreshClosures(branchId)).toBe(1)
  // With its counts, from which it could be sent again.
  expect(await getLatestClosure(branchId)).toMatchObject({ trading_date: YESTERDAY, cash_counted: 500 })

  // The row stays in the table with another status. A cached copy is only dropped for a day that
  // has a tombstone, so the test writes one too.
  await sql(`update day_end_closures set status = 'reopened' where branch_id = $1`, [branchId])
  await sql(
    `insert into day_end_closure_tombstones (branch_id, trading_date, action, created_at) values ($1, $2, 'reopened', now())`,
    [branchId, YESTERDAY],
  )
  await forceRefreshClosures(branchId)
  // Yesterday's copy is gone, and the older one that still waits has no tombstone for its day, so
  // it is now the latest.
  expect(await getLatestClosure(branchId)).toMatchObject({ id: 'waits here' })
})
