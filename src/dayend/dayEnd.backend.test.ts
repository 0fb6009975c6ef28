/*
 * Runs a till's day-end code against a started test backend and checks both sides: the rows in its
 * database, and the queue, cache and locks on the device. Each test begins with a new tenant, on a
 * trusted terminal with nobody signed in. signIn swaps the client that the code under test talks
 * through, while sql goes straight to the database. The usual path queues a closure, has a manager
 * allow it where needed, replays the queue, and compares what was stored with what still waits.
 * Steps within a test often rest on what an earlier one left on the device.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { mirrorClosureToCache } from '@/device/history/closureCache'
import { readBranchUsesKds } from '@/device/kitchen/kdsUsage'
import { waitsForManager } from '@/device/queue/queueRecords'
import { decideOnPin } from '@/device/staff/managerOverride'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { newDevice, signInTerminal } from '@/testing/device'
import { till } from '@/testing/tillClient'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../backend/testing'
import { readDayEnd } from './closeDay'
import { getDayEndTerminalLock, setDayEndTerminalLock } from './dayEndTerminalLock'
import { closingTime, recordLocalDayEndTombstone, refreshDayEndTombstones } from './dayEndTombstones'
import {
  allowQueuedClosure,
  getQueuedClosures,
  queueOfflineClosure,
  syncCachedDayEndClosureRescue,
  syncQueuedClosures,
} from './offlineCashUp'
import {
  hasLocalTradingOverride,
  hasTradingDayOverride,
  recordTradingDayOverride,
} from './tradingDayOverride'
import { fetchTradingSchedule } from './tradingSchedule'

// Vitest lifts this call above the imports, so the modules under test load the till client in
// place of the real one. A later change of till.client therefore reaches them without a new
// import.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
const device = newDevice()
// Every refusal that these tests provoke is noted there.
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  localStorage.clear()
  // What a test left waiting would be sent in the next one.
  await offlineStorage.clear(STORES.PENDING_SALES)
  // The closure cache and the tombstones are not cleared between tests. Their reads go by branch,
  // so a new branch for each test keeps old entries out of sight.
  tenant = await newTenant(backend)
  const { id: customerId, branchId, terminalId } = tenant
  signInTerminal({ terminalId, branchId, customerId, deviceId: `device-${terminalId}` })
  // The device ID must equal the one given to signInTerminal above, since the backend refuses a
  // terminal that comes with another one.
  await sql('insert into terminal_trusted_devices (terminal_id, branch_id, device_id) values ($1, $2, $3)', [
    terminalId,
    branchId,
    `device-${terminalId}`,
  ])
  // No person is given here, so a test that never calls signIn acts with nothing but the
  // terminal's trust.
  till.client = await clientFor(backend)
})

const sql = async <Row>(text: string, params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Null gives a client without a person, as beforeEach does. The terminal's own sign-in stays in
 * place, so the role changes and the device does not.
 */
async function signIn(role: keyof Tenant['people'] | null): Promise<Client> {
  const client = await clientFor(backend, role ? tenant.people[role] : undefined)
  till.client = client
  return client
}

/**
 * Three days back lies within the 31 days that refreshDayEndTombstones looks back by default, so
 * removals of this day are still pulled.
 */
const DAY = addDays(sastDateString(), -3)
const at = (time: string) => `${DAY}T${time}:00.000Z`
const CLOSED_AT = at('19:00')
/**
 * A function rather than a constant, because tenant is set anew before each test and must be read
 * at the time of the call. Unless overridden, the counts agree with each other: 1500.5 counted
 * less 1500 expected leaves 0.5.
 */
const closure = (changes = {}) => ({
  branch_id: tenant.branchId,
  tenant_id: tenant.id,
  trading_date: DAY,
  closed_by: tenant.people.branch_manager.id,
  closed_at: CLOSED_AT,
  cash_counted: 1500.5,
  cash_expected: 1500,
  variance: 0.5,
  total_revenue: 4000,
  ...changes,
})

/**
 * Cast to text, the amount shows the two decimals of its column: 1500.5 comes back as '1500.50'.
 */
