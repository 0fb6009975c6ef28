/*
 * Runs capture sessions on a simulated till against a real test backend and reads the outcome back
 * with SQL. Starting, selling and ending go through historicalDayCapture, which hands start and
 * end to captureAudit; that writes to hdc_sessions or keeps the operation in localStorage until
 * syncPendingHDCSessions sends it. The tests share one backend, but each opens its own shop, so
 * queries filter by branch. The last two tests look past the session itself, at closed days and at
 * how captured sales are numbered.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { isDayClosed } from '@/terminal/capturePastDay/closedDay'
import { newDevice, signInTerminal } from '@/testing/device'
import { till } from '@/testing/tillClient'
import { newSale, openShop, type Shop } from '../../backend/functions/sync-terminal-data/fixtures'
import { type Backend, clientFor, startTestBackend } from '../../backend/testing'
import { getLastHDCSyncError, getPendingHDCSyncCount, syncPendingHDCSessions } from './captureAudit'
import {
  endHDCSession,
  getActiveHDCSession,
  HDC_DURATION_MS,
  isValidHDCDate,
  recordHDCSale,
  startHDCSession,
  subscribeHDC,
} from './historicalDayCapture'

// Vitest hoists this above the imports, so the modules under test already load with the replaced
// client. Whoever is in till.client at the time of a call makes it.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let shop: Shop
const device = newDevice()
/**
 * Stands in for the html element: announce sets and deletes dataset.hdc on it, and the tests read
 * it here.
 */
const root = { dataset: {} as Record<string, string> }
vi.stubGlobal('document', { documentElement: root })
vi.spyOn(console, 'warn').mockImplementation(() => {})

const today = sastDateString()
const pastDay = addDays(today, -3)

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  // Comes first because the expiry test leaves Date shifted, and the new shop and session would be
  // made on that clock.
  vi.useRealTimers()
  localStorage.clear()
  device.onLine = true
  shop = await openShop(backend)
  signInTerminal(shop.identity as Parameters<typeof signInTerminal>[0])
  till.client = shop.client
})

const start = (effective_trading_date = pastDay) =>
  startHDCSession({
    tenant_id: shop.tenant.id,
    branch_id: shop.tenant.branchId,
    terminal_id: shop.tenant.terminalId,
    effective_trading_date,
    activated_by: shop.tenant.people.branch_manager.id,
    activated_by_name: 'Test branch manager',
    reason: 'Paper slips',
  })

async function rows(text: string, ...params: unknown[]) {
  return (await backend.context.db.query<Record<string, unknown>>(text, params)).rows
}

const audited = () =>
  rows(
    `select effective_trading_date::text as day, end_reason, sales_count, sales_total::float as total
     from hdc_sessions where branch_id = $1 order by activated_at`,
    shop.tenant.branchId,
  )

/**
 * Cuts two things that act separately: onLine false makes syncPendingHDCSessions return before it
 * tries anything, while the rejecting fetch makes a push fail that is tried all the same. The spy
 * is returned so that the test can restore fetch.
 */
const cutLine = () => {
  device.onLine = false
  const failure = () => Promise.reject(new TypeError('fetch failed'))
  return vi.spyOn(globalThis, 'fetch').mockImplementation(failure)
}

describe.each([
  ['nobody is signed in to the back office', null],
  ['a manager is signed in', 'branch_manager'],
] as const)('when %s', (_, role) => {
  // Runs after the outer beforeEach and so replaces the shop's client that was set there.
  beforeEach(async () => {
    if (role) till.client = await clientFor(backend, shop.tenant.people[role])
  })

  it('tells the backend of the start and the end with what was sold', async () => {
    await start()
    recordHDCSale(10)
    recordHDCSale(12.333)
    await endHDCSession('manual')
    // The session is over, so this is not counted. The total stays 10 + 12.333 = 22.333, rounded
    // to 22.33.
    recordHDCSale(99)
    expect(getPendingHDCSyncCount()).toBe(0)
    expect(await audited()).toEqual([{ day: pastDay, end_reason: 'manual', sales_count: 2, total: 22.33 }])
  })

  it('works without a line, and sends both later', async () => {
    const line = cutLine()
    await start()
    expect(root.dataset.hdc).toBe('on')
    expect(getLastHDCSyncError()?.error).toContain('fetch failed')
    await endHDCSession('manual')
    expect(root.dataset.hdc).toBeUndefined()
    expect(await syncPendingHDCSessions()).toEqual({ synced: 0, failed: 0 })
    expect(getPendingHDCSyncCount()).toBe(2)

    device.onLine = true
    // The device believes itself online, but fetch still rejects: both operations are tried, fail
    // and stay in the list.
    expect(await syncPendingHDCSessions()).toEqual({ synced: 0, failed: 2 })
    line.mockRestore()
    // The end updates the row that the start inserts, so the start must go first. A failed
    // operation is replaced at its own position, which keeps that order.
    expect(await syncPendingHDCSessions()).toEqual({ synced: 2, failed: 0 })
    expect(getPendingHDCSyncCount()).toBe(0)
    expect(getLastHDCSyncError()).toBeNull()
    expect(await audited()).toMatchObject([{ end_reason: 'manual' }])
  })
})

