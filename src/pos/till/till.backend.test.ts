/*
 * Drives tills against a started backend and the device's own storage, to see that sales, shifts
 * and day ends survive lost connections, power cuts and mistakes. One backend serves the whole
 * run, while tenant, till and the stores named below are renewed before each test, so a branch
 * starts without rows of another test. Tests switch `device.onLine` to cut the line, write rows
 * straight into the database to play another till or the back office, and open a second till on
 * the same storage to play a restart. Uploads and stock checks run behind the sale, so assertions
 * about them have to wait first.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { getDayEndTerminalLock, setDayEndTerminalLock } from '@/dayend/dayEndTerminalLock'
import { getQueuedClosures, queueOfflineClosure, syncQueuedClosures } from '@/dayend/offlineCashUp'
import { getLatestClosure } from '@/device/history/closureCache'
import { decideOnPin } from '@/device/staff/managerOverride'
import type { OfflineSaleRecord } from '@/sale/offlineSale'
import { sastDateString } from '@/shared/tradingDay'
import { keepOfflineSale } from '@/terminal/queue/offlineQueue'
import { createOfflineSession } from '@/terminal/sessions/offlineCashSessions'
import { rememberOpenCashSession } from '@/terminal/sessions/rememberedSession'
import { newDevice, signInTerminal, withoutTimeLimits } from '@/testing/device'
import { till as line } from '@/testing/tillClient'
import { notify } from '@/ui/layers/toast'
import {
  type Backend,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../../backend/testing'
import { checkCashSession } from './gates/cashSession'
import { checkDayEndLock } from './gates/lockedAfterDayEnd'
import { rollbackDayEndFromLock } from './gates/lockedTill'
import { autosaveCart, recoverAutosavedCart } from './selling/autosave'
import { addLineToSale, changeQuantity } from './selling/changeLines'
import { heldOrdersSent, suspendCart } from './selling/holdCart'
import { recallHeldOrder } from './selling/saleOperations'
import { testTill } from './testTill'
import type { Till } from './till'

// Vitest hoists these calls above the imports, so the code under test gets the same module that is
// imported here as `line`. That is how the client set in `beforeAll` reaches it.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
// One spy stands behind `notify` and all its kinds. An assertion on `notify.error` therefore
// counts successes and warnings too, and a test that waits for a message has to clear the spy
// beforehand.
vi.mock('@/ui/layers/toast', () => {
  const say = vi.fn()
  return { notify: Object.assign(say, { error: say, success: say, info: say, warning: say }) }
})

let backend: Backend
let tenant: Tenant
let till: Till
const device = newDevice()
// Both storages become one, so a single `localStorage.clear()` empties what the code keeps in
// either.
vi.stubGlobal('sessionStorage', localStorage)
for (const method of ['warn', 'error', 'info'] as const)
  vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
  line.client = withoutTimeLimits(await clientFor(backend))
})
afterAll(() => backend.close())

/**
 * Reads `tenant` when it is called: a test that reassigns `tenant` gets its next till at that
 * other branch. The cart is new but the storage is shared, which makes a second till the restarted
 * one.
 */
const openTill = () => {
  const { id, branchId, terminalId } = tenant
  return testTill({ session: { terminal_id: terminalId, branch_id: branchId, customer_id: id } })
}

// The till is opened last because it needs the new tenant's ids. The line is switched on again
// here since several tests end offline.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await offlineStorage.clear(STORES.PENDING_SALES)
  await offlineStorage.clear(STORES.DAY_END_CLOSURES_CACHE)
  tenant = await newTenant(backend)
  signInTerminal(await trustDevice(backend, tenant))
  till = openTill()
})

const MINCE = { productId: 'mince', name: 'Mince', price: 119.9, quantity: 2 }
const STEW = { productId: 'stew', name: 'Stew', price: 85 }

/**
 * `suspendCart` returns while the upload may still be under way, so the query has to wait for
 * `heldOrdersSent`. It doesn't look at the status: an order that was recalled still counts.
 */
