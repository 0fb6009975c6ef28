import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { askAtTill } from '@/device/terminalProxy'
import { generateReceiptCommands } from '@/printing/receipts/receiptCommands'
import type { ReceiptData } from '@/sale/receiptData'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { toasts } from '@/testing/toasts'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { requestPayment } from '../completion/requestPayment'
import { settleSale } from '../completion/settleSale'
import { acceptPayment } from '../completion/submitPayment'
import { searchClients } from '../patrons/members'
import { chooseRefund, giveRefund } from '../refunds/giveRefund'
import { firstPicks } from '../refunds/refundChoice'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import { findAll, findOnDevice } from './deviceSales'
import { findSales } from './findSales'
import { changePaymentType } from './paymentType'
import { loadQuote, openQuotes, quotedLine } from './quotes'
import { documentsOnDevice, listDocuments, readDocuments } from './recallDocuments'
import { reprintDocument, reprintInvoice } from './reprint'

/**
 * Collects receipts in place of the printer. The mock below touches it only when something is
 * printed, since mocks are set up before this line has run.
 */
const printed: ReceiptData[] = []
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
vi.mock('../till/fullscreen', () => ({ exitTillFullscreen: async () => {} }))
vi.mock('@/printing/receipts/printReceipt', () => ({
  printReceipt: async (receipt: ReceiptData) => void printed.push(receipt),
}))
vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))

let backend: Backend
let tenant: Tenant
let till: Till
const device = newDevice()
for (const method of ['warn', 'info', 'error'] as const)
  vi.spyOn(console, method).mockImplementation(() => {})

/**
 * Goes past the till and the backend's functions, straight to the database; the parameters fill
 * $1, $2 and so on.
 */
const rowsOf = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
})
afterAll(() => backend.close())
beforeEach(async () => {
  localStorage.clear()
  toasts.length = 0
  printed.length = 0
  // A test that failed while offline would otherwise leave the next one to sign in without a line.
  device.onLine = true
  // Lists on the device are made from both stores, so a sale left in either would turn up in the
  // next test.
  for (const store of [STORES.PENDING_SALES, STORES.SALES_HISTORY]) await offlineStorage.clear(store)
  tenant = await signedInTill(backend)
  till = tillOf(tenant)
  till.change('staff', { activeWaiter: { id: tenant.people.cashier.id, full_name: 'Fatima' } })
})

const ringUp = (name: string, price: number) =>
  till.cart.addToCart({ productId: `quote-${name}`, name, price, quantity: 1 })

/**
 * Goes through the payment in the till's order: what acceptPayment returns is what settleSale
 * needs. The sale's own receipt is dropped at the end, so that "printed" holds nothing but
 * reprints.
 */
async function payCash() {
  requestPayment(till)
  await settleSale(till, (await acceptPayment(till, { paymentMethod: 'cash' }))!)
  printed.length = 0
}

/**
 * Sets no bounds, despite its name: with neither day nor time, during() gives no from or to. The
 * device then looks back seven days, or 31 when there is a text.
 */
const TODAY = { text: '', day: '', time: '' }

it('prints a sale again as a copy that opens no drawer, with and without a line, and lists it once', async () => {
  const { branchId } = tenant
  const buyer = { name: 'Acme', address: '1 Quay Road', vat_number: '4123456789' }
  await rowsOf(
    'insert into fin_customers (tenant_id, name, address, vat_number) values ($1, $2, $3, $4)',
    tenant.id,
    ...Object.values(buyer),
  )
  // The buyer is looked up while there is still a line, and is on the till before the sale is
  // made. That is how the name, address and VAT number get onto both copies.
  const [client] = await searchClients({ tenantId: tenant.id, branchId, terminalId: tenant.terminalId }, '')
  till.change('sale', { selectedPatron: client })
  device.onLine = false
  ringUp('Burger', 95)
  await payCash()
  // The rest must be empty, so the sale is neither missing nor listed twice.
  const [waiting, ...others] = await findOnDevice(branchId, TODAY)
  expect([waiting, others]).toMatchObject([{ payment_status: 'queued', total_amount: 95 }, []])
  await reprintInvoice(till, waiting!)

  device.onLine = true
  // The sale hasn't been sent yet, so this hit comes from the device's queue. "95" is read as an
  // amount and equals the total of 95.
  expect(await findAll(branchId, { ...TODAY, text: '95' })).toMatchObject([{ payment_status: 'queued' }])
  await drainAll()
  // The backend's row carries the queue's id as client_sale_id. The lists are joined by that key,
  // so the sale stays a single row after it has arrived.
  const [arrived, ...more] = await findAll(branchId, TODAY)
  expect([arrived, more]).toMatchObject([{ payment_status: 'completed', client_sale_id: waiting!.id }, []])
  await reprintInvoice(till, arrived!)

  expect(printed).toMatchObject([
    { orderNumber: waiting!.order_number, items: [{ name: 'Burger', subtotal: 95 }], total: 95, buyer },
    { orderNumber: arrived!.order_number, items: [{ name: 'Burger', subtotal: 95 }], total: 95, buyer },
  ])
  for (const receipt of printed) {
    const commands = generateReceiptCommands(receipt)
    expect(commands).toContain('*** COPY ***')
    // ESC p is the ESC/POS command that sends the pulse to a cash drawer.
    expect(commands).not.toContain('\x1bp')
  }
})

