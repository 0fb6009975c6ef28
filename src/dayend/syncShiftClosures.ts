import { backendClient } from '@/core/backendClient'
import { probeConnectivity } from '@/core/connectivity/connectivity'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { journalAppend } from '@/core/shell/desktopBridge'
import type { Row } from '@/core/writes'
import { backendNow } from '@/device/backendClock'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import { mapClientToServerSessionIds, readQueue, UUID_PATTERN } from '@/device/queue/queueRecords'
import { isNoConnection, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { withUploadLock } from '@/device/queue/uploadLock'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch, selectWithProxyFallback } from '@/device/terminalProxy'
import { withTimeout } from '@/shared/withTimeout'
import { notify } from '@/ui/layers/toast'
import {
  formatShiftLabel,
  getQueuedShiftClosures,
  type LocalShiftClosure,
  listLocalShiftClosures,
  newClientClosureId,
  nextShiftNumber,
  type ShiftClose,
} from './terminalShiftClosures'

const DAY_MS = 24 * 60 * 60 * 1000

/** The cashier waits to go home. What isn't through by then goes on behind his back. */
const UPLOAD_WAIT_MS = 5000

const readLocal = (id: string) => offlineStorage.get<LocalShiftClosure>(STORES.TERMINAL_SHIFT_CLOSURES, id)

/**
 * Keeps the Z-read of a shift on this device and sends it if there is a line. Throws only when the device can't keep
 * it. The record returned says whether the backend has it.
 */
export async function queueTerminalShiftClose(
  closure: ShiftClose & Pick<Partial<LocalShiftClosure>, 'shift_number' | 'shift_label'>,
  { closedAt = backendNow().toISOString() } = {},
): Promise<LocalShiftClosure> {
  const record = await keep(closure, closedAt)
  notePending()
  void journalAppend({ kind: 'terminal_shift_close_queued', payload: record })
  if (await probeConnectivity({ timeoutMs: 3000, recentSuccessMs: 60_000 })) {
    const sending = withUploadLock(syncQueuedShiftClosures)
    await withTimeout(sending, UPLOAD_WAIT_MS, 'shift-close upload').catch(() => {})
  } else {
    await change(record, { offline_committed: true }).catch(() => {})
  }
  const saved = (await readLocal(record.client_closure_id).catch(() => null)) ?? record
  if (saved.status !== 'synced') {
    void journalAppend({ kind: 'terminal_shift_close_pending_retry', payload: saved })
    notify('Cash-up queued — will sync when back online', { description: 'Z-read saved locally' })
  }
  return saved
}

/** Before anything that may take time. An earlier count of the same shift goes in the same write. */
async function keep(
  closure: Parameters<typeof queueTerminalShiftClose>[0],
  closedAt: string,
): Promise<LocalShiftClosure> {
  const { branch_id, terminal_id, trading_date, cash_session_id } = closure
  const known = await listLocalShiftClosures({ branchId: branch_id }).catch(() => [])
  const earlier = known.filter((one) => cash_session_id && one.cash_session_id === cash_session_id)
  const shift_number =
    closure.shift_number ??
    earlier[0]?.shift_number ??
    (await nextShiftNumber(branch_id, terminal_id, trading_date))
  const record: LocalShiftClosure = {
    ...closure,
    shift_number,
    shift_label: closure.shift_label ?? formatShiftLabel(shift_number, trading_date),
    client_closure_id: newClientClosureId(),
    status: 'pending_sync',
    attempts: 0,
    last_error: null,
    closed_at: closedAt,
    created_at: closedAt,
    updated_at: closedAt,
    offline_committed: false,
  }
  const { client_closure_id: id } = record
  await offlineStorage.update<LocalShiftClosure>(
    STORES.TERMINAL_SHIFT_CLOSURES,
    [...earlier.map(({ client_closure_id }) => client_closure_id), id],
    (_, key) => (key === id ? record : null),
  )
  return record
}

const hasLine = () => probeConnectivity({ timeoutMs: 5000, recentSuccessMs: 180_000 })

/** Sends the Z-reads that wait. Runs under the lock of all uploads. */
export async function syncQueuedShiftClosures(): Promise<SyncCounts> {
  if (!(await hasLine())) return { synced: 0, failed: 0 }
  const sessions = mapClientToServerSessionIds(await readQueue())
  // The shift itself goes first: without it the backend couldn't close what was counted.
  const isDue = ({ cash_session_id }: LocalShiftClosure) => sessions.get(cash_session_id ?? '') !== null
  return sendAll((await getQueuedShiftClosures()).filter(isDue), 'Shift-close sync failed')
}

async function sendAll(closures: readonly LocalShiftClosure[], fallback: string): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  for (const closure of closures) {
    try {
      const { duplicate, suppressed, reconciliationId } = await send(closure, fallback)
      if (suppressed) await offlineStorage.delete(STORES.TERMINAL_SHIFT_CLOSURES, closure.client_closure_id)
      else await note(closure, { status: 'synced', last_error: null })
      if (!duplicate || closure.status !== 'synced') counts.synced++
      if (reconciliationId) tellManagers(closure, reconciliationId)
    } catch (error) {
      counts.failed++
      const last_error = (error as Error | null)?.message || fallback
      console.warn('[terminalShiftClosures] not uploaded', closure.client_closure_id, last_error)
      await note(closure, { status: 'failed', last_error }).catch(() => {})
      // Without a line each of the others would wait for its time limit.
      if (isNoConnection(error)) break
    }
  }
  return counts
}

