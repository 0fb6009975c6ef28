/*
 * Lets the demonstration's stores catch up with the clock: past days are sold, counted and closed,
 * and today is traded up to this moment. A day's sales are generated from the date and the branch,
 * so the same list can be built again and only the part after the last recorded sale is written.
 * That part goes through the same functions a real till uses, and dates and loyalty points are put
 * right afterwards. Each day of a branch has a transaction of its own, with its closure written
 * after its sales and drawers.
 */
import { roundCents } from '../../src/shared/money'
import { addDays, sastDateString, type TradingDate } from '../../src/shared/tradingDay'
import type { Database, Sql } from '../db/database'
import closeShift from '../functions/sync-terminal-data/cash/syncTerminalShiftClose'
import { recordSales, type SaleItem } from '../functions/sync-terminal-data/sales/syncSale'
import { DEMO_TENANT_ID, RESTAURANT, type SeededBranch, SHOP } from './company'
import { attendanceOn } from './dayEnds'
import { makeSale, type SeededSale } from './history'
import { dateOpenOrders } from './openOrders'
import { moveBookings, SEEDED_PATRONS } from './patrons'
import { SEEDED_SIGN_INS, staffOf } from './people'
import { at, randomFrom } from './rows'
import { beat } from './story/operatorsDesk'
import { dateOrdersToBring } from './story/ordersToBring'
import { takeIn } from './story/purchases'
import { tellStory } from './story/story'
import { terminalsOf } from './terminals'

/**
 * In each drawer at the start of a day, and part of what is expected in it at the end.
 */
const FLOAT = 500
const OPENED = '07:30'
const COUNTED = '22:30'
/** As late as can be: a till asks what to do about its open day once the last closure is a day old. */
const CLOSED = '23:58'
/** What the days before have brought, give or take a tenth. */
const TAKINGS = 3500
/**
 * A day goes on until it has both enough takings and this many sales.
 */
const FEWEST = 8
const DAY_MS = 86_400_000
const MINUTE_MS = 60_000
/** As long as a till may wait for its turn at the embedded database. */
const PAUSE_MS = 50

/**
 * Days from today, negative for the past: yesterday is -1. Both dates are read as midnight in the
 * same zone, so the difference is whole days.
 */
const offsetOf = (date: string) => Math.round((Date.parse(date) - Date.parse(sastDateString())) / DAY_MS)

/** What a branch sells on a day: the same whenever somebody asks. */
function salesOf(branch: SeededBranch, date: string): (SeededSale & { soldAt: number })[] {
  // The seed is the number of the day plus the first letter of the branch code. The sequence must
  // not depend on the present moment, or a second call on the same day would invent other sales
  // beside those already written.
  const random = randomFrom(Date.parse(date) / DAY_MS + branch.code.charCodeAt(0))
  const dayOffset = offsetOf(date)
  // Between 0.9 and 1.1 times the usual takings, so from 3150 to 3850.
  const enough = TAKINGS * (0.9 + random() * 0.2)
  const sales: (SeededSale & { soldAt: number })[] = []
  // A basket above 875, a quarter of the takings, is thrown away. The number of sales stays the
  // same then, but the random sequence has moved on, so the next attempt is a different basket.
  for (let taken = 0; taken < enough || sales.length < FEWEST; ) {
    const sale = makeSale(random, branch, dayOffset, sales.length, { isStranger: true })
    // One large basket would make a day unlike the others.
    if (sale.total > TAKINGS / 4) continue
    taken += sale.total
    sales.push({ ...sale, soldAt: Date.parse(at(dayOffset, sale.time)) })
  }
  // They are not made in the order of their times, and order numbers are later handed out along
  // this list.
  return sales.sort((one, other) => one.soldAt - other.soldAt)
}