it('adds up all that was sold and credited, with what still waits on the device and without what was voided', async () => {
  const { branchId } = tenant
  // Of the 260 sales, those with n from 251 to 260 are voided, which leaves 250 of 10 each, or
  // 2500. They lie a second apart, all before the sale rung up next.
  await rowsOf(
    `insert into sales (branch_id, total_amount, payment_method, payment_status, created_at)
     select $1, 10, 'cash', case when n > 250 then 'voided' else 'completed' end, now() - n * interval '1 second'
     from generate_series(1, 260) as n`,
    branchId,
  )
  device.onLine = false
  ringUp('Burger', 95)
  await payCash()
  // The 260 rows went straight into the database, so without a line the device knows of its own
  // sale alone.
  expect((await documentsOnDevice(branchId, '7days')).totals).toMatchObject({
    invoices: { count: 1, total: 95 },
  })
  device.onLine = true
  const { totals, sales } = await readDocuments(branchId, '7days')
  // 250 completed sales and the waiting one make 251, and 2500 + 95 = 2595.
  expect(totals).toMatchObject({ invoices: { count: 251, total: 2595 }, credits: { count: 0, total: 0 } })
  expect(sales[0]).toMatchObject({ total_amount: 95 })
})

it('lists each refund once, as the credit note that it prints, and comes to the sums above the list', async () => {
  const { branchId, people } = tenant
  const { id, fullName } = people.branch_manager
  till.change('staff', { activeWaiter: { id, full_name: fullName } })
  // Sells a cola and puts its refund on the till. Nothing is paid out yet: that takes the next
  // payCash, together with whatever else is rung up by then.
  async function refundOne() {
    ringUp('Cola', 30)
    await payCash()
    // "30" is looked for both as digits and as an amount. Sales that total 30 rank before those
    // that merely hold the digits, and the newest of them first, so this is the cola just sold; an
    // earlier payout totals -30.
    const [sold] = await findSales(branchId, { ...TODAY, text: '30' })
    const sale = await askAtTill('read_sale', branchId, { saleId: sold!.id })
    const choice = { picks: firstPicks(sale), stockUnitIds: [], reason: 'Stale', tender: 'cash' as const }
    await giveRefund(till, (await chooseRefund(till, sale, choice))!)
  }
  // Checks at every call that the rows add up to the totals above them, then returns the rows as
  // short tuples. The reader can be swapped for the one that works offline.
  async function listed(read = readDocuments) {
    const documents = await read(branchId, 'today')
    const rows = listDocuments(documents, '')
    const sumOf = (wanted: string) => {
      // Credits are listed below zero, at -30, while the totals count them as positive sums.
      const amounts = rows.filter(({ type }) => type === wanted).map(({ amount }) => Math.abs(amount))
      return { count: amounts.length, total: amounts.reduce((sum, amount) => sum + amount, 0) }
    }
    expect({ invoices: sumOf('invoice'), credits: sumOf('credit') }).toEqual(documents.totals)
    return rows.map(({ type, number, amount, sale }) => [type, number, amount, sale?.payment_status])
  }
  await refundOne()
  // The refund is granted but not paid out, so no sale stands behind its row yet and there is no
  // payment status.
  expect((await listed())[0]).toEqual(['credit', 'RF-000001', -30, undefined])
  await payCash()
  const paidOut = ['credit', 'RF-000001', -30, 'completed']
  // Leaves out the colas, which are sold at 30. What remains must be one row: the refund and the
  // sale that paid it out may not both be listed.
  expect((await listed()).filter(([, , amount]) => amount !== 30)).toEqual([paidOut])
  const [note] = await findSales(branchId, { ...TODAY, text: 'RF-000001' })
  expect(note).toMatchObject({ credit_note: 'RF-000001', total_amount: -30 })
  await reprintDocument(till, note!)
  expect(printed).toMatchObject([{ isRefund: true, total: -30 }])

  // Other goods for it.
  await refundOne()
  // Bread at 80 against a refund of 30 leaves 50 to pay. The list still shows the goods at their
  // full 80 and the credit as a row of its own.
  ringUp('Bread', 80)
  await payCash()
  expect((await listed()).filter(([, , amount]) => amount !== 30)).toEqual([
    ['invoice', expect.any(String), 80, 'completed'],
    ['credit', 'RF-000002', -30, 'completed'],
    paidOut,
  ])

  await refundOne()
  device.onLine = false
  await payCash()
  // Offline the number is left open, since the device's own rows carry no credit note number.
  expect(await listed(documentsOnDevice)).toContainEqual(['credit', expect.any(String), -30, 'queued'])
  device.onLine = true
  // The backend knows the refund and its number, while the sale that pays it out still waits on
  // the device. Both must meet in one row.
  expect((await listed())[0]).toEqual(['credit', 'RF-000003', -30, 'queued'])
})

