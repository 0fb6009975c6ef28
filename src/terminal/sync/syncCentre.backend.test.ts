/*
 * Tests the waiting queue, the complete sync and the start of a desktop terminal against a test
 * backend with its own database. One backend serves all tests, and each test opens a new shop, so
 * queries are narrowed to its branch. Sales are queued as the till does it; then the tests break
 * the line in three ways: the device goes offline, matching requests fail, or a reply is lost
 * after the backend has done its work. They check both sides: what still waits here and what the
 * database holds.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { mirrorSaleToCache } from '@/device/history/mirrorSale'
import { clearDeltaCursor, pullSalesDelta } from '@/device/history/pullSalesHistory'
import { decideOnPin } from '@/device/staff/managerOverride'
import { syncOfflineWaiterRoster } from '@/device/staff/syncRoster'
import { queueAccountCharge } from '@/sale/offlineAccountCharges'
import { sastDateString, startOfTradingDayIso } from '@/shared/tradingDay'
import { newDevice, signInTerminal } from '@/testing/device'
import { till } from '@/testing/tillClient'
import { newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import { type Backend, startTestBackend } from '../../../backend/testing'
import { runDesktopBootSync } from '../bootSync/desktopBootSync'
import { computeExpectedTendersForCashUpWindow } from '../cashup/expectedTenders'
import { queueOfflinePayout } from '../cashup/offlineDrawerPayouts'
import { discardPendingItem } from '../queue/discardPendingItem'
import { drainAll } from '../queue/drainAll'
import { addEmergencySale } from '../queue/emergencySales'
import { getOfflineSyncSummary, queueOfflineSale } from '../queue/offlineQueue'
import { listPendingItems } from '../queue/queueRepair'
import { getCompleteSync, readLastCompleteSync, runCompleteSync, subscribeCompleteSync } from './completeSync'
import { repairAll } from './repairQueue'

// Vitest lifts this above the imports, so the modules under test already get the client of the
// test till when they load.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let shop: Shop
const device = newDevice()
for (const method of ['warn', 'info'] as const) vi.spyOn(console, method).mockImplementation(() => {})

/** The line fails for requests that match. */
let cut: RegExp | null = null
/**
 * Kept from before the stub, which would otherwise call itself.
 */
const request = globalThis.fetch
// Matches `cut` against the address and the body together, so a test can fail a single operation
// by its name in the body. It rejects with a TypeError, as fetch does when the network fails.
vi.stubGlobal('fetch', (target: RequestInfo | URL, init?: RequestInit) => {
  const asked = `${target instanceof Request ? target.url : target} ${init?.body ?? ''}`
  return cut?.test(asked) ? Promise.reject(new TypeError('fetch failed')) : request(target, init)
})

beforeAll(async () => {
  backend = await startTestBackend()
  till.url = backend.url
  // Not before: the embedded database would take itself for a page's.
  const page = { fetch, location: { href: backend.url }, tillora: { isDesktop: true, platform: 'win32' } }
  vi.stubGlobal('window', Object.assign(new EventTarget(), page))
})
afterAll(() => backend.close())

// Local state is wiped before the new shop signs in, because the sign-in would be wiped with it.
// The line is restored too, as a test may have ended offline or with `cut` set.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  cut = null
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  shop = await openShop(backend)
  signInTerminal(shop.identity)
  till.client = shop.client
})

const salesOnBackend = async () =>
  (
    await backend.context.db.query<{ client_sale_id: string }>(
      'select client_sale_id from sales where branch_id = $1',
      [shop.tenant.branchId],
    )
  ).rows.map(({ client_sale_id }) => client_sale_id)

/**
 * Gives the branch one product. Tests that expect a catalogue need it; the one about a missing
 * catalogue leaves it out.
 */
const stockShelves = () =>
  backend.context.db.query('insert into branch_products (branch_id, product_id) values ($1, $2)', [
    shop.tenant.branchId,
    shop.cola,
  ])

