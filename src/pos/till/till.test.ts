/*
 * Checks the till's rules without a screen: plain functions get a till from `testTill()`, and the
 * assertions read its state, its cart and what is left in storage. A function that asks a person
 * something is started without `await`, its dialog is answered through `till.close`, and its
 * promise is awaited afterwards. Till and localStorage are new for each test, but the in-memory
 * IndexedDB lasts for the whole run, so what one test stores there the next ones still find.
 * Clock, connection and storage failures are faked within single tests and put back after them.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { mirrorSaleToCache } from '@/device/history/mirrorSale'
import { saveTerminalSettings } from '@/device/settings/terminalSettings'
import { readOfflineRoster, writeOfflineRoster } from '@/device/staff/offlineRoster'
import { chooseReceiptPrinter } from '@/printing/receiptPrinter'
import { waitingAudits } from '@/terminal/session/posAudit'
import { notify } from '@/ui/layers/toast'
import { countSalesOfShift, retryOfflineSync } from './background'
import { requestLogout, requestRefresh } from './gates/exits'
import { hardResetTerminal } from './gates/hardReset'
import { lockOnInactivity } from './gates/inactivityLock'
import { signInAtTill } from './gates/signIn'
import { resetTillAfterSale } from './selling/afterSale'
import { AUTOSAVE_KEY, autosaveCart, recoverAutosavedCart } from './selling/autosave'
import { takeOff } from './selling/holdCart'
import { applyCartDiscount, discardSale, removeCartDiscount } from './selling/saleOperations'
import { testTill } from './testTill'
import { NEW_SALE, type Till } from './till'
import { allowAtTill } from './tillRights'

/**
 * `vi.mock` factories run before the imports, so what they refer to has to be hoisted with them.
 * The answer sits in an object because the mock looks it up at call time, which lets a test swap
 * it.
 */
const rights = vi.hoisted(() => ({ answer: async () => false }))
vi.mock('@/terminal/proxy/tillRequests', async (original) => ({
  ...(await original<object>()),
  checkStaffPermissionViaProxy: () => rights.answer(),
}))
vi.mock('@/core/backendClient', () => ({
  backendClient: { auth: { getSession: async () => ({ data: { session: null } }) } },
}))

const CAKE = { productId: 'cake', name: 'Cake', price: 115 }
const SIPHO = { id: 'sipho', full_name: 'Sipho', waiter_code: '3842' }
const MANAGER = { userId: 'lerato', fullName: 'Lerato', level: 'Branch Manager' }

let till: Till
beforeEach(() => {
  localStorage.clear()
  // Silences what the failure cases log on purpose. The spies go again with `restoreAllMocks`.
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  till = testTill()
})
// Without this a faked clock, a `navigator.onLine` of false or a throwing `setItem` would leak
// into the next test. It doesn't reach `rights.answer`, which is a plain field and not a spy.
afterEach(() => void vi.useRealTimers().restoreAllMocks())

describe('the store', () => {
  it('answers whoever opened a dialog, and nobody else when it is opened again', async () => {
    // The second `ask` settles the first with null before it registers its own resolver. Otherwise
    // the first caller would wait for ever, as there is one resolver per dialog name.
    const first = till.ask('managerOverride', { permission: 'exit_pos' })
    const second = till.ask('managerOverride', { permission: 'exit_pos', title: 'Again' })
    expect(await first).toBeNull()
    till.close('managerOverride', MANAGER)
    expect(await second).toEqual(MANAGER)
    expect(till.read().dialogs.managerOverride).toBeUndefined()
  })

  it('tells nobody of a change that changes nothing', () => {
    const heard = vi.fn()
    till.subscribe(heard)
    // Both values are those of `NEW_SALE`, so `change` finds them identical and returns before it
    // replaces the state or calls a listener.
    till.change('sale', { orderType: 'takeaway', selectedPatron: null })
    expect(heard).not.toHaveBeenCalled()
    till.change('sale', { orderType: 'delivery' })
    expect(heard).toHaveBeenCalledTimes(1)
  })

  it('prices what is in the cart, and what comes after it, by the level of the sale', () => {
    till.cart.addToCart(CAKE)
    // `change` hands a new price level on to the cart, so the line already there is repriced: 115
    // less 20% is 92. The tart added afterwards gets the same, hence 184, and 230 once the level
    // is gone.
    till.change('sale', {
      priceLevel: { id: 'staff', name: 'Staff', default_discount_percent: 20, prices: {} },
    })
    till.cart.addToCart({ ...CAKE, productId: 'tart' })
    expect(till.readTotals().total).toBe(184)
    till.change('sale', { priceLevel: null })
    expect(till.readTotals().total).toBe(230)
  })
})

