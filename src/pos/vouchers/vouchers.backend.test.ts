/*
 * Runs the voucher code against a test backend with a real database, while printing and toasts are
 * replaced. Each test starts with a new tenant, emptied device stores and one voucher worth 100,
 * rings up a sale and pays. Lost answers, a lost line and power failures are played by replacing
 * fetch or opening the till anew. The outcome is read from the voucher's balance, the collected
 * slips and the items that still wait in the queue.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { VoucherSlipData } from '@/printing/slips/voucherSlip'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till as client } from '@/testing/tillClient'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'

/**
 * Hoisted, because vitest moves the vi.mock calls above the imports and a plain constant would not
 * be there yet. The mock keeps hold of this very array, so it is emptied by its length and never
 * replaced.
 */
const slips = vi.hoisted(() => [] as VoucherSlipData[])
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
vi.mock('@/printing/slips/voucherSlip', () => ({
  printVoucherSlip: async (slip: VoucherSlipData) => void slips.push(slip),
}))
vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))

const line = newDevice()
let backend: Backend
let tenant: Tenant
let till: Till
let modules: Awaited<ReturnType<typeof load>>

/**
 * Imported by call, so that beforeAll can stub location and window before it asks for these
 * modules.
 */
const load = async () => ({
  ...(await import('../completion/paymentUnderWay')),
  ...(await import('../completion/settleSale')),
  ...(await import('../completion/submitPayment')),
  ...(await import('../till/selling/saleOperations')),
  ...(await import('./owedVouchers')),
  ...(await import('./redeemVoucher')),
  ...(await import('@/terminal/queue/discardPendingItem')),
  ...(await import('@/terminal/queue/drainAll')),
  ...(await import('@/terminal/queue/queueRepair')),
})

beforeAll(async () => {
  backend = await startTestBackend()
  client.url = backend.url
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
  vi.stubGlobal('window', { location, fetch, addEventListener() {}, dispatchEvent() {} })
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  modules = await load()
})
afterAll(() => backend.close())

// The stores outlive a test, so notes and queued sales of the one before would otherwise be
// printed or sent in the next.
beforeEach(async () => {
  tenant = await signedInTill(backend)
  slips.length = 0
  for (const store of Object.values(STORES)) await offlineStorage.clear(store)
  openTill()
  await backend.context.db.query(
    `insert into refund_vouchers (tenant_id, branch_id, voucher_code, original_amount, remaining_balance)
     values ($1, $2, 'VCH-A', 100, 100)`,
    [tenant.id, tenant.branchId],
  )
})

/**
 * Called again within a test, it puts a new till in place of the old one while the device stores
 * keep what they hold. That is how a power failure is played.
 */
function openTill() {
  till = tillOf(tenant)
  till.change('staff', { activeWaiter: { id: tenant.people.cashier.id, full_name: 'Thabo' } })
}

/**
 * At the usual price of 30, the voucher of 100 has 70 left.
 */
const ringUp = (price = 30) => till.cart.addToCart({ productId: 'bread', name: 'Bread', price })
/**
 * Asks through findVoucher, so it rejects where the backend refuses the voucher, and needs the
 * line to be up.
 */
const balanceOf = async (code = 'VCH-A') => (await modules.findVoucher(till, code)).balance
/**
 * Typed carelessly on purpose: findVoucher trims the blanks and raises the letters to VCH-A.
 */
const applyVoucher = async () => modules.payWithVoucher(till, await modules.findVoucher(till, ' vch-a '))

/**
 * Accepts the payment and hands back the settling as a function, so that a test can stop in
 * between. Calling settleSale here would start it at once.
 */
async function pay(paymentMethod = 'voucher') {
  const accepted = await modules.acceptPayment(till, { paymentMethod })
  return () => modules.settleSale(till, accepted!)
}

