import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { checkCashSession } from '@/pos/till/gates/cashSession'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { readDrawer } from '@/terminal/cashup/drawer'
import { makeZRead } from '@/terminal/cashup/zRead'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice, signInTerminal } from '@/testing/device'
import { till } from '@/testing/tillClient'
import { asker, newSale, openShop, type Shop } from '../../backend/functions/sync-terminal-data/fixtures'
import { openBook } from '../../backend/schema/openSchema'
import { type Backend, clientFor, startTestBackend, trustDevice } from '../../backend/testing'
import { closeDay, readDayEnd } from './closeDay'
import { newDayEndClosureId } from './offlineCashUp'
import { readDayOnDevice } from './wizard/dayOnDevice'
import { openElsewhere } from './wizard/wrongBranch'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/shared/withTimeout', async (original) => ({
  ...(await original<object>()),
  withTimeout: (work: Promise<unknown>) => work,
}))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
vi.spyOn(console, 'warn').mockImplementation(() => {})

let backend: Backend
let shop: Shop
const device = newDevice()

beforeAll(async () => {
  backend = await startTestBackend()
  till.url = backend.url
  vi.stubGlobal('window', { fetch, location: { href: backend.url }, dispatchEvent: () => true })
})
afterAll(() => backend.close())

const FRIDAY = addDays(sastDateString(), -3)
const SATURDAY = addDays(FRIDAY, 1)
const at = (day: TradingDate, time: string) => new Date(`${day}T${time}:00+02:00`).toISOString()

const sql = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
const value = async (text: string, ...params: unknown[]) =>
  Object.values((await sql(text, ...params))[0] ?? {})[0]

beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  shop = await openShop(backend)
  signInTerminal(shop.identity)
  till.client = shop.client
  await openBook(backend.context.db, shop.tenant.id, shop.tenant.branchId)
  await sql('update terminals set last_activity = now() where branch_id = $1', shop.tenant.branchId)
})

const balance = (code: string) =>
  value(
    `select balance from accounts join branches using (book_id) where branches.id = $1 and account_code = $2`,
    shop.tenant.branchId,
    code,
  )

async function openShift(openedAt: string, float: number, terminalId = shop.tenant.terminalId) {
  const { branchId } = shop.tenant
  const id = (await value(
    `insert into cash_register_sessions (branch_id, terminal_id, opening_balance, opened_at) values ($1, $2, $3, $4)
     returning id`,
    branchId,
    terminalId,
    float,
    openedAt,
  )) as string
  return { id, branchId, terminalId, openedAt, openingFloat: float }
}
type Shift = Awaited<ReturnType<typeof openShift>>

async function sell(amount: number, created_at: string, { id, terminalId }: Shift, method = 'cash') {
  const header = { total_amount: amount, tax_amount: 0, created_at, payment_method: method }
  const item = newSale(shop, { ...header, cash_session_id: id, terminal_id: terminalId })
  item.pos_payments = [{ id: crypto.randomUUID(), payment_method: method, amount }]
  const identity =
    terminalId === shop.tenant.terminalId
      ? shop.identity
      : await trustDevice(backend, { ...shop.tenant, terminalId })
  const reply = await asker(shop.client, { terminalAuth: identity })('sync_sale', { item })
  expect(reply).toMatchObject({ ok: true })
  return reply.saleId
}

const counter = () => ({
  tenantId: shop.tenant.id,
  terminalLabel: 'T1',
  staffId: shop.tenant.people.cashier.id,
  staffName: 'Thabo',
})

async function count(shift: Shift, cash: number, countedAt?: string) {
  const drawer = await readDrawer(shift)
  const zRead = await makeZRead(
    { ...drawer, countedAt: countedAt ?? drawer.countedAt },
    { cash, card: 0, denominations: [{ denomination: 100, quantity: Math.floor(cash / 100) }] },
    counter(),
  )
  return { drawer, zRead }
}