const heldOnline = async () => {
  await heldOrdersSent()
  const { rows } = await backend.context.db.query(
    `select customer_name as label, cart_data->0->>'name' as first from held_orders where branch_id = $1`,
    [tenant.branchId],
  )
  return rows
}
const heldHere = () => offlineStorage.getAll<{ customer_name: string }>(STORES.PENDING_SALES)

describe('a cart that is put aside', () => {
  beforeEach(() => till.cart.addToCart(MINCE))

  // `userId` is null and the session names no user either, so the branch has to accept an order
  // without a back-office user as its holder.
  it('stands in the held orders of the branch, on a till without a back-office user too', async () => {
    expect(await suspendCart(till, 'Cleared by cashier')).toBe(true)
    expect(await heldOnline()).toEqual([
      { label: expect.stringMatching(/^Abandoned · Cleared by cashier · \d\d:\d\d/), first: 'Mince' },
    ])
    expect(till.cart.readCart().lines).toEqual([])
  })

  it('stands on the device without a line, and on the screen when that takes nothing either', async () => {
    device.onLine = false
    // Being offline matters as much as the full disk. With a line, `holdCart` would send the order
    // straight to the branch when storing fails; without one it throws, and `suspendCart` returns
    // false before it takes anything off the screen.
    const noRoom = vi.spyOn(offlineStorage, 'update').mockRejectedValue(new Error('QuotaExceededError'))
    expect(await suspendCart(till, 'Cleared by cashier')).toBe(false)
    expect(till.cart.readCart().lines).toHaveLength(1)
    noRoom.mockRestore()
    expect(await suspendCart(till, 'Cleared by cashier')).toBe(true)
    expect(await heldHere()).toMatchObject([
      { kind: 'held_order', customer_name: expect.stringContaining('Cleared by cashier') },
    ])
    expect(till.cart.readCart().lines).toEqual([])
  })

  it('leaves what was rung up while it was on its way', async () => {
    const picked = { selectedUnitIds: ['a'], selectedUnitLabels: ['A1'] }
    till.cart.addToCart({ productId: 'phone', name: 'Phone', price: 999, ...picked })
    // Not awaited on purpose. `suspendCart` reads the lines before it first waits, so the three
    // changes below come after what is held was fixed, yet before the screen is emptied.
    const suspending = suspendCart(till, 'Logout', { silent: true })
    till.cart.addToCart(STEW)
    till.cart.updateQuantity(0, 3)
    till.cart.updateQuantity(1, 2)
    await suspending
    const { lines } = till.cart.readCart()
    // Held were 2 mince and 1 phone. The screen then showed 3, 2 and 1 stew, so `addedSince`
    // leaves 3 - 2 = 1 mince, 2 - 1 = 1 phone, and the stew whole because its key was not among
    // the held lines.
    expect(lines.map(({ name, quantity }) => [name, quantity])).toEqual([
      ['Mince', 1],
      ['Phone', 1],
      ['Stew', 1],
    ])
    // Its number has left with the first phone.
    expect(lines[1]!.selectedUnitIds).toBeUndefined()
  })

  it('makes room for the order that is recalled, with its discount and patron', async () => {
    till.cart.setDiscountAmount(10)
    till.change('sale', { selectedPatron: { id: 'anna', name: 'Anna' } })
    // `dinein` is the spelling that `ORDER_TYPES` turns into `dine-in`. Without a table id no
    // table is looked up afterwards.
    const order = { order_type: 'dinein', table_id: null }
    // Held at a patron's price of 68 over a base price of 85. The recall reprices without a price
    // level, so 85 has to come back.
    const stew = { productId: 'stew', name: 'Stew', price: 68, basePrice: 85 }
    expect(await recallHeldOrder(till, [stew], order)).toBe(true)
    expect(await heldOnline()).toMatchObject([{ first: 'Mince' }])
    expect(till.cart.readCart()).toMatchObject({ lines: [{ name: 'Stew', price: 85 }], discountAmount: 0 })
    expect(till.read().sale).toMatchObject({ orderType: 'dine-in', selectedPatron: null })
  })
})

