/*
 * Runs the sales report against a test backend and the device's own stores, to show that both ways
 * of counting agree. Each test starts with a newly opened shop, a signed-in terminal and emptied
 * stores. Sales reach the backend through shop.ask, or the queue and the cached history through
 * sellOffline; read then asks for the report. The last test takes a report written by hand instead
 * and checks the text of the slip and the page.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { mirrorSaleToCache } from '@/device/history/mirrorSale'
import { clearDeltaCursor, pullSalesDelta } from '@/device/history/pullSalesHistory'
import { sastDateString } from '@/shared/tradingDay'
import { queueOfflineSale } from '@/terminal/queue/offlineQueue'
import { newDevice, signInTerminal } from '@/testing/device'
import { till as line } from '@/testing/tillClient'
import { newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import type { SaleItem } from '../../../backend/functions/sync-terminal-data/sales/syncSale'
import { type Backend, startTestBackend } from '../../../backend/testing'
import { reportPage } from './reportPage'
import { reportSlip } from './reportSlip'
import { readSalesReport, type SalesReport } from './salesReport'

// Vitest moves this above the imports, so the modules under test get the till's client from the
// start. Which shop it speaks for is set before each test.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let shop: Shop
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('window', { fetch, location: { href: backend.url }, dispatchEvent: () => true })
})
afterAll(() => backend.close())
// Sales left in a store would be counted again by the next test, and the first test ends with the
// device offline. The shop has to be open before the terminal can sign in with its identity.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  shop = await openShop(backend)
  signInTerminal(shop.identity)
  line.client = shop.client
})

const TODAY = sastDateString()
/**
 * The catalogue is empty, so sales added on the device take their product names from their own
 * lines.
 */
const read = (days = { from: TODAY, to: TODAY }) => readSalesReport(shop.tenant.branchId, days, [])

/** Two colas for R20 and a loaf for R18, as the till writes them. */
function sale(header: Partial<SaleItem['sale']> = {}): SaleItem {
  const rows = newSale(shop, header)
  // Names are given by position: the first line is the cola, the second the bread.
  const named = rows.sale_items.map((item, at) => ({
    ...item,
    product_name: ['Cola', 'Brown bread'][at],
  }))
  return { ...rows, sale_items: named }
}

/**
 * Leaves the sale on the device twice, in the queue and as a copy in the history whose id is the
 * client sale id. The report has to recognise the two as one.
 */
async function sellOffline(rows = sale()) {
  const created_at = new Date().toISOString()
  const queued = await queueOfflineSale({ ...rows, sale: { ...rows.sale, created_at }, format: 1 } as never)
  const { sale: header, sale_items, pos_payments, client_sale_id: id } = queued
  await mirrorSaleToCache({ ...header, id, payment_status: 'queued' } as never, sale_items, pos_payments)
}

it('counts what the backend has and what still waits here, each sale once, with a line and without', async () => {
  expect(await read()).toMatchObject({ totals: { count: 0, total: 0 }, products: [], staff: [] })
  await shop.ask('sync_sale', { item: sale() })
  const { saleId } = await shop.ask('sync_sale', { item: sale() })
  await backend.context.db.query(`update sales set payment_status = 'voided' where id = $1`, [saleId])
  // Known to the device alone, so the online report must add it to the backend's sums.
  await sellOffline(sale({ payment_method: 'card', discount_amount: 2, total_amount: 36 }))
  // It has arrived, and its till never heard so.
  const unheard = sale()
  await shop.ask('sync_sale', { item: unheard })
  await sellOffline(unheard)

  // Three sales count: 38 in cash, 36 by card and the unheard one of 38, together 112; the voided
  // one is left out. Each has two colas and a loaf, hence 6 for R60 and 3 for R54. These make 114,
  // which is the total plus the discount of 2.
  const sums = {
    totals: { count: 3, total: 112, discount: 2, vat: 7.83 },
    products: [
      { name: 'Cola', quantity: 6, revenue: 60 },
      { name: 'Brown bread', quantity: 3, revenue: 54 },
    ],
    staff: [{ name: 'Test cashier', count: 3, total: 112, discount: 2 }],
  }
  const online = await read()
  expect(online).toMatchObject({ ...sums, isOffline: false })
  expect(online.methods).toEqual([
    { method: 'cash', count: 2, total: 76 },
    { method: 'card', count: 1, total: 36 },
  ])

  // The device fetches the branch's history while it still can. After that it has to reach the
  // same sums from its stores, with the unheard sale now in both the history and the queue.
  clearDeltaCursor(shop.tenant.branchId)
  await pullSalesDelta(shop.tenant.branchId)
  device.onLine = false
  // Staff isn't compared offline: there the names come from the stored roster and not from the
  // sales.
  const { staff: _, ...known } = sums
  expect(await read()).toMatchObject({ ...known, isOffline: true })
})