async function close(tradingDate: TradingDate, more: object = {}) {
  const { id: tenantId, branchId, people } = shop.tenant
  const state = await readDayEnd(branchId, tradingDate)
  return closeDay({
    id: newDayEndClosureId(),
    branchId,
    tenantId,
    state,
    closedBy: people.branch_manager.id,
    clockOutStaff: false,
    ...more,
  })
}

const soldOn = async (day: TradingDate) =>
  (
    await sql('select total from internal.sales_by_day(array[$1::uuid], $2, $2)', shop.tenant.branchId, day)
  )[0]?.total ?? 0

describe('sales follow the calendar, cash follows the drawer', () => {
  it('in a night past midnight', async () => {
    const night = await openShift(at(FRIDAY, '17:00'), 500)
    await sell(1000, at(FRIDAY, '20:00'), night)
    await sell(800, at(SATURDAY, '00:45'), night)
    const { drawer, zRead } = await count(night, 2300, at(SATURDAY, '01:30'))
    expect([drawer.expected.cash, drawer.tradingDate, zRead.status]).toEqual([2300, FRIDAY, 'synced'])
    expect(await checkCashSession(shop.tenant.branchId, shop.tenant.terminalId)).toBeNull()

    expect(await close(FRIDAY)).toMatchObject({
      ...{ total_revenue: 1000, cash_expected: 2300, cash_counted: 2300, variance: 0, opening_float: 500 },
      other_days_cash: 800,
    })
    expect([await soldOn(FRIDAY), await soldOn(SATURDAY)]).toEqual([1000, 800])
    expect([await balance('1010'), await balance('1100'), await balance('4100')]).toEqual([0, 1800, 1800])

    // The next float holds none of it.
    const next = await openShift(at(SATURDAY, '08:00'), 500)
    expect((await readDrawer(next)).expected.cash).toBe(500)
    await count(next, 500, at(SATURDAY, '12:00'))
    expect(await close(SATURDAY)).toMatchObject({ total_revenue: 800, cash_expected: 500, variance: 0 })
    expect(await balance('1010')).toBe(0)
  })

  it('with two shifts on one till, each with its own float', async () => {
    const morning = await openShift(at(FRIDAY, '08:00'), 500)
    await sell(1000, at(FRIDAY, '10:00'), morning)
    await count(morning, 1500, at(FRIDAY, '15:00'))
    const evening = await openShift(at(FRIDAY, '15:10'), 300)
    await sell(800, at(FRIDAY, '20:00'), evening)
    await expect(close(FRIDAY)).rejects.toMatchObject({ reply: { code: 'TILLS_OPEN' } })
    await count(evening, 1090, at(FRIDAY, '22:00'))
    expect(await close(FRIDAY)).toMatchObject({ cash_expected: 2600, cash_counted: 2590, variance: -10 })
    expect([await balance('1010'), await balance('1100'), await balance('6900')]).toEqual([0, 1790, 10])
  })

  it('at a till that is left out: it counts when it is back, and its late sales go where a manager says', async () => {
    const { branchId, people } = shop.tenant
    const other = (await value(
      `insert into terminals (branch_id, terminal_code, last_activity) values ($1, 'T2', $2) returning id`,
      branchId,
      at(FRIDAY, '18:00'),
    )) as string
    const first = await openShift(at(FRIDAY, '08:00'), 500)
    const second = await openShift(at(FRIDAY, '08:00'), 500, other)
    await sell(1000, at(FRIDAY, '10:00'), first)
    await count(first, 1500, at(FRIDAY, '21:00'))
    const manager = await clientFor(backend, people.branch_manager)
    const exclude = { action: 'exclude_terminal', branchId, terminalId: other, tradingDate: FRIDAY }
    await manager.functions.invoke('sync-terminal-data', {
      body: { ...exclude, reasonCode: 'terminal_offline' },
    })
    const friday = await close(FRIDAY)
    expect(friday).toMatchObject({ total_revenue: 1000, cash_counted: 1500 })

    await sql('update terminals set last_activity = now() where id = $1', other)
    await sell(2500, at(FRIDAY, '19:00'), second)
    await sell(30, at(FRIDAY, '20:00'), second)
    expect(await balance('4100')).toBe(1000)
    const { drawer } = await count(second, 3030, at(SATURDAY, '08:00'))
    expect(drawer.expected.cash).toBe(3030)

    const late = await sql('select id from late_sales_reconciliation_queue where branch_id = $1', branchId)
    const settle = { branchId, queueId: late[0]!.id, action: 'amend_prior', wholeTill: true }
    const { data } = await manager.functions.invoke('reconcile-late-sales', { body: settle })
    expect(data).toEqual({ ok: true, settled: 2 })
    expect(
      await sql('select status, total_revenue, cash_counted from day_end_closures where id = $1', friday!.id),
    ).toEqual([{ status: 'amended', total_revenue: 3530, cash_counted: 1500 }])
    expect(await soldOn(FRIDAY)).toBe(3530)
    expect(await close(SATURDAY)).toMatchObject({
      total_revenue: 0,
      cash_counted: 3030,
      other_days_cash: 2530,
    })
    expect([await balance('1010'), await balance('1100')]).toEqual([0, 3530])
  })
})

