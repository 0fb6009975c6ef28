import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { roundCents } from '@/shared/money'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { asker, newSale, openShop, type Shop } from '../backend/functions/sync-terminal-data/fixtures'
import { type Backend, type Client, clientFor, startTestBackend, trustDevice } from '../backend/testing'
import { type Random, randomFrom } from './random'
import { seedsToPlay } from './settings'

/*
 * Three tills and an office over some days. Shifts change, run past midnight and lose their line; what a till does
 * arrives late, in its order, and sometimes twice. Tills are left out of day ends, days are closed anew, and sales are
 * voided whose drawer has been counted. In the end every sale is in one day end and in the books, and all cash is in one
 * bank deposit.
 */
const SEEDS = seedsToPlay(3)

const DAYS = 4
const TILLS = 3

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
const sum = async (text: string, ...params: unknown[]) =>
  Number(Object.values((await rows(text, ...params))[0]!)[0] ?? 0)

interface Till {
  id: string
  ask: Shop['ask']
  /** What the backend has yet to hear, in its order. */
  waiting: (() => Promise<{ ok: boolean }>)[]
  isOnline: boolean
}

interface Shift {
  sessionId: string
  float: number
  cash: number
  sales: number
  openedAt: string
  /** With which its cash is banked. */
  tradingDate: TradingDate
  paidOut: number
}

const at = (day: TradingDate, minutes: number) =>
  new Date(Date.parse(`${day}T00:00:00+02:00`) + minutes * 60_000).toISOString()

async function send(till: Till, random: Random): Promise<void> {
  while (till.isOnline && till.waiting.length > 0) {
    expect(await till.waiting[0]!()).toMatchObject({ ok: true })
    // The answer is lost now and then, and the till sends it again.
    if (random.chance(0.9)) till.waiting.shift()
  }
}

function openShift(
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
  const cash = random.pick([0, total, total, roundCents(total / 3)])
  const parts = [
    { payment_method: 'cash', amount: cash },
    { payment_method: random.pick(['card', 'eft', 'account', 'wallet']), amount: roundCents(total - cash) },
  ].filter(({ amount }) => amount !== 0)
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
  if (random.chance(0.03)) {
    item.discarded = { id: randomUUID(), at: created_at, staffId: null, managerId: null } as never
  } else shift.sales++
  shift.cash += cash
  till.waiting.push(() => till.ask('sync_sale', { item }))
}

function payOut(till: Till, shop: Shop, shift: Shift, random: Random, tradingDate: TradingDate): void {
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
  }
  till.waiting.push(() => till.ask('register_drawer_payout', { payout }))
}

