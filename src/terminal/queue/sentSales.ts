import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { QueuedSale, SyncCounts } from '@/device/queue/queueRecords'
import { REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import { counted } from '@/shared/counted'
import { timeDocumentNumber } from '@/shared/ids'
import { notify } from '@/ui/layers/toast'
import { uploadQueuedSales } from './uploadSales'

/** A database is restored from last night's backup, or from one of the nights before. A busy till's week takes 10 MB. */
const KEPT_MS = 7 * 24 * 60 * 60_000

/** The last ones go first: while these are there, nothing was lost. */
const NEWEST = 20
const IDS_A_REQUEST = 1000

const askForLost = async (branchId: string, clientSaleIds: string[]) => {
  const terminalAuth = getTerminalAuth({ branchId })
  const options = { timeoutMs: REQUEST_LIMIT_MS }
  return (await askForBranch('find_lost_sales', branchId, terminalAuth, { clientSaleIds }, options))
    .clientSaleIds
}

/**
 * Sends again what this till had sent and the backend no longer has, because its database was restored from a backup, and
 * tells the cashier and support how many they were. Runs under the lock of all uploads.
 */
export async function resendLostSales({
  branchId,
}: {
  branchId: string | null | undefined
}): Promise<SyncCounts> {
  const nothing = { synced: 0, failed: 0 }
  if (!branchId) return nothing
  const oldest = new Date(Date.now() - KEPT_MS).toISOString()
  const old = await offlineStorage.getKeysUpTo(STORES.SENT_SALES, 'sent_at', oldest)
  await offlineStorage.deleteEach(STORES.SENT_SALES, old)
  const sent = (await offlineStorage.getKeysUpTo(STORES.SENT_SALES, 'sent_at')) as string[]
  if (sent.length === 0 || (await askForLost(branchId, sent.slice(-NEWEST))).length === 0) return nothing

  const lost: string[] = []
  for (let at = 0; at < sent.length; at += IDS_A_REQUEST) {
    lost.push(...(await askForLost(branchId, sent.slice(at, at + IDS_A_REQUEST))))
  }
  await offlineStorage.bulkSet(
    STORES.PENDING_SALES,
    (await offlineStorage.getEach<QueuedSale>(STORES.SENT_SALES, lost)).map(asWaiting),
  )
  const { synced, failed, needsReview } = await uploadQueuedSales()
  await tell(branchId, lost.length)
  return { synced, failed: failed + needsReview }
}

/** The guests have long eaten. */
const asWaiting = (sale: QueuedSale): QueuedSale => ({
  ...sale,
  status: 'queued',
  attempts: 0,
  last_error: null,
  order_items: sale.order_items.map((item) => ({ ...item, status: 'completed' })),
})

async function tell(branchId: string, count: number): Promise<void> {
  const title = `${counted(count, 'sale')} sent again`
  const reason = 'The server had lost them, as it does when its data is restored from a backup.'
  notify.warning(title, { description: reason, duration: Number.POSITIVE_INFINITY, closeButton: true })
  logTerminalActivity('sync', `${title}: the server had lost them`, undefined, 'warn')
  const { terminal_code: code, terminal_id: terminalId } = readTerminalSession() ?? {}
  await askForBranch('raise_alert_ticket', branchId, getTerminalAuth({ branchId }), {
    terminalId,
    ticketNumber: timeDocumentNumber('AUTO-TRM'),
    subject: `Sales sent again by ${code ?? 'a till'}`,
    description: `${title} by terminal "${code ?? 'unknown'}". ${reason}`,
    priority: 'high',
  }).catch((error) => console.warn('[offlineQueue] support not told of lost sales', error))
}