it.each([
  ['switched off after its count', { heard: at(FRIDAY, '23:30') }, true],
  ['counted after midnight, and off before the morning', { heard: at(SATURDAY, '04:00') }, true],
  ['heard of on Saturday', { heard: at(SATURDAY, '10:00') }, false],
  ['with a sale of Saturday', { heard: at(FRIDAY, '23:30'), soldAt: at(SATURDAY, '12:00') }, false],
  ['that was never counted', { heard: at(FRIDAY, '23:30'), isCounted: false }, false],
])('waits on Saturday for a second till only if it may have sales: %s', async (_, facts, isClosed) => {
  const { heard, soldAt = null, isCounted = true } = facts as Record<string, string> & { isCounted?: boolean }
  const { branchId } = shop.tenant
  const [second] = await sql<{ id: string }>(
    `insert into terminals (branch_id, terminal_code, last_activity) values ($1, 'T2', $2) returning id`,
    ...[branchId, heard],
  )
  if (isCounted) {
    const shift = await openShift(at(FRIDAY, '08:00'), 500, second!.id)
    await count(shift, 500, heard! > at(SATURDAY, '00:00') ? at(SATURDAY, '01:30') : at(FRIDAY, '22:00'))
  }
  if (soldAt) {
    await sql(
      `insert into sales (branch_id, terminal_id, created_at, trading_date, total_amount) values ($1, $2, $3, $4, 10)`,
      ...[branchId, second!.id, soldAt, SATURDAY],
    )
  }
  const { tills } = await readDayEnd(branchId, SATURDAY)
  expect(tills.find(({ terminal_id }) => terminal_id === second!.id)).toMatchObject({ is_closed: isClosed })
})