/** Once, or a second time with another result. */
function count(till: Till, shop: Shop, shift: Shift, random: Random, closedAt: string): void {
  const expected = roundCents(shift.float + shift.cash)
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
function trade(till: Till, shop: Shop, random: Random, day: TradingDate): void {
  if (random.chance(0.1)) return
  const last = random.pick([21 * 60, 22 * 60 + 30, 25 * 60 + 30])
  const isNight = last > 24 * 60 && random.chance(0.5)
  const ends = [random.chance(0.4) ? 15 * 60 : [], last, isNight ? 28 * 60 : []].flat()
  let minute = 8 * 60
  for (const end of ends) {
    const shift = openShift(till, shop, random, day, at(day, minute))
    while (minute < end - 120) {
      minute += 1 + random.upTo(110)
      if (random.chance(0.85)) sell(till, shop, shift, random, at(day, minute))
      else payOut(till, shop, shift, random, day)
    }
    count(till, shop, shift, random, at(day, end))
    minute = end + 5
  }
}

async function closeDay(
  office: Client,
  shop: Shop,
  random: Random,
  tradingDate: TradingDate,
  isLive = random.chance(0.5),
): Promise<void> {
  const { branchId, people } = shop.tenant
  const ask = asker(office, { branchId })
  const read = () => ask('read_day_end', { tradingDate })
  for (const till of (await read()).tills) {
    if (till.is_closed) continue
    const reason = { terminalId: till.terminal_id!, tradingDate, reasonCode: 'terminal_offline' }
    expect(await ask('exclude_terminal', reason)).toMatchObject({ ok: true })
  }
  const { figures } = await read()
  const closure = {
    branch_id: branchId,
    trading_date: tradingDate,
    closed_by: people.branch_manager.id,
    client_closure_id: randomUUID(),
    total_revenue: figures.sales.total,
    transaction_count: figures.sales.sales_count,
    cash_counted: figures.cash.counted,
    // One that waited on a till was made on the day itself, perhaps before the last guests.
    closed_at: at(tradingDate, random.pick([21 * 60, 24 * 60])),
  }
  const live = isLive ? { clockOutStaff: true } : null
  const { data } = await office.functions.invoke('close-day-end', { body: { closure, live } })
  expect(data).toMatchObject({ ok: true })
  if (random.chance(0.25)) {
    const redo = { action: 'redo', branchId, tradingDate, reason: 'Miscounted' }
    expect((await office.functions.invoke('manage-day-end', { body: redo })).data).toMatchObject({ ok: true })
    // What was closed before the day was reopened stays away.
    await closeDay(office, shop, random, tradingDate, true)
  }
}

/** A customer brings back what he bought in a shift that has been counted since, perhaps on a closed day. */
async function voidCountedSale(office: Client, { tenant }: Shop, random: Random): Promise<void> {
  const { branchId } = tenant
  const sales = await rows<{ id: string; trading_date: TradingDate }>(
    `select sales.id, sales.trading_date::text from sales
     join terminal_shift_closures as z using (cash_session_id)
     where sales.branch_id = $1 and payment_status = 'completed' and total_amount > 0 and not exists (
       select from late_sales_reconciliation_queue where sale_id = sales.id and status = 'awaiting_review')
     order by sales.created_at, total_amount`,
    branchId,
  )
  if (sales.length === 0) return
  const { id: saleId, trading_date } = random.pick(sales)
  const given = { saleId, reason: 'Brought back', allowed: {} }
  expect(await asker(office, { branchId })('void_sale', given)).toMatchObject({ ok: true })
  const { error } = await office.rpc('amend_day_end', { p_branch_id: branchId, p_trading_date: trading_date })
  expect(error?.message ?? 'This day is not closed').toBe('This day is not closed')
}

async function settleLateSales(office: Client, { tenant }: Shop, random: Random): Promise<void> {
  const waiting = () =>
    rows<{ id: string }>(
      `select id from late_sales_reconciliation_queue where branch_id = $1 and status = 'awaiting_review' order by id limit 1`,
      tenant.branchId,
    )
  for (let [late] = await waiting(); late; [late] = await waiting()) {
    const action = random.pick(['amend_prior', 'amend_prior', 'roll_forward', 'discard'])
    const body = { branchId: tenant.branchId, queueId: late.id, action, wholeTill: random.chance(0.5) }
    expect((await office.functions.invoke('reconcile-late-sales', { body })).data).toMatchObject({ ok: true })
  }
}

it.each(SEEDS)(
  'closes days of three tills to the cent (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    const shop = await openShop(backend)
    const { id: tenantId, branchId, terminalId, people } = shop.tenant
    await rows(
      `with book as (insert into accounting_books (customer_id, name) values ($1, 'Books') returning id),
       kept as (update branches set book_id = book.id from book where branches.id = $2)
     select seed_default_coa(id) from book`,
      tenantId,
      branchId,
    )
    const office = await clientFor(backend, people.branch_manager)
    const tills: Till[] = []
    for (let at = 0; at < TILLS; at++) {
      const [added] = at
        ? await rows<{ id: string }>(
            'insert into terminals (branch_id, terminal_code) values ($1, $2) returning id',
            branchId,
            `T${at + 1}`,
          )
        : [{ id: terminalId }]
      const identity = await trustDevice(backend, { ...shop.tenant, terminalId: added!.id })
      const ask = asker(shop.client, { terminalAuth: identity })
      tills.push({ id: added!.id, ask, waiting: [], isOnline: true })
    }

    const today = sastDateString()
    for (let day = addDays(today, -DAYS); day < today; day = addDays(day, 1)) {
      for (const till of tills) {
        till.isOnline = random.chance(0.75)
        if (till.isOnline) await rows('update terminals set last_activity = now() where id = $1', till.id)
        trade(till, shop, random, day)
        await send(till, random)
      }
      if (random.chance(0.5)) await voidCountedSale(office, shop, random)
      if (random.chance(0.9)) await closeDay(office, shop, random, day)
      if (random.chance(0.3)) await voidCountedSale(office, shop, random)
      if (random.chance(0.5)) await settleLateSales(office, shop, random)
    }
    for (const till of tills) {
      till.isOnline = true
      await rows('update terminals set last_activity = now() where id = $1', till.id)
      await send(till, random)
    }
    await settleLateSales(office, shop, random)
    const open = await rows<{ day: TradingDate }>(
      `select day::date::text from generate_series($2::date, $3::date, interval '1 day') as day
     where not exists (select from day_end_closures where branch_id = $1 and trading_date = day and status <> 'reopened')`,
      branchId,
      addDays(today, -DAYS),
      today,
    )
    for (const { day } of open) await closeDay(office, shop, random, day, true)
    await expectAgreement(shop)
  },
  120_000,
)

