/*
 * Runs a till against a test backend through nights on which trading goes on past midnight, and
 * checks which day each shift, sale and day end belongs to. The helpers put in a float, sell,
 * count the drawer and close the day, in the order of a real evening, while the tests move the
 * clock between them. Two rules meet in the figures: a drawer is banked with the trading day of
 * its shift, but revenue goes by the date of the sale. A sale at 00:45 on Saturday can so lie in
 * Friday's drawer and in Saturday's revenue.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { closeDay, readDayEnd } from '@/dayend/closeDay'
import { readDayEnds } from '@/dayend/hub/dayEnds'
import { newDayEndClosureId } from '@/dayend/offlineCashUp'
import { fetchTradingSchedule } from '@/dayend/tradingSchedule'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { closedDays, dayUnderWay } from '@/terminal/cashup/dayUnderWay'
import { readDrawer } from '@/terminal/cashup/drawer'
import { makeZRead } from '@/terminal/cashup/zRead'
import { drainAll } from '@/terminal/queue/drainAll'
import { newCashSessionId } from '@/terminal/sessions/offlineCashSessions'
import { newDevice, signInTerminal } from '@/testing/device'
import { till as line } from '@/testing/tillClient'
import { newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import { type Backend, clientFor, startTestBackend } from '../../../backend/testing'
import { findMissedDays } from '../cash-up/missedDays'
import { shiftAtTill } from '../cash-up/shiftAtTill'
import { payoutDay } from '../payouts/payouts'
import { dayOffOf } from '../till/gates/dayOff'
import { tillOf } from '../till/testTill'
import { openShift } from './openShift'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
// The till is online exactly when navigator says so; no probe goes out.
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
vi.mock('@/shared/withTimeout', async (original) => ({
  ...(await original<object>()),
  // Waits for the work however long it takes, so that a slow test run is not mistaken for a lost
  // line.
  withTimeout: (work: Promise<unknown>) => work,
}))
vi.spyOn(console, 'warn').mockImplementation(() => {})

/**
 * Real weekdays of that year, which matters where the schedule closes weekday 6, the Saturday.
 */
const FRIDAY = '2027-03-05'
const SATURDAY = '2027-03-06'
const SUNDAY = '2027-03-07'

let backend: Backend
let shop: Shop
/**
 * Shared by the tests, so each one begins by putting it back online.
 */
const device = newDevice()

beforeAll(async () => {
  backend = await startTestBackend()
  // The tests run without a browser window; this one points at the address of the test backend.
  vi.stubGlobal('window', { fetch, location: { href: backend.url }, dispatchEvent: () => true })
})
afterAll(() => backend.close())

/** For the till and its backend alike. */
const setClock = (day: string, time: string) => vi.setSystemTime(`${day}T${time}:00+02:00`)

beforeEach(async () => {
  // Only the date is faked. With faked timers, whatever waits for a real timeout would hang.
  vi.useFakeTimers({ toFake: ['Date'] })
  setClock(FRIDAY, '16:50')
  localStorage.clear()
  device.onLine = true
  // A shift left in a store by the test before would otherwise influence which day the till
  // offers.
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  // A new shop for each test, so that sums and day ends start from nothing.
  shop = await openShop(backend)
  signInTerminal(shop.identity)
  line.client = shop.client
  line.url = backend.url
})

const sql = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * For use while a shift is open: with none, the callers fail at once when they take it apart.
 */
const openedShift = async () => (await shiftAtTill(tillOf(shop.tenant)))!

/**
 * Opens the shift on the day that the till itself proposes and returns that day, so a test can
 * check the proposal. The new session id makes a second float on the same till a shift of its own.
 */
async function putInFloat(float: number) {
  const { branchId, terminalId, people } = shop.tenant
  const tradingDate = await dayUnderWay(branchId, terminalId)
  const clientSessionId = newCashSessionId()
  const userId = people.cashier.id
  await openShift({ clientSessionId, branchId, terminalId, userId, float, tradingDate })
  return tradingDate
}

/**
 * Sends a cash sale straight to the backend under the open shift. It is dated by the faked clock,
 * which decides the day of its revenue.
 */
async function sell(amount: number) {
  const { id } = await openedShift()
  const created_at = new Date().toISOString()
  const item = newSale(shop, { total_amount: amount, tax_amount: 0, created_at, cash_session_id: id })
  item.pos_payments = [{ id: crypto.randomUUID(), payment_method: 'cash', amount }]
  expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true })
}

/**
 * Counts the open drawer and closes its shift. What is returned was read before that: the cash
 * that should be there and the trading day, not the counted amount.
 */