const storedClosures = () =>
  sql<{ client_closure_id: string | null; cash_counted: string }>(
    'select client_closure_id, cash_counted::text from day_end_closures where branch_id = $1',
    [tenant.branchId],
  )

/** As a till gets it for a PIN, from the backend. */
async function managersWord() {
  const pin = tenant.people.branch_manager.waiterCode!
  const decision = await decideOnPin({ pin, branchId: tenant.branchId, permission: 'close_day' })
  // A refused PIN stops the test here with its own reason, instead of showing up later as a
  // closure that failed to sync.
  if (!decision.ok) throw new Error(decision.error)
  return decision.approver
}

describe('a day end that waited on a till', () => {
  it.each([['branch_manager'], ['cashier'], [null]] as const)(
    'is written once, and settles only what stood open at the close, with %s signed in',
    async (role) => {
      const { branchId, terminalId } = tenant
      // One drawer was opened before the close at 19:00 and one after it. Both must still be open
      // afterwards, with no closing balance made up for them.
      await sql(
        `insert into cash_register_sessions (branch_id, terminal_id, opened_at, opening_balance) values
           ($1, $2, '${at('06:00')}', 500), ($1, $2, '${at('19:30')}', 500)`,
        [branchId, terminalId],
      )
      // Just the first of these may be voided. The second is paid, the third was opened at 19:30,
      // after the close at 19:00, and the fourth becomes an app order through the next insert.
      await sql(
        `insert into sales (branch_id, order_number, payment_method, client_sale_id, created_at) values
           ($1, 'forgotten tab', 'pending', null, '${at('12:00')}'),
           ($1, 'paid, lines on their way', 'cash', 'sale-' || $1, '${at('12:00')}'),
           ($1, 'tab after the close', 'pending', null, '${at('19:30')}'),
           ($1, 'from the app, for tomorrow', 'pending', null, '${at('12:00')}')`,
        [branchId],
      )
      // This row is what sets the app's order apart from the forgotten tab: both are pending since
      // 12:00. It takes its sale's ID from the table, so the sales have to be there first.
      await sql(
        `insert into external_orders (branch_id, state, tillora_sale_id)
         select branch_id, 'accepted', id from sales where branch_id = $1 and starts_with(order_number, 'from the app')`,
        [branchId],
      )
      await signIn(role)
      const { id } = await queueOfflineClosure(closure())
      // A signed-in manager is authority enough for the replay. For the cashier and for nobody,
      // the approval has to be on the queued record before it is sent.
      if (role !== 'branch_manager') await allowQueuedClosure(id, await managersWord())
      expect(await syncQueuedClosures()).toEqual({ synced: 1, failed: 0 })

      expect(await storedClosures()).toMatchObject([{ cash_counted: '1500.50' }])
      expect(await getQueuedClosures()).toEqual([])
      expect(
        await sql(
          'select status, closing_balance::text from cash_register_sessions where branch_id = $1 order by opened_at',
          [branchId],
        ),
      ).toEqual([
        // Nobody has counted them yet.
        { status: 'open', closing_balance: null },
        { status: 'open', closing_balance: null },
      ])
      expect(
        await sql(`select order_number from sales where branch_id = $1 and payment_status = 'voided'`, [
          branchId,
        ]),
      ).toEqual([{ order_number: 'forgotten tab' }])
      // Somebody may have taken the money for it.
      expect(
        await sql(`select new_data ->> 'order_number' as noted from audit_logs where branch_id = $1`, [
          branchId,
        ]),
      ).toEqual([{ noted: 'forgotten tab' }])
    },
  )

  it.each([['branch_manager'], [null]] as const)(
    'counts as written when only the answer was lost, with %s signed in',
    async (role) => {
      // The close inserted the row without an id of its own, and the line dropped before the answer.
      await (await signIn('branch_manager')).from('day_end_closures').insert(closure())
      // The role changes after the insert, so that the replay runs under the one being tested.
      // Even with nobody signed in no approval is given, because the same closure is already
      // stored and nothing new is written.
      await signIn(role)
      await queueOfflineClosure(closure())
      expect(await syncQueuedClosures()).toEqual({ synced: 1, failed: 0 })
      expect(await storedClosures()).toHaveLength(1)
    },
  )

  it('closes nothing before a manager has allowed it, and keeps its counts for him', async () => {
    const { branchId, people } = tenant
    // This tab stood open at 12:00, before the close at 19:00, so an approval from managersWord
    // would have let the closure void it.
    await sql(
      `insert into sales (branch_id, payment_method, created_at) values ($1, 'pending', '${at('12:00')}')`,
      [branchId],
    )
    const { id } = await queueOfflineClosure(closure())
    const nobody = { fullName: null, level: null }
    // Three tries on the same record: no approval, a cashier's, and that of a manager from another
    // tenant. Each must leave the database empty and the record waiting, so that a right approval
    // can still release it.
    for (const userId of [null, people.cashier.id, (await newTenant(backend)).people.branch_manager.id]) {
      if (userId) await allowQueuedClosure(id, { ...nobody, userId })
      expect(await syncQueuedClosures()).toEqual({ synced: 0, failed: 1 })
      expect(await storedClosures()).toEqual([])
      expect((await getQueuedClosures()).map(waitsForManager)).toEqual([true])
    }
    // His PIN was judged by the device, which had no line. Guests may still sit at the table.
    await allowQueuedClosure(id, { ...nobody, userId: people.branch_manager.id })
    // The user ID of the branch's own manager is enough to store the closure, but this approval
    // did not come from the backend's check of a PIN. So the open tab stays pending, and the close
    // is noted as a high risk.
    expect(await syncQueuedClosures()).toEqual({ synced: 1, failed: 0 })
    expect(await storedClosures()).toMatchObject([{ cash_counted: '1500.50' }])
    expect(await sql('select payment_status from sales where branch_id = $1', [branchId])).toEqual([
      { payment_status: 'pending' },
    ])
    expect(
      await sql('select action_type, risk_level from security_audit_log where branch_id = $1', [branchId]),
    ).toEqual([{ action_type: 'day_closed_without_line', risk_level: 'high' }])
  })

  it('keeps its counts when somebody else closed the day with other ones', async () => {
    const client = await signIn('branch_manager')
    // Another close time and another amount make this a different closure of the same day, unlike
    // the lost answer above. The duplicate key is then a real conflict, and the queued 1500.5 must
    // neither overwrite the stored 1 nor vanish.
    await client.from('day_end_closures').insert(closure({ closed_at: at('18:00'), cash_counted: 1 }))
    await queueOfflineClosure(closure())
    expect(await syncQueuedClosures()).toEqual({ synced: 0, failed: 1 })
    expect(await getQueuedClosures()).toMatchObject([
      {
        attempts: 1,
        last_error: expect.stringContaining('duplicate key'),
        payload: { cash_counted: 1500.5 },
      },
    ])
    expect(await storedClosures()).toMatchObject([{ cash_counted: '1.00' }])
  })

  it('is found under the id that it was first sent with', async () => {
    const client = await signIn('branch_manager')
    const client_closure_id = `offline_close_${tenant.id}`
    await client.from('day_end_closures').insert(closure({ client_closure_id }))
    // The queue takes the closure's client ID as the ID of its record. The replay can then
    // recognise the row that is already stored, and no second one is made.
    const queued = await queueOfflineClosure(closure({ client_closure_id }))
    expect(queued.id).toBe(client_closure_id)
    expect(await syncQueuedClosures()).toEqual({ synced: 1, failed: 0 })
    expect(await storedClosures()).toEqual([{ client_closure_id, cash_counted: '1500.50' }])
  })

  it('keeps its recount of all cash, and adds the drawer that was counted since', async () => {
    await signIn('branch_manager')
    // The recount found 990 where the drawers had given 1000. The backend now knows drawers of
    // 1000 and 300, so 300 came in since: 990 + 300 = 1290 in cash, and 1300 for the tills. Taking
    // the drawers' sum as the cash would lose the 10 that the recount found missing.
    await queueOfflineClosure(closure({ cash_counted: 990, tills_counted: 1000 }))
    await sql(
      `insert into terminal_shift_closures (branch_id, trading_date, cash_counted) values ($1, $2, 1000), ($1, $2, 300)`,
      [tenant.branchId, DAY],
    )
    expect(await syncQueuedClosures()).toEqual({ synced: 1, failed: 0 })
    expect(
      await sql(
        'select cash_counted::float, tills_counted::float from day_end_closures where branch_id = $1',
        [tenant.branchId],
      ),
    ).toEqual([{ cash_counted: 1290, tills_counted: 1300 }])
  })

  it('stays where it is without a line', async () => {
    await queueOfflineClosure(closure())
    device.onLine = false
    // Being offline is not a failure: nothing is tried, so neither number goes up and the record
    // stays as it was.
    expect(await syncQueuedClosures()).toEqual({ synced: 0, failed: 0 })
    device.onLine = true
    expect(await getQueuedClosures()).toHaveLength(1)
  })
})