describe('a discount', () => {
  // 200 on goods of 1000 (115 and 885) is 20%. With the tart removed, 115 is left, and the
  // discount shrinks to the same share: 23 off, 92 to pay. A fixed 200 would exceed the goods.
  it('takes no larger part of the goods when some are taken off again', async () => {
    till.cart.addToCart({ ...CAKE, productId: 'tart', price: 885 })
    await applyCartDiscount(till, 200, 'Other')
    till.cart.removeFromCart(1)
    expect(till.readTotals()).toMatchObject({ discountAmount: 23, total: 92 })
  })

  beforeEach(() => till.cart.addToCart(CAKE))

  // 23 is exactly 20% of 115, so the limit itself still passes without a manager. The second
  // discount replaces the first; added up they would be 46, and the call would wait for an
  // override that nobody answers here.
  it('may take a fifth of the goods with VAT, however often it is changed', async () => {
    await applyCartDiscount(till, 23, 'Damaged item')
    await applyCartDiscount(till, 23, 'Price match')
    expect(till.cart.readCart()).toMatchObject({ discountAmount: 23, discountReason: 'Price match' })
  })

  it('is taken off again', async () => {
    await applyCartDiscount(till, 10, 'Other')
    removeCartDiscount(till)
    expect(till.cart.readCart()).toMatchObject({ discountAmount: 0, discountReason: null })
  })

  it.each([
    ['a manager', MANAGER, 23.01],
    ['nobody', undefined, 0],
  ])('above that holds when %s allows it', async (_, approver, expected) => {
    // One cent over the limit. Not awaited, because it finishes only when the dialog is answered;
    // the dialog must already be open when the call returns. Closing with undefined gives the
    // caller null, and the cart stays without a discount.
    const applying = applyCartDiscount(till, 23.01, 'Other')
    expect(till.read().dialogs.managerOverride).toBeDefined()
    till.close('managerOverride', approver)
    await applying
    expect(till.cart.readCart().discountAmount).toBe(expected)
  })
})

it('takes the patron off the screen with his goods, and his prices from those of the next customer', () => {
  const anna = () =>
    till.change('sale', {
      selectedPatron: { id: 'anna', name: 'Anna' } as never,
      patronAccount: { id: 'account' } as never,
      priceLevel: { id: 'trade', name: 'Trade', default_discount_percent: 20, prices: {} },
    })
  till.cart.addToCart(CAKE)
  anna()
  discardSale(till)
  expect(till.read().sale).toEqual(NEW_SALE)
  till.cart.addToCart(CAKE)
  anna()
  // Only the cake is held, and the tart is added while the trade level still applies. Taking the
  // held lines off must drop the patron too, which brings the tart from 92 back to 115.
  const held = till.cart.readCart().lines
  till.cart.addToCart({ ...CAKE, productId: 'tart' })
  takeOff(till, held)
  expect(till.read().sale).toEqual(NEW_SALE)
  expect(till.cart.readCart().lines).toMatchObject([{ productId: 'tart', price: 115 }])
})

it('asks before a refresh takes an order off the screen', () => {
  till.cart.addToCart(CAKE)
  requestRefresh(till)
  expect(till.read().dialogs.refresh).toBeDefined()
  expect(till.cart.readCart().lines).toHaveLength(1)
})

describe('what not everybody may do', () => {
  const KEY = 'override_max_discount'
  const yes = async () => true
  const no = async () => false
  // A rejection stands for no connection, and then the roster decides. An answer of no is final,
  // even if the roster grants the right.
  const unanswered = () => Promise.reject(new Error('no connection'))
  it.each([
    ['the backend says that he holds the right', yes, [], false],
    ['he holds it by the roster, where the backend can not be asked', unanswered, [KEY], false],
    ['the roster lacks it', unanswered, [], true],
    ['the backend says no, whatever the roster has', no, [KEY], true],
  ])('takes a manager, or not: %s', async (_, answer, manager_permissions, takesManager) => {
    rights.answer = answer
    await writeOfflineRoster('branch', [{ ...SIPHO, manager_permissions }])
    signInAtTill(till, SIPHO)
    const asking = allowAtTill(till, KEY)
    // Either the dialog appears or the request settles by itself, and the race tells which came
    // first. Awaiting `asking` directly would hang in the rows where a manager is wanted.
    const asked = vi.waitFor(() => expect(till.read().dialogs.managerOverride).toBeDefined())
    const isAsked = await Promise.race([asked.then(() => true), asking.then(() => false)])
    // Closed without an approver, so a waiting request gets null. Where no dialog was opened,
    // nobody is waiting and this does nothing.
    till.close('managerOverride')
    expect(isAsked).toBe(takesManager)
    expect(await asking).toEqual(takesManager ? null : expect.objectContaining({ method: 'permission' }))
    // Back to the default by hand, since the tests that follow share this object.
    rights.answer = no
  })
})

