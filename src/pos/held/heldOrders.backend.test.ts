/*
 * Runs tills against a test backend and checks that a held order ends up in one place, on one
 * screen or in one list, also when an answer is lost, comes late or never comes. Trouble on the
 * line is made by replacing `fetch` and by setting `device.onLine` and `cashier.isPatient`;
 * `drainAll` then runs the queue. Most results are read through `ofBranch` and `onDevice`, the
 * same functions that give the till its lists. Tills opened in one test share the storage of the
 * device.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import type { OfflineSaleRecord } from '@/sale/offlineSale'
import { drainAll } from '@/terminal/queue/drainAll'
import { keepOfflineSale } from '@/terminal/queue/offlineQueue'
import { newDevice } from '@/testing/device'
import { cashier } from '@/testing/patientCashier'
import { signedInTill } from '@/testing/signedInTill'
import { notify } from '@/ui/layers/toast'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { AUTOSAVE_KEY, autosaveCart, recoverAutosavedCart } from '../till/selling/autosave'
import { discardSale } from '../till/selling/saleOperations'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import { holdCurrentOrder, recallOrder, removeHeldOrder } from './heldOrderActions'
import { type HeldOrder, readOrdersOfBranch, readOrdersOnDevice } from './heldOrders'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))

let backend: Backend
let tenant: Tenant
const device = newDevice()
for (const method of ['warn', 'info', 'error'] as const)
  vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  cashier.isPatient = true
  await offlineStorage.clear(STORES.PENDING_SALES)
  tenant = await signedInTill(backend)
})

const opened = (): Till => tillOf(tenant)
const ringUp = (on: Till, name: string) => on.cart.addToCart({ productId: `quote-${name}`, name, price: 30 })
const onScreen = (on: Till) => on.cart.readCart().lines.map(({ name }) => name)
const ofBranch = () => readOrdersOfBranch(tenant.branchId)
const onDevice = () => readOrdersOnDevice(tenant.branchId)

/** Another device of the branch takes the order back. */
const takenElsewhere = async ({ id }: HeldOrder) => {
  // Turns a time that ends in .123Z into one that ends in .123777Z. Requests for one order are
  // told apart by this time, so it should differ from the till's own.
  const fields = { id, recalledAt: new Date().toISOString().replace('Z', '777Z') }
  const asking = askForBranch('recall_held_order', tenant.branchId, getTerminalAuth(), fields)
  return asking.then(
    () => true,
    () => false,
  )
}

/** The backend does what it is asked, and nobody hears of it. */
async function withoutAnswer(act: () => Promise<unknown>) {
  const request = fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // Waiting for the real answer first makes sure that the backend has done its part before the
    // caller hears of a failure.
    await request(...call)
    throw new TypeError('Failed to fetch')
  })
  await act()
  vi.stubGlobal('fetch', request)
}

it('gives an order that two tills take back at once to one of them', async () => {
  const pos = opened()
  ringUp(pos, 'Cola')
  expect(await holdCurrentOrder(pos, 'Thandi')).toBe(true)
  expect(onScreen(pos)).toEqual([])
  const [order] = await ofBranch()
  expect(order).toMatchObject({ customer_name: 'Thandi', order_type: 'takeaway' })

  // Either side may win, so the expectations hang on the outcome instead of naming a winner. The
  // list is empty in both cases: a refusal also drops the recall that the till had noted, which
  // `readOrdersOfBranch` would otherwise add.
  const [isHere, isElsewhere] = await Promise.all([recallOrder(pos, order!), takenElsewhere(order!)])
  expect(isElsewhere).toBe(!isHere)
  expect(onScreen(pos)).toEqual(isHere ? ['Cola'] : [])
  expect(await ofBranch()).toEqual([])
})

