/*
 * Puts together a `DayEndState` from what is stored on this device, in the shape the wizard and
 * the reports otherwise get from the backend. The trading date is settled first, since the
 * closure, the shifts to bank, the window of sales and the list of tills all hang on it. Shift
 * closures become drawers, whose sums are the cash figures, while sales and items are read through
 * one shared window of time. Sessions and closures together then tell which tills are still open.
 */
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Row } from '@/core/writes'
import { getDrawerPayoutsForTradingDay } from '@/device/drawerPayouts'
import { getNewestClosure, listCachedClosures } from '@/device/history/closureCache'
import { readSessionPart } from '@/device/posSessionCache'
import { readTerminalSession } from '@/device/terminalSession'
import { roundCents } from '@/shared/money'
import {
  dayOfShift,
  endOfTradingDayIso,
  getClosureBoundaryIso,
  startOfTradingDayIso,
  type TradingDate,
} from '@/shared/tradingDay'
import { readEachSaleOfWindow } from '@/terminal/cashup/cashUpWindow'
import { dayUnderWay } from '@/terminal/cashup/dayUnderWay'
import { computeExpectedTendersForCashUpWindow } from '@/terminal/cashup/expectedTenders'
import { getSalesItemsForCashUpWindow } from '@/terminal/cashup/soldItems'
import { listLocalHeldOrders } from '@/terminal/queue/heldOrders'
import { type RememberedSession, readRememberedSession } from '@/terminal/sessions/rememberedSession'
import type { DayEndState } from '../closeDay'
import { type LocalShiftClosure, listLocalShiftClosures } from '../terminalShiftClosures'

type Drawer = DayEndState['drawers'][number]
type Figures = DayEndState['figures']

/**
 * The day as this till knows it: its own sales and counts, and what it has heard of the other tills. Enough to count by and to
 * print, and not to close on.
 */
export async function readDayOnDevice(
  branchId: string,
  chosen: TradingDate | null,
  coveredDates: readonly TradingDate[] | null,
): Promise<DayEndState> {
  const session = readTerminalSession()
  // Asked for even if a date was chosen, because the state reports the running day beside the day
  // it is about.
  const runningDay = await dayUnderWay(branchId, session?.terminal_id)
  const tradingDate = chosen ?? runningDay
  // A closure that was reopened, or is still pending, doesn't make the day closed. One that covers
  // several dates closes each of them, so its `covered_dates` are searched as well as its own
  // date.
  const closed = (await listCachedClosures(branchId)).find(
    ({ status, pending, ...closure }) =>
      status !== 'reopened' &&
      !pending &&
      (closure.trading_date === tradingDate || closure.covered_dates?.includes(tradingDate)),
  )
  // Shifts of all dates are read, not just those to bank: `tillsOf` needs every known closure to
  // tell which sessions have been counted.
  const shifts = await listLocalShiftClosures({ branchId })
  const drawers = shifts.filter(isToBank(tradingDate, coveredDates ?? [])).map(asDrawer)
  // Worked out once and handed to both `salesOf` and `itemsOf`, so that takings and items sold are
  // about the same span.
  const window = await windowOf(branchId, tradingDate)
  return {
    ok: true,
    tenantName: readSessionPart('branding', session?.customer_id)?.name ?? '',
    branchName: readSessionPart('branch', branchId)?.name ?? '',
    tradingDate,
    runningDay,
    // A copy has all that the backend sent, but the name of who closed the day.
    closed: closed ? ({ ...closed, closed_by_name: null } as DayEndState['closed']) : null,
    figures: { sales: await salesOf(window), cash: cashOf(drawers), missingVouchers: [] },
    drawers,
    payouts: (await getDrawerPayoutsForTradingDay(
      branchId,
      tradingDate,
    )) as unknown as DayEndState['payouts'],
    items: await itemsOf(window),
    tills: await tillsOf(branchId, tradingDate, shifts, drawers),
    blockers: { orders: [], tables: [], heldOrders: (await listLocalHeldOrders(branchId)).length },
  }
}

type KnownShift = LocalShiftClosure & { day_end_id?: string | null }

/**
 * Picks the shifts that this day end has to bank: those that no day end has taken yet, that were
 * not left out as offline, and that belong to the day itself or to a date it covers. A shift with
 * a `day_end_id` would otherwise be banked twice.
 */
const isToBank =
  (tradingDate: TradingDate, covered: readonly TradingDate[]) =>
  ({ trading_date, day_end_id, closure_status }: KnownShift) =>
    !day_end_id &&
    closure_status !== 'skipped_offline' &&
    (trading_date === tradingDate || covered.includes(trading_date))