describe('where a branch sells no more than it has', () => {
  // The database makes up the product's id, so `beforeEach` fills it in.
  const cola = { productId: '', name: 'Cola', price: 20 }
  const colas = () => till.cart.readCart().lines[0]?.quantity
  // The check starts after a paint and hands out no promise to await. The cart is trimmed before
  // the message is shown, so once the message is there the quantity can be read.
  const isChecked = () => vi.waitFor(() => expect(notify.error).toHaveBeenCalled(), { timeout: 10_000 })

  beforeEach(async () => {
    vi.mocked(notify.error).mockClear()
    // Sets the branch to block and gives it 2 colas in one statement. The till keeps that setting
    // for minutes under the branch's id, but the new tenant brings a new id, so no earlier answer
    // is reused.
    const { rows } = await backend.context.db.query<{ id: string }>(
      `with branch as (update branches set stock_enforcement = 'block' where id = $2 returning id),
         product as (insert into products (customer_id, name, sku) values ($1, 'Cola', 'C') returning id)
       insert into branch_stock (branch_id, product_id, quantity)
       select branch.id, product.id, 2 from branch, product returning product_id as id`,
      [tenant.id, tenant.branchId],
    )
    cola.productId = rows[0]!.id
  })

  it('takes off what was rung up beyond it, however it was added', async () => {
    // Goods without a typed unit enter the cart before the function first waits, so all 4 are
    // there at once. The checks follow one after another and bring them down to the 2 in stock.
    for (let taps = 0; taps < 4; taps++) void addLineToSale(till, cola)
    expect(colas()).toBe(4)
    await vi.waitFor(() => expect(colas()).toBe(2), { timeout: 10_000 })
    vi.mocked(notify.error).mockClear()
    // From 2 to 3 is one more, so `changeQuantity` has 3 - 2 = 1 checked, and that one is taken
    // off again.
    changeQuantity(till, 0, 3)
    await isChecked()
    expect(colas()).toBe(2)
    expect(notify.error).toHaveBeenCalledWith('Cola is out of stock', expect.anything())
  })

  it('leaves a total alone that is being paid, and every sale without a line', async () => {
    const request = vi.spyOn(globalThis, 'fetch')
    void addLineToSale(till, { ...cola, quantity: 3 })
    // Never answered: the open dialog is what counts. `check` sees it after reading the stock and
    // leaves the 3 colas, though there are only 2.
    void till.ask('payment')
    const settle = () => new Promise((resolve) => setTimeout(resolve, 300))
    // One request reads the branch's setting, the other its stock. That nothing changes can't be
    // waited for, so the test waits for both answers and then gives the till a moment to act on
    // them.
    await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2), { timeout: 10_000 })
    await Promise.all(request.mock.results.map(({ value }) => value)).then(settle)
    expect(colas()).toBe(3)
    device.onLine = false
    // Closed first, so that the missing line is now the reason for leaving the sale alone, and not
    // the payment. The request count stays at 2 because `keepToStock` returns before it queues
    // anything.
    till.close('payment')
    void addLineToSale(till, cola)
    await settle()
    expect(colas()).toBe(4)
    expect(request).toHaveBeenCalledTimes(2)
    request.mockRestore()
  })
})