async function expectAgreement({ tenant }: Shop): Promise<void> {
  const { branchId } = tenant
  const days = await rows(
    `select trading_date::text as day, total_revenue as closed, transaction_count as number,
       (select coalesce(sum(total_amount), 0) from sales
        where branch_id = $1 and trading_date = closure.trading_date and payment_status = 'completed') as sold,
       (select coalesce(sum(credit - debit), 0)
        from sales join journal_entries as entry on source_id = sales.id::text
        join journal_lines on journal_entry_id = entry.id join accounts on accounts.id = account_id
        where sales.branch_id = $1 and trading_date = closure.trading_date and account_code in ('4100', '2200')) as posted
     from day_end_closures as closure where branch_id = $1 order by 1`,
    branchId,
  )
  expect(days.filter(({ closed, sold, posted }) => closed !== sold || sold !== posted)).toEqual([])
  expect(await rows('select reason from internal.unposted_sources')).toEqual([])
  const atFault = await rows(
    `select * from internal.daily_balances($1, $2, $3)
     where not (sales_vs_payments_ok and sales_vs_closure_ok and closure_vs_ledger_ok)`,
    branchId,
    addDays(sastDateString(), -DAYS),
    sastDateString(),
  )
  expect(atFault).toEqual([])

  const balance = (code: string) =>
    sum(
      'select balance from accounts join branches using (book_id) where branches.id = $1 and account_code = $2',
      branchId,
      code,
    )
  expect(
    await sum(
      'select count(*) from terminal_shift_closures where branch_id = $1 and day_end_id is null and closure_status <> $2',
      branchId,
      'skipped_offline',
    ),
  ).toBe(0)
  const drawers = await rows(
    `select sum(cash_counted) as counted, sum(cash_expected) as expected, sum(opening_float) as float
     from terminal_shift_closures where branch_id = $1`,
    branchId,
  )
  const [banked] = await rows<{ bank: number; missing: number }>(
    `select sum(cash_counted) as counted, sum(cash_expected) as expected, sum(opening_float) as float,
       sum(greatest(cash_counted - opening_float, 0)) as bank,
       sum(greatest(opening_float - cash_counted, 0)) as missing
     from day_end_closures where branch_id = $1`,
    branchId,
  )
  expect([banked]).toMatchObject(drawers)
  const suspected = 'select reason from security_audit_log where branch_id = $1 and action_type = $2'
  expect(await rows(suspected, branchId, 'other_cash_expected')).toEqual([])
  // What was paid out of the drawers stands there until its own posting, and what their floats lack until they are filled.
  const paidOut = await sum('select sum(amount) from drawer_payouts where branch_id = $1', branchId)
  expect([await balance('1010'), await balance('1100')]).toEqual([paidOut - banked!.missing, banked!.bank])
}