/**
 * Amounts are made numbers here because `cashOf` adds them up: one held as text would be joined on
 * instead of added, and a missing one would turn the sum into NaN. The drawer goes by the
 * closure's client id.
 */
const asDrawer = (shift: LocalShiftClosure): Drawer =>
  ({
    ...shift,
    id: shift.client_closure_id,
    opening_float: Number(shift.opening_float ?? 0),
    cash_counted: Number(shift.cash_counted ?? 0),
    cash_expected: Number(shift.cash_expected ?? 0),
    cash_variance: Number(shift.cash_variance ?? 0),
    card_counted: Number(shift.card_counted ?? 0),
    card_expected: Number(shift.card_expected ?? 0),
    card_variance: Number(shift.card_variance ?? 0),
    drawer_payouts_total: Number(shift.drawer_payouts_total ?? 0),
  }) as Drawer

/**
 * Rounds once, after adding, so that fractions from floating point don't reach the variance. Cash
 * of other days and sales voided since the count are not worked out on the device and stand at 0.
 */
function cashOf(drawers: readonly Drawer[]): Figures['cash'] {
  const sum = (amount: (drawer: Drawer) => number) =>
    roundCents(drawers.reduce((total, drawer) => total + amount(drawer), 0))
  return {
    drawers: drawers.length,
    float: sum((drawer) => drawer.opening_float),
    expected: sum((drawer) => drawer.cash_expected),
    counted: sum((drawer) => drawer.cash_counted),
    payouts: sum((drawer) => drawer.drawer_payouts_total),
    card_expected: sum((drawer) => drawer.card_expected),
    card_counted: sum((drawer) => drawer.card_counted),
    other_days: 0,
    voided_since: 0,
  }
}

/**
 * In the order in which the readers of the window take their arguments, so it can be spread into
 * the calls.
 */
type Window = [branchId: string, from: string, to: string, tradingDate: TradingDate]

/** What was sold after the close of the day before counts with this one. */
async function windowOf(branchId: string, tradingDate: TradingDate): Promise<Window> {
  // Trading dates are compared as text. A closure without a date is read as '' and so counts as
  // earlier than any day.
  const last = await getNewestClosure(branchId, (closure) => (closure.trading_date ?? '') < tradingDate)
  // One millisecond before the trading day starts.
  const midnight = Date.parse(startOfTradingDayIso(tradingDate)) - 1
  // Without an earlier closure, or with a boundary that can't be parsed, `Date.parse` gives NaN
  // and the start of the day is used instead.
  const boundary = Date.parse(getClosureBoundaryIso(last) ?? '') || midnight
  // The earlier of the two wins. If the day before has its boundary at 22:00, sales from 22:00 on
  // fall into this day; if its boundary lies after the start of this day, the window still opens
  // at the start, and nothing of the day is cut off.
  const from = new Date(Math.min(boundary, midnight)).toISOString()
  return [branchId, from, endOfTradingDayIso(tradingDate), tradingDate]
}

/**
 * Joins two readings of the same window: the tenders as the cash-up computes them, and the single
 * sales, from which tips, loyalty and the number of orders are added up.
 */
async function salesOf(window: Window): Promise<Figures['sales']> {
  const [branchId, windowStartIso, windowEndIso, tradingDate] = window
  const totals = await computeExpectedTendersForCashUpWindow(branchId, {
    windowStartIso,
    windowEndIso,
    tradingDate,
  })
  const { copies, waiting } = await readEachSaleOfWindow(...window)
  // Sales still waiting on this device stand beside the copies, or the sums below would leave them
  // out.
  const sales = [...copies, ...waiting.map(({ sale }) => sale)]
  const sum = (amount: (sale: (typeof sales)[number]) => number | null | undefined) =>
    roundCents(sales.reduce((total, sale) => total + Number(amount(sale) ?? 0), 0))
  const { total, vat, discount, cash, card, eft, voucher, account, wallet, other, counts, cardTips } = totals
  return {
    ...{ total, vat, discount, cash, card, eft, voucher, account, wallet, other },
    sales_count: totals.txCount,
    orders: sales.filter(({ total_amount }) => Number(total_amount ?? 0) >= 0).length,
    tips: sum(({ tip_amount }) => tip_amount),
    card_tips: cardTips,
    loyalty_earned: sum((sale) => sale.loyalty_points_earned),
    loyalty_redeemed: sum((sale) => sale.loyalty_points_redeemed),
    loyalty_discount: sum((sale) => sale.loyalty_discount_amount),
    loyalty_sales: sales.filter(({ loyalty_discount_amount }) => Number(loyalty_discount_amount) > 0).length,
    cash_count: counts.cash,
    card_count: counts.card,
    wallet_count: counts.wallet,
    other_count: counts.eft + counts.voucher + counts.account + counts.other,
  }
}