describe('a day end that a manager removed', () => {
  // Written straight to the database, as if another device had removed the day. This till learns
  // of it when it pulls the tombstones.
  const removeAt = (createdAt: string) =>
    sql('insert into day_end_closure_tombstones (branch_id, trading_date, created_at) values ($1, $2, $3)', [
      tenant.branchId,
      DAY,
      createdAt,
    ])
  const lock = (closedAt: string) => {
    const { branchId, terminalId } = tenant
    setDayEndTerminalLock({ branchId, terminalId, tradingDate: DAY, closedAt, closedBy: 'x', offline: true })
  }
  const isLocked = () => getDayEndTerminalLock(tenant.branchId, tenant.terminalId) !== null

  it('is not brought back by a till that was offline, also when it was removed twice', async () => {
    // The later removal goes in first, so the order of insertion can't help. The close at 19:00 is
    // covered by the removal at 20:00 but not by the one at 17:00; if the older one were kept, the
    // closure would come back.
    await removeAt(at('20:00'))
    await removeAt(at('17:00'))
    await signIn('branch_manager')
    await queueOfflineClosure(closure())
    lock(CLOSED_AT)
    await syncQueuedClosures()
    expect(await storedClosures()).toEqual([])
    expect(await getQueuedClosures()).toEqual([])
    expect(isLocked()).toBe(false)
  })

  it('leaves the closure that was made anew, and its lock, on a till whose clock is two hours slow', async () => {
    await removeAt(at('20:00'))
    await signIn('branch_manager')
    // closingTime looks at the tombstones on this device and does not ask the backend, so they
    // have to be pulled before it is called.
    await refreshDayEndTombstones(tenant.branchId)
    // The slow clock says 18:30, which is before the removal at 20:00. closingTime therefore
    // answers one millisecond after the removal, 20:00:00.001, and neither the closure nor its
    // lock is taken for an old one.
    const closed_at = await closingTime(tenant.branchId, DAY, at('18:30'))
    await queueOfflineClosure(closure({ closed_at }))
    lock(closed_at)
    expect(await syncQueuedClosures()).toEqual({ synced: 1, failed: 0 })
    expect(await storedClosures()).toHaveLength(1)
    expect(isLocked()).toBe(true)
  })

  it('unlocks the till whose clock runs ahead of the removal', async () => {
    const { id } = await queueOfflineClosure(closure())
    lock(CLOSED_AT)
    // By time alone the lock would stay, since 19:00 is later than the removal at 18:00. The
    // queued closure is matched by its client ID instead, and the lock goes because it carries
    // that closure's exact close time.
    await recordLocalDayEndTombstone({
      branchId: tenant.branchId,
      tradingDate: DAY,
      clientClosureId: id,
      createdAt: at('18:00'),
    })
    expect(isLocked()).toBe(false)
    expect(await getQueuedClosures()).toEqual([])
  })
})