it('lists the goods of the day, and what was paid out of its drawers while they were open', async () => {
  const { branchId, terminalId } = shop.tenant
  const night = await openShift(at(FRIDAY, '17:00'), 500)
  await sell(100, at(FRIDAY, '20:00'), night)
  await sell(50, at(FRIDAY, '21:00'), night)
  await sell(70, at(SATURDAY, '00:30'), night)
  const back = newSale(shop, {
    ...{ total_amount: -28, tax_amount: 0, created_at: at(FRIDAY, '22:00'), cash_session_id: night.id },
  })
  const returned = (line: object, price: number) => ({
    ...line,
    quantity: 1,
    unit_price: -price,
    subtotal: -price,
  })
  back.sale_items = [returned(back.sale_items[0]!, 10), returned(back.sale_items[1]!, 18)] as never
  back.pos_payments = [{ id: crypto.randomUUID(), payment_method: 'cash', amount: -28 }]
  expect(await shop.ask('sync_sale', { item: back })).toMatchObject({ ok: true })
  for (const [reason, paidAt] of [
    ['Before the shift', at(FRIDAY, '16:00')],
    ['Taxi after midnight', at(SATURDAY, '00:45')],
  ]) {
    await sql(
      `insert into drawer_payouts (branch_id, terminal_id, trading_date, amount, reason, created_at)
       values ($1, $2, $3, 60, $4, $5)`,
      ...[branchId, terminalId, FRIDAY, reason, paidAt],
    )
  }
  await count(night, 660, at(SATURDAY, '01:30'))
  const { items, payouts } = await readDayEnd(branchId, FRIDAY, null, true)
  expect(items).toEqual([
    { name: 'Cola', isCombo: false, quantity: 3, revenue: 30 },
    { name: 'Brown bread', isCombo: false, quantity: 1, revenue: 18 },
  ])
  expect(payouts.map(({ reason }) => reason)).toEqual(['Taxi after midnight'])
  expect((await readDayEnd(branchId, FRIDAY)).items).toBeNull()
})

it('refuses figures that are no longer true, and tells the second who has closed the day', async () => {
  const { branchId, people } = shop.tenant
  const shift = await openShift(at(FRIDAY, '08:00'), 500)
  await sell(100, at(FRIDAY, '10:00'), shift)
  await count(shift, 600, at(FRIDAY, '21:00'))
  const state = await readDayEnd(branchId, FRIDAY)
  await sell(50, at(FRIDAY, '20:00'), shift)
  await expect(close(FRIDAY, { state })).rejects.toMatchObject({
    reply: { code: 'CHANGED', figures: { sales: { total: 150 } } },
  })
  expect(await sql('select from day_end_closures where branch_id = $1', branchId)).toEqual([])
  const id = newDayEndClosureId()
  expect(await close(FRIDAY, { id })).toMatchObject({ total_revenue: 150 })
  // The answer was lost.
  expect(await close(FRIDAY, { id })).toMatchObject({ total_revenue: 150 })
  await expect(close(FRIDAY)).rejects.toMatchObject({
    reply: { code: 'CLOSED', closed: { closed_by_name: people.branch_manager.fullName, cash_counted: 600 } },
  })
})

it('banks what was counted on one table, and not what the tills had counted', async () => {
  const { branchId, people } = shop.tenant
  const morning = await openShift(at(FRIDAY, '08:00'), 500)
  await sell(1000, at(FRIDAY, '10:00'), morning)
  await count(morning, 1400, at(FRIDAY, '15:00'))
  const state = await readDayEnd(branchId, FRIDAY)
  const recount = { float: 500, expected: 1500, counted: 1495 }
  const evening = await openShift(at(FRIDAY, '15:10'), 300)
  await count(evening, 300, at(FRIDAY, '21:00'))
  // The second drawer didn't lie on the table.
  await expect(close(FRIDAY, { state, count: recount })).rejects.toMatchObject({ reply: { code: 'CHANGED' } })

  const both = { float: 800, expected: 1800, counted: 1795 }
  expect(await close(FRIDAY, { count: both })).toMatchObject({
    ...{ opening_float: 800, cash_expected: 1800, cash_counted: 1795, variance: -5, tills_counted: 1700 },
  })
  expect([await balance('1010'), await balance('1100'), await balance('6900')]).toEqual([0, 995, 5])
  const manager = await clientFor(backend, people.branch_manager)
  const redo = { action: 'redo', branchId, tradingDate: FRIDAY, reason: 'Miscounted' }
  await manager.functions.invoke('manage-day-end', { body: redo })
  expect(await close(FRIDAY)).toMatchObject({ cash_counted: 1700, tills_counted: null })
  expect([await balance('1010'), await balance('1100'), await balance('6900')]).toEqual([0, 900, 100])
})

