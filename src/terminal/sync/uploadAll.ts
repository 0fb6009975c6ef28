import { syncCachedDayEndClosureRescue } from '@/dayend/offlineCashUp'
import { reconcileLocalShiftClosuresWithCloud } from '@/dayend/syncShiftClosures'
import { withUploadLock } from '@/device/queue/uploadLock'
import { drainAll } from '../queue/drainAll'
import { resendLostSales } from '../queue/sentSales'

/** Day ends and Z-reads that the backend lost are sent again from the device's own copies of so many days. */
const RESCUE_DAYS = 21

/** Numbers of operations that arrived, and of those that didn't. */
export interface UploadSummary {
  /** Sales. */
  synced: number
  /** Operations of any kind that will be tried again. */
  failed: number
  /** Sales that a person has to look at. */
  needsReview: number
  closures: number
  sessions: number
  zreads: number
  held: number
  payouts: number
  recons: number
  hdc: number
}

export interface Uploads {
  summary: UploadSummary
  /** Why whole kinds of operations could not be sent. They wait on. */
  problems: string[]
}

/** Sends everything that waits, and what the backend may have lost. Throws when there is no line. */
export async function uploadAll(branchId: string): Promise<Uploads> {
  const report = await drainAll()
  if (!report.online) throw new Error('The server could not be reached')
  const problems = report.problems.map(({ message }) => message)
  const rescue = { branchId, lookbackDays: RESCUE_DAYS }
  const attempt = (work: typeof syncCachedDayEndClosureRescue) =>
    withUploadLock(() => work(rescue)).catch((error: Error) => {
      problems.push(error.message)
      return { synced: 0, failed: 0 }
    })
  // A day end adds up what is there.
  const lostSales = await attempt(resendLostSales)
  const dayEnds = await attempt(syncCachedDayEndClosureRescue)
  const zReads = await attempt(reconcileLocalShiftClosuresWithCloud)

  const { sessions, members, sales, cashUps, payouts, shiftClosures, closures, heldOrders, captures } = report
  const others = [sessions, members, cashUps, payouts, shiftClosures, closures, heldOrders, captures]
  const all = [sales, lostSales, ...others, report.accountCharges, report.loyalty, dayEnds, zReads]
  return {
    problems,
    summary: {
      synced: sales.synced + lostSales.synced,
      failed: all.reduce((sum, { failed }) => sum + failed, 0),
      needsReview: sales.needsReview,
      closures: closures.synced + dayEnds.synced,
      sessions: sessions.synced,
      zreads: shiftClosures.synced + zReads.synced,
      held: heldOrders.synced,
      payouts: payouts.synced,
      recons: cashUps.synced,
      hdc: captures.synced,
    },
  }
}
