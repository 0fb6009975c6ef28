import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { SyncCounts } from '@/device/queue/queueRecords'
import {
  clearSyncedPendingItem,
  MAX_SYNC_ATTEMPTS,
  type QueuedPayout,
  type QueuedReconciliation,
} from '@/device/queue/queueRecords'
import { isNoConnection, isPassing } from '@/device/queue/uploadErrors'

/**
 * Sends operations of one kind in the order in which they were queued. What fails stays, is marked for a person to look
 * at after some attempts, and is tried again all the same.
 */
export async function sendQueued<Item extends QueuedPayout | QueuedReconciliation>(
  items: readonly Item[],
  send: (item: Item) => Promise<void>,
): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  for (const item of items.filter(({ synced }) => !synced)) {
    try {
      await send(item)
      await clearSyncedPendingItem(item)
      counts.synced++
    } catch (error) {
      counts.failed++
      await noteFailure(item, error)
      // Without a line each of the others would wait for its time limit.
      if (isNoConnection(error)) break
    }
  }
  return counts
}

async function noteFailure(item: QueuedPayout | QueuedReconciliation, error: unknown): Promise<void> {
  const last_error = (error as Error | null)?.message || 'Sync failed'
  console.warn('[offlineQueue] not uploaded', item.id, last_error)
  // A line that breaks is no fault of the operation, and isn't counted against it.
  const attempts = item.attempts + (isPassing(error) ? 0 : 1)
  const status = attempts >= MAX_SYNC_ATTEMPTS ? 'needs_review' : 'failed'
  await offlineStorage
    .update<typeof item>(
      STORES.PENDING_SALES,
      [item.id],
      (current) => current && { ...current, attempts, last_error, status },
    )
    .catch(() => {})
}
