import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import type { CachedReconciliation } from '@/device/cachedReconciliations'
import { lastStaffId } from '@/device/lastStaff'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import {
  type CashUpItem,
  mapClientToServerSessionIds,
  type QueuedReconciliation,
  readQueue,
} from '@/device/queue/queueRecords'
import { REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { clientOperationId } from '@/shared/ids'
import { sendQueued } from './sendQueued'

export interface CashUpToQueue {
  branch_id: string
  terminal_id: string | null
  user_id?: string | null
  reconciliation: CashUpItem['reconciliation']
  counts: CashUpItem['counts']
  /** The id with which the backend was asked to save it. */
  client_recon_id?: string
}

/**
 * Made before a cash-up is first sent, and kept when that attempt fails, half-way or without an answer: what stands of
 * it on the backend is then completed instead of written twice.
 */
export const newReconciliationId = (): string => clientOperationId('offline_recon')

/** Keeps a count of a drawer until the backend has it. Throws when nobody is named in it or the device can't keep it. */
export async function queueOfflineReconciliation(cashUp: CashUpToQueue): Promise<QueuedReconciliation> {
  const { branch_id, terminal_id, counts, client_recon_id = newReconciliationId() } = cashUp
  const user_id = cashUp.user_id || lastStaffId(branch_id)
  if (!user_id) throw new Error('Staff PIN required before saving offline cash-up')
  const created_at = backendNow().toISOString()
  const reconciliation = { ...cashUp.reconciliation, reconciled_by: user_id, client_recon_id }
  const item: QueuedReconciliation = {
    id: client_recon_id,
    kind: 'cash_reconciliation',
    client_recon_id,
    status: 'queued',
    attempts: 0,
    created_at,
    branch_id,
    terminal_id,
    user_id,
    reconciliation,
    counts,
  }
  await offlineStorage.set(STORES.PENDING_SALES, item)
  notePending()
  const copy: CachedReconciliation = {
    session_id: null,
    created_at,
    ...reconciliation,
    id: client_recon_id,
    branch_id,
    pending: true,
  }
  await offlineStorage.set(STORES.CASH_RECON_CACHE, copy).catch((error) => {
    console.warn('Recon cache mirror failed:', error)
  })
  return item
}

export async function getQueuedReconciliations(): Promise<QueuedReconciliation[]> {
  return (await readQueue()).filter((record) => record.kind === 'cash_reconciliation')
}

/** Sends the cash-ups that wait. Runs under the lock of all uploads. */
export async function syncQueuedReconciliations(): Promise<SyncCounts> {
  if (!navigator.onLine) return { synced: 0, failed: 0 }
  const sessions = mapClientToServerSessionIds(await readQueue())
  // The backend would take the count of a shift that it doesn't know yet for that of the shift before.
  const isDue = ({ reconciliation }: QueuedReconciliation) =>
    sessions.get(reconciliation.session_id ?? '') !== null
  return sendQueued((await getQueuedReconciliations()).filter(isDue), async (item) => {
    const { branch_id: branchId, terminal_id: terminalId } = item
    const user_id = item.user_id || lastStaffId(branchId)
    if (!user_id) throw new Error('Staff PIN required before syncing cash-up')
    const { reconciliationId } = await askForBranch(
      'sync_cash_reconciliation',
      branchId,
      getTerminalAuth({ madeAt: { terminalId, branchId } }),
      {
        terminalId,
        item: { ...item, user_id, reconciliation: { ...item.reconciliation, reconciled_by: user_id } },
      },
      { fallback: 'Cash-up sync failed', timeoutMs: REQUEST_LIMIT_MS },
    )
    await renameCopy(item.id, reconciliationId).catch(() => {})
  })
}

/** Under its own id the next pull finds the copy, and the day end doesn't list the drawer twice. */
async function renameCopy(clientId: string, id: string): Promise<void> {
  const copy = await offlineStorage.get<CachedReconciliation>(STORES.CASH_RECON_CACHE, clientId)
  if (!copy) return
  await offlineStorage.update<CachedReconciliation>(
    STORES.CASH_RECON_CACHE,
    [clientId, id],
    (current, key) => (key === clientId ? null : (current ?? { ...copy, id, pending: false })),
  )
}
