/*
 * Runs the comparison of device and backend against a test backend, with the real sync, pull and
 * queue functions on the device's side. The backend starts once, while a shop is opened and signed
 * in before each test. Most tests sell through the backend, pull to the device, change one side or
 * queue something, and then check which keys end up as matched, local-only or cloud-only. The
 * order of those steps is what creates the drift. The last test needs none of this and checks the
 * CSV text alone.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { mirrorSaleToCache } from '@/device/history/mirrorSale'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { addDays, sastDateString, startOfTradingDayIso } from '@/shared/tradingDay'
import { newDevice, signInTerminal } from '@/testing/device'
import { till } from '@/testing/tillClient'
import { newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import type { SaleItem } from '../../../backend/functions/sync-terminal-data/sales/syncSale'
import { type Backend, startTestBackend } from '../../../backend/testing'
import { queueOfflinePayout, registerDrawerPayout } from '../cashup/offlineDrawerPayouts'
import { queueOfflineSale } from '../queue/offlineQueue'
import type { JournalEntity } from './journal'
import { loadLocalJournalRows } from './localRows'
import { reconcileLocalJournal, rowsToCsv } from './reconcile'

// Vitest moves this above the imports, so the modules under test get the test client too.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let shop: Shop
newDevice()

beforeAll(async () => {
  backend = await startTestBackend()
  till.url = backend.url
  vi.stubGlobal('window', { fetch, location: { href: backend.url }, dispatchEvent: () => true })
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  signInTerminal(shop.identity)
  till.client = shop.client
})

const TODAY = sastDateString()
/**
 * Reads shop when it is called, because beforeEach replaces it for each test.
 */
const filter = (entity: JournalEntity) => ({ entity, branchId: shop.tenant.branchId, tradingDate: TODAY })
const reconcile = (entity: JournalEntity) => reconcileLocalJournal(filter(entity))
const keysOf = (rows: { key?: unknown }[]) => rows.map(({ key }) => key)

/**
 * Sells straight to the backend and returns the client id, which is the key that a sale is matched
 * by. The device knows nothing of the sale until the next pull.
 */
async function sellOnline(sale: Partial<SaleItem['sale']> = {}): Promise<string> {
  const item = newSale(shop, sale)
  expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true })
  return item.client_sale_id
}

it('tells sales that are missing on either side from sales that differ', async () => {
  // Half past midnight here is still yesterday by the backend's own clock.
  const afterMidnight = new Date(Date.parse(startOfTradingDayIso(TODAY)) + 30 * 60_000).toISOString()
  const same = await sellOnline({ created_at: afterMidnight })
  const changed = await sellOnline()
  await pullSalesDelta(shop.tenant.branchId)
  // Changed after the pull, so the device still holds the old total.
  await backend.context.db.query('update sales set total_amount = 30 where client_sale_id = $1', [changed])
  // Sold after the pull, so the backend alone has it.
  const elsewhere = await sellOnline()
  const waiting = await queueOfflineSale({
    ...newSale(shop, { created_at: afterMidnight }),
    format: 1,
  } as never)
  // The waiting sale now lies in the queue and in the history under one id, and it must still
  // count once.
  await mirrorSaleToCache({ ...waiting.sale, id: waiting.id, payment_status: 'queued' } as never, [], [])

  const { matched, localOnly, cloudOnly, summary } = await reconcile('sales')
  expect(new Map(matched.map(({ key, differences }) => [key, differences]))).toEqual(
    new Map([
      [same, []],
      [changed, ['total_amount']],
    ]),
  )
  expect(keysOf(localOnly)).toEqual([waiting.id])
  // The state comes from the queue record. Had the copy in the history won, it would read
  // 'unconfirmed'.
  expect(localOnly).toMatchObject([{ sync_status: 'queued' }])
  expect(keysOf(cloudOnly)).toEqual([elsewhere])
  // Local holds same, changed and waiting; cloud holds same, changed and elsewhere. The changed
  // sale counts under matched and under different.
  expect(summary).toEqual({ local: 3, cloud: 3, matched: 2, localOnly: 1, cloudOnly: 1, different: 1 })
})

it('files what was captured for a past day under that day on both sides', async () => {
  const past = addDays(TODAY, -3)
  const captured = await sellOnline({ is_historical_capture: true, effective_trading_date: past })
  await pullSalesDelta(shop.tenant.branchId)
  const { matched } = await reconcileLocalJournal({ ...filter('sales'), tradingDate: past })
  expect(keysOf(matched)).toEqual([captured])
  // Today must stay empty on both sides, or the captured sale would be counted on two days.
  expect((await reconcile('sales')).summary).toMatchObject({ local: 0, cloud: 0 })
})

it('finds the payments of whole and of split sales again', async () => {
  await sellOnline()
  const split = newSale(shop, { payment_method: 'split' })
  const part = (payment_method: string, amount: number) => ({
    id: crypto.randomUUID(),
    payment_method,
    amount,
  })
  // The two legs carry ids of their own. With the one payment of the whole sale, which has no id
  // on the device, that makes the 3 rows expected below.
  await shop.ask('sync_sale', { item: { ...split, pos_payments: [part('cash', 30), part('card', 8)] } })
  await pullSalesDelta(shop.tenant.branchId)
  expect((await reconcile('payments')).summary).toMatchObject({
    local: 3,
    matched: 3,
    cloudOnly: 0,
    different: 0,
  })
})

it('knows a pay-out that arrived from one that waits', async () => {
  const { branchId, terminalId } = shop.tenant
  // Both pay-outs are queued with the same values, so nothing but their client ids can tell them
  // apart.
  const payout = { branchId, terminalId, tradingDate: TODAY, kind: 'petty', amount: 20, reason: 'Milk' }
  const { payload, id } = await queueOfflinePayout(payout)
  const { id: waiting } = await queueOfflinePayout(payout)
  await registerDrawerPayout(payload)
  const { matched, localOnly } = await reconcile('drawer_payouts')
  expect(keysOf(matched)).toEqual([id])
  expect(keysOf(localOnly)).toEqual([waiting])
  // Two pay-outs give two rows, even where the device has a copy beside the queue record.
  expect(await loadLocalJournalRows(filter('drawer_payouts'))).toHaveLength(2)
})

it('writes rows with different columns as one table', () => {
  const rows = [
    { id: 1, note: 'Milk, bread' },
    { id: 2, amount: null, lines: [{ quantity: 2 }] },
  ]
  // Columns stand in the order in which they first occur. A missing column and a null both become
  // an empty cell, and the list is written as JSON with its quotes doubled.
  expect(rowsToCsv(rows)).toBe('id,note,amount,lines\n1,"Milk, bread",,\n2,,,"[{""quantity"":2}]"\n')
  // No rows give no text at all, not even a heading line.
  expect(rowsToCsv([])).toBe('')
})
