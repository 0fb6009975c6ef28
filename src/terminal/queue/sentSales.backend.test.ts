/*
 * Plays a database restore against a started test backend: a till rings up and uploads sales, rows
 * are then removed straight in the database, and the next full upload has to bring back just those
 * without a deletion record. The steps build on each other's rows, so their order matters.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend } from '../../../backend/testing'
import { randomFrom } from '../../../drills/random'
import { openShop, ringUp } from '../../../drills/shop'
import { uploadAll } from '../sync/uploadAll'
import { queueOfflineSale, syncOfflineSales } from './offlineQueue'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))

let backend: Backend
newDevice()
vi.spyOn(console, 'log').mockImplementation(() => {})
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

it('sends again what a restored database has lost, and not what somebody has deleted', async () => {
  const shop = await openShop(backend)
  const { branchId } = shop.tenant
  await signedInTill(backend, shop.tenant)
  const random = randomFrom(1)
  const ring = async (count: number) => {
    for (let sale = 0; sale < count; sale++) await queueOfflineSale(ringUp(shop, random))
    await syncOfflineSales()
  }
  const { db } = backend.context
  const held = async () =>
    (
      await db.query<{ id: string }>(
        `select client_sale_id as id from sales where branch_id = $1 and order_status = 'completed' order by created_at`,
        [branchId],
      )
    ).rows.map(({ id }) => id)
  await ring(30)
  const all = await held()
  expect(all).toHaveLength(30)
  // Nothing is missing yet, so the 4 counted later come from the removal alone.
  expect((await uploadAll(branchId)).summary.synced).toBe(0)

  // Of the five newest, one counts as deleted and four as lost. The till asks about its newest 20
  // first and stops when none of them is missing.
  const [deleted, ...lost] = all.slice(-5)
  // Copies the sale's row, so it must run before the delete.
  await db.query(
    `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, old_data)
     select 'paid_sale_deleted', 'sales', id, $2, branch_id, to_jsonb(sales) from sales where client_sale_id = $1`,
    [deleted, shop.tenant.id],
  )
  await db.query('delete from sales where client_sale_id = any ($1)', [[deleted, ...lost]])
  const { summary, problems } = await uploadAll(branchId)
  expect(problems).toEqual([])
  expect(summary).toMatchObject({ synced: 4, failed: 0 })
  // Sorted on both sides, because sales sent again may come back in another order.
  expect((await held()).toSorted()).toEqual(all.filter((id) => id !== deleted).toSorted())
  const { rows: tickets } = await db.query(
    `select subject from support_tickets where description like '4 sales sent again%'`,
  )
  expect(tickets).toHaveLength(1)
  // The deleted sale is still absent, yet isn't sent on a later run either.
  expect((await uploadAll(branchId)).summary.synced).toBe(0)
})
