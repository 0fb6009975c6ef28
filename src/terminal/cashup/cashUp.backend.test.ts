/*
 * Runs the till's own code for selling, queueing, uploading and cashing up against a test backend
 * with a database, and checks what a drawer or a branch is held to. A sale is made either at the
 * backend, from where a pull brings it into the device's history, or on the till, where it stands
 * in the queue and the history until it is drained. The expected tenders are then computed from
 * both. The tests share one backend, but each gets a new shop and an emptied device, so queries
 * have to name their branch.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { queueTerminalShiftClose } from '@/dayend/syncShiftClosures'
import { listLocalShiftClosures } from '@/dayend/terminalShiftClosures'
import { backendNow } from '@/device/backendClock'
import { mirrorClosureToCache } from '@/device/history/closureCache'
import { mirrorSaleToCache } from '@/device/history/mirrorSale'
import { clearDeltaCursor, pullSalesDelta } from '@/device/history/pullSalesHistory'
import { addDays, endOfTradingDayIso, sastDateString, startOfTradingDayIso } from '@/shared/tradingDay'
import { newDevice, signInTerminal } from '@/testing/device'
import { till } from '@/testing/tillClient'
import { newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import type { SaleItem } from '../../../backend/functions/sync-terminal-data/sales/syncSale'
import { type Backend, clientFor, startTestBackend } from '../../../backend/testing'
import { drainAll } from '../queue/drainAll'
import { queueOfflineSale } from '../queue/offlineQueue'
import { createOfflineSession } from '../sessions/offlineCashSessions'
import { readDrawer } from './drawer'
import { type CashUpWindow, computeExpectedTendersForCashUpWindow } from './expectedTenders'
import { newReconciliationId, queueOfflineReconciliation } from './offlineCashReconciliation'
import { queueOfflinePayout, registerDrawerPayout } from './offlineDrawerPayouts'
import { getSalesItemsForCashUpWindow } from './soldItems'

// Vitest hoists this above the imports, so the till's modules get the test client. What is
// assigned to till below is therefore what they use.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let shop: Shop
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
  till.url = backend.url
  // The embedded database would take Node for a browser, had it found a window.
  vi.stubGlobal('window', { fetch, location: { href: backend.url }, dispatchEvent: () => true })
})
afterAll(() => backend.close())

// The device is emptied before the terminal signs in, as signing in afterwards leaves its marks in
// the cleared storage. The database keeps the rows of earlier tests, which belong to other shops.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  shop = await openShop(backend)
  signInTerminal(shop.identity)
  till.client = shop.client
})

const TODAY = sastDateString()
const sql = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

interface Paid {
  cash?: number
  card?: number
  account?: number
  wallet?: number
}

/** A sale paid in one way or several, as the till makes it. */
function saleOf(paid: Paid, header: Partial<SaleItem['sale']> = {}): SaleItem {
  // The parts give the total and the method: { cash: 60.05, card: 40 } becomes a split sale of
  // 100.05, and { cash: 10 } a cash sale of 10. At least one part is needed. The header is spread
  // last and can override both.
  const parts = Object.entries(paid)
  const total_amount = parts.reduce((sum, [, amount]) => sum + amount, 0)
  const payment_method = parts.length > 1 ? 'split' : parts[0]![0]
  const sale = newSale(shop, { total_amount, payment_method, ...header })
  // A tip goes on the last part alone, so that a split sale does not count it twice. With cash
  // before card it is a card tip.
  const pos_payments = parts.map(([method, amount], place) => ({
    id: crypto.randomUUID(),
    payment_method: method,
    amount,
    tip_amount: place === parts.length - 1 ? header.tip_amount : null,
  }))
  return { ...sale, pos_payments }
}

/**
 * Goes straight to the backend. The device's history learns of the sale only by the next pull.
 */
async function sellOnline(paid: Paid, header: Partial<SaleItem['sale']> = {}): Promise<string> {
  const reply = await shop.ask('sync_sale', { item: saleOf(paid, header) })
  expect(reply).toMatchObject({ ok: true })
  return reply.saleId
}

