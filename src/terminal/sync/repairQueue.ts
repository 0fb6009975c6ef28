/*
 * Carries out the repairs and discards that staff ask for and reports the outcome in a toast. The
 * queue modules do the work; these functions fix its order, log it and choose the words. Repairing
 * everything means to requeue, send, clear what the server has and then count what is left. A
 * single item is repaired by its id, and where that only requeues it, the sales queue is sent as
 * well.
 */
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { allowQueuedClosure } from '@/dayend/offlineCashUp'
import type { Approver } from '@/device/staff/managerOverride'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { discardPendingItem } from '../queue/discardPendingItem'
import { drainAll } from '../queue/drainAll'
import { syncOfflineSales } from '../queue/offlineQueue'
import {
  listPendingItems,
  type PendingItemView,
  reconcileGhostQueueItems,
  repairSinglePendingItem,
  requeuePendingItems,
} from '../queue/queueRepair'
import { explainItem } from './plainWords'

/**
 * Begins in lower case because it is meant to follow "Repair all failed: ".
 */
const NO_LINE = 'there is no connection. Everything is safe on this terminal and is sent once it is back'

/** Sends everything that waits, whatever was wrong with it, and forgets what the server has already. */
export async function repairAll(): Promise<void> {
  try {
    // Must come before the sending, which would otherwise pass over items that had been put aside.
    await requeuePendingItems()
    const report = await drainAll()
    // Stops before the comparison with the server, which needs a line, and lands in the catch
    // below as a toast.
    if (!report.online) throw new Error(NO_LINE)
    // Only for what was refused: the upload itself recognises everything else that the server has.
    const { cleared, errors, inspected } = await reconcileGhostQueueItems()
    // Counted after the clearing, so rows that the server turned out to have are not reported as
    // waiting.
    const stillPending = (await listPendingItems()).length
    // What remains in `stages` must be results with a `synced` count, because they are added up
    // below. Three sales and one item of another stage give 4 uploaded.
    const { online, problems, ...stages } = report
    const pushed = Object.values(stages).reduce((sum, { synced }) => sum + synced, 0)
    const data = { inspected, errors, cleared, pushed, repaired: stillPending, upload: report.sales }
    logTerminalActivity('sync', 'Ghost queue repair all', data, errors > 0 ? 'warn' : 'success')
    const text = `Repair all done — ${cleared} cleared, ${pushed} uploaded, ${stillPending} re-queued`
    if (stillPending === 0) notify.success(text)
    else notify.warning(text, { description: 'What is left says in the list why it waits.' })
  } catch (error) {
    notify.error(`Repair all failed: ${failureText(error, 'unknown')}`)
  }
}

/** With a manager who allows the day end that waits for one. */
export async function repairItem({ id }: PendingItemView, manager?: Approver): Promise<void> {
  // The approval has to be on the queued closure before the repair, which looks it up by id and
  // isn't given the manager.
  if (manager) await allowQueuedClosure(id, manager)
  const outcome = await repairSinglePendingItem(id)
  if (outcome === 'cleared') notify.success('Row cleared — server already has it')
  else if (outcome === 'pushed') notify.success('Pushed to server via secure proxy')
  else if (outcome === 'not_found') notify.warning('Row no longer in queue')
  else if (outcome === 'error') notify.error('Repair failed')
  else await sendRequeued(id)
}

async function sendRequeued(id: string): Promise<void> {
  // Sends the whole sales queue, so the number in the toast may include sales other than the one
  // that was pressed.
  const { synced } = await syncOfflineSales()
  const text = `Re-queued and uploaded ${synced} sale(s)`
  // Looks in a fresh list, since the count of sent sales doesn't tell whether this item was among
  // them.
  const left = (await listPendingItems()).find((item) => item.id === id)
  if (!left) notify.success(text)
  else {
    const { why, what } = explainItem(left, navigator.onLine)
    notify.warning(text, { description: `${left.summary} still waits. ${why} ${what}` })
  }
}

/** A sale needs the word of somebody who may void it. */
export async function discardItem({ id, summary, kind }: PendingItemView, manager?: Approver): Promise<void> {
  // False means that nothing was given up, for instance a sale without a manager. It returns
  // before the log entry, which must only record discards that took place.
  if (!(await discardPendingItem(id, manager))) {
    notify.error('Discard failed', { description: 'It still waits on this terminal.' })
    return
  }
  logTerminalActivity('sync', 'Pending queue item discarded by operator', { id, summary }, 'warn')
  // A voided sale still has to reach the server, so it is sent at once. The other kinds are done
  // when they leave the queue.
  if (kind === 'sale') {
    notify.success('Sale voided', { description: 'Its cash stays in what the drawer must hold.' })
    // While the manager's word is good.
    await syncOfflineSales()
  } else notify.success('Discarded from local queue')
}