it('tells an office that closes today for a branch where nothing has happened where the tills are open', async () => {
  const { id, branchId, people } = shop.tenant
  const [quiet] = await sql<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Quiet', $2) returning id`,
    ...[id, `Q${branchId}`],
  )
  await openShift(new Date().toISOString(), 500)
  localStorage.clear()
  till.client = await clientFor(backend, people.customer_admin)
  const stopped = async (branch: string, day?: TradingDate) =>
    openElsewhere(await readDayEnd(branch, day), branch, id)
  expect(await stopped(quiet!.id)).toMatch(/^The open till.* is at ".+", not the branch/)
  expect(await stopped(quiet!.id, FRIDAY)).toBeNull()
  expect(await stopped(branchId)).toBeNull()
})

it('knows without a line what the backend would say of this till', async () => {
  const { branchId } = shop.tenant
  const shift = await openShift(at(FRIDAY, '08:00'), 500)
  await sell(1000, at(FRIDAY, '10:00'), shift)
  await sell(250, at(FRIDAY, '11:00'), shift, 'card')
  await sell(70, at(SATURDAY, '00:30'), shift)
  await count(shift, 1560, at(SATURDAY, '01:00'))
  const told = await readDayEnd(branchId, FRIDAY, null, true)
  device.onLine = false
  const known = await readDayOnDevice(branchId, FRIDAY, null)
  expect(told.figures).toMatchObject({ ...known.figures, cash: { ...known.figures.cash, other_days: 70 } })
  expect(known.items).toEqual(told.items)
  expect(known.drawers).toMatchObject([{ cash_counted: 1560, cash_variance: -10 }])
  expect(known.tills).toMatchObject([{ is_closed: true }])
})

it('banks a day that is counted and closed anew once, by its new figures', async () => {
  const { branchId, people } = shop.tenant
  const shift = await openShift(at(FRIDAY, '08:00'), 500)
  await sell(1000, at(FRIDAY, '10:00'), shift)
  await count(shift, 1400, at(FRIDAY, '21:00'))
  await close(FRIDAY)
  expect([await balance('1100'), await balance('6900')]).toEqual([900, 100])
  const manager = await clientFor(backend, people.branch_manager)
  await manager.functions.invoke('manage-day-end', {
    body: { action: 'redo', branchId, tradingDate: FRIDAY, reason: 'Miscounted' },
  })
  await count(shift, 1500, at(FRIDAY, '21:10'))
  expect(await close(FRIDAY)).toMatchObject({ cash_counted: 1500, variance: 0 })
  expect([await balance('1010'), await balance('1100'), await balance('6900')]).toEqual([0, 1000, 0])
  expect(
    await sql('select action from day_end_audit_log where branch_id = $1 order by created_at', branchId),
  ).toEqual([{ action: 'reopened' }, { action: 'recounted' }, { action: 'replaced' }])
})

