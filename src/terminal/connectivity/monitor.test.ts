/*
 * Drives the connectivity monitor on fake timers, against a backend that lives in one shared
 * object. The mocked probe and queue modules read and change that object, so a test cuts the line,
 * queues work or has payouts refused by setting its fields. What the cashier would see is
 * collected as a list of toast titles. The object and the monitor's own status carry over from
 * test to test; only the toasts are emptied between them.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { notify } from '@/ui/layers/toast'
import { getSyncStatus, syncPendingSales, watchTerminal } from './connectivityMonitor'

/**
 * Hoisted because the mock factories below are lifted above the imports and could not reach an
 * ordinary constant.
 */
const line = vi.hoisted(() => ({ isUp: true, waiting: 0, drained: 0, refusedPayouts: 0 }))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => line.isUp }))
vi.mock('@/device/history/pullSalesHistory', () => ({ pullSalesDelta: vi.fn(async () => {}) }))
vi.mock('../queue/offlineQueue', () => ({ getOfflineSyncSummary: async () => ({ total: line.waiting }) }))
vi.mock('../queue/drainAll', () => ({
  isAnythingWaiting: async () => line.waiting > 0,
  drainAll: async () => {
    if (!line.isUp) return { online: false }
    // Counts only the drains that found the line up, and empties the queue as a real upload would.
    line.drained++
    const sales = { synced: line.waiting, failed: 0, needsReview: 0 }
    line.waiting = 0
    const nothing = { synced: 0, failed: 0 }
    const payouts = { synced: 0, failed: line.refusedPayouts }
    const others = { sessions: nothing, cashUps: nothing, payouts, shiftClosures: nothing, closures: nothing }
    const untold = { members: nothing, accountCharges: nothing, loyalty: nothing }
    return { online: true, problems: [], sales, ...others, heldOrders: nothing, ...untold }
  },
}))

const MINUTE_MS = 60_000
const toasts: unknown[] = []
for (const kind of ['success', 'warning', 'error'] as const) {
  vi.spyOn(notify, kind).mockImplementation((title: unknown) => toasts.push(title))
}

beforeEach(() => {
  vi.useFakeTimers()
  toasts.length = 0
})

it('announces an outage once, however many screens show it, and sends what waited when it ends', async () => {
  const scope = { branchId: 'b1', tenantId: 'c1' }
  // The second call for the same scope only raises the monitor's screen count, so a single set of
  // timers runs.
  const stops = [watchTerminal(scope), watchTerminal(scope)]
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  line.isUp = false
  line.waiting = 2
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS)
  expect(getSyncStatus()).toMatchObject({ isOnline: false, pendingSales: 2 })
  expect(toasts).toEqual(['Operating offline'])
  line.drained = 0
  line.isUp = true
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS)
  expect(getSyncStatus()).toMatchObject({ isOnline: true, pendingSales: 0 })
  expect(toasts).toEqual(['Operating offline', 'Connection restored', 'Sync complete'])
  // The announced sync has emptied the queue before the same check looks for leftovers, so no
  // second drain follows.
  expect(line.drained).toBe(1)

  // Queued in a hiccup that nobody noticed: no outage ends, and it goes out all the same.
  line.waiting = 1
  await vi.advanceTimersByTimeAsync(2 * MINUTE_MS)
  expect(getSyncStatus().pendingSales).toBe(0)
  // Both must stop: the monitor ends when its count falls back to 0. The sale queued next then
  // stays at 1.
  for (const stop of stops) stop()
  line.waiting = 1
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS)
  expect(line.waiting).toBe(1)
})

// One payout is refused and no sale is, so the message speaks of transactions and not of sales.
it('calls no upload complete of which the backend has refused a part', async () => {
  line.refusedPayouts = 1
  await syncPendingSales()
  expect(toasts).toEqual(['Some transactions are still waiting'])
})

it('copies the branch’s sales to its terminals, and to no phone on which somebody opens the office', () => {
  const pulled = vi.mocked(pullSalesDelta)
  const scope = { branchId: 'b1', tenantId: 'c1' }
  for (const [device, branchId] of [
    ['{"terminal_id":"t1","branch_id":"b1"}', 'b1'],
    ['null', null],
  ] as const) {
    localStorage.setItem('terminal_session', device)
    pulled.mockClear()
    // Starts and ends at once. The first pull runs before the interval does, hence exactly one
    // call for each device.
    watchTerminal(scope)()
    expect(pulled).toHaveBeenCalledExactlyOnceWith(branchId)
  }
})
