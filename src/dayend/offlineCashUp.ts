import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import {
  type CachedClosure,
  listCachedClosures,
  mirrorClosureToCache,
  removeClosureFromCache,
} from '@/device/history/closureCache'
import { notePending } from '@/device/queue/pendingHint'
import type { DayEndClosure, QueuedDayEndClosure, SyncCounts } from '@/device/queue/queueRecords'
import type { Approver } from '@/device/staff/managerOverride'
import { getTerminalAuth } from '@/device/terminalAuth'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import { isCallerRefused } from '@/shared/failures/failures'
import { clientOperationId } from '@/shared/ids'
import type { TradingDate } from '@/shared/tradingDay'
import { withTimeout } from '@/shared/withTimeout'
import {
  closingTime,
  getLocalDayEndTombstone,
  isClosureCoveredByTombstone,
  refreshDayEndTombstones,
} from './dayEndTombstones'
import { readClosures } from './refreshClosures'

/** A stalled line must not hold up everything that is queued behind. What landed is recognised next time. */
const REQUEST_LIMIT_MS = 20_000
const DAY_MS = 24 * 60 * 60 * 1000

export const newDayEndClosureId = (): string => clientOperationId('offline_close')

/**
 * Keeps a day end until the backend takes it. A closure that was already sent, and whose answer is missing, comes
 * with the `client_closure_id` it was sent under: the replay then finds it instead of writing it twice.
 */
export async function queueOfflineClosure(closure: DayEndClosure): Promise<QueuedDayEndClosure> {
  const id = closure.client_closure_id || newDayEndClosureId()
  const closed_at = await closingTime(closure.branch_id, closure.trading_date, closure.closed_at ?? undefined)
  const record: QueuedDayEndClosure = {
    id,
    kind: 'day_end_closure',
    client_closure_id: id,
    terminal_id: readTerminalSession()?.terminal_id ?? null,
    created_at: new Date().toISOString(),
    attempts: 0,
    payload: { ...closure, closed_at, client_closure_id: id, offline_sync_status: 'pending_sync' },
  }
  await offlineStorage.set(STORES.PENDING_SALES, record)
  notePending()
  await mirrorClosureToCache(cachedCopy(record, id, true))
  return record
}

const cachedCopy = (
  { id, payload }: QueuedDayEndClosure,
  cacheId: string,
  pending: boolean,
): CachedClosure => ({ ...payload, id: cacheId, client_closure_id: id, pending })

/** Adds the word of the manager whom a day end waits for. Its counts stay as they are. */
export async function allowQueuedClosure(id: string, { userId, approvalId }: Approver): Promise<void> {
  if (!userId) throw new Error('This PIN belongs to nobody')
  await offlineStorage.update<QueuedDayEndClosure>(
    STORES.PENDING_SALES,
    [id],
    (current) => current && { ...current, allowed: { managerId: userId, approvalId }, last_error: undefined },
  )
}

export async function getQueuedClosures(): Promise<QueuedDayEndClosure[]> {
  const records = await offlineStorage.getAll<QueuedDayEndClosure>(STORES.PENDING_SALES)
  return records.filter(({ kind }) => kind === 'day_end_closure')
}

/** Sends the day ends that wait. Runs under the lock that all uploads of a device share. */
export async function syncQueuedClosures(): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  if (!navigator.onLine) return counts
  const queued = await getQueuedClosures()
  for (const branchId of new Set(queued.map(({ payload }) => payload.branch_id))) {
    await refreshDayEndTombstones(branchId)
  }
  for (const record of queued) {
    try {
      if (await replay(record)) counts.synced++
    } catch (error) {
      counts.failed++
      await noteFailure(record, error)
    }
  }
  return counts
}

async function noteFailure(record: QueuedDayEndClosure, error: unknown): Promise<void> {
  const last_error = (error as Error | null)?.message || 'Sync failed'
  console.warn('[offlineCashUp] day-end replay failed', error)
  await offlineStorage
    .update<QueuedDayEndClosure>(
      STORES.PENDING_SALES,
      [record.id],
      // Discarded meanwhile, it must not come back.
      (current) =>
        current && {
          ...current,
          attempts: record.attempts + 1,
          last_error,
          allowed: needsManager(error) ? null : current.allowed,
        },
    )
    .catch((failure) => console.warn('[offlineCashUp] the failure could not be noted', failure))
}