/** As a till sends it. */
function itemOf(sale: SeededSale & { soldAt: number }, order_number: string, byCard: boolean): SaleItem {
  const { branch, staff, table, lines, total, tax, discount } = sale
  // Without an open drawer no cash can be taken, so the whole amount becomes one card payment and
  // any split or tip is dropped.
  const payments = byCard ? [{ method: 'card', amount: total }] : sale.payments
  const tip = payments[0]!.tip ?? 0
  // Partly random, so the same generated sale gets another id each time. The id therefore cannot
  // stop a sale from being written twice; the time window in sell does that.
  const client_sale_id = `pos_${sale.soldAt}_${crypto.randomUUID().slice(0, 8)}`
  // The total contains the tax, so 115.00 with 15.00 tax has a subtotal of 100.00. The tip is kept
  // beside the total and not added to it.
  return {
    client_sale_id,
    sale: {
      client_sale_id,
      branch_id: branch.id,
      terminal_id: sale.terminalId,
      user_id: staff.id,
      waiter_id: staff.id,
      order_number,
      order_type: table ? 'dine-in' : 'takeaway',
      order_status: 'pending',
      payment_status: 'completed',
      payment_method: payments.length > 1 ? 'split' : payments[0]!.method,
      // Its number alone: a guest who sits there now stays.
      table_number: table,
      subtotal: roundCents(total - tax),
      tax_amount: tax,
      discount_amount: discount,
      tip_amount: tip,
      total_amount: total,
      created_at: new Date(sale.soldAt).toISOString(),
    },
    sale_items: lines.map(({ product, quantity, price, total: subtotal, choices }) => ({
      id: crypto.randomUUID(),
      product_id: product.id,
      quantity,
      unit_price: price,
      subtotal,
      modifiers: choices.map((choice) => ({
        id: crypto.randomUUID(),
        name: choice.name,
        priceAdjustment: choice.price,
      })),
    })),
    order_items: [],
    pos_payments: payments.map(({ method, amount, tendered, tip }) => ({
      id: crypto.randomUUID(),
      payment_method: method,
      amount,
      tendered,
      tip_amount: tip,
    })),
    discount: discount
      ? {
          id: crypto.randomUUID(),
          discount_type: 'fixed',
          discount_value: discount,
          reason: 'POS discount',
          applied_by: staff.id,
        }
      : null,
    tip: tip
      ? {
          id: crypto.randomUUID(),
          waiter_id: staff.id,
          branch_id: branch.id,
          tip_amount: tip,
          tip_type: 'card',
        }
      : null,
    stock_unit_ids: [],
    quote_ids: [],
    open_sale_id: null,
  }
}

/** Sells what a branch sells between two moments of a day, through the door of its tills. */
async function sell(
  sql: Sql,
  branch: SeededBranch,
  date: string,
  { after, until, byCard }: { after: number; until: number; byCard: boolean },
): Promise<void> {
  // The first bound is left out and the last included: the sale made exactly at after is already
  // recorded, and taking it again would double it.
  const sales = salesOf(branch, date).filter(({ soldAt }) => soldAt > after && soldAt <= until)
  // One number for each sale, matched by position below. With no sales the series is empty and no
  // number is drawn.
  const { rows: numbers } = await sql.query<{ number: string }>(
    'select internal.order_number($1, $2) as number from generate_series(1, $3::integer)',
    [branch.code, date, sales.length],
  )
  const items = sales.map((sale, index) => itemOf(sale, numbers[index]!.number, byCard))
  // Somebody may have deleted them.
  const { rows: members } = await sql.query<{ id: string; name: string }>(
    'select id, name from patrons where id = any ($1) order by id',
    [SEEDED_PATRONS.map(({ id }) => id)],
  )
  // Every fourth sale of this batch, starting with the first, goes to a member, chosen by the
  // minute of the sale: with five members, minute 12 picks the third. Without members the
  // remainder is not a number, nothing is found and the sale stays anonymous. This has to happen
  // before the sales are recorded.
  for (const [index, { sale }] of items.entries()) {
    const member = members[(sales[index]!.soldAt / MINUTE_MS) % members.length]
    if (member && index % 4 === 0) Object.assign(sale, { patron_id: member.id, customer_name: member.name })
  }
  const place = { branchId: branch.id, terminalId: null, tenantId: DEMO_TENANT_ID, isKiosk: false }
  const ids = items.map(({ client_sale_id }) => client_sale_id)
  // One refusal stops everything: the error leaves the caller's transaction, so no half-traded day
  // is kept.
  const refused = (await recordSales(sql, place, items)).find(({ ok }) => !ok)
  if (refused) throw new Error(`A sale of the demonstration was refused: ${JSON.stringify(refused)}`)
  // The record card adds up what one sale moved in the order in which it was written.
  await sql.query(
    `update stock_movements set created_at = sales.created_at + (stock_movements.created_at - now()), moved_at = sales.created_at
     from sales where reference_type = 'sale' and reference_id = sales.id and client_sale_id = any ($1)`,
    [ids],
  )
  // Points and visits are booked here, only for sales with a member. The points are based on the
  // total rounded down, so 89.90 counts as 89.
  await sql.query(
    `select internal.award_sale(patron_id, id, $2, floor(total_amount), 'Sale ' || order_number),
       internal.note_visit(id, $2, total_amount)
     from sales where client_sale_id = any ($1) and patron_id is not null`,
    [ids, DEMO_TENANT_ID],
  )
  // The award has just written these rows with the present time; they get the time of their sale,
  // and so must come after it.
  await sql.query(
    `update loyalty_transactions set created_at = sales.created_at
     from sales where sale_id = sales.id and client_sale_id = any ($1)`,
    [ids],
  )
}

