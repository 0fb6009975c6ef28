/*
 * Runs the office's day-end functions against a test backend and the device's offline stores,
 * without any page. The helpers write sales, shift closures and day ends straight into the
 * database, while the functions under test go through the client of whoever signed in last. A new
 * tenant and empty stores precede each test, so the tests share the backend but not its data. The
 * first group checks how days, branches and device copies are reported; the second checks what
 * changes when late sales, closures, drawers and schedules are handled.
 */
import { afterAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { toCachedSaleRow } from '@/device/history/cachedSales'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { newDevice } from '@/testing/device'
import { till } from '@/testing/tillClient'
import { clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { readSchedule, saveSchedule } from '../schedule/schedules'
import { readBranchToday } from './branchToday'
import { type BranchDays, readDayEnds, readDayEndsOnDevice } from './dayEnds'
import { readLateSales, readLateSalesOfTill, settleLateSales } from './lateSales'
import { manageDayEnd } from './manageDayEnd'
import { closeDrawer, openDrawer, readOwnDrawer } from './officeDrawer'

// Puts the test client in place of the real one for the modules under test. Vitest hoists this
// call above the imports, so they get the replacement from the start.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

newDevice()
const backend = await startTestBackend()
afterAll(() => backend.close())

/**
 * Replaced before each test; the helpers read it when they are called, not when they are defined.
 */
let tenant: Tenant
/**
 * Changes who calls the backend from here on, until the next sign-in. A test that needs somebody
 * other than the branch manager has to call it itself.
 */
const signIn = async (person: { id: string }) => {
  till.client = await clientFor(backend, person)
}
/**
 * Goes to the database directly and not through the signed-in client, so it can prepare and
 * inspect rows whoever is signed in at the time.
 */
const sql = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeEach(async () => {
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  tenant = await newTenant(backend)
  await signIn(tenant.people.branch_manager)
})

/**
 * Counts back from today's date in South Africa, so 0 is today and 1 is yesterday. The tests have
 * no fixed dates for sales and hold on whatever day they run.
 */
const daysAgo = (days: number): TradingDate => addDays(sastDateString(), -days)
/**
 * Midday with the South African offset, far from both ends of the trading day.
 */
const noonOf = (date: TradingDate) => `${date}T12:00:00+02:00`

/** Completed as tills do it: by then the day may be closed. */
async function sell(date: TradingDate, amount: number, time = noonOf(date)): Promise<void> {
  const [sale] = await sql<{ id: string }>(
    `insert into sales (branch_id, terminal_id, total_amount, payment_method, payment_status, order_status, created_at)
     values ($1, $2, $3, 'cash', 'completed', 'pending', $4) returning id`,
    ...[tenant.branchId, tenant.terminalId, amount, time],
  )
  // A second step on purpose: the sale becomes complete only now, so calling this for a day that
  // is already closed makes a late sale.
  await sql(`update sales set order_status = 'completed' where id = $1`, sale!.id)
}

/**
 * Records that the till has been counted for the date, without a day end of the branch.
 */
const countShift = (date: TradingDate) =>
  sql(
    `insert into terminal_shift_closures (branch_id, terminal_id, trading_date, closed_at) values ($1, $2, $3, $4)`,
    ...[tenant.branchId, tenant.terminalId, date, noonOf(date)],
  )

/**
 * Closes a day at 22:00, along with earlier days if they are given. A sale timed at noon therefore
 * lies before the close and one at 23:00 after it, whenever the test writes them.
 */
async function close(date: TradingDate, covered: TradingDate[] | null = null): Promise<string> {
  const [closure] = await sql<{ id: string }>(
    `insert into day_end_closures (branch_id, trading_date, closed_at, covered_dates) values ($1, $2, $3, $4) returning id`,
    ...[tenant.branchId, date, `${date}T22:00:00+02:00`, covered],
  )
  // Settling needs the id of the row, so the insert has to come first.
  await sql('select internal.settle_day_end($1)', closure!.id)
  return closure!.id
}

/**
 * Reduces the first branch to date, status and sum per day, newest day first.
 */
const shown = ([branch]: BranchDays[]) =>
  branch!.days.map(({ trading_date, status, sales_total }) => [trading_date, status, sales_total])
const ofBranch = async (days = 14) => readDayEnds({ branchId: tenant.branchId }, days)

describe('how days have ended', () => {
  // Each day stands for one case: yesterday has a sale and a shift but no day end, so it is
  // partial; the day before has a sale only, so it is open; five days ago has no sale, yet is
  // closed because the day end of the fourth covers it. Although 14 days are asked for, the empty
  // ones end after a week.
  it('says of each day what is closed and what is missing', async () => {
    await sell(daysAgo(0), 10)
    await sell(daysAgo(1), 20)
    await countShift(daysAgo(1))
    await sell(daysAgo(2), 30)
    await sell(daysAgo(4), 40)
    await close(daysAgo(4), [daysAgo(5)])
    // Nothing was sold on the others. A quiet day is shown for a week.
    expect(shown(await ofBranch())).toEqual([
      [daysAgo(0), 'today', 10],
      [daysAgo(1), 'partial', 20],
      [daysAgo(2), 'open', 30],
      [daysAgo(3), 'ok', 0],
      [daysAgo(4), 'closed', 40],
      [daysAgo(5), 'closed', 0],
      [daysAgo(6), 'ok', 0],
    ])
    // Place 5 is five days ago. The closure it carries is dated four days ago, which is how a
    // covered day can be told from one with its own day end.
    expect((await ofBranch())[0]!.days[5]!.closure!.trading_date).toBe(daysAgo(4))
  })

  // The tenant starts with one terminal that is expected to be counted. Set to lookup mode it no
  // longer is, and the number falls to 0.
  it('expects no shift of a terminal that only shows prices', async () => {
    const { branchId, terminalId } = tenant
    expect((await ofBranch())[0]!.terminals).toBe(1)
    await sql(
      `insert into terminal_settings (branch_id, terminal_id, settings) values ($1, $2, '{"terminal_mode": {"mode": "lookup"}}')`,
      branchId,
      terminalId,
    )
    expect((await ofBranch())[0]!.terminals).toBe(0)
  })

  // The day is closed at 22:00 with 100. The 20 is timed at noon but written after the close, so
  // it is late; 30 and 8 are rung at 23:00, so they make 2 sales of 38 that are not late.
  it('explains what today has sold beside its closed day', async () => {
    const today = daysAgo(0)
    await sell(today, 100)
    await close(today)
    await sell(today, 20)
    for (const amount of [30, 8]) await sell(today, amount, `${today}T23:00:00+02:00`)
    const { sales, uncounted } = await readBranchToday(tenant.branchId)
    expect(uncounted).toMatchObject([
      { is_late: false, number: 2, total: 38 },
      { is_late: true, number: 1, total: 20 },
    ])
    // Today's figures take in everything, 100 + 20 + 38 = 158, while the closed day stays at the
    // 100 it was counted with.
    expect([sales!.total, shown(await ofBranch())[0]![2]]).toEqual([158, 100])
  })

  // The manager sees one branch. The company's administrator also sees the second, but not the
  // sandbox.
  it('shows the branches of a company where the user works, and no others', async () => {
    const { id: tenantId, people } = tenant
    await sql(
      `insert into branches (customer_id, name, code, is_sandbox) values ($1, 'Second', 'S2', false), ($1, 'Test', 'S3', true)`,
      tenantId,
    )
    const names = async () => (await readDayEnds({ tenantId }, 7)).map(({ branchName }) => branchName)
    expect(await names()).toHaveLength(1)
    await signIn(people.customer_admin)
    expect(await names()).toEqual([expect.stringMatching(/^Branch/), 'Second'])
    // An administrator of another company gets empty lists for these branches, but an error when
    // asking for today's figures of one. The outer tenant is left as it was, so the ids asked for
    // still belong to the first company.
    await signIn((await newTenant(backend)).people.customer_admin)
    expect(await names()).toEqual([])
    expect(await ofBranch()).toEqual([])
    await expect(readBranchToday(tenant.branchId)).rejects.toThrow('permission denied')
  })

  // The sale named known lies both in the queue and in the history and must count once, by its
  // client id. With the one that is only queued, yesterday comes to 50 + 50 = 100; the voided sale
  // adds nothing.
  it('counts on a device what waits there once, and forgets what was taken back', async () => {
    const { branchId, terminalId } = tenant
    const sale = { branch_id: branchId, created_at: noonOf(daysAgo(1)), total_amount: 50 }
    const queued = (id: string) => ({
      ...{ id, client_sale_id: id, branch_id: branchId, status: 'queued', attempts: 0 },
      ...{ sale: { ...sale, client_sale_id: id }, sale_items: [], created_at: sale.created_at },
    })
    await offlineStorage.bulkSet(STORES.PENDING_SALES, [queued('known'), queued('only-here')])
    await offlineStorage.bulkSet(STORES.SALES_HISTORY, [
      toCachedSaleRow({ ...sale, id: 'known', client_sale_id: 'known', payment_status: 'queued' }),
      toCachedSaleRow({ ...sale, id: 'gone', payment_status: 'voided' }),
      toCachedSaleRow({ ...sale, id: 'after-the-close', created_at: noonOf(daysAgo(2)) }),
    ])
    const closure = { branch_id: branchId, closed_at: noonOf(daysAgo(2)) }
    // The reopened closure no longer closes yesterday, which is therefore open. The other one does
    // close its day.
    await offlineStorage.bulkSet(STORES.DAY_END_CLOSURES_CACHE, [
      { ...closure, id: 'a', trading_date: daysAgo(1), status: 'reopened' },
      { ...closure, id: 'b', trading_date: daysAgo(2), status: 'closed', total_revenue: 300 },
    ])
    await offlineStorage.set(STORES.TERMINAL_SHIFT_CLOSURES, {
      ...{ client_closure_id: 'z', branch_id: branchId, terminal_id: terminalId, trading_date: daysAgo(2) },
    })
    // Two days ago shows the 300 of its closure; the cached sale of 50 on that date is not added.
    expect(shown(await readDayEndsOnDevice(branchId, 3))).toEqual([
      [daysAgo(0), 'today', 0],
      [daysAgo(1), 'open', 100],
      [daysAgo(2), 'closed', 300],
    ])
  })
})

describe('what a manager does about it', () => {
  // Sales of 1, 2 and 4 reach a closed day of 100. They wait as 3 sales worth 7, and the day stays
  // at 100 until somebody decides.
  it('settles all late sales of a till at once, or one of them', async () => {
    const { branchId } = tenant
    await sell(daysAgo(1), 100)
    await close(daysAgo(1))
    for (const amount of [1, 2, 4]) await sell(daysAgo(1), amount)
    const [late] = await readLateSales(branchId)
    expect(late).toMatchObject({ trading_date: daysAgo(1), sales: 3, total: 7 })
    // The empty objects match any day, but the array must have exactly these seven.
    expect((await ofBranch())[0]).toMatchObject({
      lateSales: 3,
      days: [{}, { sales_total: 100 }, {}, {}, {}, {}, {}],
    })

    // This is the sale of 1, since 6 is left after it. It is rolled forward by its own id, and the
    // rest is then amended by the id of the till's row.
    const [first] = await readLateSalesOfTill(branchId, late!)
    const answer = { branchId, notes: ' ' }
    await settleLateSales({ ...answer, queueId: first!.id, action: 'roll_forward', wholeTill: false })
    const [rest] = await readLateSales(branchId)
    expect(rest).toMatchObject({ sales: 2, total: 6 })
    await settleLateSales({ ...answer, queueId: rest!.queue_id, action: 'amend_prior', wholeTill: true })
    expect(await readLateSales(branchId)).toEqual([])
    // Today gains the 1 that was rolled forward, and the closed day gains 2 + 4, which makes 106.
    expect(shown(await ofBranch()).slice(0, 2)).toEqual([
      [daysAgo(0), 'today', 1],
      [daysAgo(1), 'closed', 106],
    ])
    expect((await readBranchToday(branchId)).sales).toMatchObject({ count: 1, total: 1, cash: 1 })

    await signIn(tenant.people.cashier)
    expect(await readBranchToday(branchId)).toMatchObject({ is_manager: false })
    expect((await ofBranch())[0]).toMatchObject({ isManager: false, lateSales: 0 })
  })

  // The closure is also copied to the device, to see that reopening removes it there. The edit
  // before it changes the notes and leaves the day closed.
  it('reopens a day, which is missing from then on, on this device too', async () => {
    const { branchId } = tenant
    await sell(daysAgo(1), 100)
    const closureId = await close(daysAgo(1))
    const copy = {
      id: closureId,
      branch_id: branchId,
      trading_date: daysAgo(1),
      closed_at: noonOf(daysAgo(1)),
    }
    await offlineStorage.set(STORES.DAY_END_CLOSURES_CACHE, copy)
    const change = { branchId, tradingDate: daysAgo(1), closureId }
    await manageDayEnd({ ...change, action: 'edit', notes: 'Counted again', reason: '' })
    expect(await sql('select notes from day_end_closures where id = $1', closureId)).toEqual([
      { notes: 'Counted again' },
    ])
    await manageDayEnd({ ...change, action: 'redo' })
    // The sale of 100 is still there; only the closure is gone from the day.
    expect(shown(await ofBranch())[1]).toEqual([daysAgo(1), 'open', 100])
    expect(await offlineStorage.getAll(STORES.DAY_END_CLOSURES_CACHE)).toEqual([])
  })

  // A claim the manager has just made stops the owner from closing the drawer. Set back by two
  // minutes, the same claim no longer does.
  it('closes a drawer of the office once, whoever else counts it', async () => {
    const { branchId, people } = tenant
    await signIn(people.branch_user)
    const drawer = await openDrawer(branchId, people.branch_user.id, 200)
    expect(await readOwnDrawer(branchId, people.branch_user.id)).toMatchObject({ id: drawer.id })
    await sql(
      'insert into internal.cash_session_claims (session_id, claimed_by) values ($1, $2)',
      drawer.id,
      people.branch_manager.id,
    )
    await expect(closeDrawer(drawer.id, 180, '')).rejects.toThrow('Another user is currently closing')
    await sql(`update internal.cash_session_claims set claimed_at = now() - interval '2 minutes'`)
    await closeDrawer(drawer.id, 180, '')
    // The second close is refused, so the balance stays at 180 and does not become 0.
    await expect(closeDrawer(drawer.id, 0, '')).rejects.toThrow('already been closed')
    expect(
      await sql('select status, closing_balance from cash_register_sessions where id = $1', drawer.id),
    ).toEqual([{ status: 'closed', closing_balance: 180 }])
    // Somebody from another company is refused too, with a different message from the one for a
    // drawer that is already closed.
    await signIn((await newTenant(backend)).people.branch_manager)
    await expect(closeDrawer(drawer.id, 0, '')).rejects.toThrow('Could not acquire')
  })

  it('changes of a trading schedule only what he has touched', async () => {
    const { id, branchId } = tenant
    // Takes the schedule as it was read, then the changes with the values seen before them; null
    // means that none was there.
    const save = saveSchedule.bind(null, { branch_id: branchId, tenant_id: id })
    expect(await readSchedule(branchId)).toBeNull()
    await save(null)({ changes: { closed_weekdays: [0, 6], notes: 'Winter' }, seen: {} })
    const read = await readSchedule(branchId)
    const dates = { changes: { closed_dates: ['2027-03-22'] }, seen: { closed_dates: [] } }
    // By now a schedule exists, so a save that claims to have read none is refused. The same
    // change goes through with the schedule that was read.
    await expect(save(null)(dates)).rejects.toThrow(/Somebody else/)
    await save(read)(dates)
    // The weekdays and the notes survive although this save did not mention them.
    expect(await readSchedule(branchId)).toMatchObject({
      ...{ closed_weekdays: [0, 6], closed_dates: ['2027-03-22'], closed_ranges: [], notes: 'Winter' },
      timezone: 'Africa/Johannesburg',
    })
    await signIn(tenant.people.cashier)
    await expect(save(read)({ changes: { notes: null }, seen: { notes: 'Winter' } })).rejects.toThrow()
  })
})
