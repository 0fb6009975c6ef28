/*
 * Makes up days at a store for tests: tills trade, the office closes the day, and goods come back
 * afterwards. Trading talks to no backend; it only queues requests on the till, and send delivers
 * them in order once the till is online. Meanwhile each shift keeps its own running totals, from
 * which its closing count is worked out. The functions of the office see only what has been
 * delivered, so a till that was not sent before closing turns into one of the late cases. Choices
 * come from the random source passed in, and results are checked on the spot.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { roundCents } from '@/shared/money'
import type { TradingDate } from '@/shared/tradingDay'
import { asker, newSale, type Shop as WholeShop } from '../backend/functions/sync-terminal-data/fixtures'
import type { Backend, Client } from '../backend/testing'
import type { Random } from './random'

/** What a day at a store needs of it. */
export type Shop = Pick<WholeShop, 'tenant' | 'cola' | 'bread'>

/**
 * The queue holds functions, so nothing is asked before its turn. Their bodies are built when they
 * are queued, ids included, so sending one again repeats the same request.
 */
export interface Till {
  id: string
  ask: WholeShop['ask']
  /** What the backend has yet to hear, in its order. */
  waiting: (() => Promise<{ ok: boolean }>)[]
  isOnline: boolean
}

export interface Shift {
  sessionId: string
  float: number
  /**
   * Net of refunds and payouts and without the float. With a float of 300, cash sales of 120 and a
   * payout of 20 it stands at 100, and the drawer should hold 400.
   */
  cash: number
  sales: number
  openedAt: string
  /** With which its cash is banked. */
  tradingDate: TradingDate
  paidOut: number
}

/**
 * Minutes after midnight at UTC+2, which may run past the day: 1530 is 01:30 on the next calendar
 * day, though the sale still belongs to the trading day given.
 */
export const at = (day: TradingDate, minutes: number) =>
  new Date(Date.parse(`${day}T00:00:00+02:00`) + minutes * 60_000).toISOString()

/**
 * An entry leaves the queue only after a good answer that was also heard, so the order holds and a
 * repeat must succeed as well. Going offline ends the loop and keeps the rest.
 */
export async function send(till: Till, random: Random): Promise<void> {
  while (till.isOnline && till.waiting.length > 0) {
    expect(await till.waiting[0]!()).toMatchObject({ ok: true })
    // The answer is lost now and then, and the till sends it again.
    if (random.chance(0.9)) till.waiting.shift()
  }
}

/**
 * The till makes up the session id itself, so sales can name their shift before the backend knows
 * of it. The opening is queued at once and thus arrives ahead of them.
 */
export function openShift(
  till: Till,
  shop: Shop,
  random: Random,
  tradingDate: TradingDate,
  openedAt: string,
): Shift {
  const { people } = shop.tenant
  const shift = {
    sessionId: `offline_sess_${randomUUID()}`,
    float: 100 * random.upTo(8),
    cash: 0,
    sales: 0,
    paidOut: 0,
    openedAt,
    tradingDate,
  }
  const opening = {
    terminalId: till.id,
    userId: people.cashier.id,
    amount: shift.float,
    tradingDate,
    clientSessionId: shift.sessionId,
    openedAt,
  }
  till.waiting.push(() => till.ask('open_terminal_float', opening))
  return shift
}

function sell(till: Till, shop: Shop, shift: Shift, random: Random, created_at: string): void {
  const isRefund = random.chance(0.1)
  const total = (isRefund ? -1 : 1) * (1 + random.upTo(50_000) / 100)
  // None, all or a third in cash, with all listed twice to weigh more. Of a total of 100 a third
  // gives 33.33 in cash and 66.67 by another means. In a refund both parts are negative.
  const cash = random.pick([0, total, total, roundCents(total / 3)])
  const parts = [
    { payment_method: 'cash', amount: cash },
    { payment_method: random.pick(['card', 'eft', 'account']), amount: roundCents(total - cash) },
  ].filter(({ amount }) => amount !== 0)
  // Tax is contained in the total at 15 percent: 115 holds 15. Parts of zero have been dropped by
  // now, so two parts mean a split payment and one gives its own method.
  const item = newSale(shop, {
    terminal_id: till.id,
    cash_session_id: shift.sessionId,
    total_amount: total,
    tax_amount: roundCents(total - total / 1.15),
    payment_method: parts.length > 1 ? 'split' : parts[0]!.payment_method,
    created_at,
    offline_sync_status: 'pending',
  })
  item.pos_payments = parts.map((part) => ({ id: randomUUID(), ...part }))
  // A discarded sale is not counted in the number of sales, but its cash still goes into the
  // drawer's expected sum below.
  if (random.chance(0.03)) {
    item.discarded = { id: randomUUID(), at: created_at, staffId: null, managerId: null } as never
  } else shift.sales++
  shift.cash += cash
  till.waiting.push(() => till.ask('sync_sale', { item }))
}

