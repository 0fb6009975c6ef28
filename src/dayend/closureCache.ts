import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Row } from '@/core/writes'
import type { TradingDate } from '@/shared/tradingDay'

/** A day end as this device remembers it: where the open trading window starts without a line. */
export interface CachedClosure extends Partial<Omit<Row<'day_end_closures'>, 'id' | 'branch_id'>> {
  id: string
  branch_id: string
  /** Still waits on this device. */
  pending?: boolean
}

export const listCachedClosures = (branchId: string): Promise<CachedClosure[]> =>
  offlineStorage.getByIndex<CachedClosure>(STORES.DAY_END_CLOSURES_CACHE, 'branch_id', branchId)

/** The cache can be read anew from the backend, so a failure here must not fail what the caller does. */
export async function mirrorClosureToCache(closure: CachedClosure): Promise<void> {
  try {
    await offlineStorage.set(STORES.DAY_END_CLOSURES_CACHE, closure)
  } catch (error) {
    console.warn('Closure cache mirror failed:', error)
  }
}

/** Forgets the branch's closures, or those of one day. Returns how many there were. */
export async function removeClosureFromCache(
  branchId: string | null | undefined,
  tradingDate?: TradingDate,
): Promise<number> {
  if (!branchId) return 0
  try {
    const closures = await listCachedClosures(branchId)
    const removed = closures.filter((closure) => !tradingDate || closure.trading_date === tradingDate)
    for (const { id } of removed) await offlineStorage.delete(STORES.DAY_END_CLOSURES_CACHE, id)
    return removed.length
  } catch (error) {
    console.warn('[salesHistoryCache] removeClosureFromCache failed:', error)
    return 0
  }
}