/** As the till does it: into the queue, and into the history at once. */
async function sellOffline(paid: Paid, created_at = new Date().toISOString()) {
  const queued = await queueOfflineSale({ ...saleOf(paid, { created_at }), format: 1 } as never)
  const { sale, sale_items, pos_payments, client_sale_id: id } = queued
  // The copy takes the client's sale id as its own id. The reading of a window knows by this that
  // it is the till's copy, and prefers the backend's once that has come.
  await mirrorSaleToCache({ ...sale, id, payment_status: 'queued' } as never, sale_items, pos_payments)
  return queued
}

const startOfToday = () => startOfTradingDayIso(TODAY)
/**
 * By default this asks for the branch's whole day so far. Passing a terminalId asks for one drawer
 * instead, to which other rules of time apply.
 */
const expected = (window: Partial<CashUpWindow> = {}) =>
  computeExpectedTendersForCashUpWindow(shop.tenant.branchId, {
    windowStartIso: startOfToday(),
    tradingDate: TODAY,
    ...window,
  })

/**
 * Only builds the payload; each test decides whether to queue it, register it or both.
 */
const payOut = (amount: number, terminalId = shop.tenant.terminalId) => ({
  terminalId,
  branchId: shop.tenant.branchId,
  tradingDate: TODAY,
  kind: 'petty',
  amount,
  reason: 'Milk',
})

async function otherTill(): Promise<string> {
  const [row] = await sql<{ id: string }>(
    `insert into terminals (branch_id, terminal_code) values ($1, 'T2') returning id`,
    [shop.tenant.branchId],
  )
  return row!.id
}