export function payOut(
  till: Till,
  shop: Shop,
  shift: Shift,
  random: Random,
  tradingDate: TradingDate,
  purpose = {},
): void {
  // The shift is booked with this amount. As purpose is spread last and can replace any field, a
  // caller who passes another p_amount would put the two out of step.
  const amount = 1 + random.upTo(100)
  shift.cash -= amount
  shift.paidOut += amount
  const payout = {
    p_terminal_id: till.id,
    p_branch_id: shop.tenant.branchId,
    p_trading_date: tradingDate,
    p_kind: 'petty',
    p_amount: amount,
    p_client_payout_id: `offline_po_${randomUUID()}`,
    ...purpose,
  }
  till.waiting.push(() => till.ask('register_drawer_payout', { payout }))
}

/** Once, or a second time with another result. */
function count(till: Till, shop: Shop, shift: Shift, random: Random, closedAt: string): void {
  const expected = roundCents(shift.float + shift.cash)
  // What is expected stays the same both times, while the counted sum is drawn anew. Each count
  // has its own closure id, so the second is a new result and no repeat. The last one is dated a
  // minute later.
  for (let times = random.chance(0.2) ? 2 : 1; times > 0; times--) {
    const counted = roundCents(expected + random.pick([0, 0, 0, -10, 5.5]))
    const item = {
      client_closure_id: `tsc_${randomUUID()}`,
      branch_id: shop.tenant.branchId,
      terminal_id: till.id,
      trading_date: shift.tradingDate,
      closed_at: new Date(Date.parse(closedAt) + (times === 1 ? 60_000 : 0)).toISOString(),
      cash_session_id: shift.sessionId,
      opening_float: shift.float,
      cash_expected: expected,
      cash_counted: counted,
      cash_variance: roundCents(counted - expected),
      transaction_count: shift.sales,
      drawer_payouts_total: shift.paidOut,
    }
    till.waiting.push(() => till.ask('sync_terminal_shift_close', { item }))
  }
}

/** A day at one till: one shift or more, the last one perhaps until after midnight, or begun then. */
export function trade(
  till: Till,
  shop: Shop,
  random: Random,
  day: TradingDate,
  habits = { sell, payOut, longestPause: 110 },
): void {
  if (random.chance(0.1)) return
  // 21:00, 22:30 or 01:30 on the next morning. Only after the last of these can a night shift
  // follow.
  const last = random.pick([21 * 60, 22 * 60 + 30, 25 * 60 + 30])
  const isNight = last > 24 * 60 && random.chance(0.5)
  // Empty lists vanish in flat, so the ends may read 900, 1530, 1680: one shift until 15:00, one
  // until 01:30 and one until 04:00, each begun five minutes after the one before.
  const ends = [random.chance(0.4) ? 15 * 60 : [], last, isNight ? 28 * 60 : []].flat()
  let minute = 8 * 60
  for (const end of ends) {
    const shift = openShift(till, shop, random, day, at(day, minute))
    // Nothing new starts in the last two hours. In a shift that ends at minute 900 the last step
    // starts from 779 at most and lands by 890, ahead of the count. A longestPause above 120 could
    // put sales after it.
    while (minute < end - 120) {
      minute += 1 + random.upTo(habits.longestPause)
      if (random.chance(0.85)) habits.sell(till, shop, shift, random, at(day, minute))
      else habits.payOut(till, shop, shift, random, day)
    }
    count(till, shop, shift, random, at(day, end))
    minute = end + 5
  }
}

export async function closeDay(
  office: Client,
  shop: Shop,
  random: Random,
  tradingDate: TradingDate,
  isLive = random.chance(0.5),
): Promise<void> {
  const { branchId, people } = shop.tenant
  const ask = asker(office, { branchId })
  const read = () => ask('read_day_end', { tradingDate })
  // Tills that have not closed are excluded with a reason first, so that none is left open when
  // the day is closed.
  for (const till of (await read()).tills) {
    if (till.is_closed) continue
    const reason = { terminalId: till.terminal_id!, tradingDate, reasonCode: 'terminal_offline' }
    expect(await ask('exclude_terminal', reason)).toMatchObject({ ok: true })
  }
  // Read again, because the exclusions came after the first reading.
  const { figures } = await read()
  // When the cash is counted anew, the later cash_counted replaces the earlier one and
  // tills_counted keeps the sum of the drawers: 1000 with a difference of -4.5 gives 1000 for the
  // tills and 995.5 in all.
  const closure = {
    branch_id: branchId,
    trading_date: tradingDate,
    closed_by: people.branch_manager.id,
    client_closure_id: randomUUID(),
    total_revenue: figures.sales.total,
    transaction_count: figures.sales.sales_count,
    cash_counted: figures.cash.counted,
    // Now and then all cash is counted anew on one table.
    ...(figures.cash.drawers > 0 &&
      random.chance(0.2) && {
        tills_counted: figures.cash.counted,
        cash_counted: roundCents(figures.cash.counted + random.pick([0, 10, -4.5])),
      }),
    // One that waited on a till was made on the day itself, perhaps before the last guests.
    closed_at: at(tradingDate, random.pick([21 * 60, 24 * 60])),
  }
  const live = isLive ? { clockOutStaff: true } : null
  const { data } = await office.functions.invoke('close-day-end', { body: { closure, live } })
  expect(data).toMatchObject({ ok: true })
  // Closes the day a second time with fresh figures and a new closure id. That closing may be
  // redone in turn, again with a chance of one in four.
  if (random.chance(0.25)) {
    const redo = { action: 'redo', branchId, tradingDate, reason: 'Miscounted' }
    expect((await office.functions.invoke('manage-day-end', { body: redo })).data).toMatchObject({ ok: true })
    // What was closed before the day was reopened stays away.
    await closeDay(office, shop, random, tradingDate, true)
  }
}

