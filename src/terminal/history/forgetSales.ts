import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { CachedSale } from './cachedSales'
import { cachedSalesSince } from './readSales'

/** Ids of the completed sales of a time that this device knows from the backend. */
export async function salesKnownWithin(branchId: string, from: string, to: string): Promise<string[]> {
  const [start, end] = [Date.parse(from), Date.parse(to)]
  const sales = await cachedSalesSince(branchId, start)
  return sales
    .filter(({ created_at, payment_status }) => {
      const createdAt = Date.parse(created_at)
      return payment_status === 'completed' && createdAt > start && createdAt < end
    })
    .map(({ id }) => id)
}

/** Drops known sales that the backend no longer counts. One that was only voided comes again with the next pull. */
export async function forgetSalesNotIn(known: string[], held: readonly { id: string }[]): Promise<void> {
  const heldIds = new Set(held.map(({ id }) => id))
  const gone = known.filter((id) => !heldIds.has(id))
  if (gone.length === 0) return
  await offlineStorage.update<CachedSale>(STORES.SALES_HISTORY, gone, (current) =>
    current?.payment_status === 'completed' ? null : undefined,
  )
}
