/*
 * Tries the kiosk's vouchers and card sales against a running test backend and its database. The
 * backend is started once; before each test a tenant, a till, a kiosk and one product, Cola at 20,
 * are made ready. `signInTerminal` decides which of the two devices is speaking, so a test that
 * plays both has to change over before it acts as the other. Lost answers are staged by
 * `withoutAnswer`, and `rowsOf` reads straight from the tables what was really written.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { holdCurrentOrder } from '@/pos/held/heldOrderActions'
import { readOrdersOfBranch } from '@/pos/held/heldOrders'
import { loadVoucher } from '@/pos/held/loadVoucher'
import { tillOf } from '@/pos/till/testTill'
import { createCartStore } from '@/sale/cart/cartStore'
import { saleTotals } from '@/sale/cart/totals'
import { newId } from '@/shared/ids'
import { newDevice, signInTerminal } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { toasts } from '@/testing/toasts'
import { type Backend, startTestBackend, type Tenant, trustDevice } from '../../../backend/testing'
import { cardSale, recordCardSale } from './cardSale'
import { type KioskGuest, type KioskLine, type KioskVoucher, voucherDesk } from './kioskOrder'
import { voucherContent } from './voucherSlip'

// Vitest lifts these mocks above the imports, so the modules under test already load with them.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))
vi.spyOn(console, 'info').mockImplementation(() => {})

newDevice()
let backend: Backend
let tenant: Tenant
let kiosk: Parameters<typeof signInTerminal>[0]
let till: Parameters<typeof signInTerminal>[0]
let cola: string

const rowsOf = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await signedInTill(backend)
  till = await trustDevice(backend, tenant)
  const [terminal] = await rowsOf<{ id: string }>(
    `insert into terminals (branch_id, terminal_code, kind) values ($1, 'KIOSK-1', 'kiosk') returning id`,
    [tenant.branchId],
  )
  // `terminalId` comes after the spread, so that this device is trusted as the new terminal and
  // not as one the tenant carries.
  kiosk = await trustDevice(backend, { ...tenant, terminalId: terminal!.id })
  const [product] = await rowsOf<{ id: string }>(
    `insert into products (customer_id, name, sku, retail_incl) values ($1, 'Cola', 'C', 20) returning id`,
    [tenant.id],
  )
  cola = product!.id
  await rowsOf('insert into branch_products (branch_id, product_id) values ($1, $2)', [tenant.branchId, cola])
  // Tests begin at the kiosk; those that go on at the till sign it in themselves.
  signInTerminal(kiosk)
})

/**
 * The spaces around the name are there to be trimmed: both tables are expected to hold plain
 * "Thandi".
 */
const guest: KioskGuest = { orderType: 'dinein', member: null, name: ' Thandi ' }
const colas = (quantity: number): KioskLine[] => [
  { key: 'line', productId: cola, name: 'Cola', price: 20, basePrice: 20, quantity },
]

/** The backend does what it is asked, and nobody hears of it. */
async function withoutAnswer<Result>(act: () => Promise<Result>): Promise<Result> {
  // Kept before the stub is set, or the stub would call itself.
  const request = fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // Awaited, so the backend has done its work before the caller sees the failure.
    await request(...call)
    throw new TypeError('Failed to fetch')
  })
  // Put back after a rejection too, so that the next request gets its answer.
  return act().finally(() => vi.stubGlobal('fetch', request))
}

it('gives one voucher for an order whose answer was lost, also after a look at the menu', async () => {
  // One desk for the whole test: it remembers the id for each order's contents, and a second desk
  // would know nothing of the first one's.
  const order = voucherDesk(newId)
  const ask = (quantity: number) => order(tenant.branchId, guest, colas(quantity))
  // The order is stored although the call fails. Asking again sends the same id.
  await expect(withoutAnswer(() => ask(2))).rejects.toThrow()
  const voucher = await ask(2)
  expect(await ask(2)).toEqual(voucher)
  // Three colas are other contents than two, hence a new id and another voucher.
  expect((await ask(3)).id).not.toBe(voucher.id)
  const rows = await rowsOf('select customer_name, order_type from held_orders where id = $1', [voucher.id])
  expect(rows).toEqual([{ customer_name: 'Thandi', order_type: 'dinein' }])
  // Four times asked, two orders held.
  expect(await rowsOf('select from held_orders where branch_id = $1', [tenant.branchId])).toHaveLength(2)
})