it('rescues only closures that bring their counts, and all of those', async () => {
  const counts = { card_counted: 250, card_variance: -5, opening_float: 500 }
  const cached = { branch_id: tenant.branchId, trading_date: DAY, closed_at: new Date().toISOString() }
  await signIn('branch_manager')
  await queueOfflineClosure(closure({ closed_at: cached.closed_at }))
  await mirrorClosureToCache({ ...cached, id: `bare-${tenant.id}` })
  // A cached copy without counts is passed over, not counted as failed. The queued closure of that
  // day is not sent by this call either.
  expect(await syncCachedDayEndClosureRescue({ branchId: tenant.branchId })).toEqual({ synced: 0, failed: 0 })
  expect(await storedClosures()).toEqual([])

  await mirrorClosureToCache({
    ...cached,
    id: `full-${tenant.id}`,
    trading_date: addDays(DAY, -1),
    cash_counted: 70,
    ...counts,
  })
  expect(await syncCachedDayEndClosureRescue({ branchId: tenant.branchId })).toEqual({ synced: 1, failed: 0 })
  // A second run finds the day already stored and has nothing left to send, so the rescue can be
  // repeated.
  expect(await syncCachedDayEndClosureRescue({ branchId: tenant.branchId })).toEqual({ synced: 0, failed: 0 })
  expect(await storedClosures()).toMatchObject([{ cash_counted: '70.00' }])
  expect(
    await sql(
      'select card_counted, card_variance, opening_float from day_end_closures where branch_id = $1',
      [tenant.branchId],
    ),
  ).toEqual([counts])
})