it('takes goods that came back off those that were sold', async () => {
  // One loaf brought back: price, subtotal and payment are below zero, while the quantity stays as
  // it was sold, above zero.
  function returnedBread() {
    const { sale_items, pos_payments, ...rows } = sale({ subtotal: -18, tax_amount: 0, total_amount: -18 })
    return {
      ...rows,
      sale_items: [{ ...sale_items[1]!, unit_price: -18, subtotal: -18 }],
      order_items: [],
      pos_payments: pos_payments.map((payment) => ({ ...payment, amount: -18, tendered: null })),
    }
  }
  await shop.ask('sync_sale', { item: sale() })
  await shop.ask('sync_sale', { item: returnedBread() })
  // The loaf sold and the loaf returned cancel out to 0, both in quantity and in revenue, but the
  // product keeps its row.
  const cola = { name: 'Cola', quantity: 2, revenue: 20 }
  // Averages go by what was sold: here one sale, however often something comes back.
  expect(await read()).toMatchObject({
    products: [cola, { name: 'Brown bread', quantity: 0, revenue: 0 }],
    totals: { count: 2, orders: 1 },
    staff: [{ count: 2, orders: 1 }],
  })
  // The second return waits on the device, so here addSales must apply the same signs as the
  // backend: 0 - 1 = -1 loaf and 0 - 18 = -18.
  await sellOffline(returnedBread())
  expect(await read()).toMatchObject({
    products: [cola, { name: 'Brown bread', quantity: -1, revenue: -18 }],
    totals: { count: 3, orders: 1 },
    staff: [{ count: 3, orders: 1 }],
  })
})

it('files a sale under the day that its day end has given it', async () => {
  const { saleId } = await shop.ask('sync_sale', { item: sale() })
  await backend.context.db.query(`update sales set trading_date = '2026-02-28' where id = $1`, [saleId])
  // The sale was made just now, yet today's report must not have it: the trading date decides, not
  // the time of the sale.
  expect((await read()).totals.count).toBe(0)
  expect((await read({ from: '2026-02-01', to: '2026-02-28' })).totals.count).toBe(1)
})

it('prints names as text and figures whole', () => {
  const report: SalesReport = {
    totals: { count: 0, orders: 0, total: 0, subtotal: 0, vat: 0, discount: 0, tips: 0 },
    methods: [{ method: 'cash', count: 0, total: 0 }],
    products: [
      {
        ...{ id: '1', name: '<b>Ham</b> & cheese on rye bread', sku: null, category: null },
        ...{ quantity: 1.25, revenue: 123456.78 },
      },
    ],
    staff: [],
    isOffline: false,
  }
  const input = { period: '01 Jan 2027 – 01 Jan 2027', branchName: '', report }
  const { commands, html } = reportSlip({ ...input, kind: 'products' })
  // The roll takes markup as plain characters. The name is cut after 18 of them, and the amount is
  // whole.
  expect(commands).toMatch(/<b>Ham<\/b> & chees +1\.25 +R123456\.78\n/)
  expect(commands).toContain('TILLORA')
  // Cut first and escaped afterwards, so the entities are complete.
  expect(html).toContain('&lt;b&gt;Ham&lt;/b&gt; &amp; chees<')
  const page = reportPage({ ...input, kind: 'products' })
  expect(page).toContain('&lt;b&gt;Ham&lt;/b&gt; &amp; cheese on rye bread')
  expect(page).toContain('Branch · 01 Jan')
  // The one payment method has a total of 0 out of 0, which must not be printed as NaN.
  expect(reportPage({ ...input, kind: 'sales' })).toContain('0.0%')
})