/** As the till does it: into the queue, and into the history at once. */
async function sellOffline(changes: object = {}) {
  // Dated now, so that the sale falls within the trading day that `drawer` asks about.
  const item = newSale(shop, { created_at: new Date().toISOString() })
  // `changes` replaces whole top-level fields: `sale_items: []` makes a sale without lines, which
  // the backend won't take.
  const queued = await queueOfflineSale({ ...item, ...changes, format: 1 } as never)
  // The mirrored sale takes the id that the queue returned, so queue and history speak of the same
  // sale.
  const { sale, sale_items, pos_payments, id } = queued
  await mirrorSaleToCache({ ...sale, id, payment_status: 'queued' } as never, sale_items, pos_payments)
  return queued
}

const drawer = () =>
  computeExpectedTendersForCashUpWindow(shop.tenant.branchId, {
    windowStartIso: startOfTradingDayIso(sastDateString()),
    tradingDate: sastDateString(),
  })

const waitingIds = async () => (await listPendingItems()).map(({ id }) => id)

describe('discarding', () => {
  // Two numbers that part when a sale is voided: the cash takings, and the cash that the drawer
  // must hold.
  const expected = async () => {
    const { cash, expectedCashInDrawer } = await drawer()
    return [cash, expectedCashInDrawer]
  }
  // Throws when the PIN is refused, so a test stops here and not later at a discard that had no
  // approver.
  const managerSays = async () => {
    const pin = shop.tenant.people.branch_manager.waiterCode!
    const decision = await decideOnPin({ pin, permission: 'void_transactions' })
    if (!decision.ok) throw new Error(decision.error)
    return decision.approver
  }
  // Passes the branch as the only parameter, so each text has to use $1.
  const query = async (text: string) => (await backend.context.db.query(text, [shop.tenant.branchId])).rows
  // The order number differs from run to run, so only its presence is checked. Rows are returned
  // rather than a count, which shows a second entry for the same sale as well.
  const voids = () =>
    query(
      `select new_data ->> 'order_number' is not null as named, (new_data ->> 'total_amount')::float as total,
         new_data -> 'manager_confirmed' as confirmed
       from audit_logs where branch_id = $1 and action_type = 'queued_sale_discarded' order by created_at`,
    )

  it('voids a sale once, also after a lost answer, and holds the drawer to its cash everywhere', async () => {
    // Each sale is 38 in cash, so the drawer starts at 76. One sale stays untouched to show that
    // voiding the other leaves it alone.
    const [kept, discarded] = [await sellOffline(), await sellOffline()]
    // A store that was full for a moment leaves a second copy, which would bring the sale back.
    addEmergencySale(discarded)
    // Without a manager the discard is refused, and the next line shows that the figures haven't
    // moved.
    expect(await discardPendingItem(discarded.id)).toBe(false)
    expect(await expected()).toEqual([76, 76])
    expect(await discardPendingItem(discarded.id, await managerSays())).toBe(true)
    // The takings fall by 38 to 38, but the drawer still has to hold 76: the customer's money was
    // not given back.
    expect(await expected()).toEqual([38, 76])

    const answered = globalThis.fetch
    // Lets the request through and then throws the reply away. The backend has done the work, but
    // the till must take it for a failure and send it again.
    vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
      const reply = await answered(...call)
      // The quote is left open at the end, so operations whose names go on after "sync_sale" are
      // caught too.
      if (String(call[1]?.body).includes('"sync_sale')) throw new TypeError('fetch failed')
      return reply
    })
    // This pass reaches the backend without the till learning of it, so both sales must still be
    // waiting afterwards. The second pass repeats them.
    await drainAll()
    vi.stubGlobal('fetch', answered)
    expect((await waitingIds()).sort()).toEqual([kept.id, discarded.id].sort())
    await drainAll()
    expect(await waitingIds()).toEqual([])
    // Two rows for two sales that were each sent twice: the repeat made no copy and didn't bring
    // the voided sale back.
    expect(await query('select payment_status as is from sales where branch_id = $1 order by 1')).toEqual([
      { is: 'completed' },
      { is: 'voided' },
    ])
    // One entry although the void was sent twice. `confirmed` is true here, where the PIN was
    // checked with a line; the next test has false.
    expect(await voids()).toEqual([{ named: true, total: 38, confirmed: true }])
    const risks = 'select risk_level, amount::int from security_audit_log where branch_id = $1'
    expect(await query(risks)).toEqual([{ risk_level: 'critical', amount: 38 }])
    expect(await query('select quantity::int from branch_stock where branch_id = $1 order by 1')).toEqual([
      { quantity: 8 },
      { quantity: 9 },
    ])

    // The backend's own version of the sales now joins the mirrored one, and the figures must not
    // count them twice.
    await pullSalesDelta(shop.tenant.branchId)
    expect(await expected()).toEqual([38, 76])
    // Another till, which learns of it from the backend.
    await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
    // A till that has not pulled before has no cursor either. Its figures must come out the same
    // from the backend's data alone.
    clearDeltaCursor(shop.tenant.branchId)
    await pullSalesDelta(shop.tenant.branchId)
    expect(await expected()).toEqual([38, 76])
  })

  it('works without a line, for sales that can’t be sent too, and says so when they arrive', async () => {
    // Without lines the sale can't be sent as it is, but its 38 in cash is in the drawer all the
    // same.
    const broken = await sellOffline({ sale_items: [] })
    // Fetched while there is a line, because the PIN below is checked with the device offline.
    await syncOfflineWaiterRoster(shop.tenant.branchId, shop.tenant.id)
    device.onLine = false
    expect(await discardPendingItem(broken.id, await managerSays())).toBe(true)
    await repairAll()
    // Repairing offline must neither drop the void nor undo it: nothing in the takings, 38 in the
    // drawer, and the sale still waiting.
    expect([await waitingIds(), await expected()]).toEqual([[broken.id], [0, 38]])
    device.onLine = true
    await drainAll()
    expect([await waitingIds(), await expected()]).toEqual([[], [0, 38]])
    // The void arrives even for a sale that couldn't be sent, marked as not confirmed because the
    // PIN was accepted offline.
    expect(await voids()).toEqual([{ named: true, total: 38, confirmed: false }])
  })

  it('leaves a sale as it is that the backend took without the till hearing of it', async () => {
    const sale = await sellOffline()
    // Sent past the queue, so the backend has the sale while the till still counts it as waiting.
    await shop.ask('sync_sale', { item: sale })
    await discardPendingItem(sale.id, await managerSays())
    await drainAll()
    await pullSalesDelta(shop.tenant.branchId)
    // Both figures stay at 38: the discard came too late, and the sale that the backend holds
    // counts as takings.
    expect(await expected()).toEqual([38, 38])
    expect(await waitingIds()).toEqual([])
  })

  it('puts the cash of a pay-out back into the count', async () => {
    const { branchId, terminalId } = shop.tenant
    const payout = {
      branchId,
      terminalId,
      tradingDate: sastDateString(),
      kind: 'petty',
      amount: 20,
      reason: null,
    }
    const { id } = await queueOfflinePayout(payout)
    // No manager is passed, as only a sale needs one. The cached copy of the pay-out has to go
    // with it, or the drawer would still be reckoned 20 short.
    await discardPendingItem(id)
    expect(await offlineStorage.getAll(STORES.DRAWER_PAYOUTS_CACHE)).toEqual([])
  })
})

