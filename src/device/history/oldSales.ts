import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '../backendClock'
import type { CachedSale } from './cachedSales'
import { getPaymentLegsForSales } from './readSales'

const DAY_MS = 24 * 60 * 60 * 1000

/** A quarter and some days: nothing that a till shows without a line goes further back. */
const KEPT_DAYS = 100

/** Few enough to hold up no sale, and ten times what a busy branch sells between two pulls. */
const AT_ONCE = 200

/**
 * Forgets the oldest sales that this device remembers of its branch, and says how many it were. Those that the backend
 * hasn't got yet stay.
 */
export async function forgetOldSales(keptDays = KEPT_DAYS): Promise<number> {
  const until = new Date(backendNow().getTime() - keptDays * DAY_MS).toISOString()
  const oldest = await offlineStorage.getFirst<CachedSale>(STORES.SALES_HISTORY, 'created_at', until, AT_ONCE)
  const ids = oldest.filter(({ payment_status }) => payment_status !== 'queued').map(({ id }) => id)
  const legs = await getPaymentLegsForSales(ids)
  await offlineStorage.deleteEach(
    STORES.PAYMENT_LEGS,
    legs.map(({ id }) => id),
  )
  await offlineStorage.deleteEach(STORES.SALE_ITEMS_HISTORY, ids)
  // Last: by them the rest is found again after a power cut.
  await offlineStorage.deleteEach(STORES.SALES_HISTORY, ids)
  return ids.length
}
