import { probeConnectivity } from '@/core/connectivity/connectivity'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { syncQueuedClosures } from '@/dayend/offlineCashUp'
import { syncQueuedShiftClosures } from '@/dayend/syncShiftClosures'
import { getPendingHDCSyncCount, syncPendingHDCSessions } from '@/device/captureAudit'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import { HELD_ORDER_RECALL, isWaiting } from '@/device/queue/queueRecords'
import { withUploadLock } from '@/device/queue/uploadLock'
import { isKiosk, readTerminalSession } from '@/device/terminalSession'
import { readWaitingChoices } from '@/printing/printerChoice'
import { printQueue } from '@/printing/queue/printQueue'
import { readWaitingJobs } from '@/printing/queue/waitingJobs'
import {
  pendingAccountCharges,
  restoreAccountCharges,
  syncPendingAccountCharges,
} from '@/sale/offlineAccountCharges'
import { syncQueuedReconciliations } from '../cashup/offlineCashReconciliation'
import { syncQueuedDrawerPayouts } from '../cashup/offlineDrawerPayouts'
import { markSyncSuccess } from '../connectivity/syncStaleness'
import { chargeWaitingAccount } from '../proxy/tillRequests'
import { syncWaitingAudits, waitingAudits } from '../session/posAudit'
import { syncPendingSessions } from '../sessions/syncSessions'
import { readWholeQueue } from './emergencySales'
import { settleRecalls } from './heldOrderRecalls'
import { syncLocalHeldOrders } from './heldOrders'
import { syncNewMembers } from './newMembers'
import { refreshBalancesFromServer, syncQueuedLoyalty } from './offlineLoyalty'
import { uploadQueuedSales } from './uploadSales'

const PROBE = { timeoutMs: 5_000, recentSuccessMs: 180_000 }

const NOTHING: SyncCounts = { synced: 0, failed: 0 }

/**
 * Everything that a terminal uploads, in the order in which one refers to the other: sales name the session they
 * were made in and the member they were made for, and a day end closes over all of them. Whoever adds a kind of operation adds its uploader here.
 */
const STAGES = {
  // Guests wait for these.
  prints: () => printQueue.sendWaiting(),
  sessions: syncPendingSessions,
  members: syncNewMembers,
  sales: uploadQueuedSales,
  cashUps: syncQueuedReconciliations,
  payouts: syncQueuedDrawerPayouts,
  shiftClosures: syncQueuedShiftClosures,
  closures: syncQueuedClosures,
  accountCharges: async () => {
    const { sent, failed } = await syncPendingAccountCharges(chargeWaitingAccount)
    return { synced: sent, failed }
  },
  loyalty: async () => {
    const { sent, failed } = await syncQueuedLoyalty()
    return { synced: sent, failed }
  },
  // What comes back of them is uploaded with the others.
  recalls: settleRecalls,
  heldOrders: syncLocalHeldOrders,
  captures: syncPendingHDCSessions,
  audits: syncWaitingAudits,
} satisfies Record<string, () => Promise<SyncCounts>>

type Stages = typeof STAGES
export type DrainStage = keyof Stages

export type DrainReport = { [Stage in DrainStage]: Awaited<ReturnType<Stages[Stage]>> } & {
  /** False when there was no line, and nothing was tried. */
  online: boolean
  /** Stages that broke off as a whole. What they should have sent waits on. */
  problems: { stage: DrainStage; message: string }[]
}

/** What waits in stores of its own, and stands in no list of waiting operations. */
const OWN_STORES = [
  STORES.TERMINAL_SHIFT_CLOSURES,
  STORES.LOYALTY_PENDING_QUEUE,
  STORES.VOUCHER_REDEMPTION_CACHE,
]

/** Orders that were taken back, or were to be: the backend may offer them to others still, or to nobody. */
const ORDER_KINDS: (string | undefined)[] = ['held_order', HELD_ORDER_RECALL]

/** Whether there is anything to tell the backend. */
export async function isAnythingWaiting(): Promise<boolean> {
  const queue = await readWholeQueue()
  if (queue.some((record) => isWaiting(record) || ORDER_KINDS.includes(record.kind))) return true
  await restoreAccountCharges()
  const notes = [...(await waitingAudits()), ...(await readWaitingJobs()), ...(await readWaitingChoices())]
  if (pendingAccountCharges().length + getPendingHDCSyncCount() + notes.length > 0) return true
  const others = await Promise.all(
    OWN_STORES.map((store) => offlineStorage.getAll<{ status?: string }>(store)),
  )
  return others.flat().some(({ status }) => status !== 'synced' && status !== 'sent')
}

let running: Promise<DrainReport> | undefined

/**
 * Sends everything that waits on this device. All roads lead here: the reconnect, the start of the application, the
 * command of the back office and the button of the sync centre. Who calls while it runs gets the same run.
 */
export function drainAll(): Promise<DrainReport> {
  running ??= withUploadLock(drain).finally(() => {
    running = undefined
  })
  return running
}

async function drain(): Promise<DrainReport> {
  const report: DrainReport = {
    online: await probeConnectivity(PROBE),
    prints: NOTHING,
    sessions: NOTHING,
    members: NOTHING,
    sales: { ...NOTHING, needsReview: 0 },
    cashUps: NOTHING,
    payouts: NOTHING,
    shiftClosures: NOTHING,
    closures: NOTHING,
    accountCharges: NOTHING,
    loyalty: NOTHING,
    recalls: NOTHING,
    heldOrders: NOTHING,
    captures: NOTHING,
    audits: NOTHING,
    problems: [],
  }
  if (!report.online) return report
  for (const stage of Object.keys(STAGES) as DrainStage[]) {
    try {
      Object.assign(report, { [stage]: await STAGES[stage]() })
    } catch (error) {
      console.warn(`[offlineQueue] ${stage} not uploaded`, error)
      report.problems.push({ stage, message: (error as Error).message })
    }
  }
  // A terminal whose sales are all refused must say so in the end, or nobody looks for them.
  const { synced, failed, needsReview } = report.sales
  if (synced > 0 || failed + needsReview === 0) markSyncSuccess()
  const tenantId = readTerminalSession()?.customer_id
  const isNews = synced + report.loyalty.synced + report.accountCharges.synced > 0
  // Nobody waits for it, and the other windows may upload meanwhile.
  if (isNews && tenantId && !isKiosk()) void refreshBalancesFromServer(tenantId)
  notePending(await isAnythingWaiting().catch(() => true))
  return report
}
