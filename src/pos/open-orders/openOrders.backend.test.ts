/*
 * Runs whole till stories against a real test backend with its own database: tables and tabs are
 * loaded, rung up, saved, paid and read back, with and without a connection. Two tills of one
 * tenant stand for two devices, and switching device.onLine cuts or restores the line. Checks look
 * at three places: the cart on the screen, the messages shown, and the rows in the database. Each
 * test starts with a new tenant and table, but the backend, the device and the message list are
 * shared, so they are reset in between.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { toasts } from '@/testing/toasts'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { requestPayment } from '../completion/requestPayment'
import { settleSale } from '../completion/settleSale'
import { acceptPayment } from '../completion/submitPayment'
import { holdCurrentOrder, recallOrder } from '../held/heldOrderActions'
import { readOrdersOfBranch } from '../held/heldOrders'
import { AUTOSAVE_KEY, autosaveCart, recoverAutosavedCart } from '../till/selling/autosave'
import { putCartAside } from '../till/selling/holdCart'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import { loadTab, loadTable } from './loadOrder'
import { saveForLater, saveOrder, saveOrderAsTab } from './saveOrder'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
// Answers from the same navigator.onLine that loadOrder checks, so the two cannot disagree about
// the line.
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
vi.mock('../till/fullscreen', () => ({ exitTillFullscreen: async () => {} }))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))

let backend: Backend
let tenant: Tenant
let table: { id: string; table_number: string }
const device = newDevice()
// The stories run into failures on purpose, and the till code logs them; silenced, they do not
// bury the test report.
for (const method of ['warn', 'info', 'error'] as const)
  vi.spyOn(console, method).mockImplementation(() => {})

const rowsOf = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
})
afterAll(() => backend.close())
// The line is restored before signing in, because a test may end without one. Sales still queued
// would otherwise be uploaded in the next story, and the messages are emptied in place because the
// mocked toasts fill that same array.
beforeEach(async () => {
  localStorage.clear()
  toasts.length = 0
  device.onLine = true
  await offlineStorage.clear(STORES.PENDING_SALES)
  tenant = await signedInTill(backend)
  const [row] = await rowsOf<{ id: string }>(
    `insert into pos_tables (branch_id, table_number) values ($1, '5') returning id`,
    tenant.branchId,
  )
  table = { id: row!.id, table_number: '5' }
})

/**
 * Each call gives a till with its own cart, signed in to the same tenant. Calling it again also
 * plays a restart of the till.
 */
const opened = (): Till => tillOf(tenant)
const ringUp = (on: Till, name: string, price: number, quantity = 1) =>
  on.cart.addToCart({ productId: `quote-${name}`, name, price, quantity })
/**
 * One text per line: quantity, name, and in brackets how many were sent. "2 Burger (2)" is fully
 * sent, "1 Beer (0)" is not sent yet.
 */
const onScreen = (on: Till) =>
  on.cart
    .readCart()
    .lines.map(({ name, quantity, sentQuantity = 0 }) => `${quantity} ${name} (${sentQuantity})`)
/**
 * Passes the keys of all lines, also those sent before. The reply names just what is new: after
 * two burgers have gone, adding a coffee sends the coffee alone.
 */
const send = (on: Till) => saveOrder(on, { send: on.cart.readCart().lines.map(({ key }) => key) })
/**
 * Sorted by total so that the comparison does not hang on the order in which the database returns
 * rows.
 */
const sales = () =>
  rowsOf<object>(
    'select total_amount as total, payment_status as status from sales where branch_id = $1 order by total_amount',
    tenant.branchId,
  )