it('asks for a manager before a till brings back a day end that the backend has lost', async () => {
  await mirrorClosureToCache({ ...closure(), id: `lost-${tenant.id}` })
  // With nobody signed in the rescue is refused, but it leaves the closure in the queue, where a
  // manager can allow it like one that was closed offline.
  expect(await syncCachedDayEndClosureRescue({ branchId: tenant.branchId })).toEqual({ synced: 0, failed: 1 })
  const [waiting] = await getQueuedClosures()
  await allowQueuedClosure(waiting!.id, await managersWord())
  expect(await syncQueuedClosures()).toEqual({ synced: 1, failed: 0 })
  expect(await storedClosures()).toMatchObject([{ cash_counted: '1500.50' }])
})

it('refuses to close a day for a device that nobody trusts, or for another branch', async () => {
  const neighbour = await newTenant(backend)
  const anonymous = await clientFor(backend)
  const close = async (branch_id: string, deviceId: string) => {
    const terminalAuth = { terminalId: tenant.terminalId, deviceId }
    const body = { closure: closure({ branch_id }), terminalAuth }
    // Gives the status of a refusal, or undefined when the call went through.
    return (await anonymous.functions.invoke('close-day-end', { body })).error?.context.status
  }
  expect(await close(tenant.branchId, 'stolen')).toBe(403)
  expect(await close(neighbour.branchId, `device-${tenant.terminalId}`)).toBe(403)
  // The same call with the right device and branch succeeds, which shows that the two refusals
  // came from those values and not from the closure itself.
  expect(await close(tenant.branchId, `device-${tenant.terminalId}`)).toBeUndefined()
})

it('never takes terminals that it may not see for closed ones', async () => {
  await sql(`update terminals set last_activity = '2026-12-01' where id = $1`, [tenant.terminalId])
  const open = { tills: [{ terminal_id: tenant.terminalId, is_closed: false }] }
  expect(await readDayEnd(tenant.branchId, '2027-01-01')).toMatchObject(open)
  localStorage.removeItem('terminal_device_trust')
  // Without trust or a person the till may not see its terminals. An empty list would read as
  // nothing left to close, so the call has to fail.
  await expect(readDayEnd(tenant.branchId, '2027-01-01')).rejects.toThrow()
  await signIn('branch_manager')
  expect(await readDayEnd(tenant.branchId, '2027-01-01')).toMatchObject(open)
})

