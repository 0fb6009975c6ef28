import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Row } from '@/core/writes'
import { backendNow } from '@/device/backendClock'
import { listCachedClosures } from '@/device/history/closureCache'
import type { QueuedDayEndClosure } from '@/device/queue/queueRecords'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { clearDayEndLocksOfBranch } from './dayEndTerminalLock'

/**
 * A manager removed or reopened this day end. Every device drops its copy, or it would push it back. One is kept
 * for each branch and day: the newest covers whatever the older ones did.
 */
export interface DayEndTombstone extends Partial<Row<'day_end_closure_tombstones'>> {
  key: string
  branch_id: string
  trading_date: TradingDate
  created_at: string
}

interface ClosureToTest {
  id?: string | null
  client_closure_id?: string | null
  branch_id?: string | null
  trading_date?: string | null
  closed_at?: string | null
  created_at?: string | null
}

export const dayEndTombstoneKey = (branchId: string, tradingDate: TradingDate): string =>
  `${branchId}:${tradingDate}`

/** The removed closure itself, or any closure of that day made before the removal. */
export function isClosureCoveredByTombstone(
  closure: ClosureToTest | null | undefined,
  tombstone: DayEndTombstone | null | undefined,
): boolean {
  if (!closure || !tombstone) return false
  if (closure.branch_id !== tombstone.branch_id || closure.trading_date !== tombstone.trading_date) {
    return false
  }
  if (tombstone.closure_id && tombstone.closure_id === closure.id) return true
  if (tombstone.client_closure_id && tombstone.client_closure_id === closure.client_closure_id) return true
  const closedAt = closure.closed_at ?? closure.created_at ?? 0
  return new Date(closedAt).getTime() <= Date.parse(tombstone.created_at)
}

/** Called right after the backend removed a day end, so that this device forgets it without waiting for a refresh. */
export async function recordLocalDayEndTombstone(removal: {
  branchId?: string | null
  tenantId?: string | null
  tradingDate?: TradingDate | null
  closureId?: string | null
  clientClosureId?: string | null
  action?: string
  reason?: string | null
  actorLabel?: string | null
  createdAt?: string
}): Promise<DayEndTombstone | null> {
  const { branchId, tradingDate } = removal
  if (!branchId || !tradingDate) return null
  const tombstone: DayEndTombstone = {
    key: dayEndTombstoneKey(branchId, tradingDate),
    branch_id: branchId,
    tenant_id: removal.tenantId ?? null,
    trading_date: tradingDate,
    closure_id: removal.closureId ?? null,
    client_closure_id: removal.clientClosureId ?? null,
    action: removal.action ?? 'deleted',
    reason: removal.reason ?? null,
    actor_label: removal.actorLabel ?? null,
    created_at: removal.createdAt ?? new Date().toISOString(),
  }
  await offlineStorage.set(STORES.DAY_END_TOMBSTONES, tombstone)
  await purgeLocalDayEndForTombstone(tombstone)
  return tombstone
}

/** Forgets what a tombstone covers: cached and queued closures, and the locks that they left. */
export async function purgeLocalDayEndForTombstone(tombstone: DayEndTombstone): Promise<number> {
  const removedCloses = [
    ...(await dropCoveredCopies(tombstone).catch(ignored)),
    ...(await dropCoveredQueued(tombstone).catch(ignored)),
  ]
  // The device's clock may run ahead of the backend's, so a lock also goes with the very closure that set it.
  const closeTimes = new Set(removedCloses.map((closedAt) => Date.parse(closedAt ?? '')))
  const removedAt = Date.parse(tombstone.created_at)
  clearDayEndLocksOfBranch(tombstone.branch_id, ({ tradingDate, closedAt }) => {
    const lockedAt = Date.parse(closedAt)
    // A day that was closed anew after its removal stays locked, however often this runs.
    return tradingDate === tombstone.trading_date && (lockedAt <= removedAt || closeTimes.has(lockedAt))
  })
  return removedCloses.length
}