// The rescue also sends what other terminals of the branch have closed, and nobody would believe the device to be them.
const identityFor = ({
  branch_id: branchId,
  terminal_id: terminalId,
  tenant_id: tenantId,
}: LocalShiftClosure) =>
  getTerminalAuth({ branchId, evenIfRefused: true }) ??
  getTerminalAuth({ madeAt: { terminalId, branchId, tenantId } })

const staffOf = ({ closed_by }: LocalShiftClosure) => (UUID_PATTERN.test(closed_by ?? '') ? closed_by : null)

/** They get the count by e-mail. Without it they find it in the back office, so nobody waits and nothing is repeated. */
function tellManagers(closure: LocalShiftClosure, reconciliationId: string): void {
  const { count } = closure
  const payload = {
    total_cash_sales: count?.total_cash_sales,
    total_card_sales: count?.total_card_sales,
    expected_cash: closure.cash_expected,
    cash_in_drawer: closure.cash_counted,
    card_counted: closure.card_counted,
    variance: closure.cash_variance,
  }
  const fields = { terminalId: closure.terminal_id, reconciliationId, userId: staffOf(closure), payload }
  askForBranch('notify_cashup_confirmation', closure.branch_id, identityFor(closure), fields).catch((error) =>
    console.warn('[terminalShiftClosures] managers not told', error),
  )
}

/** The backend knows a Z-read by its client id alone: a till may close several shifts a day, and count them anew. */
function send(closure: LocalShiftClosure, fallback: string) {
  return askForBranch(
    'sync_terminal_shift_close',
    closure.branch_id,
    identityFor(closure),
    { item: { ...closure, closed_by: staffOf(closure) } },
    { fallback, timeoutMs: REQUEST_LIMIT_MS },
  )
}

const note = (closure: LocalShiftClosure, result: Pick<LocalShiftClosure, 'status' | 'last_error'>) =>
  change(closure, { ...result, attempts: (closure.attempts ?? 0) + 1 })

/** One that was counted again meanwhile is gone, and stays so. */
async function change(
  { client_closure_id }: LocalShiftClosure,
  changes: Partial<LocalShiftClosure>,
): Promise<void> {
  const updated_at = new Date().toISOString()
  await offlineStorage.update<LocalShiftClosure>(
    STORES.TERMINAL_SHIFT_CLOSURES,
    [client_closure_id],
    (current) => current && { ...current, ...changes, updated_at },
  )
}

/**
 * The Z-read rescue: sends what this device has and the backend lacks, also what was marked as sent. A Z-read that a
 * manager has cleared is dropped here too.
 */
export async function reconcileLocalShiftClosuresWithCloud({
  branchId,
  lookbackDays,
}: {
  branchId: string | null | undefined
  lookbackDays?: number
}): Promise<SyncCounts> {
  if (!branchId || !(await hasLine())) return { synced: 0, failed: 0 }
  const since = Date.now() - (lookbackDays || 21) * DAY_MS
  return sendAll(await missingOnBackend(branchId, since), 'Z-read rescue failed')
}

async function missingOnBackend(branchId: string, since: number): Promise<LocalShiftClosure[]> {
  const local = (await listLocalShiftClosures({ branchId })).filter(
    (closure) => Date.parse(closure.closed_at ?? closure.created_at) >= since && closure.trading_date,
  )
  if (local.length === 0) return []
  const held = new Set(
    (await pullShiftClosures(branchId, since)).map(({ client_closure_id }) => client_closure_id),
  )
  return local.filter(({ client_closure_id }) => !held.has(client_closure_id))
}

/** Reads the Z-reads of the branch's terminals into this device's store. A row takes the place of the record made here. */
async function pullShiftClosures(branchId: string, since: number) {
  const from = new Date(since).toISOString()
  const query = () =>
    backendClient
      .from('terminal_shift_closures')
      .select('*')
      .eq('branch_id', branchId)
      .gte('closed_at', from)
      .order('closed_at', { ascending: false })
      .limit(500)
  const rows = (await selectWithProxyFallback('terminal_shift_closures', branchId, query)).filter(
    (row) => row.branch_id === branchId && Date.parse(row.closed_at ?? '') >= since,
  )
  return keepShiftClosures(rows)
}

/** Keeps Z-reads that the backend sent, for a day end without a line. */
export async function keepShiftClosures(rows: readonly Row<'terminal_shift_closures'>[]) {
  const kept = rows.map((row) => ({
    ...row,
    client_closure_id: row.client_closure_id ?? row.id,
    pending: false,
  }))
  await offlineStorage.bulkSet(STORES.TERMINAL_SHIFT_CLOSURES, kept)
  return kept
}

/** Learns anew which shifts the terminals of the branch have closed. Returns how many, 0 without a line. */
export async function forceRefreshShiftClosures(
  branchId: string | null | undefined,
  lookbackDays = 21,
): Promise<number> {
  if (!navigator.onLine || !branchId) return 0
  try {
    const since = Date.now() - lookbackDays * DAY_MS
    const rows = await pullShiftClosures(branchId, since)
    // A Z-read that was cleared must not begin the next window.
    const held = new Set(rows.map(({ client_closure_id }) => client_closure_id))
    const sent = (await listLocalShiftClosures({ branchId })).filter(
      (closure) => closure.status === 'synced' && Date.parse(closure.closed_at) >= since,
    )
    if (sent.some(({ client_closure_id }) => !held.has(client_closure_id))) {
      await reconcileLocalShiftClosuresWithCloud({ branchId, lookbackDays })
    }
    return rows.length
  } catch (error) {
    console.warn('[salesHistoryCache] forceRefreshShiftClosures skipped:', error)
    return 0
  }
}