it('shows each till what the others did to its table, and bills it once', async () => {
  const [a, b] = [opened(), opened()]
  await loadTable(a, table)
  ringUp(a, 'Burger', 95, 2)
  expect((await send(a)).sent).toMatchObject([{ name: 'Burger', quantity: 2 }])
  await loadTable(b, table)
  expect(onScreen(b)).toEqual(['2 Burger (2)'])
  ringUp(a, 'Coffee', 30)
  ringUp(b, 'Cake', 55)
  expect((await send(a)).sent).toMatchObject([{ name: 'Coffee' }])
  expect((await send(b)).sent).toMatchObject([{ name: 'Cake' }])
  expect(onScreen(b)).toEqual(['2 Burger (2)', '1 Coffee (1)', '1 Cake (1)'])

  // The first till still shows its own when it comes to the payment.
  expect(onScreen(a)).toEqual(['2 Burger (2)', '1 Coffee (1)'])
  // The first try is refused because the cake is missing on this screen. The refusal brings it in
  // and names it, so the second try bills 2 × 95 + 30 + 55 = 275.
  requestPayment(a)
  await expect(acceptPayment(a, { paymentMethod: 'cash' })).rejects.toThrow('The order has changed')
  expect(toasts).toContain('Another till has changed this order: +1 × Cake')
  const accepted = await acceptPayment(a, { paymentMethod: 'cash' })
  await settleSale(a, accepted!)
  expect(await sales()).toEqual([{ total: 275, status: 'completed' }])
  expect(await rowsOf('select status from pos_tables where id = $1', table.id)).toEqual([
    { status: 'available' },
  ])

  // This till still shows the order that was just paid. Trying twice proves that the refusal,
  // unlike the one above, does not clear the way for a second payment.
  requestPayment(b)
  for (const _ of ['once', 'and again'])
    await expect(acceptPayment(b, { paymentMethod: 'cash' })).rejects.toThrow('paid on another till')
})

it('keeps rounds that were rung up without a line for their table, on one bill', async () => {
  const on = opened()
  await loadTable(on, table)
  ringUp(on, 'Burger', 95)
  await send(on)
  device.onLine = false
  ringUp(on, 'Beer', 45)
  expect(await holdCurrentOrder(on, '')).toBe(true)
  expect(onScreen(on)).toEqual([])
  // Without a line the read fails at once, and the table comes from what this till put aside. The
  // burger keeps its sent mark, so it would not be sent again.
  await loadTable(on, table)
  expect(onScreen(on)).toEqual(['1 Burger (1)', '1 Beer (0)'])
  ringUp(on, 'Cake', 55)
  expect(await putCartAside(on, 'Inactivity lock')).toBe(true)

  device.onLine = true
  await drainAll()
  // Two rounds put aside offline end in one sale: 95 + 45 + 55 = 195.
  expect(await sales()).toEqual([{ total: 195, status: 'pending' }])
  const other = opened()
  await loadTable(other, table)
  expect(onScreen(other)).toEqual(['1 Burger (1)', '1 Beer (0)', '1 Cake (0)'])
})

it('keeps a table’s order once when a power cut brings back what stood on the screen before', async () => {
  device.onLine = false
  let on = opened()
  await loadTable(on, table)
  ringUp(on, 'Burger', 95)
  autosaveCart(on)
  // The autosave as it stood with the burger alone. Writing it back later plays a device that lost
  // its newer writes.
  const unflushed = localStorage.getItem(AUTOSAVE_KEY)!
  await saveOrderAsTab(on)
  await loadTable(on, table)
  ringUp(on, 'Beer', 45)
  await saveOrderAsTab(on)
  // The second time the order has just come back to the screen.
  for (const _ of ['on the device', 'on the screen']) {
    localStorage.setItem(AUTOSAVE_KEY, unflushed)
    on = opened()
    await recoverAutosavedCart(on)
    // The recovered cart holds an older state of an order that the till has since put aside with
    // the beer. Loading the table must end in one burger and one beer, not in a doubled burger or
    // a lost beer.
    await loadTable(on, table)
    expect(onScreen(on)).toEqual(['1 Burger (0)', '1 Beer (0)'])
  }
  await settleSale(on, (await acceptPayment(on, { paymentMethod: 'cash' }))!)
  // Still offline, so the till has to know by itself that the order is paid.
  await loadTable(on, table)
  expect(onScreen(on)).toEqual([])
})

it('shows nothing at a table that it was paid for when the backend has still to hear of it', async () => {
  const on = opened()
  const { id } = tenant.people.branch_manager
  on.change('staff', { activeWaiter: { id, full_name: 'Thandi' } })
  await loadTable(on, table)
  ringUp(on, 'Burger', 95)
  await send(on)
  device.onLine = false
  await settleSale(on, (await acceptPayment(on, { paymentMethod: 'cash' }))!)
  device.onLine = true
  // The payment is still queued here. Loading the table uploads it before asking for the order;
  // read the other way round, the paid burger would come back as open.
  await loadTable(on, table)
  expect(onScreen(on)).toEqual([])
  expect(await sales()).toEqual([{ total: 95, status: 'completed' }])
})

