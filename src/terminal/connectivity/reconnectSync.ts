import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { withUploadLock } from '@/device/queue/uploadLock'
import { counted } from '@/shared/counted'
import { notify } from '@/ui/layers/toast'
import { type DrainReport, type DrainStage, drainAll } from '../queue/drainAll'
import { resendLostSales } from '../queue/sentSales'

/** What each kind is called to the cashier, in the order in which it is told. */
const NAMES: Partial<Record<DrainStage, string>> = {
  sales: 'sale',
  closures: 'day-end closure',
  shiftClosures: 'shift closure',
  cashUps: 'cash-up',
  payouts: 'drawer pay-out',
  sessions: 'opening shift',
  heldOrders: 'held order',
}

/** "1 sale + 2 drawer pay-outs"; empty when nothing was uploaded. */
export function describeUploads(report: DrainReport): string {
  return Object.entries(NAMES)
    .map(([stage, name]) => [report[stage as DrainStage].synced, name] as const)
    .filter(([count]) => count > 0)
    .map(([count, name]) => counted(count, name))
    .join(' + ')
}

/** No word of these is said when they arrive. When they don't, somebody has to look. */
const UNTOLD: DrainStage[] = ['members', 'accountCharges', 'loyalty']

/** Of all kinds. What the backend has not accepted is tried again, or waits for a person. */
export function countOperations(report: DrainReport): { arrived: number; refused: number } {
  const stages = [...(Object.keys(NAMES) as DrainStage[]), ...UNTOLD].map((stage) => report[stage])
  return {
    arrived: stages.reduce((sum, { synced }) => sum + synced, 0),
    refused: stages.reduce((sum, { failed }) => sum + failed, report.sales.needsReview),
  }
}

/** Sends what waits once the line is back, and fetches what happened elsewhere meanwhile. */
export async function syncAfterReconnect(branchId: string | null | undefined): Promise<void> {
  logTerminalActivity('sync', 'Sync started — pushing queued offline data')
  try {
    const report = await drainAll()
    if (!report.online) throw new Error('The backend could not be reached')
    // A database that is restored is away for a while first.
    await withUploadLock(() => resendLostSales({ branchId })).catch((error) => {
      console.warn('[offlineQueue] not asked for lost sales', error)
    })
    await pullSalesDelta(branchId)
    if (report.problems.length > 0) throw new Error(report.problems[0]!.message)
    const uploads = describeUploads(report)
    const result = uploads ? `${uploads} uploaded` : 'up to date'
    const { refused } = countOperations(report)
    logTerminalActivity('sync', `Sync complete — ${result}`, report, refused > 0 ? 'warn' : 'success')
    if (refused > 0) {
      const { failed, needsReview } = report.sales
      notify.warning(
        `Some ${refused === failed + needsReview ? 'sales' : 'transactions'} are still waiting`,
        {
          description: [uploads && `${uploads} uploaded`, `${refused} not accepted yet`]
            .filter(Boolean)
            .join(', '),
        },
      )
    } else notify.success('Sync complete', { description: uploads ? `${uploads} uploaded` : 'Up to date' })
  } catch (error) {
    console.error('Sync failed:', error)
    logTerminalActivity('sync', 'Sync FAILED', error, 'error')
    notify.error('Sync failed', { description: 'Some transactions could not be uploaded' })
  }
}
