/*
 * Plays through a page that ended between Pay and the slips, against a real test backend and a
 * loopback printer. Sales are accepted but never finished, so they stay in the queue as owed to
 * the kitchen, and `printOwedSlips` then runs on a fresh till as it would at the next start. The
 * first half has a line and tests the age limit; the second has none and tests the number that the
 * till gives by itself. Both halves share the printer, so its prints add up.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { QueuedSale } from '@/device/queue/queueRecords'
import { slipText } from '@/printing/paper/printedSlip'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend } from '../../../backend/testing'
import { startLoopbackPrinter } from '../../printing/testing/loopbackPrinter'
import { testTill } from '../till/testTill'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
/**
 * Hoisted because the mock factory below runs before the ordinary code of this module.
 */
const notices = vi.hoisted(() => [] as (string | undefined)[])
vi.mock('@/ui/layers/toast', () => {
  // Keeps the description alone, for that is where the order number and the problem are expected.
  // A message without one leaves `undefined` in the list.
  const say = (_: string, options?: { description: string }) => void notices.push(options?.description)
  return { notify: Object.assign(say, { error: say, warning: say, success: say, info: say, dismiss() {} }) }
})

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('window', { location: {}, addEventListener() {}, dispatchEvent() {} })
  vi.stubGlobal('WebSocket', WebSocket)
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterAll(() => backend.close())

it('tells the kitchen of sales whose page ended after Pay, and the cashier of those that it is too late for', async () => {
  const line = newDevice()
  // These are imported inside the test so that they load after `beforeAll` has set the global
  // stubs.
  const { acceptPayment } = await import('./submitPayment')
  const { printOwedSlips } = await import('./owedSlips')
  const { offlineStorage } = await import('@/core/offline/offlineStorage')
  const tenant = await signedInTill(backend)
  const kitchen = await startLoopbackPrinter()
  const { id, branchId, terminalId, people } = tenant
  await backend.context.db.query(
    `insert into branch_printers (branch_id, name, printer_type, connection_type, ip_address)
     values ($1, 'Kitchen', 'kitchen', 'network', $2)`,
    [branchId, kitchen.address],
  )
  // Each call makes a new till with an empty cart, which stands for a page that has been loaded
  // again.
  const openTill = () =>
    testTill({
      session: { terminal_id: terminalId, branch_id: branchId, customer_id: id },
      branchData: { code: 'KD' } as never,
    })
  const sell = async (name: string, minutesAgo: number) => {
    const till = openTill()
    till.change('staff', { activeWaiter: { id: people.cashier.id, full_name: 'Thabo' } })
    till.cart.addToCart({ productId: 'none', name, price: 90 })
    const { queued } = (await acceptPayment(till, { paymentMethod: 'card' }))!
    const sentAt = new Date(Date.now() - minutesAgo * 60_000).toISOString()
    // Only the time on the kitchen ticket is moved back, as the age of a slip is measured from
    // `sentAt`. Writing the record again under the same store keeps everything else that Pay has
    // queued.
    const kitchen_ticket = { ...queued!.kitchen_ticket!, sentAt }
    await offlineStorage.set('pending_sales', { ...queued!, kitchen_ticket })
  }
  const { refreshBranchPrinters } = await import('@/printing/kitchen/terminalProxyPrinters')
  // `hasKitchen` looks at the cached printers, so the row just inserted has to reach the cache
  // before any sale is told.
  await refreshBranchPrinters(branchId)

  // The limit is 30 minutes: at 25 the soup still gets its slip, at 31 the stew is only named to
  // the cashier.
  await sell('Soup', 25)
  await sell('Stew', 31)
  // Drops what was said during the sales, so that the list holds only what `printOwedSlips` says.
  notices.length = 0
  await printOwedSlips(openTill())
  // The number is what follows the last hyphen, the part that slips call out. Finding the rows
  // also shows that the owed sales have reached the backend.
  const { rows } = await backend.context.db.query<{ product_name: string; number: string }>(
    `select product_name, substring(order_number from '[^-]+$') as number
     from sales s join sale_items i on i.sale_id = s.id where branch_id = $1`,
    [branchId],
  )
  const numbers = Object.fromEntries(rows.map(({ product_name, number }) => [product_name, number]))
  const [slip, ...others] = kitchen.prints.map((print) => slipText(print, 32))
  expect(slip).toMatch(
    new RegExp(`POSSIBLE COPY[\\s\\S]*${numbers.Soup}[\\s\\S]*Thabo[\\s\\S]*1 x SOUP`, 'i'),
  )
  expect(others).toEqual([])
  expect(notices).toEqual([expect.stringMatching(`^Order ${numbers.Stew} — Kitchen: paid at `)])

  // Without a line the till numbers them itself, as it would have right after Pay.
  line.onLine = false
  await sell('Salad', 0)
  const { till } = await import('@/testing/tillClient')
  // Every request now fails, so asking the backend for a number ends in the fallback to an offline
  // number.
  till.client = { functions: { invoke: async () => ({ data: null, error: new Error('fetch failed') }) } }
  // The second start must print nothing more: the first has noted the kitchen as told. The
  // expectation below allows just one slip after the soup's.
  await printOwedSlips(openTill())
  await printOwedSlips(openTill())
  const [waiting] = await offlineStorage.getAll<QueuedSale>('pending_sales')
  expect(waiting!.sale.order_number).toMatch(/^KD-OFF/)
  const number = waiting!.sale.order_number!.split('-').at(-1)
  // The slip has to carry the same number that was written back to the queued sale, or the kitchen
  // and the receipt would name different orders.
  expect(kitchen.prints.slice(1).map((print) => slipText(print, 32))).toEqual([
    expect.stringMatching(new RegExp(`POSSIBLE COPY[\\s\\S]*${number}[\\s\\S]*1 x SALAD`)),
  ])
  await kitchen.close()
})
