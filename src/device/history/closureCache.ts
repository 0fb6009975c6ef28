import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Row } from '@/core/writes'
import { getClosureBoundaryIso, type TradingDate } from '@/shared/tradingDay'

/** A day end as this device remembers it: where the open trading window starts without a line. */
export interface CachedClosure extends Partial<Omit<Row<'day_end_closures'>, 'id' | 'branch_id'>> {
  id: string
  branch_id: string
  /** Still waits on this device. */
  pending?: boolean
}

export const listCachedClosures = (branchId: string): Promise<CachedClosure[]> =>
  offlineStorage.getByIndex<CachedClosure>(STORES.DAY_END_CLOSURES_CACHE, 'branch_id', branchId)

/** Keeps day ends that the backend sent. A day has one, so copies of it under other ids go. */
export async function storeClosures(
  branchId: string,
  rows: readonly Row<'day_end_closures'>[],
): Promise<void> {
  if (rows.length === 0) return
  const byDay = new Map(rows.map((row) => [row.trading_date.slice(0, 10), row]))
  for (const copy of await listCachedClosures(branchId)) {
    const row = byDay.get(copy.trading_date?.slice(0, 10) ?? '')
    // A day end that waits here brings its own counts, whoever else has closed the day.
    const isWaiting = copy.pending && copy.client_closure_id !== row?.client_closure_id
    if (row && row.id !== copy.id && !isWaiting) {
      await offlineStorage.delete(STORES.DAY_END_CLOSURES_CACHE, copy.id)
    }
  }
  const copies = rows.map((row): CachedClosure => ({ ...row, pending: false }))
  await offlineStorage.bulkSet(STORES.DAY_END_CLOSURES_CACHE, copies)
}

/** The day end of the latest trading date, also one that waits here. A reopened day is open. */
export async function getNewestClosure(
  branchId: string,
  isWanted: (closure: CachedClosure) => boolean = () => true,
): Promise<CachedClosure | null> {
  const closures = (await listCachedClosures(branchId)).filter(
    (closure) => closure.status !== 'reopened' && isWanted(closure),
  )
  const boundary = (closure: CachedClosure) => Date.parse(getClosureBoundaryIso(closure) ?? '') || 0
  return (
    closures.sort(
      (a, b) => (b.trading_date ?? '').localeCompare(a.trading_date ?? '') || boundary(b) - boundary(a),
    )[0] ?? null
  )
}

/** A day end with all that is known of it: from the backend where it can be read, else as this device remembers it. */
export async function getDayEndClosureById(id: string): Promise<CachedClosure | null> {
  if (navigator.onLine) {
    const { data } = await backendClient.from('day_end_closures').select('*').eq('id', id).maybeSingle()
    if (data) return data
  }
  const copy = await offlineStorage.get<CachedClosure>(STORES.DAY_END_CLOSURES_CACHE, id).catch(() => null)
  return copy ?? null
}

export const getLatestClosure = (branchId: string): Promise<CachedClosure | null> =>
  getNewestClosure(branchId)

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