describe('a till that starts after a power cut', () => {
  beforeEach(() => {
    till.cart.addToCart(MINCE)
    till.cart.addToCart(STEW)
    autosaveCart(till)
  })

  it.each([true, false])('holds the unfinished sale, online: %s', async (onLine) => {
    device.onLine = onLine
    await recoverAutosavedCart(openTill())
    const label = expect.stringMatching(/^Recovered · Power cut \/ crash · \d\d:\d\d/)
    if (onLine) expect(await heldOnline()).toEqual([{ label, first: 'Mince' }])
    else expect(await heldHere()).toMatchObject([{ customer_name: label }])
    // A copy left behind would be found again at the next start.
    expect(localStorage.getItem('tillora_autosave_cart')).toBeNull()
  })

  it('knows a cart that was paid after its last lines, which the disk never heard of', async () => {
    // The copy is taken before the last stew and put back after the payment, as a late disk write
    // would leave it. Its lines differ from those that were paid, so it has to be known by the
    // cart's id.
    const onDisk = localStorage.getItem('tillora_autosave_cart')!
    till.cart.addToCart(STEW)
    await keepOfflineSale({ sale: { client_sale_id: till.cart.startPayment() } } as OfflineSaleRecord)
    localStorage.setItem('tillora_autosave_cart', onDisk)
    await recoverAutosavedCart(openTill())
    expect(await heldOnline()).toEqual([])
    expect(localStorage.getItem('tillora_autosave_cart')).toBeNull()
  })

  it('leaves the sale of another branch where it is, also after a sale of its own', async () => {
    const before = tenant
    tenant = await newTenant(backend)
    const moved = openTill()
    await recoverAutosavedCart(moved)
    // The second branch saves a sale and then an empty cart. Neither may overwrite or remove what
    // the first branch left on the same device.
    moved.cart.addToCart(STEW)
    autosaveCart(moved)
    moved.cart.clearCart()
    autosaveCart(moved)
    expect(await heldOnline()).toEqual([])

    // Both `openTill` and `heldOnline` follow this variable, so the till is back at the first
    // branch and its orders are the ones counted.
    tenant = before
    await recoverAutosavedCart(openTill())
    expect(await heldOnline()).toMatchObject([{ first: 'Mince' }])
  })

  it.each([true, false])('holds none twice that was held a moment before, online: %s', async (onLine) => {
    device.onLine = onLine
    // Put back after the suspension, this copy brings the held cart to life again. Local storage
    // alone can't tell that it has gone; `holdCart` noted that in the device's database.
    const unflushed = localStorage.getItem('tillora_autosave_cart')!
    await suspendCart(till, 'Lock', { silent: true })
    // Browsers write local storage down some seconds late.
    localStorage.setItem('tillora_autosave_cart', unflushed)
    await recoverAutosavedCart(openTill())
    expect(onLine ? await heldOnline() : await heldHere()).toHaveLength(1)
    expect(localStorage.getItem('tillora_autosave_cart')).toBeNull()
  })

  it('holds none again that was held a moment before, and that another till has billed since', async () => {
    const unflushed = localStorage.getItem('tillora_autosave_cart')!
    await suspendCart(till, 'Lock', { silent: true })
    // The row must have arrived before it can be marked as recalled.
    await heldOrdersSent()
    await backend.context.db.query(`update held_orders set status = 'recalled'`)
    localStorage.setItem('tillora_autosave_cart', unflushed)
    await recoverAutosavedCart(openTill())
    // The one row is the recalled order itself. A second would be the same goods held again.
    expect(await heldOnline()).toHaveLength(1)
    expect(await heldHere()).toEqual([])
  })

  it('holds the sales of both windows that were open', async () => {
    const other = openTill()
    other.cart.addToCart(STEW)
    // Both windows write to the same storage, so neither save may replace the other. The two
    // recoveries then run at once and must share the carts between them: none lost, none held
    // twice. They arrive in no fixed order, hence the sorting.
    autosaveCart(other)
    // The browser opens both again.
    await Promise.all([recoverAutosavedCart(openTill()), recoverAutosavedCart(openTill())])
    expect((await heldOnline()).map(({ first }) => first).toSorted()).toEqual(['Mince', 'Stew'])
  })
})