/**
 * Adds the sold lines up per item. Lines are matched by product, then by combo, and by name only
 * if they have neither id, so a renamed product remains one item.
 */
async function itemsOf(window: Window): Promise<NonNullable<DayEndState['items']>> {
  const sold = new Map<unknown, NonNullable<DayEndState['items']>[number]>()
  for (const line of (await getSalesItemsForCashUpWindow(...window)).flatMap(({ items }) => items)) {
    const { product_id, product_name: name, combo_id, quantity, unit_price, subtotal } = line
    const key = product_id ?? combo_id ?? name
    const item = sold.get(key) ?? { name, isCombo: !product_id && Boolean(combo_id), quantity: 0, revenue: 0 }
    // A line with a negative unit price takes its quantity away, while its subtotal is added as it
    // is. Three sold with a subtotal of 60 and one given back with -20 leave a quantity of 2 and
    // revenue of 40.
    sold.set(key, {
      ...item,
      quantity: item.quantity + (unit_price < 0 ? -quantity : quantity),
      revenue: roundCents(item.revenue + subtotal),
    })
  }
  // An item that was sold and fully given back comes to 0 in both and is dropped. The rest go by
  // quantity, the largest first, and by name where quantities are equal.
  return [...sold.values()]
    .filter(({ quantity, revenue }) => quantity !== 0 || revenue !== 0)
    .sort((a, b) => b.quantity - a.quantity || a.name.localeCompare(b.name))
}

type Shift = Pick<
  RememberedSession,
  'id' | 'server_session_id' | 'terminal_id' | 'opened_at' | 'trading_date' | 'status'
>

/** The tills of whose shifts this device has heard. */
async function tillsOf(
  branchId: string,
  tradingDate: TradingDate,
  closures: readonly LocalShiftClosure[],
  drawers: readonly Drawer[],
): Promise<DayEndState['tills']> {
  const device = readTerminalSession()
  const own = readRememberedSession(branchId, device?.terminal_id)
  const pulled = await offlineStorage.getByIndex<Row<'cash_register_sessions'>>(
    STORES.CASH_SESSIONS_CACHE,
    'branch_id',
    branchId,
  )
  // The till's own session may be in the cache as well, under its local or its server id. The
  // remembered one is kept and the cached one dropped, so that the shift isn't there twice.
  const others = pulled.filter(({ id }) => id !== own?.id && id !== own?.server_session_id)
  const counted = new Set(closures.map(({ cash_session_id }) => cash_session_id))
  // A shift is open if its session says so and no closure on this device has counted it under
  // either of its ids, since the cached status may lag behind a count. Shifts of earlier days that
  // are still open are included, those of later days are not.
  const open = ([...(own ? [own] : []), ...others] as Shift[]).filter(
    ({ id, server_session_id, terminal_id, status, opened_at, trading_date }) =>
      terminal_id &&
      status === 'open' &&
      !counted.has(id) &&
      !counted.has(server_session_id ?? id) &&
      dayOfShift(opened_at, trading_date) <= tradingDate,
  )
  const labels = new Map(closures.map(({ terminal_id, terminal_label }) => [terminal_id, terminal_label]))
  // Set after the labels from closures, so this till goes by its present code.
  if (device) labels.set(device.terminal_id, device.terminal_code)
  const openSince = new Map(open.map(({ terminal_id, opened_at }) => [terminal_id, opened_at]))
  // A till is listed if it has an open shift or a drawer to bank. One with both, counted once and
  // opened again, appears once and as not closed.
  const terminals = new Set([...openSince.keys(), ...drawers.map(({ terminal_id }) => terminal_id)])
  return [...terminals].map((terminal_id) => ({
    branch_id: branchId,
    terminal_id,
    terminal_label: labels.get(terminal_id) ?? null,
    trading_date: tradingDate,
    is_closed: !openSince.has(terminal_id),
    open_since: openSince.get(terminal_id) ?? null,
    closure_status: null,
    excluded_reason: null,
    last_heard_at: null,
    missing_sales: null,
  }))
}
