/*
 * Runs the cash-up functions against a test backend and checks its tables with plain SQL.
 * Printing, the cash drawer, leaving the till and toasts are replaced, and the backend client is a
 * test one. Each test starts with a new shop, emptied local stores and a shift opened three hours
 * ago with 500 in the drawer, which is why 500 is part of the expected cash. Sales go straight to
 * the backend, so the till has to learn of them by reading.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { BranchPrinter } from '@/printing/branchPrinters'
import type { Slip } from '@/printing/slips/printSlip'
import { readDrawer } from '@/terminal/cashup/drawer'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice, signInTerminal } from '@/testing/device'
import { till as line } from '@/testing/tillClient'
import { notify } from '@/ui/layers/toast'
import { asker, newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import { type Backend, clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import { testTill } from '../till/testTill'
import type { Till } from '../till/till'
import { openNewShift, resumeCount, startCashUp } from './cashUp'
import { type CountEntry, NOTHING_COUNTED } from './count'
import { answerLastCount } from './lastCount'
import { saveCount } from './saveCount'
import { shiftAtTill } from './shiftAtTill'
import { newWaiterCountId, readWaiterTakings, saveWaiterCount } from './waiterCashUp'

const printed: Slip[] = []
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
// Connectivity follows navigator.onLine alone, so a test can cut and restore the line through its
// device.
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
// Only withTimeout is replaced, and it hands back the work itself, so a slow test database doesn't
// run into its time limit. The module's other exports stay real.
vi.mock('@/shared/withTimeout', async (original) => ({
  ...(await original<object>()),
  withTimeout: (work: Promise<unknown>) => work,
}))
vi.mock('@/printing/drawer/openCashDrawer', () => ({ openCashDrawer: async () => {} }))
// Vitest moves these mocks above the imports. The array is touched only when a slip is printed,
// and by then it exists.
vi.mock('@/printing/slips/printSlip', () => ({ printSlip: async (slip: Slip) => void printed.push(slip) }))
/** What had been printed when the till was left. */
const left: number[] = []
vi.mock('../till/gates/leaveTill', () => ({ leaveTill: async () => void left.push(printed.length) }))
// One mock serves notify and each of its kinds. Clearing notify clears them all, but an
// expectation on notify.error is also met by a message of another kind.
vi.mock('@/ui/layers/toast', () => {
  const say = vi.fn()
  return { notify: Object.assign(say, { error: say, success: say, info: say, warning: say }) }
})
vi.spyOn(console, 'warn').mockImplementation(() => {})

let backend: Backend
let shop: Shop
let till: Till
const device = newDevice()

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const sql = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Each call gives a new till over the same local storage, so a second one stands for a restart: it
 * knows only what was stored.
 */
const openTill = () => {
  const { id, branchId, terminalId, people } = shop.tenant
  const opened = testTill({
    session: { terminal_id: terminalId, terminal_code: 'T1', branch_id: branchId, customer_id: id },
  })
  opened.change('staff', { activeWaiter: { id: people.cashier.id, full_name: 'Thabo' } })
  return opened
}

// The local stores are emptied before the new shop signs in, so no queued work of an earlier test
// reaches it. The shift is inserted before the till opens. The list of leavings is not emptied
// here, which works because one test alone leaves the till.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  printed.length = 0
  vi.mocked(notify).mockClear()
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  shop = await openShop(backend)
  signInTerminal(shop.identity)
  line.client = shop.client
  await sql(
    `insert into cash_register_sessions (branch_id, terminal_id, opening_balance, opened_at)
     values ($1, $2, 500, now() - interval '3 hours')`,
    shop.tenant.branchId,
    shop.tenant.terminalId,
  )
  till = openTill()
})

type Header = Partial<ReturnType<typeof newSale>['sale']>

async function sell(
  total_amount: number,
  payment_method: string,
  more: Header = {},
  legs: [string, number][] = [],
) {
  // A minute ago lies after the shift's opening, so the sale counts towards it. Fields in more
  // override these defaults, and legs become the single payments of a split bill.
  const created_at = new Date(Date.now() - 60_000).toISOString()
  const header = { total_amount, payment_method, created_at, terminal_id: shop.tenant.terminalId, ...more }
  const item = newSale(shop, header)
  item.pos_payments = legs.map(([method, amount]) => ({
    id: crypto.randomUUID(),
    payment_method: method,
    amount,
  }))
  // Checked here, so a rejected sale fails on the spot and not later as a wrong sum.
  expect(await asker(shop.client, { terminalAuth: shop.identity })('sync_sale', { item })).toMatchObject({
    ok: true,
  })
}

/**
 * Coins map a denomination to its number of pieces: { 200: 3 } is 600.
 */
const counted = (coins: CountEntry['coins'], tenders: CountEntry['tenders'] = {}): CountEntry => ({
  ...NOTHING_COUNTED,
  coins,
  tenders,
})

/**
 * Usable only while a shift is open. The exclamation mark silences the type but checks nothing.
 */
const drawerNow = async () => readDrawer((await shiftAtTill(till))!)

