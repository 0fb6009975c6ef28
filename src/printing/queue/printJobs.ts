import { backendClient } from '@/core/backendClient'
import type { Approver } from '@/device/staff/managerOverride'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askForBranch } from '@/device/terminalProxy'

/*
 * The branch's print jobs as people see them, at a till and in the back office. They begin again by `printQueue.retry`.
 */

export type ListedPrintJob = ActionReply<'list_print_jobs'>['jobs'][number]

const NAMES: Record<string, string> = { kitchen_order: 'Kitchen Order', receipt: 'Receipt', report: 'Report' }

export const nameOfJob = ({ job_type }: Pick<ListedPrintJob, 'job_type'>): string =>
  (job_type && NAMES[job_type]) || 'Print Job'

interface Wanted {
  /** Those that failed, and those that nobody prints although they are due. */
  troubled?: boolean
  jobIds?: string[]
}

/** The newest first, without what they print. */
export async function readPrintJobs(branchId: string, wanted: Wanted = {}): Promise<ListedPrintJob[]> {
  const { jobs } = await askForBranch('list_print_jobs', branchId, getTerminalAuth({ branchId }), wanted)
  return jobs
}

/**
 * The latest jobs, and with them all that somebody has to look after, however many have printed since. Whoever tests a
 * printer has been told how it ended.
 */
export async function readJobsForPeople(branchId: string): Promise<ListedPrintJob[]> {
  const [latest, troubled] = await Promise.all([
    readPrintJobs(branchId),
    readPrintJobs(branchId, { troubled: true }),
  ])
  const jobs = [...troubled, ...latest].filter(({ job_type }) => job_type !== 'test')
  return [...new Map(jobs.map((job) => [job.id, job])).values()]
}

/** Gives up what failed or nobody prints, by the word of a manager. Says how many it were. */
export async function cancelPrintJobs(
  branchId: string,
  jobIds: string[],
  { userId, approvalId }: Approver,
): Promise<number> {
  if (!userId || !approvalId) throw new Error('Please enter the manager PIN again.')
  const approval = { managerId: userId, approvalId }
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  const { cancelled } = await askForBranch('cancel_print_jobs', branchId, terminalAuth, { jobIds, approval })
  return cancelled
}

/** Forgets the branch's printed and cancelled jobs. For the back office. */
export async function clearPrintJobs(branchId: string): Promise<void> {
  await backendClient
    .from('print_jobs')
    .delete()
    .eq('branch_id', branchId)
    .in('status', ['printed', 'cancelled'])
    .select('id')
    .throwOnError()
}