describe('an order whose recall got no answer', () => {
  let pos: Till
  let order: HeldOrder
  // Sets the clock ahead and stops it there: after `pass(60)` each `Date.now()` gives the same
  // moment, a minute from the call. `new Date()` without arguments still follows the real clock.
  const pass = (seconds: number) => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + seconds * 1000)
  // Asks the database itself, since `ofBranch` also adds the recalls this till has noted and can't
  // tell whether the backend lists the order for others.
  const heldByBranch = async () =>
    (
      await backend.context.db.query(
        `select customer_name as label, cart_data->0->>'name' as first from held_orders
         where branch_id = $1 and status = 'held'`,
        [tenant.branchId],
      )
    ).rows

  beforeEach(async () => {
    pos = opened()
    ringUp(pos, 'Cola')
    await holdCurrentOrder(pos, 'Thandi')
    order = (await ofBranch())[0]!
  })
  afterEach(() => void vi.restoreAllMocks())

  it('stays in the list of this till, which alone can have it at once', async () => {
    // The backend gives the order away, but `recallOrder` hears of a failure and leaves the screen
    // empty. What `ofBranch` finds afterwards comes from the note of the unanswered recall.
    await withoutAnswer(() => recallOrder(pos, order))
    expect(onScreen(pos)).toEqual([])
    expect(await takenElsewhere(order)).toBe(false)
    const [kept] = await ofBranch()
    expect(await recallOrder(pos, kept!)).toBe(true)
    expect(onScreen(pos)).toEqual(['Cola'])
    pass(60)
    await drainAll()
    // On the screen, it is in no list.
    expect([...(await ofBranch()), ...(await onDevice())]).toEqual([])
  })

  it('leaves the present sale alone, and is in the list of every till again when nobody tried once more', async () => {
    ringUp(pos, 'Bread')
    await withoutAnswer(() => recallOrder(pos, order))
    expect(onScreen(pos)).toEqual(['Bread'])
    // A first run of the queue leaves the order with this till, which may still ask again. Only
    // the run a minute later hands it back, with its old `held_at`, which the list is sorted by.
    await drainAll()
    expect(await heldByBranch()).toEqual([])
    pass(60)
    await drainAll()
    expect(await heldByBranch()).toEqual([{ label: 'Thandi', first: 'Cola' }])
    expect((await ofBranch())[0]).toMatchObject({ held_at: order.held_at })
    expect(await offlineStorage.getAll(STORES.PENDING_SALES)).toEqual([])
  })

  it('leaves the list when another till has taken it', async () => {
    const request = fetch
    // Unlike in `withoutAnswer`, the request never reaches the backend, so the other till can have
    // the order. The note keeps it in this till's list until the queue run after a minute.
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
    await recallOrder(pos, order)
    vi.stubGlobal('fetch', request)
    expect(await takenElsewhere(order)).toBe(true)
    expect(await ofBranch()).toHaveLength(1)
    pass(60)
    await drainAll()
    expect(await ofBranch()).toEqual([])
  })

  it('is this till’s own when the answer comes late', async () => {
    cashier.isPatient = false
    const request = fetch
    let answer = () => {}
    // Holds back the response until `answer` is called. By then `recallOrder` has given up, and
    // `takeFromBranch` puts the order onto the device when the answer comes, with nobody awaiting
    // it; hence the `waitFor`.
    const isLate = new Promise<void>((resolve) => {
      answer = resolve
    })
    vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
      const response = await request(...call)
      await isLate
      return response
    })
    // Nobody waits for it: it comes only after this.
    expect(await recallOrder(pos, order)).toBe(false)
    vi.stubGlobal('fetch', request)
    answer()
    await vi.waitFor(async () => expect(await onDevice()).toHaveLength(1))
    cashier.isPatient = true
    expect(await recallOrder(pos, (await onDevice())[0]!)).toBe(true)
    expect(onScreen(pos)).toEqual(['Cola'])
    await drainAll()
    expect(await ofBranch()).toEqual([])
  })
})