async function count(cash: number) {
  const drawer = await readDrawer(await openedShift())
  const { people, id: tenantId } = shop.tenant
  await makeZRead(
    drawer,
    { cash, card: 0, denominations: [] },
    { tenantId, terminalLabel: 'T1', staffId: people.cashier.id, staffName: 'Thabo' },
  )
  return [drawer.expected.cash, drawer.tradingDate]
}

/**
 * Reads the state of the day afresh each time, so the day that gets closed is the one the branch
 * has reached by then.
 */
async function close() {
  const { id: tenantId, branchId, people } = shop.tenant
  const state = await readDayEnd(branchId)
  const closedBy = people.branch_manager.id
  const id = newDayEndClosureId()
  return closeDay({ id, branchId, tenantId, state, closedBy, clockOutStaff: true })
}

it.each([
  ['with a line', true],
  ['without one at the second float', false],
])('closes Friday as Friday after a change of shift at half past one, %s', async (_, hasLine) => {
  const { branchId, terminalId, people } = shop.tenant
  // The select names no columns, as only the number of rows is of interest.
  const isClockedIn = async () =>
    (await sql('select from staff_attendance where branch_id = $1 and clock_out is null', branchId)).length
  // Somebody who is still clocked in, to show that closing the day clocks the staff out.
  await sql(
    'insert into staff_attendance (branch_id, user_id, clock_in) values ($1, $2, now())',
    branchId,
    people.waiter.id,
  )
  expect(await putInFloat(500)).toBe(FRIDAY)
  setClock(FRIDAY, '20:00')
  await sell(1000)
  setClock(SATURDAY, '00:45')
  await sell(800)
  setClock(SATURDAY, '01:30')
  // 500 float + 1000 + 800 in sales = 2300.
  expect(await count(2300)).toEqual([2300, FRIDAY])

  setClock(SATURDAY, '01:35')
  device.onLine = hasLine
  // By the calendar it is Saturday, but Friday has not been closed, so the second float still
  // belongs to it.
  expect(await putInFloat(300)).toBe(FRIDAY)
  const till = tillOf(shop.tenant)
  const { id, openedAt, tradingDate = null } = await openedShift()
  // The questions below are answered from the state of the till, so the open shift is put there by
  // hand.
  till.change('shift', { cashSessionId: id, openedAt, tradingDate })
  expect([await findMissedDays(till), payoutDay(till)]).toEqual([null, FRIDAY])
  device.onLine = true
  // In the case without a line the second shift has only been opened on the till. It is sent now,
  // before a sale names it.
  await drainAll()
  setClock(SATURDAY, '02:30')
  await sell(400)
  // The second shift holds the day up, as the first one did.
  await expect(close()).rejects.toMatchObject({ reply: { code: 'TILLS_OPEN' } })
  setClock(SATURDAY, '03:55')
  // 300 float + 400 sold = 700 expected; the count is 10 short.
  expect(await count(690)).toEqual([700, FRIDAY])

  setClock(SATURDAY, '04:00')
  // Both shifts together: floats 500 + 300 = 800, expected 2300 + 700 = 3000, counted 2300 + 690 =
  // 2990. Revenue is only the 1000 sold before midnight; the 800 and 400 after it are the 1200 of
  // other days.
  expect(await close()).toMatchObject({
    ...{ trading_date: FRIDAY, total_revenue: 1000, opening_float: 800 },
    ...{ cash_expected: 3000, cash_counted: 2990, variance: -10, other_days_cash: 1200 },
  })
  expect(await isClockedIn()).toBe(0)

  setClock(SATURDAY, '04:10')
  // The till learns of the closed day from this pull, and only then moves on to Saturday.
  await pullSalesDelta(branchId)
  expect([...(await closedDays(branchId))]).toEqual([FRIDAY])
  expect(await dayUnderWay(branchId, terminalId)).toBe(SATURDAY)
  setClock(SATURDAY, '16:00')
  expect((await readDayEnd(branchId)).tradingDate).toBe(SATURDAY)
  expect(await putInFloat(500)).toBe(SATURDAY)
  setClock(SATURDAY, '18:00')
  await sell(250)
  setClock(SATURDAY, '23:00')
  expect(await count(750)).toEqual([750, SATURDAY])
  // Revenue is 800 + 400 from the night and 250 from the evening = 1450. The drawer holds only 500
  // + 250, as the cash of the night was banked with Friday.
  expect(await close()).toMatchObject({
    ...{ trading_date: SATURDAY, total_revenue: 1450, opening_float: 500 },
    ...{ cash_expected: 750, cash_counted: 750, variance: 0, other_days_cash: 0 },
  })
})