/** The next redemption reaches the backend, and its answer is lost. */
function loseAnswer() {
  const request = globalThis.fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // The request goes out first, so the backend has redeemed the voucher by the time the till
    // sees a failure. Failing before it would test a lost request instead.
    const response = await request(...call)
    if (!String(call[1]?.body).includes('"action":"redeem_refund_voucher"')) return response
    // Only one answer is lost: from here on, requests go the earlier way again.
    vi.stubGlobal('fetch', request)
    throw new TypeError('Failed to fetch')
  })
}

it('leaves the customer one slip for the rest, though the answer was lost and the power failed twice', async () => {
  ringUp()
  loseAnswer()
  await applyVoucher()
  openTill()
  await modules.resumePayment(till)
  // What pay returns is not called, so the sale is accepted but never settled, and no slip has
  // come out yet.
  await pay()
  expect(slips).toEqual([])

  openTill()
  // The first run prints the noted voucher of 100 - 30 = 70 and deletes its note. The second finds
  // no note and must not print again.
  await modules.printVouchersOfEarlierSales(till)
  await modules.printVouchersOfEarlierSales(till)
  expect(slips).toMatchObject([{ kind: 'remainder', amount: 70 }])
  // As it is typed on a screen whose keyboard has no hyphen.
  expect(await balanceOf(slips[0]!.code.replace('-', '').toLowerCase())).toBe(70)
})

it('is worth as much as before once the sale is cleared', async () => {
  ringUp()
  await applyVoucher()
  // As long as the voucher is on the sale, the backend counts it as redeemed. Clearing the sale
  // has to give back the whole 100.
  await expect(balanceOf()).rejects.toThrow('already redeemed')
  await modules.discardSale(till)
  expect(till.cart.readCart()).toMatchObject({ lines: [], voucher: null })
  expect([await balanceOf(), slips]).toEqual([100, []])
})

it('stays good for its rest where the line was gone by the time of the payment', async () => {
  ringUp()
  loseAnswer()
  await applyVoucher()
  // Both are needed: findVoucher looks at onLine, while the other requests notice the lost line by
  // a fetch that fails.
  line.onLine = false
  const request = globalThis.fetch
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await (await pay())()
  vi.stubGlobal('fetch', request)
  line.onLine = true
  await modules.drainAll()
  // Here the 70 stay on VCH-A itself. No new voucher was made, so there is no slip, and nothing is
  // left in the queue.
  expect([await balanceOf(), slips, await modules.listPendingItems()]).toEqual([70, [], []])
})

it('shows a voucher that another till had taken before, until somebody has seen to it', async () => {
  ringUp()
  // Looked up while the line still works, for findVoucher throws without an answer. payWithVoucher
  // then only warns, since no answer is not a refusal.
  const voucher = await modules.findVoucher(till, 'VCH-A')
  const request = globalThis.fetch
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await modules.payWithVoucher(till, voucher)
  await (await pay())()
  vi.stubGlobal('fetch', request)
  await backend.context.db.query(
    `update refund_vouchers set remaining_balance = 0, status = 'redeemed' where id = $1`,
    [voucher.id],
  )
  // By now the voucher is used up, so the redemption that was sent late is refused. It stays as a
  // failed item over 30 until it is discarded.
  await modules.drainAll()
  const waiting = await modules.listPendingItems()
  expect(waiting).toMatchObject([{ kind: 'voucher', status: 'failed', amount: 30 }])
  expect(await modules.discardPendingItem(waiting[0]!.id)).toBe(true)
  expect(await modules.listPendingItems()).toEqual([])
})

it('prints what goes back on a voucher', async () => {
  const credits = { account: 0, wallet: 0, voucher: 20 }
  const refund = { id: 'none', credits, voucherCode: 'VCH-B' }
  till.cart.addToCart({ productId: 'bread', name: 'Bread', price: -50, refund, refundRef: '1 → 2' })
  // Of the 50 that go back, 20 go on the voucher, so the slip says 20 although the sale is settled
  // in cash.
  const settle = await pay('cash')
  await settle()
  expect(slips).toMatchObject([{ kind: 'refund', code: 'VCH-B', amount: 20 }])
})