it('keeps the price of a quoted line to its last decimal', () => {
  // 350 for 1000 pieces is 0.35 each, or 0.4025 with 15% VAT, and 402.50 in all. Rounded to cents,
  // the price would be 0.40 and the total 400.
  const line = {
    id: 'line',
    product_id: null,
    description: 'Screws',
    quantity: 1000,
    unit_price: 0.4,
    vat_rate: 15,
    line_total_excl: 350,
    name: null,
    barcode: null,
    image_url: null,
    tracking_mode: null,
    vat_type: null,
    kitchen_station_id: null,
    shelf_price: null,
    is_approved: true,
  }
  const total = (changes: Partial<typeof line> | { vat_rate: null } | { line_total_excl: null }) => {
    till.cart.clearCart()
    till.cart.addToCart(quotedLine({ id: 'quote' }, { ...line, ...changes } as typeof line))
    const { total, taxAmount } = till.readTotals()
    return [total, taxAmount]
  }
  // A missing VAT rate counts as 15%, but a rate of 0 is a real one and adds no tax. Without a
  // line total the unit price is used: 0.4 × 1000 = 400, plus 60 VAT.
  expect(total({})).toEqual([402.5, 52.5])
  expect(total({ vat_rate: null })).toEqual([402.5, 52.5])
  expect(total({ vat_rate: 0 })).toEqual([350, 0])
  // Imported quotes have no total of the line.
  expect(total({ line_total_excl: null })).toEqual([460, 60])
})

it('puts the present sale aside for a quote, and sells the quote once', async () => {
  const [quote] = await rowsOf<{ id: string }>(
    `insert into quotes (tenant_id, quote_number, customer_name, total_amount) values ($1, 'Q1', 'Jabu', 402.5) returning id`,
    tenant.id,
  )
  await rowsOf(
    `insert into quote_items (quote_id, description, quantity, unit_price, vat_rate, line_total_excl)
     values ($1, 'Screws', 1000, 0.35, 15, 350)`,
    quote!.id,
  )
  // Calls the query function directly, so every call reads afresh instead of from a cache.
  const list = () => openQuotes(tenant.branchId).queryFn()
  const [table] = await rowsOf<{ id: string; table_number: string }>(
    `insert into pos_tables (branch_id, table_number) values ($1, '5') returning id, table_number`,
    tenant.branchId,
  )
  till.change('sale', { orderType: 'dine-in', selectedTable: table! })
  ringUp('Burger', 95)
  const [open] = await list()
  expect(await loadQuote(till, open!)).toBe(true)
  // Saved there, the quote would be on the bill of the guests who had the burger.
  expect(till.read().sale).toMatchObject({ orderType: 'takeaway', selectedTable: null })
  expect(till.cart.readCart().lines).toMatchObject([{ name: 'Screws', quantity: 1000 }])
  const held = () => rowsOf('select cart_data from held_orders where branch_id = $1', tenant.branchId)
  // Putting the burger aside may still be under way when loadQuote returns, so the row is waited
  // for.
  await vi.waitFor(async () => expect(await held()).toMatchObject([{ cart_data: [{ name: 'Burger' }] }]))
  await payCash()
  expect(await list()).toEqual([])

  ringUp('Burger', 95)
  // "open" was read before the quote was sold. Loading must be refused all the same, and the
  // burger must stay in the cart rather than be put aside.
  expect(await loadQuote(till, open!)).toBe(false)
  expect(toasts.at(-1)).toBe('Could not recall quote: This quote was sold or withdrawn.')
  expect(till.cart.readCart().lines).toMatchObject([{ name: 'Burger' }])
})