it('keeps the schedule for a till without a line, and a manager opens a closed day for the whole branch', async () => {
  const { branchId, id: tenantId } = tenant
  const manager = await signIn('branch_manager')
  await manager.from('branch_trading_schedules').insert({ branch_id: branchId, closed_weekdays: [0] })
  await recordTradingDayOverride({ tenantId, branchId, tradingDate: DAY })

  // With the local mark gone, the override can be found on the backend alone, as on any other till
  // of the branch.
  localStorage.removeItem(`tillora.tradingOverride.${branchId}.${DAY}`)
  await signIn('cashier')
  // This read also leaves a copy of the schedule on the device, which answers further down once
  // the till has lost its trust.
  expect(await fetchTradingSchedule(branchId)).toMatchObject({ closed_weekdays: [0] })
  expect(hasLocalTradingOverride(branchId, DAY)).toBe(false)
  expect(await hasTradingDayOverride(branchId, DAY)).toBe(true)
  expect(await hasTradingDayOverride(branchId, addDays(DAY, 1))).toBe(false)

  // A stranger is shown no rows. Taken for "no schedule", the branch would trade on Sundays.
  await signIn(null)
  localStorage.removeItem('terminal_device_trust')
  expect(await fetchTradingSchedule(branchId)).toMatchObject({ closed_weekdays: [0] })
  localStorage.removeItem(`tillora.tradingSchedule.${branchId}`)
  await expect(fetchTradingSchedule(branchId)).rejects.toThrow()
})

it('knows whether the branch uses a kitchen display, and remembers it for a start without a line', async () => {
  const { branchId } = tenant
  const uses = () => readBranchUsesKds(branchId)
  const set = (uses_kds: boolean | null) =>
    sql('update branches set uses_kds = $2 where id = $1', [branchId, uses_kds])
  expect(await uses()).toBe(false)
  await sql(`insert into kitchen_stations (branch_id, name) values ($1, 'Grill')`, [branchId])
  expect(await uses()).toBe(true)
  await set(false)
  // An explicit setting outweighs the station that exists. This answer is also the last one that
  // the device gets to remember.
  expect(await uses()).toBe(false)

  await set(true)
  localStorage.removeItem('terminal_device_trust')
  // The backend says true by now, but the till can't read that any more and falls back on the
  // false it remembered. Once that is gone too, it must fail rather than guess.
  expect(await uses()).toBe(false)
  localStorage.removeItem(`tillora.usesKds.${branchId}`)
  await expect(uses()).rejects.toThrow()
})

it('files sales under the day in which they were counted, and moves none twice', async () => {
  const manager = await signIn('branch_manager')
  await sql(
    `insert into sales (branch_id, order_number, created_at) values
       ($1, 'years ago', '2020-01-01T10:00:00Z'),
       ($1, 'counted on the 18th', '2026-11-18T10:00:00Z'),
       ($1, 'after that close', '2026-11-18T19:30:00Z'),
       ($1, 'on a missed day', '2026-11-19T10:00:00Z'),
       ($1, 'after midnight', '2026-11-20T22:30:00Z')`,
    [tenant.branchId],
  )
  const close = async (trading_date: string, closed_at: string) => {
    // file_sales is given no close time, so the closure that holds it has to be stored first.
    await manager.from('day_end_closures').insert(closure({ trading_date, closed_at }))
    const [filed] = await sql<{ number: number }>('select internal.file_sales($1, $2) as number', [
      tenant.branchId,
      trading_date,
    ])
    return filed!.number
  }
  expect(await close('2026-11-18', '2026-11-18T19:00:00Z')).toBe(0)
  // One sale moves: 19:30 on the 18th came after that day's close at 19:00, so it counts for the
  // 20th, the next day that was closed. The sale of the 19th keeps its own date, and 22:30 UTC on
  // the 20th is already the 21st by the trading clock, so it stays there despite the close at
  // 23:00.
  expect(await close('2026-11-20', '2026-11-20T23:00:00Z')).toBe(1)
  expect(
    await sql('select order_number, trading_date::text from sales where branch_id = $1 order by created_at', [
      tenant.branchId,
    ]),
  ).toEqual([
    { order_number: 'years ago', trading_date: '2020-01-01' },
    { order_number: 'counted on the 18th', trading_date: '2026-11-18' },
    { order_number: 'after that close', trading_date: '2026-11-20' },
    { order_number: 'on a missed day', trading_date: '2026-11-19' },
    { order_number: 'after midnight', trading_date: '2026-11-21' },
  ])
})