describe('the shift of a till', () => {
  const check = () => checkCashSession(tenant.branchId, tenant.terminalId)
  // Writes the shift past the till, which therefore learns of it only through a check.
  const openOnline = async (age = '1 hour') => {
    const { rows } = await backend.context.db.query<{ id: string }>(
      `insert into cash_register_sessions (branch_id, terminal_id, user_id, opening_balance, status, opened_at, created_at)
       values ($1, $2, $3, 500, 'open', now() - $4::interval, now() - $4::interval) returning id`,
      [tenant.branchId, tenant.terminalId, tenant.people.cashier.id, age],
    )
    return rows[0]!.id
  }

  it('is found online, and remembered for a start without a line', async () => {
    const id = await openOnline()
    expect(await check()).toMatchObject({ id, opening_balance: 500 })
    device.onLine = false
    expect(await check()).toMatchObject({ id, opening_balance: 500 })
  })

  it('is over once the backend says so, however well the device remembers it', async () => {
    const id = await openOnline()
    // Lets the device remember the shift first. The online check must then forget it too, or the
    // offline one below would bring it back.
    await check()
    await backend.context.db.query(`update cash_register_sessions set status = 'closed' where id = $1`, [id])
    expect(await check()).toBeNull()
    device.onLine = false
    expect(await check()).toBeNull()
  })

  it('is the one that was opened offline, as long as it waits to be sent', async () => {
    const { branchId, terminalId } = tenant
    const { id } = await createOfflineSession({ branchId, terminalId, openingBalance: 250 })
    expect(await check()).toMatchObject({ id, opening_balance: 250 })
  })

  it('opened after the day end unlocks the till; midnight alone only lets an old lock go', async () => {
    const { branchId, terminalId } = tenant
    const lock = () => checkDayEndLock(branchId, terminalId)
    const closedAt = new Date(Date.now() - 60_000).toISOString()
    const closing = { branchId, terminalId, closedAt, closedBy: 'Lerato', offline: false }
    // The closing lies one minute back. A shift opened an hour ago began before it and leaves the
    // till locked; one opened now began after it and removes the lock from the device as well.
    const remember = (opened_at: string) =>
      rememberOpenCashSession({ id: 'shift', branch_id: branchId, terminal_id: terminalId, opened_at })

    setDayEndTerminalLock({ ...closing, tradingDate: sastDateString() })
    remember(new Date(Date.now() - 3_600_000).toISOString())
    expect(await lock()).toMatchObject({ locked: true, tradingDate: sastDateString(), closedAt })
    remember(new Date().toISOString())
    expect(await lock()).toEqual({ locked: false })
    expect(getDayEndTerminalLock(branchId, terminalId)).toBeNull()

    setDayEndTerminalLock({ ...closing, tradingDate: '2026-12-31' })
    expect(await lock()).toEqual({ locked: false })
  })

  it('is counted first where its day was closed without it, also on the next day', async () => {
    // 25 hours back is on an earlier day at whatever hour the test runs. The closure below is for
    // that day while the shift is still open, so the till locks until the shift is closed.
    const id = await openOnline('25 hours')
    await check()
    const lock = () => checkDayEndLock(tenant.branchId, tenant.terminalId)
    expect(await lock()).toEqual({ locked: false })
    await backend.context.db.query(
      `insert into day_end_closures (branch_id, trading_date, closed_at)
       select branch_id, internal.day_of(opened_at), now() from cash_register_sessions where id = $1`,
      [id],
    )
    expect(await lock()).toMatchObject({ locked: true, uncounted: { id } })
    await backend.context.db.query(`update cash_register_sessions set status = 'closed' where id = $1`, [id])
    expect(await lock()).toEqual({ locked: false })
  })
})

it('opens with a shift that was begun offline after the day end, also by a clock that runs two hours slow', async () => {
  const { branchId, terminalId } = tenant
  const HOUR_MS = 3_600_000
  // By a clock two hours slow, the closing one hour ahead of `Date.now()` was really an hour ago.
  // A shift begun now would look an hour too early if the error were not allowed for.
  localStorage.setItem('tillora.clockError', String(-2 * HOUR_MS))
  setDayEndTerminalLock({
    branchId,
    terminalId,
    tradingDate: sastDateString(),
    closedAt: new Date(Date.now() + HOUR_MS).toISOString(),
    closedBy: 'Lerato',
    offline: false,
  })
  device.onLine = false
  expect(await checkDayEndLock(branchId, terminalId)).toMatchObject({ locked: true })
  await createOfflineSession({ branchId, terminalId, openingBalance: 500 })
  expect(await checkDayEndLock(branchId, terminalId)).toEqual({ locked: false })
})