function ignored(error: unknown): [] {
  // Each refresh purges again, and the replay tests every closure once more before it sends it.
  console.warn('[dayEndTombstones] purge incomplete', error)
  return []
}

async function dropCoveredCopies(tombstone: DayEndTombstone) {
  const copies = await listCachedClosures(tombstone.branch_id)
  const covered = copies.filter((copy) => isClosureCoveredByTombstone(copy, tombstone))
  for (const { id } of covered) await offlineStorage.delete(STORES.DAY_END_CLOSURES_CACHE, id)
  return covered.map(({ closed_at }) => closed_at)
}

async function dropCoveredQueued(tombstone: DayEndTombstone) {
  const records = await offlineStorage.getAll<QueuedDayEndClosure>(STORES.PENDING_SALES)
  const covered = records.filter(
    ({ kind, id, payload }) =>
      kind === 'day_end_closure' && isClosureCoveredByTombstone({ ...payload, id }, tombstone),
  )
  for (const { id } of covered) await offlineStorage.delete(STORES.PENDING_SALES, id)
  return covered.map(({ payload }) => payload.closed_at)
}

export async function listLocalDayEndTombstones(
  branchId: string | null | undefined,
): Promise<DayEndTombstone[]> {
  if (!branchId) return []
  return offlineStorage
    .getByIndex<DayEndTombstone>(STORES.DAY_END_TOMBSTONES, 'branch_id', branchId)
    .catch(() => [])
}

export async function getLocalDayEndTombstone(
  branchId: string,
  tradingDate: TradingDate,
): Promise<DayEndTombstone | null> {
  const key = dayEndTombstoneKey(branchId, tradingDate)
  return (await offlineStorage.get<DayEndTombstone>(STORES.DAY_END_TOMBSTONES, key)) ?? null
}

export async function applyLocalDayEndTombstones(branchId: string): Promise<number> {
  let removed = 0
  for (const tombstone of await listLocalDayEndTombstones(branchId)) {
    removed += await purgeLocalDayEndForTombstone(tombstone)
  }
  return removed
}

/** Learns which day ends were removed elsewhere. Without a line the known ones stay in force. */
export async function refreshDayEndTombstones(
  branchId: string | null | undefined,
  lookbackDays = 31,
): Promise<DayEndTombstone[]> {
  if (!branchId) return []
  if (navigator.onLine) {
    try {
      await pullTombstones(branchId, addDays(sastDateString(), -lookbackDays))
      await applyLocalDayEndTombstones(branchId)
    } catch (error) {
      console.warn('[dayEndTombstones] refresh skipped', error)
    }
  }
  return listLocalDayEndTombstones(branchId)
}

async function pullTombstones(branchId: string, since: TradingDate): Promise<void> {
  const rows = await selectWithProxyFallback('day_end_closure_tombstones', branchId, () =>
    backendClient
      .from('day_end_closure_tombstones')
      .select('*')
      .eq('branch_id', branchId)
      .gte('trading_date', since)
      .order('created_at', { ascending: false }),
  )
  const newest = new Map<string, DayEndTombstone>()
  for (const row of rows) {
    if (row.branch_id !== branchId) continue
    const trading_date = row.trading_date.slice(0, 10)
    const key = dayEndTombstoneKey(branchId, trading_date)
    const known = newest.get(key)
    if (known && Date.parse(known.created_at) >= Date.parse(row.created_at)) continue
    newest.set(key, { ...row, key, trading_date })
  }
  await offlineStorage.bulkSet(STORES.DAY_END_TOMBSTONES, [...newest.values()])
}

/**
 * When a closure that is being made now should say that it was made. Its day may have been reopened before, as
 * this device knows; by a clock that runs slow the new closure would look older than that and be thrown away.
 */
export async function closingTime(
  branchId: string,
  tradingDate: TradingDate,
  now = backendNow().toISOString(),
): Promise<string> {
  const tombstone = await getLocalDayEndTombstone(branchId, tradingDate).catch(() => null)
  const removedAt = tombstone ? Date.parse(tombstone.created_at) : 0
  return Date.parse(now) > removedAt ? now : new Date(removedAt + 1).toISOString()
}