it('shows an account that refuses what was bought on it, and charges it once that changes', async () => {
  const { id: tenantId, branchId } = shop.tenant
  const sql = (text: string, ...params: unknown[]) =>
    backend.context.db.query<{ id: string; balance: number }>(text, params)
  // One statement creates the patron and the account, because the account needs the id that the
  // first insert returns. The limit of 30 lies below the charge of 40, so the first try must be
  // refused.
  const { rows: accounts } = await sql(
    `with patron as (insert into patrons (customer_id, name, phone_number) values ($1, 'Lerato', '+27821') returning id)
     insert into patron_accounts (customer_id, patron_id, credit_limit) select $1, id, 30 from patron returning id`,
    tenantId,
  )
  const { id: accountId } = accounts[0]!
  const charge = { branchId, accountId, amount: 40, description: 'Bread', createdBy: null }
  const ids = { clientChargeId: 'chg_pos_1', saleClientId: 'pos_1' }
  queueAccountCharge({ ...charge, ...ids }, { patronId: 'p1', tenantId })
  // Whoever has signed the terminal out has left it to send what waits.
  localStorage.removeItem('terminal_session')
  await repairAll()
  // The summary and the list are read separately, and both must show the refusal; the list also
  // has to carry the backend's own words.
  expect(await getOfflineSyncSummary()).toMatchObject({ failed: 1, total: 1 })
  expect(await listPendingItems()).toMatchObject([
    { id: 'chg_pos_1', summary: 'Account charge · R40.00', lastError: 'Over credit limit (R30.00)' },
  ])
  // With the limit at 100 the same charge fits. Repairing twice shows that it is booked once: the
  // balance is 40, not 80.
  await sql('update patron_accounts set credit_limit = 100 where id = $1', accountId)
  await repairAll()
  await repairAll()
  expect(await listPendingItems()).toEqual([])
  const { rows } = await sql('select balance::float from patron_accounts where id = $1', accountId)
  expect(rows).toEqual([{ balance: 40 }])
})

