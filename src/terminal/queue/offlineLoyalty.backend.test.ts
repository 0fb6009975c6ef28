/*
 * Runs the queue of offline vouchers and points against a test backend with a real database, and
 * checks both the entries on the device and the rows they end up in. The tests share one tenant
 * and one device store, so entries left by one would be sent and counted in the next. Each balance
 * test queues something, sends it more than once and expects the balance to have moved a single
 * time.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { VoucherRedemptionEntry } from '@/terminal/catalogue/offlineLoyalty'
import { newDevice, signInTerminal } from '@/testing/device'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../../backend/testing'
import { queueVoucherRedemption, refreshBalancesFromServer, syncQueuedLoyalty } from './offlineLoyalty'

let backend: Backend
let client: Client
let tenant: Tenant
// A getter, because the client is made only in beforeAll: it is looked up at each use, not when
// the module is mocked.
vi.mock('@/core/backendClient', () => ({
  get backendClient() {
    return client
  },
}))
newDevice()

beforeAll(async () => {
  backend = await startTestBackend()
  client = await clientFor(backend)
  tenant = await newTenant(backend)
  signInTerminal(await trustDevice(backend, tenant))
})
afterAll(() => backend.close())

const query = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query(text, params)).rows

const entry = (code: string) =>
  offlineStorage.get<VoucherRedemptionEntry>(STORES.VOUCHER_REDEMPTION_CACHE, code)

it('takes a voucher that was used offline off its balance once, whatever becomes of the answer', async () => {
  const id = randomUUID()
  await query(
    `insert into refund_vouchers (id, tenant_id, voucher_code, original_amount, remaining_balance)
     values ($1, $2, 'VCH-1', 80, 80)`,
    id,
    tenant.id,
  )
  await query('insert into internal.shown_vouchers values ($1, $2)', id, tenant.branchId)
  const voucher = { tenantId: tenant.id, branchId: tenant.branchId, discountAmount: 50 }
  await queueVoucherRedemption({ ...voucher, voucherCode: 'VCH-1', voucherId: id })
  // No row has this voucher's id, so it is refused at each attempt and shows that a failure
  // doesn't hold up the other.
  await queueVoucherRedemption({ ...voucher, voucherCode: 'VCH-2', voucherId: randomUUID() })
  const request = fetch
  // The request does reach the backend and only its answer is lost, so the till counts a failure
  // for a voucher that has already paid.
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    await request(...call)
    throw new TypeError('Failed to fetch')
  })
  await syncQueuedLoyalty()
  vi.stubGlobal('fetch', request)
  expect(await entry('VCH-1')).toMatchObject({ status: 'pending', attempts: 1 })

  // VCH-1 goes out again under the same redemption_id and is accepted without paying twice: 80 -
  // 50 leaves 30.
  expect(await syncQueuedLoyalty()).toEqual({ sent: 1, failed: 1 })
  expect(await query('select remaining_balance as left from refund_vouchers where id = $1', id)).toEqual([
    { left: 30 },
  ])
  expect(await entry('VCH-1')).toMatchObject({ status: 'sent' })
  expect(await entry('VCH-2')).toMatchObject({
    status: 'pending',
    attempts: 2,
    last_error: expect.any(String),
  })

  // Eight days is past the seven for which a sent entry is kept, so the next run deletes it.
  const old = new Date(Date.now() - 8 * 86_400_000).toISOString()
  await offlineStorage.set(STORES.VOUCHER_REDEMPTION_CACHE, {
    ...(await entry('VCH-1')),
    redeemed_at_local: old,
  })
  await syncQueuedLoyalty()
  expect(await entry('VCH-1')).toBeUndefined()
  // VCH-2 still waits, and would add a failure to the counts of the last test.
  await offlineStorage.clear(STORES.VOUCHER_REDEMPTION_CACHE)
})

it('keeps what members have for the time without a line', async () => {
  const patron_id = randomUUID()
  await query(
    `insert into patrons (id, customer_id, phone_number, loyalty_points) values ($1, $2, '0821234567', 120)`,
    patron_id,
    tenant.id,
  )
  await refreshBalancesFromServer(tenant.id)
  expect(await offlineStorage.get(STORES.PATRON_POINTS_CACHE, patron_id)).toMatchObject({ balance: 120 })
})

it('moves points that wait by themselves once, and grants none that no sale has earned', async () => {
  const patron_id = randomUUID()
  await query(
    `insert into patrons (id, customer_id, phone_number, loyalty_points) values ($1, $2, '0821234568', 120)`,
    patron_id,
    tenant.id,
  )
  const waiting = { patron_id, status: 'pending', attempts: 0, created_at: new Date().toISOString() }
  const entries = [
    { ...waiting, client_id: 'spent', kind: 'redeem', points: 50 },
    { ...waiting, client_id: 'granted', kind: 'earn', points: 50_000 },
  ]
  // Storing the entries again makes both pending under their old client_id. The second round
  // reports the same counts, yet the points go from 120 to 70 and not to 20.
  for (const _ of [1, 2]) {
    await offlineStorage.bulkSet(STORES.LOYALTY_PENDING_QUEUE, entries)
    expect(await syncQueuedLoyalty()).toEqual({ sent: 1, failed: 1 })
  }
  expect(await query('select loyalty_points as points from patrons where id = $1', patron_id)).toEqual([
    { points: 70 },
  ])
})
