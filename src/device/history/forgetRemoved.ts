import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { getDrawerPayoutsForCashUpWindow } from '../drawerPayouts'
import { REQUEST_LIMIT_MS } from '../queue/uploadErrors'
import { getTerminalAuth } from '../terminalAuth'
import { askForBranch } from '../terminalProxy'
import type { CachedSale } from './cachedSales'
import { cachedSalesSince } from './readSales'

/**
 * Takes off a drawer's figures what the backend no longer has: a sale that was deleted, a pay-out that was voided on another
 * device. No pull tells of these. Never throws: the next count asks again.
 */
export async function forgetRemoved(branchId: string, terminalId: string, since: string): Promise<void> {
  try {
    const sales = (await cachedSalesSince(branchId, Date.parse(since))).filter(
      (sale) => sale.terminal_id === terminalId && sale.payment_status === 'completed',
    )
    const payouts = await getDrawerPayoutsForCashUpWindow(branchId, since, undefined, terminalId)
    const known = {
      saleIds: sales.map(({ id }) => id),
      payoutIds: payouts.filter(({ pending }) => !pending).map(({ id }) => id),
    }
    if (known.saleIds.length + known.payoutIds.length === 0) return
    const terminalAuth = getTerminalAuth({ branchId })
    const options = { timeoutMs: REQUEST_LIMIT_MS }
    const gone = await askForBranch('find_removed', branchId, terminalAuth, known, options)
    // The copy stays for whoever asks what this till has rung up.
    await offlineStorage.update<CachedSale>(
      STORES.SALES_HISTORY,
      gone.saleIds,
      (current) => current && { ...current, payment_status: 'voided' },
    )
    for (const id of gone.payoutIds) await offlineStorage.delete(STORES.DRAWER_PAYOUTS_CACHE, id)
  } catch (error) {
    console.warn('[salesHistoryCache] not compared with the backend:', error)
  }
}