describe('"Repair all"', () => {
  it('sends what was put aside, and keeps what still can’t be sent', async () => {
    // One sale that can go, one that is put aside below, and one without lines that stays
    // unsendable.
    const [good, aside, empty] = [
      await sellOffline(),
      await sellOffline(),
      await sellOffline({ sale_items: [] }),
    ]
    const refused = { ...aside, status: 'needs_review', attempts: 5, last_error: 'Refused' }
    // Overwrites the queued row under the same id, as if the backend had refused it earlier.
    await offlineStorage.set(STORES.PENDING_SALES, refused)
    await repairAll()
    // Both sides are sorted, because the order in which the sales arrive doesn't matter here.
    expect((await salesOnBackend()).sort()).toEqual([good.id, aside.id].sort())
    expect(await waitingIds()).toEqual([empty.id])
  })

  it('loses nothing without a line', async () => {
    const { id } = await sellOffline()
    device.onLine = false
    await repairAll()
    expect(await waitingIds()).toEqual([id])
  })
})

it('is no complete sync when the line goes before the upload', async () => {
  await stockShelves()
  const { id } = await sellOffline()
  // Listeners are called within `change`, so the line is gone before the upload starts but after
  // the catalogue has arrived.
  const stop = subscribeCompleteSync(() => {
    if (getCompleteSync().phase === 'uploading') device.onLine = false
  })
  const scope = { branchId: shop.tenant.branchId, tenantId: shop.tenant.id }
  await runCompleteSync(scope)
  stop()
  // The catalogue's result survives the failure, and the phase that failed is named.
  expect(getCompleteSync()).toMatchObject({
    phase: 'error',
    errorPhase: 'uploading',
    result: { products: 1 },
  })
  // A run that broke off must not leave a time behind, and the sale must still be in the queue.
  expect(readLastCompleteSync()).toBeNull()
  expect(await waitingIds()).toEqual([id])

  device.onLine = true
  // Starts afresh from the error state, without the page being loaded again.
  await runCompleteSync(scope)
  expect(getCompleteSync()).toMatchObject({ phase: 'done', upload: { synced: 1, failed: 0 } })
  expect(readLastCompleteSync()).not.toBeNull()
})

describe('an installed terminal that starts', () => {
  it('sends its sales although there is no catalogue to be had', async () => {
    const { id } = await sellOffline()
    // Both calls must end in the very same object: the second joins the run under way, although it
    // asks for a forced one.
    const [result, same] = await Promise.all([runDesktopBootSync(), runDesktopBootSync({ force: true })])
    expect(result).toBe(same)
    // No shelf was stocked, so the catalogue fails. That error is reported beside the upload,
    // which must go ahead regardless.
    const errors = [expect.stringMatching(/^offline-catalog: /)]
    expect(result).toMatchObject({ ran: true, upload: { synced: 1 }, errors })
    expect(await salesOnBackend()).toEqual([id])
  })

  it('has the new catalogue although its sales don’t get through', async () => {
    await stockShelves()
    const { id } = await sellOffline()
    // Cuts only the sending of sales; the requests for the catalogue still get through.
    cut = /"sync_sale/
    const result = await runDesktopBootSync()
    // The opposite case: the product is cached, the upload is reported as an error, and the sale
    // stays in the queue.
    expect(result).toMatchObject({ counts: { products_cache: 1 }, errors: ['upload: 1 not accepted yet'] })
    expect(await waitingIds()).toEqual([id])
  })
})