/**
 * Only completed sales count, so an order left open does not move the mark. With none at all the
 * answer is 0, which lies before every generated sale and lets the whole day through.
 */
async function lastSale(sql: Sql, { id }: SeededBranch, date: string): Promise<number> {
  const { rows } = await sql.query<{ last: string | null }>(
    `select max(created_at) as last from sales
     where branch_id = $1 and trading_date = $2 and payment_status = 'completed'`,
    [id, date],
  )
  return rows[0]!.last ? Date.parse(rows[0]!.last) : 0
}

/** The rest of a past day, its drawers and its day end. What people have left open on it stays open. */
async function endDay(sql: Sql, branch: SeededBranch, date: string): Promise<void> {
  const dayOffset = offsetOf(date)
  const manager = staffOf(branch, 'branch_manager')[0]!
  const after = await lastSale(sql, branch, date)
  // Not before the last recorded sale: if a person sold something at 13:10, the drawer opens at
  // 13:10 instead of 07:30.
  const opened_at = new Date(Math.max(after, Date.parse(at(dayOffset, OPENED)))).toISOString()
  // Opens a drawer on each till that has none open and returns just those. A till that somebody
  // left open is passed over and is not counted below either. A float is added only where the till
  // has none for that day.
  const { rows: drawers } = await sql.query<{ id: string; terminal_id: string; label: string }>(
    `with opened as (
       insert into cash_register_sessions (branch_id, terminal_id, user_id, session_number, opening_balance, opened_at, created_at)
       select $1, id, $2, 'S-' || terminal_code || '-' || $3, ${FLOAT}, $4, $4 from terminals
       where id = any ($5) and not exists (
         select from cash_register_sessions where terminal_id = terminals.id and status = 'open')
       returning id, terminal_id
     ),
     floats as (
       insert into terminal_floats (branch_id, terminal_id, trading_date, opening_float, created_at)
       select $1, terminal_id, $3::date, ${FLOAT}, $4 from opened
       where not exists (
         select from terminal_floats where terminal_id = opened.terminal_id and trading_date = $3::date)
     )
     select opened.id, terminal_id, terminal_code as label from opened join terminals on terminals.id = terminal_id`,
    [branch.id, manager.id, date, opened_at, terminalsOf(branch).map(({ id }) => id)],
  )
  // Trade runs on until the counting at 22:30. If no drawer could be opened here, everything is
  // paid by card.
  await sell(sql, branch, date, {
    after,
    until: Date.parse(at(dayOffset, COUNTED)),
    byCard: drawers.length === 0,
  })
  // After the sales, since the count adds up the payments linked to the drawer's session.
  for (const drawer of drawers) await countDrawer(sql, branch, drawer, date)
  await clock(sql, branch, dayOffset)
  if (branch === RESTAURANT) await moveBookings(sql, dayOffset)

  // Takings and number of sales are read from the table, so the day's last sale must be in by now.
  // Completed sales of real people count as well; open ones do not.
  const { rows: closure } = await sql.query<{ id: string }>(
    `insert into day_end_closures (branch_id, trading_date, closed_by, closed_at, created_at, total_revenue, transaction_count)
     select $1, $2, $3, $4, $4, coalesce(sum(total_amount), 0), count(*) from sales
     where branch_id = $1 and trading_date = $2 and payment_status = 'completed' returning id`,
    [branch.id, date, manager.id, at(dayOffset, CLOSED)],
  )
  // None where a manager has taken it back.
  if (closure[0]) await sql.query('select from internal.settle_day_end($1)', [closure[0].id])
}