/**
 * Gives one row for each closure in the branch, with the number of counts on its shift. Something
 * stored twice would show as a second row or as counts above 1, and nothing stored as an empty
 * list.
 */
const stored = () =>
  sql(
    `select z.cash_expected::float as expected, z.cash_counted::float as counted, shift.status,
       (select count(*)::int from cash_reconciliations where session_id = shift.id) as counts
     from terminal_shift_closures as z join cash_register_sessions as shift on shift.id = cash_session_id
     where z.branch_id = $1`,
    shop.tenant.branchId,
  )

it('keeps a count once with the Z-read of its shift, and prints the VAT that was charged', async () => {
  await sell(115, 'cash', { tax_amount: 15 })
  await sell(100, 'card', { tax_amount: 0, tip_amount: 10 })
  // What a customer got for goods that came back is no slip in the drawer.
  await sell(40, 'voucher', { tax_amount: 0 })
  await sell(-30, 'voucher', { tax_amount: 0 })
  const shown = await drawerNow()
  // Cash is the float of 500 plus 115, and card is 100 plus the tip of 10. The voucher that was
  // given out does not lower the 40.
  expect(shown.expected).toMatchObject({ cash: 615, card: 110, voucher: 40 })

  // Another till's copy of a sale has come in since: the difference that he saw isn't true any more.
  await sell(20, 'cash', { tax_amount: 0 })
  // The drawer he was shown still expects 615, but with the sale of 20 it is 635. The save answers
  // with the changed figures and stores nothing, so the count has to be made against the new ones.
  const saved = await saveCount(till, shown, counted({ 200: 3 }), 'cash_up')
  expect(saved).toMatchObject({ changed: { expected: { cash: 635 } } })
  expect(await stored()).toEqual([])

  // Nothing that goes to the print queue comes out of a browser's print dialog.
  const dialog = { printer_type: 'thermal_slip', connection_type: 'browser', is_active: true }
  till.change('place', { receiptPrinters: [dialog as BranchPrinter] })
  const drawer = await drawerNow()
  await saveCount(till, drawer, counted({ 200: 3 }, { card: '110' }), 'cash_up')
  // Three notes of 200 make 600, which is 35 short of 635. Counting once closes the shift, both in
  // the backend and for the till.
  expect(await stored()).toEqual([{ expected: 635, counted: 600, status: 'closed', counts: 1 }])
  expect([till.read().shift.cashSessionId, await shiftAtTill(till)]).toEqual([null, null])
  // Waits because the slip may come after the save has returned. The VAT is the 15 charged on the
  // first sale, not 15% of everything, and the two voucher sales net to 40 - 30 = 10.
  await vi.waitFor(() => expect(printed).toHaveLength(1))
  expect(printed[0]!.commands).toMatch(/VAT \(15%\): +R15\.00/)
  expect(printed[0]!.commands).toMatch(/CASH VARIANCE: +R-35\.00/)
  expect(printed[0]!.commands).toMatch(/Other Tenders \(2\): +R10\.00/)

  // The second count adds 35 to the 600 and matches. It replaces the first one of the same shift:
  // still one row and one count.
  await saveCount(till, drawer, counted({ 200: 3, 20: 1, 10: 1, 5: 1 }, { card: '110' }), 'cash_up')
  expect(await stored()).toEqual([{ expected: 635, counted: 635, status: 'closed', counts: 1 }])
})

it('expects no cash of a sale that was deleted, once the count has begun', async () => {
  await sell(100, 'cash')
  await sell(20, 'cash')
  const shown = await drawerNow()
  const [sale] = await sql<{ id: string }>(
    'select id from sales where branch_id = $1 and total_amount = 100',
    shop.tenant.branchId,
  )
  const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
  await operator.functions.invoke('delete-sale-cascade', { body: { sale_id: sale!.id } })
  await startCashUp(till)
  // The float and both sales made 620, and without the deleted 100 it is 520. The wait allows for
  // the deletion reaching the till after startCashUp has returned. A save with the old figures is
  // turned down.
  await vi.waitFor(async () => expect((await drawerNow()).expected.cash).toBe(520))
  expect(await saveCount(till, shown, counted({ 200: 3 }), 'cash_up')).toHaveProperty('changed')
})

it('counts without a line, and brings the count to the backend once after a power cut', async () => {
  await sell(100, 'cash')
  const drawer = await drawerNow()
  device.onLine = false
  await saveCount(till, drawer, counted({ 200: 3 }), 'cash_up')
  // Nothing has reached the backend, yet a restarted till already sees no open shift, because the
  // closure was kept on the device.
  expect([await stored(), await shiftAtTill(openTill())]).toEqual([[], null])
  device.onLine = true
  await drainAll()
  // The second drain shows that a count already sent is not sent again as another one.
  await drainAll()
  expect(await stored()).toEqual([{ expected: 600, counted: 600, status: 'closed', counts: 1 }])
})

