import { storedJson } from '@/shared/stored'

/*
 * Jobs of this device that are on paper while the backend hasn't heard of it. Kept over a reload: another till would
 * print them again.
 */

const KEY = 'tillora.printQueue.printed'

type PrintedJobs = Record<string, string[]>

const read = () => storedJson<PrintedJobs>(KEY, {})

function change(branchId: string, change: (jobIds: string[]) => string[]): void {
  const jobs = read()
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...jobs, [branchId]: change(jobs[branchId] ?? []) }))
  } catch (error) {
    console.warn('[printQueue] what was printed could not be noted', error)
  }
}

export const printedJobs = (branchId: string): string[] => read()[branchId] ?? []

export const notePrinted = (branchId: string, jobId: string) =>
  change(branchId, (jobIds) => [...jobIds, jobId])

export const forgetPrinted = (branchId: string, told: readonly string[]) =>
  change(branchId, (jobIds) => jobIds.filter((id) => !told.includes(id)))
