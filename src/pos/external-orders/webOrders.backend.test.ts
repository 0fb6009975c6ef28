import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { setBranchUsesKds } from '@/device/kitchen/kdsUsage'
import { computeExpectedTendersForCashUpWindow } from '@/terminal/cashup/expectedTenders'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till as line } from '@/testing/tillClient'
import { toasts } from '@/testing/toasts'
import { linkShop } from '../../../backend/storefront/fixtures'
import { type StandInShop, startStandInShop } from '../../../backend/storefront/standIn'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { settleSale } from '../completion/settleSale'
import { acceptPayment } from '../completion/submitPayment'
import { readOrdersOfBranch } from '../held/heldOrders'
import { discardSale } from '../till/selling/saleOperations'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import { loadWebOrder } from './webOrders'
import { sendWebReturns } from './webReturns'
import { printWebSlips } from './webSlips'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))
/**
 * Vitest lifts vi.mock above the imports, so what its factory uses is lifted too. The array is
 * emptied in place before each test, because the mock keeps adding to this same object.
 */
const kitchen = vi.hoisted(() => ({ dishes: [] as string[] }))
// Answers that the ticket was printed without errors, so the tests see no print failures from
// here.
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({
  async routeKitchenTicket(items: { productName: string }[]) {
    kitchen.dishes.push(...items.map(({ productName }) => productName))
    return { printed: 1, skipped: 0, errors: [] }
  },
}))

let backend: Backend
let tenant: Tenant
let web: StandInShop
newDevice()
for (const method of ['warn', 'info', 'error'] as const)
  vi.spyOn(console, method).mockImplementation(() => {})

const rowsOf = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend({ settings: { WEB_SHOPS_ANYWHERE: 'true' } })
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
})
afterAll(() => backend.close())
beforeEach(async () => {
  localStorage.clear()
  toasts.length = 0
  kitchen.dishes.length = 0
  await offlineStorage.clear(STORES.PENDING_SALES)
  tenant = await signedInTill(backend)
  setBranchUsesKds(tenant.branchId, true)
  web = await startStandInShop()
  await linkShop(backend, web, tenant)
})
afterEach(() => web.close())

async function order(placed: Parameters<StandInShop['order']>[0]) {
  const { id } = await web.order(placed)
  const [row] = await rowsOf<{ id: string }>(
    'select id from woocommerce_orders where branch_id = $1 and wc_order_id = $2',
    tenant.branchId,
    id,
  )
  return row!.id
}
const stateOf = async (id: string) =>
  (await rowsOf<{ state: string }>('select state from woocommerce_orders where id = $1', id))[0]!.state

/**
 * Offers cash for the whole cart, yet what was paid online stays out of the cash: an order wholly
 * paid in the web shop ends up with no cash part.
 */
async function pay(till: Till) {
  const accepted = await acceptPayment(till, { paymentMethod: 'cash' })
  await settleSale(till, accepted!)
}

/**
 * Makes each server function fail as on a broken line, while navigator.onLine stays as it was. The
 * former client comes back even if `act` throws, or the tests after it would run without a line.
 */
async function withoutLine(act: () => Promise<void>) {
  const { client } = line
  line.client = { functions: { invoke: async () => ({ data: null, error: new Error('fetch failed') }) } }
  await act().finally(() => {
    line.client = client
  })
}

it('takes only what the web shop has not paid for into the drawer', async () => {
  const till = tillOf(tenant)
  // Two at R95, with a coupon of R20.
  await loadWebOrder(
    till,
    await order({ items: [{ name: 'Burger', quantity: 2, total: 170 }], delivery: 35 }),
  )
  // Added at the till, so nobody has paid for it yet. The burgers at 170 and the delivery at 35
  // make 205 paid online, and this 30 is the cash in a total of 235.
  till.cart.addToCart({ productId: 'quote-coffee', name: 'Coffee', price: 30 })
  await pay(till)
  await loadWebOrder(till, await order({ items: [{ name: 'Beer', quantity: 3, total: 100 }] }))
  await pay(till)
  expect(
    await rowsOf(
      `select total_amount::float as total, (
         select jsonb_object_agg(payment_method, amount) from pos_payments where sale_id = sales.id) as paid
       from sales where branch_id = $1 order by total_amount desc`,
      tenant.branchId,
    ),
  ).toEqual([
    { total: 235, paid: { paid_online: 205, cash: 30 } },
    { total: 100, paid: { paid_online: 100 } },
  ])
  // The window starts long before the test, so both sales fall into it. Of their 335 in all, the
  // drawer should hold 30.
  const window = { windowStartIso: '2020-01-01T00:00:00Z', terminalId: tenant.terminalId }
  expect(await computeExpectedTendersForCashUpWindow(tenant.branchId, window)).toMatchObject({ cash: 30 })
})

// The second till loads the order last and pays first. The first till still has the goods in its
// cart, and its payment must come to nothing: no second Burger, no sale left waiting in the
// offline store, and a toast that says why.
it('neither sells nor cooks again what another till has rung up', async () => {
  const id = await order({ items: [{ name: 'Burger', total: 95 }] })
  const [first, second] = [tillOf(tenant), tillOf(tenant)]
  await loadWebOrder(first, id)
  await loadWebOrder(second, id)
  await pay(second)
  await pay(first)
  expect(kitchen.dishes).toEqual(['Burger'])
  expect(await offlineStorage.getAll(STORES.PENDING_SALES)).toEqual([])
  expect(toasts).toContainEqual(expect.stringMatching(/^Nothing was sold: .*was rung up as order/))
})

// The one Burger comes from printWebSlips, before the order is loaded. Server functions fail
// during the payment, so the till must go by what it already knows about the slip.
it('cooks no dish again of which the kitchen has a slip, also where the backend cannot say so', async () => {
  const id = await order({ items: [{ name: 'Burger', total: 95 }] })
  await printWebSlips(tenant.branchId)
  const till = tillOf(tenant)
  await loadWebOrder(till, id)
  await withoutLine(() => pay(till))
  expect(kitchen.dishes).toEqual(['Burger'])
})

it('gives an order back that makes room for another, or whose cart is cleared without a line', async () => {
  const till = tillOf(tenant)
  const [burger, beer] = [
    await order({ items: [{ name: 'Burger', total: 95 }] }),
    await order({ items: [{ name: 'Beer', total: 40 }] }),
  ]
  // Loading the beer pushes the burger out of the cart. sendWebReturns then gives the burger back
  // to the queue as 'received', and it must not linger as a held order of the branch either.
  await loadWebOrder(till, burger)
  await loadWebOrder(till, beer)
  await sendWebReturns()
  expect([await stateOf(burger), await stateOf(beer)]).toEqual(['received', 'loaded_at_pos'])
  expect(await readOrdersOfBranch(tenant.branchId)).toEqual([])

  // The cart is cleared while nothing gets through, so the beer still counts as loaded at the
  // till. The return has to be kept: the next sendWebReturns, with the line back, delivers it.
  await withoutLine(async () => {
    await discardSale(till)
    await sendWebReturns()
  })
  expect(await stateOf(beer)).toBe('loaded_at_pos')
  await sendWebReturns()
  expect(await stateOf(beer)).toBe('received')
})
