import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { TradingDate } from '@/shared/tradingDay'
import type { CachedPaymentLeg, CachedSale } from './cachedSales'

/** The branch's cached sales since a time, whatever their state. */
export async function cachedSalesSince(branchId: string, since: number): Promise<CachedSale[]> {
  // The device and the backend write the same moment alike only up to the second.
  const second = new Date(since).toISOString().slice(0, 19)
  const sales = await offlineStorage.getByRange<CachedSale>(STORES.SALES_HISTORY, 'created_at', second)
  return sales.filter((sale) => sale.branch_id === branchId)
}

/** Those that are filed under a day, or under any from one day to another. */
export async function cachedSalesOfDays(
  branchId: string,
  from: TradingDate,
  to: TradingDate = from,
): Promise<CachedSale[]> {
  if (from > to) return []
  const sales = await offlineStorage.getByRange<CachedSale>(STORES.SALES_HISTORY, 'trading_date', from, to)
  return sales.filter((sale) => sale.branch_id === branchId)
}

export async function getPaymentLegsForSales(saleIds: readonly string[]): Promise<CachedPaymentLeg[]> {
  const legs = await Promise.all(
    saleIds.map((id) => offlineStorage.getByIndex<CachedPaymentLeg>(STORES.PAYMENT_LEGS, 'sale_id', id)),
  )
  return legs.flat()
}
