import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '../backendClock'
import { type SaleToCache, toCachedSaleRow } from './cachedSales'
import { storeLegs } from './storeSales'

interface Payment {
  id?: string
  payment_method?: string | null
  amount: number
  tip_amount?: number | null
}

/**
 * Adds a sale to the history at once, so that a cash-up right after it counts it, and a split one for what was paid in
 * cash. A sale that was queued comes under its client sale id with the status "queued". The next pull brings the sale in
 * any case, so a failure here must not fail it.
 */
export async function mirrorSaleToCache(
  sale: SaleToCache,
  items: readonly object[],
  payments: readonly Payment[],
): Promise<void> {
  try {
    const { id } = sale
    await offlineStorage.set(STORES.SALE_ITEMS_HISTORY, { sale_id: id, items })
    await storeLegs(
      payments.map((payment, at) => ({
        id: payment.id ?? `${id}:${at}`,
        sale_id: id,
        payment_method: payment.payment_method ?? null,
        amount: payment.amount,
        tip_amount: payment.tip_amount ?? null,
      })),
    )
    const row = toCachedSaleRow({ ...sale, updated_at: backendNow().toISOString() })
    await offlineStorage.set(STORES.SALES_HISTORY, row)
  } catch (error) {
    console.warn('[salesHistoryCache] mirrorSaleToCache failed:', error)
  }
}
