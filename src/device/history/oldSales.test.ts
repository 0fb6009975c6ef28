/*
 * Fills the sales history through the function that mirrors a fresh sale, forgets old sales with
 * the default limit, and reads back what is left, all against an in-memory IndexedDB.
 */
import 'fake-indexeddb/auto'
import { expect, it } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { mirrorSaleToCache } from './mirrorSale'
import { forgetOldSales } from './oldSales'

it('forgets sales of last year with all that hangs on them, and none that still waits here', async () => {
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
  const keep = (id: string, days: number, payment_status: string) =>
    mirrorSaleToCache(
      { id, branch_id: 'cpt', created_at: daysAgo(days), payment_status, payment_method: 'split' },
      [{ name: 'Pie' }],
      [{ amount: 10 }, { amount: 20 }],
    )
  await keep('old', 200, 'completed')
  // Twice the 100 days that are kept, so only its status saves it.
  await keep('waiting', 200, 'queued')
  await keep('new', 90, 'completed')
  expect(await forgetOldSales()).toBe(1)
  expect(await forgetOldSales()).toBe(0)
  const left = async (store: (typeof STORES)[keyof typeof STORES], key: string) =>
    (await offlineStorage.getAll<Record<string, unknown>>(store)).map((record) => record[key])
  expect(await left(STORES.SALES_HISTORY, 'id')).toEqual(['new', 'waiting'])
  expect(await left(STORES.SALE_ITEMS_HISTORY, 'sale_id')).toEqual(['new', 'waiting'])
  // Payments without an id get one from the sale and their place, such as new:0 and new:1, and
  // come back sorted by it.
  expect(await left(STORES.PAYMENT_LEGS, 'sale_id')).toEqual(['new', 'new', 'waiting', 'waiting'])
})