describe.each([
  ['nobody signed in on a trusted terminal', null],
  ['a manager signed in on a device that is not trusted', 'branch_manager'],
] as const)('with %s', (_, role) => {
  beforeEach(async () => {
    if (!role) return
    // Without the mark of trust and with the manager's client, the same tests must hold under a
    // person's sign-in too.
    localStorage.removeItem('terminal_device_trust')
    till.client = await clientFor(backend, shop.tenant.people[role])
  })

  it('holds a drawer to what was paid into it, before the upload and after', async () => {
    const { branchId, terminalId } = shop.tenant
    const T2 = await otherTill()
    await sellOnline({ cash: 100.1 })
    await sellOnline({ cash: 60.05, card: 40 }, { tip_amount: 4 })
    await sellOnline({ cash: -18 })
    await sellOnline({ card: 50 }, { tip_amount: 5 })
    await sellOnline({ account: 30 })
    await sellOnline({ wallet: 20 })
    const mistake = await sellOnline({ cash: 999 })
    await sql(
      'insert into sales (branch_id, terminal_id, payment_method, payment_status, total_amount) values ($1, $2, $3, $4, 500)',
      [branchId, T2, 'cash', 'completed'],
    )
    await pullSalesDelta(branchId)
    // Cash is 100.10 + 60.05 - 18 + 999 = 1141.15 over seven sales. The refund lowers the sum but
    // counts as a sale, and the 500 of the other till stays out.
    expect(await expected({ terminalId })).toMatchObject({ cash: 1141.15, txCount: 7 })

    // Voiding changes a sale that the device already holds, so the next pull has to replace its
    // copy and not merely add new ones.
    await sql(`update sales set payment_status = 'voided' where id = $1`, [mistake])
    await pullSalesDelta(branchId)
    device.onLine = false
    await sellOffline({ cash: 25.2, card: 10 })
    await queueOfflinePayout(payOut(30.1))
    const openingFloat = 300
    // Without the 999 and with the offline sale, cash is 142.15 + 25.20 = 167.35 and card 40 + 50
    // + 10 = 100, with tips of 4 + 5. The drawer should hold 300 + 167.35 - 30.10 = 437.25; card
    // tips do not enter into it.
    const drawer = {
      cash: 167.35,
      card: 100,
      cardTips: 9,
      account: 30,
      wallet: 20,
      other: 0,
      txCount: 7,
      drawerPayoutsTotal: 30.1,
      expectedCashInDrawer: 437.25,
    }
    expect(await expected({ terminalId, openingFloat })).toMatchObject({
      ...drawer,
      queuedCount: 1,
      source: 'cache+queue',
    })
    // Without a terminal the other till's 500 joins in: 167.35 + 500 = 667.35, and one sale more.
    expect(await expected()).toMatchObject({ cash: 667.35, txCount: 8 })
    expect(
      await getSalesItemsForCashUpWindow(branchId, startOfToday(), undefined, TODAY, terminalId),
    ).toHaveLength(7)

    device.onLine = true
    expect(await drainAll()).toMatchObject({ sales: { synced: 1 }, payouts: { synced: 1 }, problems: [] })
    const uploaded = { ...drawer, queuedCount: 0, syncedCount: 7, source: 'cache' }
    // Between upload and pull only the amounts are held to, not where they were read from. They
    // must neither drop the sale nor count it twice.
    expect(await expected({ terminalId, openingFloat })).toMatchObject(drawer)
    await pullSalesDelta(branchId)
    expect(await expected({ terminalId, openingFloat })).toMatchObject(uploaded)
    // With the cursor gone the pull starts over and meets sales that the device already has. The
    // totals must not grow.
    clearDeltaCursor(branchId)
    await pullSalesDelta(branchId)
    expect(await expected({ terminalId, openingFloat })).toMatchObject(uploaded)
  })

  it('writes a cash-up and a pay-out once, however often they are sent', async () => {
    const { branchId, terminalId, people } = shop.tenant
    const client_recon_id = newReconciliationId()
    const cashUp = {
      branch_id: branchId,
      terminal_id: terminalId,
      reconciliation: { cash_in_drawer: 400, expected_cash: 410, variance: -10 },
      counts: [{ denomination: 200, quantity: 2 }],
      client_recon_id,
    }
    // The cash-up names no user, so it is refused until the device remembers who was last at the
    // till.
    await expect(queueOfflineReconciliation(cashUp)).rejects.toThrow(
      'Staff PIN required before saving offline cash-up',
    )
    localStorage.setItem(`tillora.lastStaff.${branchId}`, JSON.stringify({ id: people.cashier.id }))
    const payout = await queueOfflinePayout(payOut(50))
    // Registers the pay-out while it still stands in the queue, as when an upload succeeds but its
    // reply is lost.
    await registerDrawerPayout(payout.payload)
    // Each round queues the same cash-up, by its client_recon_id, and puts the same pay-out back.
    // Both rounds report success, yet one reconciliation, one count and one pay-out may be in the
    // database afterwards.
    for (let attempt = 0; attempt < 2; attempt++) {
      await queueOfflineReconciliation(cashUp)
      await offlineStorage.set(STORES.PENDING_SALES, payout)
      expect(await drainAll()).toMatchObject({ cashUps: { synced: 1 }, payouts: { synced: 1 } })
      await pullSalesDelta(branchId)
    }
    expect(
      await sql(
        `select r.client_recon_id, r.reconciled_by, count(c.id)::int as counts
         from cash_reconciliations r join cash_register_sessions s on s.id = session_id
         join cash_counts c on c.session_id = s.id where branch_id = $1 group by r.id`,
        [branchId],
      ),
    ).toEqual([{ client_recon_id, reconciled_by: people.cashier.id, counts: 1 }])
    expect(await offlineStorage.getAll(STORES.CASH_RECON_CACHE)).toMatchObject([
      { client_recon_id, pending: false, variance: -10 },
    ])
    expect(await sql('select amount::float from drawer_payouts where branch_id = $1', [branchId])).toEqual([
      { amount: 50 },
    ])
    expect(await expected()).toMatchObject({ drawerPayoutsTotal: 50 })
  })
})