it('brings a scanned voucher to the first till that asks, however long the queue was', async () => {
  const order = voucherDesk(newId)
  const scan = async ({ id, code }: KioskVoucher, branchId = tenant.branchId) => {
    signInTerminal(till)
    const at = tillOf(tenant)
    // As a scanner types it with Caps Lock on.
    const text = voucherContent({ voucher: { id, code } as KioskVoucher, branchId })
    // True says that the text was taken for a voucher, not that its order was loaded: a refused
    // one gives true as well, with an empty cart and a toast.
    expect(await loadVoucher(at, text.toUpperCase())).toBe(true)
    return at.cart.readCart().lines.map(({ name, quantity }) => `${quantity} ${name}`)
  }
  const voucher = await order(tenant.branchId, guest, colas(2))
  // Moves the voucher 25 minutes into the past instead of waiting.
  const held = `update held_orders set held_at = held_at - interval '25 minutes' where id = $1`
  await rowsOf(held, [voucher.id])
  // A refusal for the wrong branch must not use the voucher up: the next scan still loads it.
  expect(await scan(voucher, newId())).toEqual([])
  expect(toasts.at(-1)).toBe('This voucher is for another branch')
  expect(await scan(voucher)).toEqual(['2 Cola'])
  // The scan before has taken the order, so the same voucher finds nothing now.
  expect(await scan(voucher)).toEqual([])
  expect(toasts.at(-1)).toBe('Voucher not found or already paid/expired')
  expect(await loadVoucher(tillOf(tenant), '6001')).toBe(false)
})

it('knows a voucher by its code again after the till has put its order aside', async () => {
  const { code } = await voucherDesk(newId)(tenant.branchId, guest, colas(2))
  signInTerminal(till)
  const at = tillOf(tenant)
  // The second round is the point: the code has to find the order again after the first round has
  // put it aside.
  for (const label of ['', 'Forgot her purse']) {
    expect(await loadVoucher(at, code.toLowerCase())).toBe(true)
    expect(at.cart.readCart().lines).toMatchObject([{ name: 'Cola', quantity: 2 }])
    expect(await holdCurrentOrder(at, label)).toBe(true)
    const [held] = await readOrdersOfBranch(tenant.branchId)
    expect(held).toMatchObject({ customer_name: label || `Kiosk voucher ${code}` })
  }
  expect(await loadVoucher(at, 'CHEDDARS')).toBe(false)
})

it('writes a card sale once, with its payment and for the kitchen, and only where it is tried out', async () => {
  const store = createCartStore()
  store.setCart(colas(2))
  const none = { tipAmount: 0, loyaltyDiscount: 0, discountAmount: 0 }
  // Two colas at 20 come to 40 with the 15% VAT inside the price. Spreading the store brings in
  // `startPayment`, from which `cardSale` takes the sale's id.
  const cart = { cart: store.readCart().lines, totals: saleTotals(colas(2), none, 15), ...store }
  const session = { terminal_id: kiosk.terminalId, branch_id: tenant.branchId, customer_id: tenant.id }
  // Made outside `pay`, so that all three attempts below send the same sale; made inside, each
  // would be a new one.
  const sale = cardSale({ session, guest, cart, isSandbox: false })
  const pay = () => recordCardSale(sale, cart.cart)
  // The backend turns the sale down until the branch is marked as a demo.
  await expect(pay()).rejects.toThrow('paid at the counter')

  await rowsOf('update branches set is_demo = true where id = $1', [tenant.branchId])
  // This time the sale is written and its answer lost, so the next `pay` repeats one that exists.
  await expect(withoutAnswer(pay)).rejects.toThrow()
  const number = await pay()
  // Dishes and payments are counted per sale: a repeat that wrote again would show as a second
  // row, as 2 dishes or as 80 paid.
  const sales = await rowsOf(
    `select order_number, total_amount::float as total, order_type, order_status, payment_method, customer_name,
       (select count(*)::int from order_items where sale_id = s.id) as dishes,
       (select sum(amount)::float from pos_payments where sale_id = s.id) as paid
     from sales s where branch_id = $1`,
    [tenant.branchId],
  )
  expect(sales).toEqual([
    {
      order_number: number,
      total: 40,
      order_type: 'dine-in',
      order_status: 'completed',
      payment_method: 'card',
      customer_name: 'Thandi',
      dishes: 1,
      paid: 40,
    },
  ])
})
