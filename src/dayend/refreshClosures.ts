import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { listCachedClosures, storeClosures } from '@/device/history/closureCache'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { backendNow } from '@/shared/backendClock'
import { sastDateString } from '@/shared/tradingDay'
import { isClosureCoveredByTombstone, refreshDayEndTombstones } from './dayEndTombstones'

const DAY_MS = 24 * 60 * 60 * 1000

const daysAgo = (days: number) => new Date(backendNow().getTime() - days * DAY_MS).toISOString()

/**
 * Learns anew which days of the branch are closed, and forgets those that were reopened or removed. Returns how many
 * day ends the backend has, 0 without a line.
 */
export async function forceRefreshClosures(
  branchId: string | null | undefined,
  lookbackDays = 21,
): Promise<number> {
  if (!navigator.onLine || !branchId) return 0
  try {
    const since = daysAgo(lookbackDays)
    const tombstones = new Map(
      (await refreshDayEndTombstones(branchId, lookbackDays)).map((tombstone) => [
        tombstone.trading_date,
        tombstone,
      ]),
    )
    const rows = await readClosures(branchId, since)
    const closedDays = new Set(rows.map(({ trading_date }) => trading_date))
    for (const copy of await listCachedClosures(branchId)) {
      const date = copy.trading_date?.slice(0, 10) ?? ''
      const tombstone = tombstones.get(date)
      if (date < sastDateString(since) || !tombstone) continue
      const isGone = !copy.pending && !closedDays.has(date)
      if (isGone || isClosureCoveredByTombstone(copy, tombstone)) {
        await offlineStorage.delete(STORES.DAY_END_CLOSURES_CACHE, copy.id)
      }
    }
    await storeClosures(
      branchId,
      rows.filter((row) => !isClosureCoveredByTombstone(row, tombstones.get(row.trading_date))),
    )
    return rows.length
  } catch (error) {
    console.warn('[salesHistoryCache] forceRefreshClosures skipped:', error)
    return 0
  }
}

/** With their amounts: a day end that the backend loses can only be sent again from a copy that has them. */
export async function readClosures(branchId: string, since: string) {
  const query = () =>
    backendClient
      .from('day_end_closures')
      .select('*')
      .eq('branch_id', branchId)
      .gte('closed_at', since)
      .order('closed_at', { ascending: false })
      .limit(200)
  const rows = await selectWithProxyFallback('day_end_closures', branchId, query)
  return rows.filter(
    (row) => row.branch_id === branchId && Date.parse(row.closed_at ?? '') >= Date.parse(since),
  )
}