it('counts the drawer of the shift that it was made for, which may still be on its way', async () => {
  const { branchId, terminalId, people } = shop.tenant
  const place = { branchId, terminalId, userId: people.cashier.id }
  // An older, closed session of the same terminal stands by, to which the cash-up must not be
  // attached.
  await sql(
    `insert into cash_register_sessions (branch_id, terminal_id, status, opened_at)
     values ($1, $2, 'closed', now() - interval '1 day')`,
    [branchId, terminalId],
  )
  device.onLine = false
  const shift = await createOfflineSession({ ...place, openingBalance: 300 })
  await queueOfflineReconciliation({
    branch_id: branchId,
    terminal_id: terminalId,
    user_id: people.cashier.id,
    reconciliation: { session_id: shift.client_session_id, cash_in_drawer: 400 },
    counts: [],
  })
  device.onLine = true
  const request = fetch
  // Fails only the requests that open the shift. All others go through, so the cash-up could be
  // sent if it did not have to wait for its session.
  vi.stubGlobal('fetch', (...call: Parameters<typeof fetch>) =>
    String(call[1]?.body).includes('open_terminal_float')
      ? Promise.reject(new TypeError())
      : request(...call),
  )
  till.client = await clientFor(backend)
  // The cash-up is neither synced nor failed: it is held back, and goes out in the next drain
  // after its shift.
  expect(await drainAll()).toMatchObject({ sessions: { failed: 1 }, cashUps: { synced: 0, failed: 0 } })
  vi.stubGlobal('fetch', request)
  till.client = await clientFor(backend)
  expect(await drainAll()).toMatchObject({ sessions: { synced: 1 }, cashUps: { synced: 1 } })
  expect(
    await sql(
      `select client_session_id from cash_reconciliations join cash_register_sessions s on s.id = session_id
       where branch_id = $1`,
      [branchId],
    ),
  ).toEqual([{ client_session_id: shift.client_session_id }])
})

it('holds a drawer to nothing that the backend no longer has, and to all that it has yet to get', async () => {
  const { branchId, terminalId } = shop.tenant
  const trial = await sellOnline({ cash: 100 })
  await sellOnline({ cash: 10 })
  const voided = await registerDrawerPayout((await queueOfflinePayout(payOut(40))).payload)
  await drainAll()
  await sellOffline({ cash: 1 })
  await queueOfflinePayout(payOut(2))
  const shift = { id: 's1', branchId, terminalId, openedAt: startOfToday(), openingFloat: 0 }
  // Cash is 100 + 10 from the backend and 1 from the queue, pay-outs are 40 + 2. When the two rows
  // are deleted, 11 and 2 must remain.
  expect(await readDrawer(shift)).toMatchObject({ cash: 111, drawerPayoutsTotal: 42 })

  // A shop that goes live wipes its trial sales, and a pay-out that is voided leaves no row.
  await sql('delete from sales where id = $1', [trial])
  await sql('delete from drawer_payouts where id = $1', [voided])
  expect(await readDrawer(shift)).toMatchObject({ cash: 11, drawerPayoutsTotal: 2 })
})

it('dates a pay-out by when the cash left the drawer, however late it is sent', async () => {
  const { branchId } = shop.tenant
  const payout = await queueOfflinePayout(payOut(40))
  // The next shift starts at the very instant of the pay-out, and a start is exclusive. Were the
  // pay-out dated by its upload, at least some milliseconds later, it would fall into this window.
  const nextShift = { windowStartIso: payout.created_at }
  await new Promise((resolve) => setTimeout(resolve, 5))
  await drainAll()
  await pullSalesDelta(branchId)
  expect(await expected(nextShift)).toMatchObject({ drawerPayoutsTotal: 0 })
  expect(await expected()).toMatchObject({ drawerPayoutsTotal: 40 })
})