it.each([
  ['ran out while the till was closed', HDC_DURATION_MS + 1],
  ['would go on for hours, for the clock was set back', -2 * HDC_DURATION_MS],
])('ends what %s, with its count', async (_, later) => {
  await start()
  recordHDCSale(50)
  // With the clock two hours back, three hours would seem to remain; more than the one-hour
  // duration counts as none. Only Date is faked, so real timeouts go on running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + later })
  expect(getActiveHDCSession()).toBeNull()
  const seen = vi.fn()
  // Reading the session does not end it; subscribing does, through announce and watchExpiry. The
  // listener is called before the subscription returns, so unsubscribing at once loses nothing.
  subscribeHDC(seen)()
  expect(seen).toHaveBeenLastCalledWith(null)
  // Nobody awaits the ending that watchExpiry begins, so the row is polled for.
  await vi.waitFor(async () =>
    expect(await audited()).toEqual([{ day: pastDay, end_reason: 'expired', sales_count: 1, total: 50 }]),
  )
})

it('closes the books of a session that another one replaces', async () => {
  await start()
  recordHDCSale(20)
  await start(addDays(today, -1))
  expect(getActiveHDCSession()).toMatchObject({ effective_trading_date: addDays(today, -1), sales_count: 0 })
  // The first session still had time left, so it ends as manual and keeps its 20; the new one
  // counts from zero.
  expect(await audited()).toMatchObject([{ end_reason: 'manual', total: 20 }, { end_reason: null }])
})

it('reaches back 90 days and never to today', async () => {
  const days = [-1, -90, 0, 1, -91].map((distance) => addDays(today, distance))
  expect(days.map(isValidHDCDate)).toEqual([true, true, false, false, false])
  // A date must equal one of the 90 generated strings, so a missing zero or a day that does not
  // exist fails without any parsing.
  expect(['', '2026-9-1', '2026-02-30'].some(isValidHDCDate)).toBe(false)
  await expect(start(today)).rejects.toThrow('Pick a past trading date within the last 90 days.')
  expect(getActiveHDCSession()).toBeNull()
})

it('keeps out of a closed day until it is reopened', async () => {
  const { branchId } = shop.tenant
  // No status is given: the row as inserted by default already counts as closed.
  await rows('insert into day_end_closures (branch_id, trading_date) values ($1, $2)', branchId, pastDay)
  expect(await isDayClosed(branchId, pastDay)).toBe(true)
  expect(await isDayClosed(branchId, addDays(pastDay, 1))).toBe(false)
  await rows(`update day_end_closures set status = 'reopened' where branch_id = $1`, branchId)
  expect(await isDayClosed(branchId, pastDay)).toBe(false)
})

it('files sales under their day, with numbers of that day, and takes the goods off the shelf', async () => {
  const { branchId } = shop.tenant
  const capture = await start()
  const captured = {
    is_historical_capture: true,
    effective_trading_date: capture.effective_trading_date,
    hdc_activated_by: capture.activated_by,
    hdc_reason: `${capture.reason} [${capture.client_session_id}]`,
    // As the queue sends what the till has numbered for itself.
    offline_sync_status: 'synced',
  }
  // These go straight to the backend, past recordHDCSale; the session only lends its fields to the
  // first two.
  for (const sale of [captured, captured, { offline_sync_status: 'synced' }]) {
    expect(await shop.ask('sync_sale', { item: newSale(shop, sale) })).toMatchObject({ ok: true })
  }
  const [{ code }] = (await rows('select code from branches where id = $1', branchId)) as [{ code: string }]
  const number = (day: string, at: number) => `${code}-${day.replaceAll('-', '')}-000${at}`
  const sold = await rows(
    `select trading_date::text as day, order_number as number, hdc_activated_by is not null as allowed
     from sales where branch_id = $1 order by trading_date, order_number`,
    branchId,
  )
  // Each trading day numbers from 1: today's sale gets 0001 although two captured ones were sent
  // before it.
  expect(sold).toEqual([
    { day: pastDay, number: `HSD-${number(pastDay, 1)}`, allowed: true },
    { day: pastDay, number: `HSD-${number(pastDay, 2)}`, allowed: true },
    { day: today, number: number(today, 1), allowed: false },
  ])
  const [stock] = await rows(
    'select quantity::float from branch_stock where branch_id = $1 and product_id = $2',
    branchId,
    shop.cola,
  )
  expect(stock).toEqual({ quantity: 4 })
})