describe('a power cut right after an order was recalled', () => {
  let pos: Till
  beforeEach(async () => {
    pos = opened()
    ringUp(pos, 'Cola')
    await holdCurrentOrder(pos, 'Thandi')
    await recallOrder(pos, (await ofBranch())[0]!)
  })
  /** What local storage knew of the last minute is gone. */
  async function startAgain() {
    // With the autosave gone and a newly opened till, the order can only come back from the note
    // that `recallOrder` left with `replaceRecall`.
    localStorage.removeItem(AUTOSAVE_KEY)
    await recoverAutosavedCart(opened())
    await drainAll()
  }

  it('puts it back into the list', async () => {
    await startAgain()
    expect(await ofBranch()).toMatchObject([{ cart_data: [{ name: 'Cola' }] }])
    expect(await offlineStorage.getAll(STORES.PENDING_SALES)).toEqual([])
  })

  // The number is how many orders the branch should list after the restart. Held again gives 1 and
  // not 2, since the earlier recall must not bring back a second copy.
  it.each([
    ['held again', () => holdCurrentOrder(pos, 'Thandi'), 1],
    [
      'paid',
      () => keepOfflineSale({ sale: { client_sale_id: pos.cart.startPayment() } } as OfflineSaleRecord),
      0,
    ],
    ['discarded', async () => discardSale(pos), 0],
  ])('leaves it alone when it was %s', async (_, act, orders) => {
    await act()
    if (orders === 0) autosaveCart(pos)
    await startAgain()
    expect(await ofBranch()).toHaveLength(orders)
  })
})

it('leaves on the screen what is scanned while an order is on its way to the branch', async () => {
  const pos = opened()
  ringUp(pos, 'Cola')
  // Not awaited yet: `holdCurrentOrder` reads the cart before its first pause, so it parks Cola
  // alone, and `takeOff` gets just those lines.
  const holding = holdCurrentOrder(pos, 'First')
  ringUp(pos, 'Bread')
  await holding
  expect(onScreen(pos)).toEqual(['Bread'])
  expect(await ofBranch()).toMatchObject([{ cart_data: [{ name: 'Cola' }] }])
})

it('frees the screen at once on a line that hangs, and brings the order to the branch once', async () => {
  const pos = opened()
  ringUp(pos, 'Cola')
  cashier.isPatient = false
  const request = fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // The backend gets the order, while the till waits for an answer that never comes. The upload
    // by `drainAll` is therefore a second one, and the single row at the end shows that it made no
    // duplicate.
    await request(...call)
    return new Promise(() => {})
  })
  const steps: string[] = []
  // Two steps in this order show that the cart changes once, and before the hold is reported as
  // done.
  pos.cart.subscribe(() => steps.push(`${onScreen(pos).length} on the screen`))
  const holding = holdCurrentOrder(pos, 'Thandi').finally(() => steps.push('no longer waiting'))
  expect(await holding).toBe(true)
  expect(steps).toEqual(['0 on the screen', 'no longer waiting'])
  expect(await onDevice()).toMatchObject([{ customer_name: 'Thandi' }])
  vi.stubGlobal('fetch', request)
  cashier.isPatient = true
  await drainAll()
  expect(await onDevice()).toEqual([])
  expect(await ofBranch()).toMatchObject([{ customer_name: 'Thandi' }])
})

it('offers an order to nobody else that is taken back while its upload is on its way', async () => {
  const pos = opened()
  device.onLine = false
  ringUp(pos, 'Cola')
  await holdCurrentOrder(pos, 'Thandi')
  const [order] = await onDevice()
  device.onLine = true
  const request = fetch
  let isTaken: Promise<boolean> | undefined
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // `isTaken` is set before the wait, so requests that `recallOrder` itself sends pass straight
    // through instead of starting another recall. The upload held back here goes out after the
    // order is on the screen.
    if (!isTaken && String(call[1]?.body).includes('"action":"sync_held_order"')) {
      isTaken = recallOrder(pos, order!)
      await isTaken
    }
    return request(...call)
  })
  await drainAll()
  vi.stubGlobal('fetch', request)
  expect(await isTaken).toBe(true)
  expect(onScreen(pos)).toEqual(['Cola'])
  expect(await ofBranch()).toEqual([])
})