/** Who has worked that day, or is at work now. Today those whom a newcomer may sign in as clock in themselves. */
async function clock(sql: Sql, branch: SeededBranch, dayOffset: number): Promise<void> {
  // A past day takes everyone on the roster of this branch; today leaves out those with a seeded
  // sign-in.
  const shifts = attendanceOn(dayOffset).filter(
    ({ branch_id, user_id }) =>
      branch_id === branch.id && (dayOffset < 0 || SEEDED_SIGN_INS.every(({ id }) => id !== user_id)),
  )
  // Nobody else arrives on the second.
  await sql.query(
    `update staff_attendance set clock_out = clock_in + interval '8 hours 30 minutes'
     where branch_id = $1 and clock_in = any ($2) and clock_out is null and clock_in < now() - interval '8 hours 30 minutes'`,
    [branch.id, ['07:30', '13:30'].map((time) => at(dayOffset, time))],
  )
  // Only shifts that have begun are written, and the end stays empty while it is still to come.
  // Whoever has already clocked in that day, by hand or in an earlier run, is left alone, which
  // makes this harmless to repeat.
  await sql.query(
    `insert into staff_attendance (branch_id, user_id, clock_in, clock_out, created_at)
     select branch_id, user_id, clock_in, case when clock_out < now() then clock_out end, clock_in
     from jsonb_populate_recordset(null::staff_attendance, $1) as shift
     where clock_in < now() and not exists (
       select from staff_attendance as own
       where own.user_id = shift.user_id and internal.day_of(own.clock_in) = internal.day_of(shift.clock_in))
     on conflict do nothing`,
    [JSON.stringify(shifts)],
  )
}

async function countDrawer(
  sql: Sql,
  branch: SeededBranch,
  { id, terminal_id, label }: { id: string; terminal_id: string; label: string },
  trading_date: string,
): Promise<void> {
  // A split sale has two payments and so two rows here; counting distinct sales keeps it at one,
  // while the amounts are still added up in full.
  const { rows } = await sql.query<{ cash: number; card: number; total: number; count: number }>(
    `select
       coalesce(sum(amount) filter (where pos_payments.payment_method = 'cash'), 0) as cash,
       coalesce(sum(amount) filter (where pos_payments.payment_method = 'card'), 0) as card,
       coalesce(sum(amount), 0) as total, count(distinct sales.id) as count
     from sales join pos_payments on sale_id = sales.id where cash_session_id = $1`,
    [id],
  )
  const { cash, card, total, count } = rows[0]!
  const manager = staffOf(branch, 'branch_manager')[0]!
  // Now and then a coin is missing.
  const missing = Number(trading_date.slice(-1)) === 4 ? 5 : 0
  // On dates ending in 4 the drawer is 5 short. With 1200 in cash sales, 1700 is expected and 1695
  // counted, a variance of -5; on other days both are equal.
  const [cash_expected, cash_counted] = [roundCents(FLOAT + cash), roundCents(FLOAT + cash - missing)]
  // Closes the shift through the function that serves real tills. The closure's id is built from
  // the session, so it is the same for the same drawer, and the card side has no variance.
  await closeShift.run({
    sql,
    place: { branchId: branch.id, terminalId: terminal_id, tenantId: DEMO_TENANT_ID, isKiosk: false },
    fields: {
      item: {
        client_closure_id: `tsc_${id}`,
        branch_id: branch.id,
        terminal_id,
        terminal_label: label,
        trading_date,
        shift_number: 1,
        shift_label: 'Shift 1',
        closed_by: manager.id,
        closed_by_name: manager.name,
        closed_at: at(offsetOf(trading_date), COUNTED),
        opening_float: FLOAT,
        cash_counted,
        cash_expected,
        cash_variance: -missing,
        card_counted: card,
        card_expected: card,
        card_variance: 0,
        total_revenue: total,
        transaction_count: count,
        cash_session_id: id,
        count: { total_cash_sales: cash, total_card_sales: card, total_sales: total, denominations: [] },
      },
    },
  } as never)
}

/**
 * Counted from the last delivery that came without a purchase order.
 */
const DAYS_BETWEEN_DELIVERIES = 7