it('asks for a manager before it sells what a waiter has quoted far below the shelf price', async () => {
  const { cashier, branch_manager: manager } = tenant.people
  // 345 with 15% VAT is 300 without. A quote of 250 is thus moderately below the shelf price, and
  // one of 0.01 far below it.
  const [wine] = await rowsOf<{ id: string }>(
    `insert into products (customer_id, name, sku, retail_incl) values ($1, 'Wine', 'WINE', 345) returning id`,
    tenant.id,
  )
  // Writes a quote by the given author, optionally accepted by somebody, and tries to load it.
  // Reports whether a manager was asked for, whether it was loaded, and the status it was left
  // with.
  const recall = async (author: string, price: number, acceptedBy: string | null = null) => {
    const [quote] = await rowsOf<{ id: string }>(
      `insert into quotes (tenant_id, quote_number, customer_name, created_by) values ($1, 'Q', 'Jabu', $2) returning id`,
      tenant.id,
      author,
    )
    await rowsOf(
      `insert into quote_items (quote_id, product_id, unit_price, vat_rate, line_total_excl) values ($1, $2, $3, 15, $3)`,
      quote!.id,
      wine!.id,
      price,
    )
    if (acceptedBy) {
      await rowsOf(`update quotes set status = 'accepted' where id = $1`, quote!.id)
      await rowsOf('update quotes set accepted_by = $2 where id = $1', quote!.id, acceptedBy)
    }
    const open = (await openQuotes(tenant.branchId).queryFn()).find(({ id }) => id === quote!.id)
    let asked = false
    // Plays a manager who doesn't come: the question is closed without an answer. Closing it
    // notifies again, which the "asked" flag keeps from starting a second round.
    const stop = till.subscribe(async () => {
      if (!till.read().dialogs.managerOverride || asked) return
      asked = true
      await Promise.resolve()
      till.close('managerOverride')
    })
    const isLoaded = await loadQuote(till, open!)
    // Otherwise this listener would still close questions during the next recall.
    stop()
    const [stored] = await rowsOf<{ status: string }>('select status from quotes where id = $1', quote!.id)
    return { asked, isLoaded, status: stored!.status }
  }
  // The same cashier stands at the till in all four cases, so the outcome depends on the price and
  // on who wrote or accepted the quote.
  till.change('staff', { activeWaiter: { id: cashier.id, full_name: 'Cashier' } })
  // Without approval the quote isn't loaded and stays a draft, so it can be tried again.
  expect(await recall(cashier.id, 0.01)).toEqual({ asked: true, isLoaded: false, status: 'draft' })
  expect(await recall(cashier.id, 250)).toEqual({ asked: false, isLoaded: true, status: 'accepted' })
  expect(await recall(manager.id, 0.01)).toEqual({ asked: false, isLoaded: true, status: 'accepted' })
  expect(await recall(cashier.id, 0.01, manager.id)).toEqual({
    asked: false,
    isLoaded: true,
    status: 'accepted',
  })
})

it('corrects a payment with a manager, and says so when its drawer was counted already', async () => {
  ringUp('Burger', 95)
  await payCash()
  const [sale] = await findAll(tenant.branchId, TODAY)
  const manager = tenant.people.branch_manager.id
  let asked = 0
  // Plays a manager who agrees: stores an approval for the permission asked for, valid for a
  // minute, and answers with its id. Without both a user id and an approval id, changePaymentType
  // gives up.
  till.subscribe(async () => {
    const { managerOverride: question } = till.read().dialogs
    if (!question) return
    asked++
    const [approval] = await rowsOf<{ id: string }>(
      `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, permission, expires_at)
       values ($1, $2, $3, $4, now() + interval '1 minute') returning id`,
      manager,
      tenant.branchId,
      tenant.terminalId,
      question.input.permission,
    )
    till.close('managerOverride', { userId: manager, fullName: null, level: null, approvalId: approval!.id })
  })
  // Passes the sale as it was first read, so its payment method remains "cash" here even after the
  // change to card.
  const correct = async (method: 'card' | 'account' | 'eft') => [
    await changePaymentType(till, sale!, method, 'Rung up as cash'),
    toasts.at(-1),
  ]
  // The first request is turned down for want of an approval, the manager is asked, and the second
  // one carries the approval.
  expect(await correct('card')).toEqual([
    true,
    'Payment type changed: cash → card: Cash-up expected tenders updated.',
  ])
  // This refusal comes with the first request and isn't about an approval, so it is shown at once.
  expect(await correct('account')).toEqual([
    false,
    'Failed to update payment type: This sale has no customer with an account',
  ])
  // Nobody fetches a manager for that.
  expect(asked).toBe(1)
  // Closed a minute ahead, so that the count surely lies after the sale.
  await rowsOf(
    `insert into terminal_shift_closures (branch_id, terminal_id, trading_date, closed_at)
     values ($1, $2, current_date, now() + interval '1 minute')`,
    tenant.branchId,
    tenant.terminalId,
  )
  expect(await correct('eft')).toEqual([true, expect.stringContaining('The shift was counted already')])
  // The drawer is counted by the device's own copy.
  await vi.waitFor(async () =>
    expect(await offlineStorage.get(STORES.SALES_HISTORY, sale!.id)).toMatchObject({ payment_method: 'eft' }),
  )
})