describe('a cash-up window', () => {
  // Takes the shop's local time: 01:30 is 23:30 of the day before in UTC, yet belongs to the day
  // that is named.
  const at = (date: string, time: string) => new Date(`${date}T${time}:00+02:00`).toISOString()
  const YESTERDAY = addDays(TODAY, -1)

  it('begins after its start, ends with its end, and runs through midnight for a drawer', async () => {
    const { branchId, terminalId } = shop.tenant
    // Powers of two, so that a sum tells which sales were counted: 6 can only be 2 + 4. Two of
    // them lie exactly on the window's edges and two a minute past them.
    for (const [cash, time] of [
      [1, at(YESTERDAY, '17:00')],
      [2, at(YESTERDAY, '17:01')],
      [4, at(TODAY, '01:30')],
      [8, at(TODAY, '01:31')],
    ] as const) {
      await sellOffline({ cash }, time)
    }
    const shift = { windowStartIso: at(YESTERDAY, '17:00'), windowEndIso: at(TODAY, '01:30') }
    expect(await expected({ ...shift, terminalId })).toMatchObject({ cash: 6 })
    // A branch goes by the calendar, so yesterday's 2 drops out and only the 4 from after midnight
    // is left.
    expect(await expected(shift)).toMatchObject({ cash: 4 })
    expect(
      await expected({ ...shift, tradingDate: YESTERDAY, windowEndIso: endOfTradingDayIso(YESTERDAY) }),
    ).toMatchObject({ cash: 2 })

    // What was sold after yesterday's close is in no other day end; the day before was closed by itself.
    await sellOffline({ cash: 16 }, at(addDays(TODAY, -2), '12:00'))
    // The date serves as the closure's id, so another call for the same day speaks of the same
    // closure.
    const close = (trading_date: string, more: object) =>
      mirrorClosureToCache({ id: trading_date, branch_id: branchId, trading_date, ...more })
    const windowStartIso = at(addDays(TODAY, -3), '17:00')
    const dayEnd = { windowStartIso, windowEndIso: endOfTradingDayIso(TODAY) }
    await close(YESTERDAY, { closed_at: at(YESTERDAY, '17:00') })
    // The 2 rung after yesterday's close joins today's 4 and 8. The 1 was rung at the moment of
    // closing and the 16 a day earlier, so both stay out. Once yesterday is reopened, it takes its
    // 2 back and 12 remain.
    expect(await expected(dayEnd)).toMatchObject({ cash: 14 })
    await close(YESTERDAY, { closed_at: at(YESTERDAY, '17:00'), status: 'reopened' })
    expect(await expected(dayEnd)).toMatchObject({ cash: 12 })
    // A later day that was closed first has them already.
    await close(YESTERDAY, { closed_at: at(YESTERDAY, '17:00') })
    await close(addDays(TODAY, 1), { closed_at: at(addDays(TODAY, 1), '17:00') })
    expect(await expected(dayEnd)).toMatchObject({ cash: 12 })
  })

  it('counts a sale that was captured for a past day on that day alone', async () => {
    const queued = await queueOfflineSale({
      ...saleOf({ cash: 70 }, { is_historical_capture: true, effective_trading_date: YESTERDAY }),
      format: 1,
    } as never)
    expect(queued.sale.created_at).toBeUndefined()
    // The sale was made today, but its cash is in no drawer of today. Asked for yesterday as a
    // branch's day, the same window start finds the 70, as the sale is filed by its effective
    // date.
    expect(await expected({ terminalId: shop.tenant.terminalId })).toMatchObject({ cash: 0 })
    expect(await expected({ tradingDate: YESTERDAY })).toMatchObject({ cash: 70, queuedCount: 1 })
  })
})