it('puts the sale on the screen aside for the one that comes back', async () => {
  const pos = opened()
  ringUp(pos, 'Cola')
  await holdCurrentOrder(pos, 'First')
  ringUp(pos, 'Bread')
  pos.cart.setDiscountAmount(5)
  const [first] = await ofBranch()
  await recallOrder(pos, first!)
  expect(onScreen(pos)).toEqual(['Cola'])
  // 30 is the price of Cola alone: the discount of 5 belonged to the sale put aside and would have
  // made it 25.
  expect(pos.readTotals().total).toBe(30)
  expect(await ofBranch()).toMatchObject([{ cart_data: [{ name: 'Bread' }] }])
})

it('parks without a line, and leaves an order that was uploaded since to whoever took it', async () => {
  const [pos, other] = [opened(), opened()]
  device.onLine = false
  for (const name of ['Cola', 'Bread', 'Milk']) {
    ringUp(pos, name)
    expect(await holdCurrentOrder(pos, name)).toBe(true)
  }
  const named = async (name: string) =>
    (await onDevice()).find(({ customer_name }) => customer_name === name)!
  const [cola, bread] = [await named('Cola'), await named('Bread')]
  await recallOrder(pos, cola)
  await removeHeldOrder(pos, await named('Milk'))
  device.onLine = true
  // Taken back and removed here, they never reach the others.
  await drainAll()
  expect((await ofBranch()).map(({ customer_name }) => customer_name)).toEqual(['Bread'])
  expect(await onDevice()).toEqual([])

  expect(await recallOrder(other, (await ofBranch())[0]!)).toBe(true)
  pos.cart.clearCart()
  // From the list as it was shown before the upload.
  expect(await recallOrder(pos, bread)).toBe(false)
  expect([...onScreen(pos), ...onScreen(other)]).toEqual(['Bread'])
})

it.each([true, false])(
  'warns of another till that may have the order too; it had left this one: %s',
  async (hasLeft) => {
    const pos = opened()
    const warn = vi.spyOn(notify, 'warning')
    device.onLine = hasLeft
    ringUp(pos, 'Cola')
    await withoutAnswer(() => holdCurrentOrder(pos, 'Thandi'))
    // Without a line `askBranchToo` gives 'none', so the `sent` mark of the local order decides:
    // 'perhaps' if an upload was tried, 'alone' if not.
    device.onLine = false
    expect(await recallOrder(pos, (await onDevice())[0]!)).toBe(true)
    expect(warn.mock.calls.map(([text]) => text)).toEqual(
      hasLeft ? ['Thandi may be on another till too'] : [],
    )
    warn.mockRestore()
  },
)

it('keeps an order away that reaches the backend after it was taken back or removed', async () => {
  const pos = opened()
  const request = fetch
  const late: (() => Promise<unknown>)[] = []
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // Keeps the request for later and reports a failure now, so both orders stay on the device.
    // The requests arrive at the very end, after `drainAll` has run with the recall and the
    // removal.
    late.push(() => request(...call))
    throw new TypeError('Failed to fetch')
  })
  for (const name of ['Cola', 'Bread']) {
    ringUp(pos, name)
    await holdCurrentOrder(pos, name)
  }
  vi.stubGlobal('fetch', request)
  const [cola, bread] = await onDevice()
  await recallOrder(pos, cola!)
  await removeHeldOrder(pos, bread!)
  await drainAll()
  for (const arrive of late) await arrive()
  expect(await ofBranch()).toEqual([])
})