const needsManager = (error: unknown) =>
  error instanceof ServerFunctionError && error.reply.code === 'APPROVAL_NEEDED'

/** False when a manager removed the day end meanwhile, so that there was nothing to send. */
async function replay(record: QueuedDayEndClosure): Promise<boolean> {
  const { id, payload } = record
  const { branch_id, trading_date } = payload
  const tombstone = await getLocalDayEndTombstone(branch_id, trading_date)
  if (isClosureCoveredByTombstone({ ...payload, id }, tombstone)) {
    await offlineStorage.delete(STORES.PENDING_SALES, id)
    return false
  }
  const stored = (await findClosure(id)) ?? (await writeClosure(record))
  if (stored === 'suppressed') {
    await offlineStorage.delete(STORES.PENDING_SALES, id)
    await removeClosureFromCache(branch_id, trading_date)
    return true
  }
  // By the server also where this till has written the closure itself: its own updates would leave drawers and tabs
  // open without a word where whoever is signed in may no longer change them.
  if (!stored.isSettled) await closeDayEnd(payload, record, 'The closed day could not be settled')
  await offlineStorage.delete(STORES.PENDING_SALES, id)
  if (stored.id !== id) await offlineStorage.delete(STORES.DAY_END_CLOSURES_CACHE, id).catch(() => {})
  await mirrorClosureToCache(cachedCopy(record, stored.id, false))
  return true
}

/** Settled: the day's sales are filed, its drawers closed and its forgotten tabs voided. */
type Stored = { id: string; isSettled?: true } | 'suppressed'

/** A look-up that fails or may not see the row counts as not found: the insert then meets its own id. */
async function findClosure(clientClosureId: string): Promise<Stored | null> {
  const request = backendClient
    .from('day_end_closures')
    .select('id, status')
    .eq('client_closure_id', clientClosureId)
    .maybeSingle()
  const { data } = await withTimeout(request, REQUEST_LIMIT_MS, 'day-end look-up')
  return data?.status === 'reopened' ? 'suppressed' : data
}

async function writeClosure(record: QueuedDayEndClosure): Promise<Stored> {
  const closure = {
    ...record.payload,
    offline_sync_status: 'synced',
    offline_synced_at: new Date().toISOString(),
  }
  // The function also takes it on a backend whose table can't hold a recount yet.
  if (closure.tills_counted == null) {
    const request = backendClient.from('day_end_closures').insert(closure).select('id').maybeSingle()
    const { data, error } = await withTimeout(request, REQUEST_LIMIT_MS, 'day-end insert')
    if (!error) return data ?? 'suppressed'
    if (error.code === '23505') return findOwnClosure(record, error.message)
    if (!isCallerRefused(error)) throw error
  }
  const reply = await closeDayEnd(closure, record, 'close-day-end fallback failed')
  if (reply.suppressed) return 'suppressed'
  if (reply.duplicate && !reply.own) {
    return findOwnClosure(record, reply.message ?? 'Day-end already recorded for this trading date')
  }
  return { id: record.id, isSettled: true }
}

/**
 * The day is closed already. When that was this very closure, whose answer got lost, all is well. Another one
 * leaves this one queued with its error, for its counts exist nowhere else.
 */
async function findOwnClosure({ id, payload }: QueuedDayEndClosure, refusal: string): Promise<Stored> {
  const { branch_id, trading_date } = payload
  const query = () =>
    backendClient
      .from('day_end_closures')
      .select('*')
      .eq('branch_id', branch_id)
      .eq('trading_date', trading_date)
  const rows = await selectWithProxyFallback('day_end_closures', branch_id, query, {
    tradingDate: trading_date,
  })
  const own = rows.find(
    (row) =>
      row.trading_date === trading_date &&
      (row.client_closure_id === id ||
        (Date.parse(row.closed_at ?? '') === Date.parse(payload.closed_at) &&
          row.closed_by === (payload.closed_by ?? null))),
  )
  if (!own) throw new Error(refusal)
  return own
}