it('lets a manager correct a miscount that has its next float already, until the day is closed', async () => {
  const { branchId, people } = shop.tenant
  const morning = await openShift(at(FRIDAY, '08:00'), 500)
  await sell(1000, at(FRIDAY, '10:00'), morning)
  await count(morning, 1400, at(FRIDAY, '15:00'))
  const evening = await openShift(at(FRIDAY, '15:10'), 300)
  await count(evening, 300, at(FRIDAY, '21:00'))

  const [drawer] = (await readDayEnd(branchId, FRIDAY)).drawers
  const correction = { drawerId: drawer!.id, seen: 1400, cash: 1500, reason: 'A R100 note under the tray' }
  expect(await shop.ask('correct_count', correction)).toMatchObject({ ok: false, code: 'APPROVAL_NEEDED' })
  const office = asker(await clientFor(backend, people.branch_manager), { branchId })
  expect(await office('correct_count', correction)).toMatchObject({ ok: true })
  // The answer was lost; and a colleague still sees the old count.
  expect(await office('correct_count', correction)).toMatchObject({ ok: true })
  expect(await office('correct_count', { ...correction, cash: 1450 })).toMatchObject({ ok: false })
  expect(
    await sql(
      `select performed_by, notes, metadata -> 'difference' as difference, metadata #> '{before,cash_counted}' as before
       from day_end_audit_log where branch_id = $1`,
      branchId,
    ),
  ).toEqual([
    { performed_by: people.branch_manager.id, notes: correction.reason, difference: 100, before: 1400 },
  ])

  expect(await close(FRIDAY)).toMatchObject({ cash_expected: 1800, cash_counted: 1800, variance: 0 })
  expect([await balance('1100'), await balance('6900')]).toEqual([1000, 0])
  const late = { ...correction, seen: 1500, cash: 1490 }
  expect(await office('correct_count', late)).toMatchObject({ ok: false, code: 'CLOSED' })
  const redo = { action: 'redo', branchId, tradingDate: FRIDAY, reason: 'Miscounted' }
  await (await clientFor(backend, people.branch_manager)).functions.invoke('manage-day-end', { body: redo })
  expect(await office('correct_count', late)).toMatchObject({ ok: true })
  expect(await close(FRIDAY)).toMatchObject({ cash_counted: 1790, variance: -10 })
  expect([await balance('1100'), await balance('6900')]).toEqual([990, 10])
})

it('banks what was counted when a sale is voided after the count, also where the day is counted and closed anew', async () => {
  const { branchId, people } = shop.tenant
  const shift = await openShift(at(FRIDAY, '08:00'), 500)
  const [first, second] = [
    await sell(1000, at(FRIDAY, '10:00'), shift),
    await sell(70, at(FRIDAY, '11:00'), shift),
  ]
  await sell(30, at(FRIDAY, '12:00'), shift)
  await count(shift, 1600, at(FRIDAY, '21:00'))
  const manager = await clientFor(backend, people.branch_manager)
  const voidSale = async (saleId: string) =>
    expect(
      await asker(manager, { branchId })('void_sale', { saleId, reason: 'Brought back', allowed: {} }),
    ).toMatchObject({ ok: true })
  const books = async () => [await balance('1010'), await balance('1100'), await balance('6900')]
  // The customer has his money from a drawer that will lack it.
  await voidSale(second)
  const { figures } = await readDayEnd(branchId, FRIDAY)
  expect(figures.cash).toMatchObject({ expected: 1600, voided_since: 70 })
  await close(FRIDAY)
  expect(await books()).toEqual([0, 1100, -70])
  await voidSale(first)
  expect(await books()).toEqual([0, 1100, -1070])

  const redo = { action: 'redo', branchId, tradingDate: FRIDAY, reason: 'Paid back from this drawer' }
  expect((await manager.functions.invoke('manage-day-end', { body: redo })).data).toMatchObject({ ok: true })
  await count(shift, 530)
  expect(await close(FRIDAY)).toMatchObject({ total_revenue: 30, cash_expected: 530, variance: 0 })
  expect(await books()).toEqual([0, 30, 0])
})

it('takes no cash for found where drawers paid out more than they took', async () => {
  const shift = await openShift(at(FRIDAY, '08:00'), 500)
  await sell(100, at(FRIDAY, '10:00'), shift)
  await sell(-164, at(FRIDAY, '11:00'), shift)
  await count(shift, 430, at(FRIDAY, '21:00'))
  expect(await close(FRIDAY)).toMatchObject({ cash_expected: 436, variance: -6 })
  expect([await balance('1010'), await balance('1100'), await balance('6900')]).toEqual([-70, 0, 6])
})