it.each([
  ['always', 'card', true],
  ['cash_only', 'split', true],
  ['cash_only', 'card', false],
  ['inactivity', 'cash', false],
  ['never', 'cash', false],
] as const)('with lock mode "%s", a %s payment locks the till: %s', (lockMode, method, isLocked) => {
  vi.useFakeTimers()
  saveTerminalSettings({ lockMode })
  signInAtTill(till, SIPHO)
  till.cart.addToCart(CAKE)
  till.change('sale', { orderType: 'dine-in', selectedTable: { id: 't4' } })
  resetTillAfterSale(till, method)
  expect(till.cart.readCart().lines).toEqual([])
  expect(till.read().sale).toMatchObject({ orderType: 'takeaway', selectedTable: null })
  // The cashier stays signed in even when the launcher covers the till after a payment, unlike the
  // lock on inactivity, which signs him out.
  expect(till.read().staff).toMatchObject({ activeWaiter: SIPHO, launcherOverlayOpen: isLocked })
})

it('covers a till that was left alone, and a key in time keeps it open', () => {
  vi.useFakeTimers()
  // Zero minutes still leaves a full minute: the till is open 59 seconds after the last key and
  // covered at 60.
  saveTerminalSettings({ lockMode: 'inactivity', inactivityMinutes: 0 })
  signInAtTill(till, SIPHO)
  const stop = lockOnInactivity(till)
  vi.advanceTimersByTime(59_000)
  // Starts the count again. Without it the next 59 seconds would reach 118 and the till would be
  // covered.
  window.dispatchEvent(new Event('keydown'))
  vi.advanceTimersByTime(59_000)
  expect(till.read().staff.launcherOverlayOpen).toBe(false)
  // Left open to show that the lock closes dialogs too, so that none stays up over a till without
  // a cashier.
  void till.ask('patronLookup')
  vi.advanceTimersByTime(1_000)
  expect(till.read().staff).toMatchObject({ launcherOverlayOpen: true, activeWaiter: null })
  expect(till.read().dialogs.patronLookup).toBeUndefined()
  stop()
})

it('still knows after a reload what it has sold in its shift', async () => {
  const sold = (id: string, hour: number, terminal_id = 'terminal') =>
    mirrorSaleToCache(
      { id, branch_id: 'branch', terminal_id, created_at: `2027-01-16T0${hour}:00:00Z` },
      [],
      [],
    )
  // With the shift opened at 06:00, the sale at 05:00 is too early and the one of the other
  // terminal doesn't count, which leaves 2.
  await Promise.all([sold('before', 5), sold('first', 7), sold('second', 8), sold('beside', 8, 'other')])
  // Fakes the date alone; IndexedDB and `waitFor` need timers that really run.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-01-16T09:00:00Z') })
  // Started before the shift is known, so the count has to follow the change of the shift slice.
  const end = countSalesOfShift(till)
  till.change('shift', { cashSessionId: 'shift', openedAt: '2027-01-16T06:00:00Z' })
  await vi.waitFor(() => expect(till.read().screen.saleCount).toBe(2))
  end()
})

it('calls no upload complete that had no line to begin with', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const [success, warning] = [vi.spyOn(notify, 'success'), vi.spyOn(notify, 'warning')]
  await retryOfflineSync(till)
  expect(success).not.toHaveBeenCalled()
  expect(warning).toHaveBeenCalledWith(expect.stringMatching(/^No connection/))
})

describe('the receipt printer', () => {
  const printer = (name: string, more: object) => ({
    name,
    printer_type: 'thermal_slip',
    is_active: true,
    assigned_terminal_id: null as string | null,
    client_kind: 'any' as string | null,
    qz_printer_name: null as string | null,
    ...more,
  })
  const own = { assigned_terminal_id: 't1' }

  it.each([
    [
      'its own for this kind of client',
      [printer('any', own), printer('wanted', { ...own, client_kind: 'web' })],
    ],
    ['its own for any', [printer('shared', { client_kind: 'web' }), printer('wanted', own)]],
    [
      'one that the system knows by name, before others of the branch',
      [
        printer('desktop', { ...own, client_kind: 'desktop' }),
        printer('plain', {}),
        printer('wanted', { qz_printer_name: 'EPSON' }),
      ],
    ],
    [
      'none of another terminal, and none that is switched off',
      [
        printer('other', { assigned_terminal_id: 't2' }),
        printer('off', { is_active: false }),
        printer('wanted', {}),
      ],
    ],
  ])('is %s', (_, printers) => {
    // In no row does the wanted printer come first, so taking the head of the list would fail. A
    // desktop printer is passed over for a web client even if it belongs to this terminal.
    expect(chooseReceiptPrinter(printers, 't1', 'web')?.name).toBe('wanted')
  })
})