it('goes on past midnight into a day on which the shop is closed, and leaves that to the next day end', async () => {
  const { branchId, terminalId, people } = shop.tenant
  await sql(
    'insert into branch_trading_schedules (branch_id, closed_weekdays) values ($1, $2)',
    branchId,
    [6],
  )
  await fetchTradingSchedule(branchId)
  const till = tillOf(shop.tenant)
  // Puts the current shift, or nulls when there is none, and the day under way into the till, then
  // asks whether it would be kept shut.
  const isShut = async () => {
    const { id = null, openedAt = null, tradingDate = null } = (await shiftAtTill(till)) ?? {}
    till.change('shift', { cashSessionId: id, openedAt, tradingDate })
    till.change('screen', { dayUnderWay: await dayUnderWay(branchId, terminalId) })
    return dayOffOf(till) !== null
  }
  // The day ends are read as the branch manager, and the cashier's client is put back afterwards
  // for the steps that follow. The statuses run from the newest day to the oldest.
  const statuses = async () => {
    line.client = await clientFor(backend, people.branch_manager)
    const [branch] = await readDayEnds({ branchId }, 3)
    line.client = shop.client
    return branch!.days.map(({ status }) => status)
  }
  await putInFloat(500)
  setClock(FRIDAY, '20:00')
  await sell(1000)
  setClock(SATURDAY, '00:45')
  // Saturday is a closed day, yet the till stays open, because Friday's shift is still running.
  expect([await isShut(), await findMissedDays(till)]).toEqual([false, null])
  await sell(800)
  await count(2300)
  expect(await close()).toMatchObject({ trading_date: FRIDAY, total_revenue: 1000, cash_counted: 2300 })
  await pullSalesDelta(branchId)
  expect(await isShut()).toBe(true)

  setClock(SUNDAY, '10:00')
  await pullSalesDelta(branchId)
  await putInFloat(500)
  expect([await isShut(), await findMissedDays(till)]).toEqual([false, null])
  // Saturday was closed but has the sale of 00:45, which no day end has taken up yet.
  expect(await statuses()).toEqual(['today', 'night', 'closed'])
  setClock(SUNDAY, '18:00')
  await sell(250)
  setClock(SUNDAY, '23:00')
  await count(750)
  // 800 from the night of Saturday + 250 from Sunday = 1050. Saturday gets no day end of its own
  // and is then in order.
  expect(await close()).toMatchObject({ trading_date: SUNDAY, total_revenue: 1050, variance: 0 })
  expect(await statuses()).toEqual(['closed', 'ok', 'closed'])
})

// Each row gives the clock, what differs in the shift of another till, and the day to be offered.
// The stamps are in UTC, two hours behind the shop: 22:50 on Friday is 00:50 on Saturday, ten
// minutes before the clock of that row.
it.each([
  ['another till is still open', SATURDAY, '01:00', {}, FRIDAY],
  ['another till was counted just now', SATURDAY, '01:00', { closed_at: `${FRIDAY}T22:50:00Z` }, FRIDAY],
  ['a bakery begins its day', SATURDAY, '04:30', { closed_at: `${FRIDAY}T15:00:00Z` }, SATURDAY],
  ['in the morning Friday is a missed day', SATURDAY, '05:00', {}, SATURDAY],
  ['somebody has begun Saturday', SATURDAY, '01:00', { trading_date: SATURDAY }, SATURDAY],
  ['only a drawer of the office is open', SATURDAY, '01:00', { terminal_id: null }, SATURDAY],
])('offers a day for the next float: %s', async (_, day, time, more, offered) => {
  setClock(day, time)
  const { branchId, terminalId } = shop.tenant
  const opened = { opened_at: `${FRIDAY}T15:00:00Z`, trading_date: FRIDAY, closed_at: null }
  // The row's own fields come last, so they replace the defaults of an open Friday shift.
  const shift = { id: 'other', branch_id: branchId, terminal_id: 'other', ...opened, ...more }
  await offlineStorage.set(STORES.CASH_SESSIONS_CACHE, shift)
  expect(await dayUnderWay(branchId, terminalId)).toBe(offered)
})

it('banks no shift with a day that is still to come or forgotten', async () => {
  setClock(SATURDAY, '10:00')
  const { terminalId, people } = shop.tenant
  // Asks the backend directly, past the till's own checks, and returns the day under which it
  // filed the shift.
  const dayOf = async (tradingDate: string, openedAt: string) => {
    const shift = { terminalId, userId: people.cashier.id, amount: 500, tradingDate, openedAt }
    return (await shop.ask('open_terminal_float', shift)).tradingDate
  }
  const now = new Date().toISOString()
  expect(await dayOf('2027-03-04', now)).toBe('2027-03-04')
  // Tomorrow and a day one year back are both replaced by today, without an error; two days back,
  // above, is kept.
  expect([await dayOf('2027-03-07', now), await dayOf('2026-03-05', now)]).toEqual([SATURDAY, SATURDAY])
})