/** Once a week each supplier brings what was sold since. Their invoices wait for the office. */
async function restock(sql: Sql, branch: SeededBranch): Promise<void> {
  // Sales are stored as negative movements, so the sum is turned round and rounded up: 2.4 kg sold
  // brings 3. The week is checked against the last delivery; a branch that has had none has
  // nothing to compare with and gets nothing. Suppliers are made distinct before numbers are
  // drawn, so each uses up one voucher number, and returned goods reduce what is brought.
  const { rows } = await sql.query<{ id: string }>(
    `with last as (
       select max(received_date) as at from grv_headers
       where branch_id = $2 and status in ('received', 'posted') and purchase_order_id is null
     ),
     line as (
       select product_id, ceil(-sum(quantity)) as quantity, supplier_id, name, cost_excl, vat_type
       from stock_movements join last on stock_movements.created_at > last.at join products on products.id = product_id
       where branch_id = $2 and reference_type = 'sale' and balance_after is not null and supplier_id is not null
         and last.at < now() - make_interval(days => ${DAYS_BETWEEN_DELIVERIES})
       group by product_id, products.id having sum(quantity) < 0
     ),
     voucher as (
       insert into grv_headers (tenant_id, branch_id, supplier_id, grv_number, supplier_invoice_number, received_date, received_by)
       select $1, $2, supplier_id, next_document_number($1, $2, 'grv', 'GRV'), 'INV-' || upper(left(supplier_id::text, 4))
         || to_char(now(), 'MMDD'), now(), $3
       from (select distinct supplier_id from line) as suppliers
       returning id, supplier_id
     ),
     lines as (
       insert into grv_lines (grv_id, product_id, product_name, quantity_ordered, quantity_received, unit_cost, vat_rate, tax_code)
       select voucher.id, product_id, name, quantity, quantity, cost_excl,
         case vat_type when 'zero' then 0 else 15 end, case vat_type when 'zero' then 'Zero' else 'Standard' end
       from line join voucher using (supplier_id)
     )
     select id from voucher`,
    [DEMO_TENANT_ID, branch.id, staffOf(branch, 'branch_manager')[0]!.id],
  )
  // The vouchers exist with all their lines by now, and each is taken in on its own.
  for (const { id } of rows) await takeIn(sql, id)
}

/**
 * The demonstration's stores have gone on trading while nobody looked: past days are finished and closed, and today has been
 * traded until now. What people have typed stays as it is. One day of one store at a time, so that tills are heard between.
 */
export async function tradeOn(db: Database, signal?: AbortSignal): Promise<void> {
  // Fixed once, so that the loop ends at the same day even if midnight passes while it runs.
  const today = sastDateString()
  // Orders and the operator's desk are brought up to date first, in a short transaction of their
  // own.
  await db.transaction(async (sql) => {
    await dateOpenOrders(sql)
    await dateOrdersToBring(sql)
    await beat(sql)
  })
  for (const branch of [RESTAURANT, SHOP]) {
    const { rows } = await db.query<{ last: string | null }>(
      `select max(trading_date)::text as last from day_end_closures where branch_id = $1 and status <> 'reopened'`,
      [branch.id],
    )
    // Somebody has deleted the store.
    if (!rows[0]?.last) continue
    // Starts the day after the last closure and ends with yesterday: closed on the 10th and opened
    // on the 13th, it works through the 11th and 12th. Dates in this form can be compared as text.
    for (let date = addDays(rows[0].last as TradingDate, 1); date < today; date = addDays(date, 1)) {
      // Asked between days, never within one, so the days already finished stay and the next start
      // goes on from there.
      if (signal?.aborted) return
      await db.transaction((sql) => endDay(sql, branch, date))
      // Gives the database free for a moment after each day, so that waiting tills get their turn.
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    }
    // Goods come in before today's sales are added. Since selling starts after the last completed
    // sale, calling this again the same day adds only what is new.
    await db.transaction(async (sql) => {
      await restock(sql, branch)
      const after = await lastSale(sql, branch, today)
      // By card: nobody has opened a drawer yet.
      await sell(sql, branch, today, { after, until: Date.now(), byCard: true })
      // Today is offset 0, so people whose shift has begun are clocked in and those still at work
      // have no end yet.
      await clock(sql, branch, 0)
    })
  }
  // Last, when the stores have caught up. Chapters told before are skipped, and a run that was
  // broken off between days does not get here.
  await tellStory(db)
}