it('keeps through a hard reset what waits to be sent and who the terminal is, and nothing else', async () => {
  // Holds back whatever the reset schedules with `setTimeout`, while IndexedDB goes on working.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const kept = {
    terminal_session: '{"terminal_id":"t1"}',
    terminal_device_trust: '{"deviceId":"d1"}',
    pending_account_charges_v1: '[{"id":"chg_1"}]',
    'tillora.emergencyOfflineSales': '[{"id":"pos_2"}]',
    'sb-127-auth-token': 'token',
  }
  // The two keys added here are the ones that must disappear; all in `kept` must survive.
  const stored = { ...kept, tillora_autosave_cart: '{}', terminal_settings_v2: '{}' }
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value)
  await offlineStorage.set(STORES.PENDING_SALES, { id: 'pos_1' })
  await offlineStorage.set(STORES.TILL_NOTES, { id: 'a1', kind: 'audit' })
  await offlineStorage.set(STORES.PRODUCTS_CACHE, { id: 'cake', branch_id: 'branch' })
  till.cart.addToCart(CAKE)
  await hardResetTerminal(till, MANAGER)
  expect(till.cart.readCart().lines).toEqual([])
  const left = Object.keys(stored).filter((key) => localStorage.getItem(key) !== null)
  expect(left).toEqual(Object.keys(kept))
  expect(await offlineStorage.getAll(STORES.PENDING_SALES)).toHaveLength(1)
  expect(await offlineStorage.getAll(STORES.PRODUCTS_CACHE)).toEqual([])
  expect(await waitingAudits()).toMatchObject([{ id: 'a1' }])
})

it('can still sell after a hard reset without a line, when nothing could be fetched again', async () => {
  // Whoever paid at a till above is still being put on its roster, which would land on the one below.
  await readOfflineRoster('branch')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  localStorage.setItem('offline_waiters_branch', 'roster')
  localStorage.setItem('tillora_autosave_cart', '{}')
  await offlineStorage.set(STORES.PRODUCTS_CACHE, { id: 'cake', branch_id: 'branch' })
  // Offline, the roster and the products have to stay, as they couldn't be loaded again. The
  // autosaved cart goes nonetheless.
  await hardResetTerminal(till, null)
  expect(localStorage.getItem('offline_waiters_branch')).toBe('roster')
  expect(localStorage.getItem('tillora_autosave_cart')).toBeNull()
  expect(await offlineStorage.getAll(STORES.PRODUCTS_CACHE)).toHaveLength(1)
})

it('keeps a sale that the device has no room for when its cashier leaves', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  // The hard resets above leave their pending sale in place, and the last assertion expects
  // exactly one.
  await offlineStorage.clear(STORES.PENDING_SALES)
  // With localStorage refusing every write, the cart has to end up among the pending sales in
  // IndexedDB.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  till.cart.addToCart(CAKE)
  const leaving = requestLogout(till)
  // `close` reaches only a request that is already waiting, so a question to the manager must be
  // asked before `requestLogout` first yields.
  till.close('managerOverride', MANAGER)
  await leaving
  expect(await offlineStorage.getAll(STORES.PENDING_SALES)).toMatchObject([{ cart_data: [{ name: 'Cake' }] }])
})

it('leaves an unfinished sale where it is when neither the device nor the screen has room for it', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  // A second till plays the one before a reload; the two share nothing but storage, where it
  // leaves its cart.
  const before = testTill()
  before.cart.addToCart(CAKE)
  autosaveCart(before)
  vi.spyOn(offlineStorage, 'update').mockRejectedValue(new Error('QuotaExceededError'))
  till.cart.addToCart({ ...CAKE, productId: 'tart' })
  // A charged cart can't take in the recovered lines, and the failing `update` bars the way to the
  // device's store. The autosave must then remain, being the sole copy.
  till.cart.setCharged('wallet')
  await recoverAutosavedCart(till)
  expect(localStorage.getItem(AUTOSAVE_KEY)).toContain('cake')
  // No longer charged, the cart accepts them: the recovered cake goes in front of the tart.
  till.cart.setCharged(null)
  await recoverAutosavedCart(till)
  expect(till.cart.readCart().lines).toMatchObject([{ productId: 'cake' }, { productId: 'tart' }])
})
