/*
 * Takes refunds, voids and the search for past sales through a till against a running test backend
 * and its database, while printing, toasts and the connectivity probe are replaced. A refund
 * starts as a paid sale from `sold`, becomes a choice in `chosen` and goes to `giveRefund` or
 * `resumeRefund`; the checks then read the cart, dialogs, toasts, slips and rows. One backend
 * serves the whole run, but each test signs in a tenant of its own, so a branch holds just what
 * its test has sold. A second call of `opened` within a test plays a restarted till or another one
 * at the same branch.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { toasts } from '@/testing/toasts'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { settleSale } from '../completion/settleSale'
import { acceptPayment } from '../completion/submitPayment'
import { findSales } from '../documents/findSales'
import { holdCurrentOrder, recallOrder } from '../held/heldOrderActions'
import { readOrdersOfBranch } from '../held/heldOrders'
import { loadTab } from '../open-orders/loadOrder'
import { saveOrder } from '../open-orders/saveOrder'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import { chooseRefund, giveRefund, type RefundTender, resumeRefund } from './giveRefund'
import { firstPicks } from './refundChoice'
import { voidSale } from './voidSale'

const printed: { code: string; amount: number }[] = []
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
// The probe answers from navigator.onLine without any request, so being offline is a matter of one
// flag.
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
// Vitest lifts vi.mock above the imports. That works with `printed` because the array is touched
// when a slip is printed, not when the factory runs.
vi.mock('@/printing/slips/voucherSlip', () => ({
  printVoucherSlip: async (slip: (typeof printed)[number]) => void printed.push(slip),
}))
vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))

let backend: Backend
let tenant: Tenant
const device = newDevice()
// Some tests provoke failures that the till logs. Set TALK to see those messages.
if (!process.env.TALK)
  for (const method of ['warn', 'info', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
})
afterAll(() => backend.close())
// The arrays are emptied in place, since the mocks keep pushing into the same ones. The device
// goes back online in case a test failed while it was offline, and signing in comes last so that
// the clearing can't remove what it stores.
beforeEach(async () => {
  localStorage.clear()
  toasts.length = 0
  printed.length = 0
  device.onLine = true
  await offlineStorage.clear(STORES.PENDING_SALES)
  tenant = await signedInTill(backend)
})

const rowsOf = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** With a manager at it, or a cashier without rights. */
function opened(role: 'branch_manager' | 'cashier' = 'branch_manager'): Till {
  // Each call makes a new till with its own cart. The tenant is read at call time, so this works
  // only after beforeEach has signed one in.
  const till = tillOf(tenant)
  const { id, fullName } = tenant.people[role]
  till.change('staff', { activeWaiter: { id, full_name: fullName } })
  return till
}

const onScreen = (till: Till) => till.cart.readCart().lines.map(({ name, price }) => [name, price])

async function pay(till: Till) {
  // The order matters: the payment is started on the cart, then accepted, and what acceptPayment
  // returns is what settleSale completes.
  till.cart.startPayment()
  await settleSale(till, (await acceptPayment(till, { paymentMethod: 'cash' }))!)
}

async function sold(till: Till) {
  till.cart.addToCart({ productId: 'quote-1', name: 'Cola', price: 30 })
  await pay(till)
  // Found by its amount alone, without day or time. The branch is new in each test, so no other
  // sale of 30 can come first.
  const [sale] = await findSales(tenant.branchId, { text: '30', day: '', time: '' })
  return askForBranch('read_sale', tenant.branchId, getTerminalAuth(), { saleId: sale!.id })
}

async function chosen(till: Till, sale: Awaited<ReturnType<typeof sold>>, tender: RefundTender = 'cash') {
  const refund = { picks: firstPicks(sale), stockUnitIds: [], reason: 'Quality issue', tender }
  return (await chooseRefund(till, sale, refund))!
}

it('is one refund when its answer was lost, and goes on to the payment', async () => {
  const till = opened()
  const refund = await chosen(till, await sold(till))
  const request = fetch
  // The request reaches the backend and is carried out; just the answer is lost. To the till this
  // looks like a broken connection, though the refund is already stored.
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    await request(...call)
    throw new TypeError('Failed to fetch')
  })
  expect(await giveRefund(till, refund)).toBe('unanswered')
  vi.stubGlobal('fetch', request)
  expect(onScreen(till)).toEqual([])

  // The same refund object goes out again, with the same refundId. The backend must recognise it,
  // which the single row in `refunds` proves.
  expect(await giveRefund(till, refund)).toBe('done')
  expect(onScreen(till)).toEqual([['REFUND: Cola', -30]])
  expect(till.read().dialogs.payment).toBeDefined()
  expect(await rowsOf('select id from refunds where branch_id = $1', tenant.branchId)).toHaveLength(1)

  // What came back is taken off what was sold, which reports know by its name.
  await pay(till)
  // Two items were stored, one sold and one returned. Had the return kept the cart's "REFUND: "
  // prefix, distinct would give two names instead of one.
  const names = await rowsOf(
    'select distinct product_name as name from sale_items join sales on sales.id = sale_id where branch_id = $1',
    tenant.branchId,
  )
  expect(names).toEqual([{ name: 'Cola' }])
})