/** A sale that the backend knows, and that nobody has touched since. */
export async function someSale(backend: Backend, { tenant }: Shop, random: Random) {
  // Leaves out sales with a refund and those awaiting review. The fixed order matters: without it
  // the database might list the rows differently, and the same seed would pick another sale.
  const { rows: sales } = await backend.context.db.query<{
    id: string
    till: string
    method: string
    line: string
  }>(
    `select sales.id, terminal_id as till, payment_method as method,
       (select id from sale_items where sale_id = sales.id and quantity > 0 order by id limit 1) as line
     from sales
     where branch_id = $1 and payment_status = 'completed' and total_amount > 0
       and not exists (select from refunds where original_sale_id = sales.id)
       and not exists (
         select from late_sales_reconciliation_queue where sale_id = sales.id and status = 'awaiting_review')
     order by sales.created_at, total_amount`,
    [tenant.branchId],
  )
  return random.pick(sales)
}

/** One piece comes back, for a voucher and for what it was paid with. */
export async function takeBack(backend: Backend, office: Client, shop: Shop, random: Random): Promise<void> {
  const sale = await someSale(backend, shop, random)
  if (!sale) return
  // Built once, so that each repeat carries the same refundId and is the same refund to the
  // backend.
  const body = {
    refundId: randomUUID(),
    branchId: shop.tenant.branchId,
    originalSaleId: sale.id,
    reason: 'Quality issue',
    tender: 'voucher',
    lines: [{ saleItemId: sale.line, quantity: 1 }],
  }
  // Sends at least once and goes on until an answer is heard, 1.25 times on average. Each repeat
  // must be answered with ok.
  for (let heard = false; !heard; heard = random.chance(0.8)) {
    expect((await office.functions.invoke('process-pos-refund', { body })).data).toMatchObject({ ok: true })
  }
}

/** A customer brings back what he bought in a shift that has been counted since, perhaps on a closed day. */
export async function voidCountedSale(
  backend: Backend,
  office: Client,
  { tenant }: Shop,
  random: Random,
): Promise<void> {
  const { branchId } = tenant
  // The join keeps only sales whose shift has a closure. Unlike someSale it also reads the trading
  // date, which the amendment below needs.
  const { rows: sales } = await backend.context.db.query<{ id: string; trading_date: TradingDate }>(
    `select sales.id, sales.trading_date::text from sales
     join terminal_shift_closures as z using (cash_session_id)
     where sales.branch_id = $1 and payment_status = 'completed' and total_amount > 0
       and not exists (select from refunds where original_sale_id = sales.id)
       and not exists (
       select from late_sales_reconciliation_queue where sale_id = sales.id and status = 'awaiting_review')
     order by sales.created_at, total_amount`,
    [branchId],
  )
  if (sales.length === 0) return
  const { id: saleId, trading_date } = random.pick(sales)
  const given = { saleId, reason: 'Brought back', allowed: {} }
  expect(await asker(office, { branchId })('void_sale', given)).toMatchObject({ ok: true })
  const { error } = await office.rpc('amend_day_end', { p_branch_id: branchId, p_trading_date: trading_date })
  // Without an error the fallback text makes this hold. With one, only the message that the day is
  // still open is accepted, as there is then no closing to amend.
  expect(error?.message ?? 'This day is not closed').toBe('This day is not closed')
}

export async function settleLateSales(
  backend: Backend,
  office: Client,
  { tenant }: Shop,
  random: Random,
): Promise<void> {
  // Asked anew after each decision, because wholeTill may settle several entries at once and a
  // list read beforehand would name some that are gone.
  const waiting = async () =>
    (
      await backend.context.db.query<{ id: string }>(
        `select id from late_sales_reconciliation_queue where branch_id = $1 and status = 'awaiting_review' order by id limit 1`,
        [tenant.branchId],
      )
    ).rows[0]
  // Ends when nothing awaits review. This relies on each action taking its entry out of that
  // status, or the same one would come back for ever.
  for (let late = await waiting(); late; late = await waiting()) {
    const action = random.pick(['amend_prior', 'amend_prior', 'roll_forward', 'discard'])
    const body = { branchId: tenant.branchId, queueId: late.id, action, wholeTill: random.chance(0.5) }
    expect((await office.functions.invoke('reconcile-late-sales', { body })).data).toMatchObject({ ok: true })
  }
}