describe('on a till whose clock is two hours', () => {
  const RealDate = Date
  const realFetch = fetch
  let errorMs = 0
  let underWay = 0

  beforeEach(() => {
    // The backend runs in the same process, and keeps the right time.
    underWay = 0
    // The device's clock is wrong by errorMs except while a request is under way. Then it tells
    // the right time, for the backend reads the same global Date.
    const now = () => RealDate.now() + (underWay > 0 ? 0 : errorMs)
    vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => {
      underWay++
      return realFetch(...request).finally(() => underWay--)
    })
    // Only a Date made without arguments, and Date.now, are shifted. A given time must stay as it
    // is, or stored timestamps would move as they are parsed.
    class DeviceDate extends RealDate {
      constructor(...args: unknown[]) {
        super(...((args.length > 0 ? args : [now()]) as [number]))
      }
      static override now = now
    }
    vi.stubGlobal('Date', DeviceDate)
  })
  afterEach(() => {
    vi.stubGlobal('Date', RealDate)
    vi.stubGlobal('fetch', realFetch)
  })

  /** The device knows the backend's time as well as a request is fast. Nobody closes a shift in the moment of a sale. */
  async function bothClocksGoOn() {
    const clocks = () => [RealDate.now(), backendNow().getTime()]
    const before = Math.max(...clocks())
    // Waits until the slower of the two clocks has passed what the faster showed at the start, so
    // that events before and after have distinct times by either clock.
    await vi.waitFor(() => expect(Math.min(...clocks())).toBeGreaterThan(before))
  }

  it.each([
    ['fast', 2],
    ['slow', -2],
  ])('%s, each shift is held to its own sales', async (_, hours) => {
    const { branchId, terminalId, id: tenant_id } = shop.tenant
    errorMs = hours * 3_600_000
    till.client = await clientFor(backend)
    await sellOnline({ cash: 100 })
    await pullSalesDelta(branchId)
    // A shift starts where the last closure on this device ended. While there is none, the window
    // reaches back to yesterday and takes in the first sale.
    const shift = async () => {
      const [last] = await listLocalShiftClosures({ branchId, terminalId })
      return expected({ terminalId, windowStartIso: last?.closed_at ?? addDays(TODAY, -1) })
    }
    expect(await shift()).toMatchObject({ cash: 100 })
    const closure = { tenant_id, branch_id: branchId, terminal_id: terminalId, trading_date: TODAY }
    await bothClocksGoOn()
    expect(await queueTerminalShiftClose(closure)).toMatchObject({ status: 'synced' })
    await bothClocksGoOn()

    await sellOnline({ cash: 30 })
    await sellOffline({ cash: 5 }, backendNow().toISOString())
    await pullSalesDelta(branchId)
    // The 100 belongs to the closed shift, which leaves 30 + 5. An error of two hours in the
    // closing time would let the 100 back in or shut the 35 out.
    expect(await shift()).toMatchObject({ cash: 35 })
    await drainAll()
    // It goes on refreshing balances, and meanwhile this device would tell the right time too.
    await vi.waitFor(() => expect(underWay).toBe(0), 10_000)
    await pullSalesDelta(branchId)
    expect(await shift()).toMatchObject({ cash: 35, queuedCount: 0 })
  })
})

it('keeps 5,000 sales up to date, and looks through few of them to count a drawer', async () => {
  const { branchId, terminalId } = shop.tenant
  // One statement, as when a day end files its sales: all of them change at the same instant.
  await sql(
    `insert into sales (branch_id, terminal_id, payment_method, payment_status, total_amount, created_at, client_sale_id)
     select $1, $2, 'cash', 'completed', 10.01, now() - n * interval '3 minutes', $3 || n
     from generate_series(1, 5000) as n`,
    [branchId, terminalId, `sale of ${branchId} `],
  )
  expect(await pullSalesDelta(branchId)).toMatchObject({ sales: 5000 })
  // The second pull brings the same 5000 again, since they share one instant of change. The count
  // below shows that they are not doubled.
  expect(await pullSalesDelta(branchId)).toMatchObject({ sales: 5000 })
  const reading = vi.spyOn(offlineStorage, 'getByRange')
  const windowStartIso = new Date(Date.now() - 10 * 3_600_000).toISOString()
  // Ten hours at one sale in three minutes make 200, but the oldest was dated just before the
  // window's start. So 199 remain, and 199 × 10.01 = 1991.99.
  expect(await expected({ terminalId, windowStartIso })).toMatchObject({ txCount: 199, cash: 1991.99 })
  const read = (await Promise.all(reading.mock.results.map(({ value }) => value))).flat()
  // The history is read from a day before the window, so 34 hours hold about 680 of these sales.
  // The limit fails a count that goes through all 5000.
  expect(read.length).toBeLessThan(1000)
})