function closeDayEnd(
  closure: DayEndClosure & { closed_at: string },
  { terminal_id: terminalId, allowed }: Pick<QueuedDayEndClosure, 'terminal_id' | 'allowed'>,
  fallback: string,
) {
  const { branch_id: branchId, tenant_id: tenantId } = closure
  const terminalAuth = getTerminalAuth({ madeAt: { terminalId, branchId, tenantId } })
  const options = { fallback, timeoutMs: REQUEST_LIMIT_MS, mustConfirm: true }
  return callServerFunction('close-day-end', { closure, terminalAuth, allowed }, options)
}

/** Sends closures that this device remembers and the backend may have lost. */
export async function syncCachedDayEndClosureRescue({
  branchId,
  lookbackDays,
}: {
  branchId: string | null | undefined
  lookbackDays?: number
}): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  if (!navigator.onLine || !branchId) return counts
  const days = lookbackDays || 21
  const cutOff = Date.now() - days * DAY_MS
  const tombstones = await refreshDayEndTombstones(branchId, days)
  const waiting = new Set((await getQueuedClosures()).map(({ id }) => id))
  const held = await readClosures(branchId, new Date(cutOff).toISOString()).catch(() => [])
  const closedDays = new Set(held.map(({ trading_date }) => trading_date))
  for (const cached of await listCachedClosures(branchId)) {
    // Asked for each of them, the backend would answer three weeks of "yes" at every start of the till.
    if (closedDays.has(cached.trading_date?.slice(0, 10) ?? '')) continue
    const isRecent = Date.parse(cached.closed_at ?? cached.created_at ?? '') >= cutOff
    // The queue sends its own closures with their counts; a copy without any would close the day at nought.
    if (!isRecent || waiting.has(cached.client_closure_id ?? cached.id) || !hasAmounts(cached)) continue
    if (tombstones.some((tombstone) => isClosureCoveredByTombstone(cached, tombstone))) {
      await offlineStorage.delete(STORES.DAY_END_CLOSURES_CACHE, cached.id)
      continue
    }
    try {
      if (await rescue(cached)) counts.synced++
    } catch (error) {
      counts.failed++
      console.warn('[offlineCashUp] cached day-end rescue failed', error)
    }
  }
  return counts
}

const hasAmounts = (closure: CachedClosure) => closure.cash_counted != null || closure.total_revenue != null

/** False when the backend held it all the time. */
async function rescue(cached: CachedClosure): Promise<boolean> {
  const { trading_date } = cached
  if (!trading_date) return false
  const row = rescuedRow(cached, trading_date)
  const reply = await closeDayEnd(row, { terminal_id: null }, 'day-end rescue failed').catch(
    async (error) => {
      // Among what waits here he is asked for his PIN.
      if (needsManager(error)) await queueOfflineClosure(row)
      throw error
    },
  )
  if (reply.suppressed) {
    await offlineStorage.delete(STORES.DAY_END_CLOSURES_CACHE, cached.id)
    return true
  }
  await mirrorClosureToCache({ ...cached, pending: false, offline_sync_status: 'synced' })
  return !reply.duplicate
}

function rescuedRow(cached: CachedClosure, trading_date: TradingDate): DayEndClosure & { closed_at: string } {
  const now = new Date().toISOString()
  return {
    branch_id: cached.branch_id,
    trading_date,
    tenant_id: cached.tenant_id ?? null,
    closed_by: cached.closed_by ?? null,
    closed_at: cached.closed_at ?? now,
    cash_counted: Number(cached.cash_counted ?? 0),
    cash_expected: Number(cached.cash_expected ?? 0),
    tills_counted: cached.tills_counted,
    variance: Number(cached.variance ?? 0),
    total_revenue: Number(cached.total_revenue ?? 0),
    cash_sales: Number(cached.cash_sales ?? 0),
    card_sales: Number(cached.card_sales ?? 0),
    card_counted: cached.card_counted,
    card_variance: cached.card_variance,
    opening_float: cached.opening_float,
    transaction_count: Number(cached.transaction_count ?? 0),
    notes: cached.notes ?? '[Rescued from Windows local day-end cache]',
    client_closure_id: cached.client_closure_id ?? cached.id,
    offline_sync_status: 'synced',
    offline_synced_at: now,
  }
}
