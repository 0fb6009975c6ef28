import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { notePending } from '@/device/queue/pendingHint'
import type { ActionFields } from '@/device/terminalProxy'

/*
 * Jobs that no printer took while the backend could not be asked. They wait in the device's database, for they exist
 * nowhere else.
 */

export type PrintJob = Omit<ActionFields<'queue_print_job'>['job'], 'waitedMs'> & {
  branchId: string
  orderedAt: string
}

const KIND = 'print_job'

export async function keepWaitingJob(job: PrintJob): Promise<void> {
  await offlineStorage.set(STORES.TILL_NOTES, { ...job, kind: KIND })
  notePending()
}

export const forgetWaitingJob = (id: string): Promise<void> => offlineStorage.delete(STORES.TILL_NOTES, id)

/** The kitchen may hear of these orders on another way before they print. */
export async function markAsCopies(ids: readonly string[]): Promise<void> {
  await offlineStorage.update<PrintJob>(STORES.TILL_NOTES, ids, (job) => job && { ...job, mayBeCopy: true })
}

/** The oldest first, as the kitchen should get them. */
export async function readWaitingJobs(): Promise<PrintJob[]> {
  const jobs = await offlineStorage.getByIndex<PrintJob>(STORES.TILL_NOTES, 'kind', KIND)
  return jobs.sort((one, other) => one.orderedAt.localeCompare(other.orderedAt))
}