it('goes on in a shift that was counted when a manager stops the day end, and counts it whole', async () => {
  const { branchId, terminalId, people } = shop.tenant
  const shift = await openShift(at(FRIDAY, '08:00'), 500)
  await sell(100, at(FRIDAY, '10:00'), shift)
  await count(shift, 590, at(FRIDAY, '15:00'))
  const manager = await clientFor(backend, people.branch_manager)
  const stop = { action: 'stop_in_progress', branchId, tradingDate: FRIDAY }
  expect((await manager.functions.invoke('manage-day-end', { body: stop })).data).toEqual({ ok: true })
  // Asked for a new float, the cashier would count the takings as one.
  expect(await checkCashSession(branchId, terminalId)).toMatchObject({ id: shift.id, opening_balance: 500 })
  await sell(50, at(FRIDAY, '16:00'), shift)
  await count(shift, 650, at(FRIDAY, '21:00'))
  expect(await checkCashSession(branchId, terminalId)).toBeNull()
  expect(await close(FRIDAY)).toMatchObject({ total_revenue: 150, cash_counted: 650, variance: 0 })
  expect([await balance('1010'), await balance('1100')]).toEqual([0, 150])
})

it('keeps a count that was made without a line once, with its shift, and the newest of two', async () => {
  const { branchId, terminalId } = shop.tenant
  const shift = await openShift(at(FRIDAY, '08:00'), 500)
  device.onLine = false
  await count(shift, 400, at(FRIDAY, '21:00'))
  await count(shift, 500, at(FRIDAY, '21:05'))
  device.onLine = true
  // The backend still calls the shift open.
  expect(await checkCashSession(branchId, terminalId)).toBeNull()
  expect(await drainAll()).toMatchObject({ shiftClosures: { synced: 1 } })
  expect(await drainAll()).toMatchObject({ shiftClosures: { synced: 0 } })
  expect(
    await sql(
      `select z.cash_counted, session.status, session.closing_balance, recon.cash_in_drawer, quantity
       from terminal_shift_closures z join cash_register_sessions session on session.id = cash_session_id
       join cash_reconciliations recon on recon.session_id = session.id
       join cash_counts coins on coins.session_id = session.id where z.branch_id = $1`,
      branchId,
    ),
  ).toEqual([{ cash_counted: 500, status: 'closed', closing_balance: 500, cash_in_drawer: 500, quantity: 5 }])
})

it('offers the day of the last shift after midnight, and closes missed days together with it', async () => {
  const { branchId } = shop.tenant
  const yesterday = addDays(sastDateString(), -1)
  expect(await readDayEnd(branchId)).toMatchObject({ runningDay: sastDateString() })
  const missed = await openShift(at(FRIDAY, '08:00'), 100)
  await sell(40, at(FRIDAY, '10:00'), missed)
  await count(missed, 140, at(FRIDAY, '21:00'))
  const night = await openShift(at(yesterday, '17:00'), 100)
  await sell(60, at(yesterday, '20:00'), night)
  await count(night, 160)

  const coveredDates = [FRIDAY]
  const state = await readDayEnd(branchId, null, coveredDates)
  expect(state).toMatchObject({ runningDay: yesterday, tradingDate: yesterday, closed: null })
  expect(await close(yesterday, { state, coveredDates })).toMatchObject({
    ...{ total_revenue: 100, cash_counted: 300, covered_dates: coveredDates },
  })
  expect((await readDayEnd(branchId, FRIDAY)).closed).toMatchObject({ total_revenue: 100 })
  expect((await readDayEnd(branchId)).runningDay).toBe(sastDateString())
})

it('takes the cash-up of a waiter for no count of the till', async () => {
  const { branchId, people } = shop.tenant
  await openShift(at(FRIDAY, '08:00'), 500)
  const item = { client_recon_id: `waiter_${branchId}`, user_id: people.waiter.id }
  const reply = await shop.ask('sync_cash_reconciliation', {
    item: { ...item, reconciliation: { cash_in_drawer: 180 } },
  })
  expect(reply).toMatchObject({ ok: true })
  expect(
    await sql(
      `select terminal_id, status from cash_reconciliations recon join cash_register_sessions session on session.id = session_id
       where recon.id = $1`,
      reply.reconciliationId,
    ),
  ).toEqual([{ terminal_id: null, status: 'closed' }])
})