it('pays no refund out again that stands in an order, is held, or is on its way', async () => {
  const till = opened()
  const refund = await chosen(till, await sold(till))
  await giveRefund(till, refund)
  // Toasts are emptied first, so the pattern can match just the refusal under test and not an
  // earlier one.
  const refuses = async (where: RegExp, on = till) => {
    toasts.length = 0
    expect(await resumeRefund(on, refund.refundId)).toBe(false)
    expect(toasts.join()).toMatch(where)
  }
  await refuses(/on the order already/)

  // Held while offline, the order is known to this device alone, and whereRefundIs has to find it
  // there.
  device.onLine = false
  await holdCurrentOrder(till, 'Thandi')
  device.onLine = true
  await refuses(/in a held order/)

  await drainAll()
  // After draining, the refusal names the order's holder, which none of the fixed texts in
  // whereRefundIs does.
  await refuses(/held order Thandi/, opened())
  const [held] = await readOrdersOfBranch(tenant.branchId)
  await recallOrder(till, held!)
  await saveOrder(till)
  await refuses(/open order/, opened())
})

it('finds a refund whose cart is gone, and pays it out once', async () => {
  const till = opened()
  const refund = await chosen(till, await sold(till))
  await giveRefund(till, refund)

  const restarted = opened()
  expect(await resumeRefund(restarted, refund.refundId)).toBe(true)
  // Paid offline, the sale waits in the device's queue. Its refund_ids are what tells a new till
  // with an empty cart that the money has gone out.
  device.onLine = false
  restarted.cart.startPayment()
  await acceptPayment(restarted, { paymentMethod: 'cash' })
  device.onLine = true
  expect(await resumeRefund(opened(), refund.refundId)).toBe(false)
  expect(toasts.at(-1)).toMatch(/was paid out/)
})

it('pays nothing out that another till has paid meanwhile', async () => {
  const till = opened()
  const refund = await chosen(till, await sold(till))
  await giveRefund(till, refund)
  // Three tills now carry the same refund of 30, and `other` pays it first. The remaining two must
  // fail: `till` with bread on the order as well, `third` with nothing but the refund.
  const [other, third] = [opened(), opened()]
  for (const one of [other, third]) await resumeRefund(one, refund.refundId)
  await pay(other)
  till.cart.addToCart({ productId: 'quote-2', name: 'Bread', price: 20 })
  for (const one of [till, third]) {
    await expect(acceptPayment(one, { paymentMethod: 'cash' })).rejects.toThrow('paid out on another till')
  }
  // Of -30 and 20 just the 20 is left, so this payment can go on, while the order of `third` has
  // become empty.
  expect(onScreen(till)).toEqual([['Bread', 20]])
  // An empty order has nothing to complete.
  expect([till, third].map((one) => one.read().dialogs.payment !== undefined)).toEqual([true, false])
})

it('prints a voucher, once more when it is asked for', async () => {
  const till = opened()
  const refund = await chosen(till, await sold(till), 'voucher')
  expect(await giveRefund(till, refund)).toBe('done')
  expect(onScreen(till)).toEqual([])
  expect(await resumeRefund(till, refund.refundId)).toBe(true)
  // A voucher gives the value back by itself, so the cart stayed empty. Both slips carry one code:
  // the second is a reprint, not another 30. toMatchObject also checks the length, so a third slip
  // would fail.
  expect(printed).toMatchObject([{ amount: 30 }, { amount: 30, code: printed[0]!.code }])
})

it('finds a sale by its receipt, the end of its number, its amount and its time', async () => {
  const till = opened()
  const { sale } = await sold(till)
  const number = sale.order_number!
  const today = { day: '', time: '' }
  const found = async (search: object) =>
    (await findSales(tenant.branchId, { text: '', ...today, ...search })).map(({ id }) => id)
  // Gives the day and time on a clock two hours ahead of UTC, shifted by the offset. A sale at
  // 22:05 UTC happened at 00:05 there; at(-10) adds 110 minutes and gives 23:55 on the day before.
  const at = (offsetMinutes: number) => {
    const local = new Date(Date.parse(sale.created_at) + (120 + offsetMinutes) * 60_000).toISOString()
    return { day: local.slice(0, 10), time: local.slice(11, 16) }
  }
  for (const search of [
    {},
    { text: `RECEIPT:${number}:30.00` },
    { text: number.slice(-4) },
    { text: 'R30,00' },
    at(-10),
  ]) {
    expect(await found(search), JSON.stringify(search)).toEqual([sale.id])
  }
  // Near misses: one cent too much, the right amount under another receipt number, and a time a
  // whole hour before the sale.
  for (const search of [{ text: 'R30.01' }, { text: 'RECEIPT:OTHER-1:30.00' }, at(-60)]) {
    expect(await found(search), JSON.stringify(search)).toEqual([])
  }
})

it('voids an open order with its reason, for who may', async () => {
  const waiter = opened('cashier')
  waiter.cart.addToCart({ productId: 'quote-1', name: 'Cola', price: 30 })
  const { order } = await saveOrder(waiter)
  const saleId = order!.sale.id
  const input = { saleId, orderNumber: 'T-1', totalAmount: 30 }
  // Not awaited yet, because voidSale waits for a manager's answer. The dialog has to appear and
  // be closed before the promise can settle.
  const asked = voidSale(waiter, input, 'Incorrect order')
  await vi.waitFor(() => expect(waiter.read().dialogs.managerOverride).toBeDefined())
  waiter.close('managerOverride')
  expect(await asked).toBe(false)

  const manager = opened()
  // Loading the order puts it on the manager's screen, so that the check below can show that
  // voiding clears it.
  await loadTab(manager, saleId)
  expect(await voidSale(manager, input, 'Incorrect order')).toBe(true)
  // Left on the screen, it would be saved or paid.
  expect(onScreen(manager)).toEqual([])
  const voids = await rowsOf(
    'select reason, payment_status from voids join sales on sales.id = sale_id where sale_id = $1',
    saleId,
  )
  expect(voids).toEqual([{ reason: 'Incorrect order', payment_status: 'voided' }])
})