it('prints the Z-read before the till is left for the next shift', async () => {
  await saveCount(till, await drawerNow(), counted({ 200: 2 }), 'cash_up')
  await openNewShift(till)
  // The entry is the number of slips printed at the moment of leaving, so 1 means the Z-read was
  // already out.
  expect(left).toEqual([1])
})

it('leads back to a miscount after a power cut and later, until a day end has banked it', async () => {
  await saveCount(till, await drawerNow(), counted({ 200: 2 }), 'cash_up')
  const question = { input: { cash: { expected: 500, counted: 400 } } }
  const restarted = openTill()
  resumeCount(restarted)
  await vi.waitFor(() => expect(restarted.read().dialogs.cashUpDone).toMatchObject(question))

  // Even after the question has been answered, a new cash-up leads back to the same count instead
  // of beginning another.
  answerLastCount(restarted)
  const later = openTill()
  await startCashUp(later)
  expect(later.read().dialogs.cashUpDone).toMatchObject(question)

  // The day end is dated yesterday but closed a second from now, so it surely falls after the
  // count. From then on the count is banked and the question does not return.
  await sql(
    `insert into day_end_closures (branch_id, tenant_id, trading_date, closed_at)
     values ($1, $2, internal.day_of(now()) - 1, now() + interval '1 second')`,
    shop.tenant.branchId,
    shop.tenant.id,
  )
  const banked = openTill()
  await startCashUp(banked)
  expect(banked.read().dialogs.cashUpDone).toBeUndefined()
})

it('counts what one waiter has taken, and leaves the shift open', async () => {
  const waiter_id = shop.tenant.people.cashier.id
  await sell(100, 'cash', { waiter_id })
  await sell(50, 'cash', { waiter_id: shop.tenant.people.branch_manager.id })
  await sell(80, 'card', { waiter_id, tip_amount: 8 })
  await sell(60, 'split', { waiter_id }, [
    ['cash', 20],
    ['card', 30],
    ['voucher', 10],
  ])
  const shift = (await shiftAtTill(till))!
  const takings = await readWaiterTakings(shift, waiter_id)
  // The manager's 50 stays out: 100 + 80 + 60 makes 240. The split bill adds 20 to cash and 30 to
  // card, giving 120 and 110, and its voucher of 10 is in neither. Tips are kept apart from card.
  expect(takings).toMatchObject({ sales: 3, revenue: 240, tips: 8, cash: 120, card: 110 })

  // The id is made once, outside the loop, so both rounds send the same count.
  const count = {
    id: newWaiterCountId(),
    waiter: { id: waiter_id, name: 'Thabo' },
    coins: { 100: 1 },
    notes: ' ',
  }
  // Pressed again because the first answer was lost.
  for (let times = 0; times < 2; times++) {
    await saveWaiterCount(takings, count)
    await drainAll()
  }
  const cashUps = await sql(
    `select r.variance::float, r.notes, terminal_id as terminal from cash_reconciliations as r
     join cash_register_sessions as shift on shift.id = session_id where branch_id = $1`,
    shop.tenant.branchId,
  )
  // One row despite two rounds, with 100 counted against 120. Blank notes leave only the waiter's
  // line. The terminal is a column of the session, and it is null here, so the count hangs on a
  // session other than the till's shift.
  expect(cashUps).toEqual([{ variance: -20, notes: 'Waiter cash-up: Thabo', terminal: null }])
  expect(await shiftAtTill(till)).toMatchObject({ id: shift.id })
})

it('refuses to count only where no shift is open, and says why', async () => {
  const { branchId, id } = shop.tenant
  // The day end closed four hours ago and the shift opened three hours ago, so it must not block
  // this count even though it covers the day.
  await sql(
    // Shortly after midnight the shift began on the day before.
    `insert into day_end_closures (branch_id, tenant_id, trading_date, covered_dates, closed_at)
     select $1, $2, internal.day_of(now()), array[internal.day_of(opened_at)], now() - interval '4 hours'
     from cash_register_sessions where branch_id = $1`,
    branchId,
    id,
  )
  // Opened after the day end, it has a drawer of its own.
  await startCashUp(till)
  expect(till.read().dialogs.cashUp).toMatchObject({ input: { shift: { openingFloat: 500 } } })

  // Counts exactly the float of 500, which closes the shift. The dialog is then closed by hand, so
  // that finding none afterwards proves the second start was refused.
  await saveCount(till, await drawerNow(), counted({ 200: 2, 100: 1 }), 'cash_up')
  till.close('cashUp')
  await startCashUp(till)
  expect(till.read().dialogs.cashUp).toBeUndefined()
  expect(notify.error).toHaveBeenCalledWith(expect.stringContaining('Day-End already completed for today'))
  const log = () =>
    sql<{ action: string }>('select action from day_end_audit_log where branch_id = $1', branchId)
  // The log may be written after the calls return, hence the wait. Sorting leaves the order of the
  // two entries out of the check.
  await vi.waitFor(async () =>
    expect((await log()).map(({ action }) => action).sort()).toEqual([
      'blocked_duplicate',
      'cash_count_submitted',
    ]),
  )
})