it('adds to a table after it was saved, and takes its last goods off', async () => {
  const on = opened()
  await loadTable(on, table)
  ringUp(on, 'Burger', 95)
  await saveOrderAsTab(on)
  // The table stays chosen.
  ringUp(on, 'Beer', 45)
  await putCartAside(on, 'Inactivity lock')
  await loadTable(on, table)
  expect(onScreen(on)).toEqual(['1 Burger (0)', '1 Beer (0)'])
  // The second line moves up once the first is gone, so index 0 twice empties the cart.
  for (const _ of [1, 2]) on.cart.removeFromCart(0)
  // Putting an emptied cart aside is not skipped: the order was saved before, so it has to be
  // voided, or its goods would stay open on the table.
  await putCartAside(on, 'Inactivity lock')
  expect(await sales()).toEqual([{ total: 0, status: 'voided' }])

  // The same where the till never heard that its goods had arrived.
  ringUp(on, 'Cake', 55)
  device.onLine = false
  await putCartAside(on, 'Inactivity lock')
  await loadTable(on, table)
  on.cart.removeFromCart(0)
  await putCartAside(on, 'Inactivity lock')
  device.onLine = true
  await drainAll()
  await loadTable(on, table)
  expect(onScreen(on)).toEqual([])
})

/**
 * The full way to pay in cash. It expects acceptPayment to give a result, which settleSale then
 * needs.
 */
async function pay(on: Till) {
  requestPayment(on)
  await settleSale(on, (await acceptPayment(on, { paymentMethod: 'cash' }))!)
}

it('tells a till that was paid without a line what another had added', async () => {
  const [a, b] = [opened(), opened()]
  await loadTable(a, table)
  ringUp(a, 'Burger', 95)
  await send(a)
  await loadTable(b, table)
  ringUp(b, 'Latte', 34)
  await send(b)
  device.onLine = false
  localStorage.setItem(
    `tillora.lastStaff.${tenant.branchId}`,
    JSON.stringify({ id: tenant.people.cashier.id }),
  )
  // This till knows of the burger alone and takes 95 for it. The latte turns up when the payment
  // is uploaded, and has to be reported as unpaid instead of vanishing with the bill.
  await pay(a)
  device.onLine = true
  await drainAll()
  expect(toasts).toContain('Table 5 is still open: Another till had added to it. Not paid yet: 1 × Latte')
})

it('holds an order without a table where nobody sees tabs, and tells when two tills have billed it', async () => {
  const [a, b] = [opened(), opened()]
  ringUp(a, 'Burger', 95)
  expect(await saveForLater(a, { hasTabs: false })).toBe(true)
  // Without tabs the order is kept as a held order, so no sale may appear for it.
  expect(await sales()).toEqual([])
  await drainAll()
  const [held] = await readOrdersOfBranch(tenant.branchId)
  for (const on of [a, b]) {
    // The first one has taken it without a line.
    await rowsOf(`update held_orders set status = 'held' where id = $1`, held!.id)
    expect(await recallOrder(on, held!)).toBe(true)
  }
  await pay(a)
  // One payment is in order and must not raise the warning; the second payment of the same held
  // order must.
  expect(toasts.filter((text) => /twice/.test(text))).toEqual([])
  await pay(b)
  expect(toasts).toContainEqual(
    expect.stringMatching(/may have been paid twice: Its held order was paid before/),
  )
})

it('leaves an order from outside in the name of its guest', async () => {
  const on = opened()
  ringUp(on, 'Burger', 95)
  const { order } = await saveOrder(on)
  const id = order!.sale.id
  // Written straight into the database, so the till's own copy of the order knows no name. Loading
  // it has to fetch the name, and saving the beer must not wipe it: 95 + 45 = 140, still for the
  // same guest.
  await rowsOf(`update sales set customer_name = 'Pieter' where id = $1`, id)
  await loadTab(on, id)
  ringUp(on, 'Beer', 45)
  expect(await putCartAside(on, 'Inactivity lock')).toBe(true)
  const saved = await rowsOf(
    'select customer_name as name, total_amount as total from sales where id = $1',
    id,
  )
  expect(saved).toEqual([{ name: 'Pieter', total: 140 }])
})