describe('a day that was closed by mistake', () => {
  const today = sastDateString()
  const isLocked = async () => (await checkDayEndLock(tenant.branchId, tenant.terminalId)).locked
  const closures = async () =>
    (
      await backend.context.db.query('select id from day_end_closures where branch_id = $1', [
        tenant.branchId,
      ])
    ).rows
  const closure = () => ({
    branch_id: tenant.branchId,
    trading_date: today,
    closed_at: new Date().toISOString(),
    cash_counted: 700,
  })
  const close = () =>
    backend.context.db.query(
      `insert into day_end_closures (branch_id, trading_date, closed_at) values ($1, $2, now())`,
      [tenant.branchId, today],
    )
  // Gives back the message when the PIN is not accepted, and nothing when the day was rolled back.
  // It needs the line, so offline it changes nothing.
  async function rollBack() {
    const pin = tenant.people.branch_manager.waiterCode!
    const decision = await decideOnPin({ pin, permission: 'manage_day_end', onlineOnly: true })
    if (!decision.ok) return decision.error
    await rollbackDayEndFromLock(till, today, decision.approver)
  }

  it('is open again at once, on the till that rolls it back and on the others', async () => {
    await close()
    expect(await isLocked()).toBe(true)
    await rollBack()
    expect(await closures()).toEqual([])
    expect(await isLocked()).toBe(false)

    await close()
    expect(await isLocked()).toBe(true)
    // Kept from before the rollback, to be put back below. With the cached closure and the lock
    // restored and the tombstones gone, this device stands where another till would, and has to
    // learn from the backend that the day is open.
    const copy = await getLatestClosure(tenant.branchId)
    await rollBack()
    // Another till still has all that this one has just forgotten.
    await offlineStorage.set(STORES.DAY_END_CLOSURES_CACHE, copy!)
    await offlineStorage.clear(STORES.DAY_END_TOMBSTONES)
    setDayEndTerminalLock({
      branchId: tenant.branchId,
      terminalId: tenant.terminalId,
      tradingDate: today,
      closedAt: copy!.closed_at!,
      closedBy: 'Lerato',
      offline: false,
    })
    expect(await isLocked()).toBe(false)
  })

  it('is not closed by the day end that still waits on the till', async () => {
    device.onLine = false
    await queueOfflineClosure(closure())
    expect(await isLocked()).toBe(true)
    expect(await rollBack()).toMatch(/No connection/)
    device.onLine = true
    // Read before the rollback empties the queue. Putting it back imitates an upload that was
    // already holding the record; sending it must not close the day again.
    const [waiting] = await getQueuedClosures()
    await rollBack()
    expect(await getQueuedClosures()).toEqual([])
    // An upload had taken it already when the manager typed his PIN.
    await offlineStorage.set(STORES.PENDING_SALES, waiting!)
    await syncQueuedClosures()
    expect(await closures()).toEqual([])
    expect(await isLocked()).toBe(false)
  })

  it('stays closed when the backend refuses', async () => {
    await close()
    expect(await isLocked()).toBe(true)
    const { branch_manager } = tenant.people
    // This approver is written by hand instead of coming from `decideOnPin`. The refusal must not
    // throw, and the till may not open its lock while the closure still stands.
    await rollbackDayEndFromLock(till, today, {
      userId: branch_manager.id,
      fullName: 'Thabo',
      level: 'Manager',
    })
    expect(await closures()).toHaveLength(1)
    expect(await isLocked()).toBe(true)
  })
})
