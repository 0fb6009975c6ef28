/*
 * Carries out what people choose for slips that didn't print: try again, print elsewhere or
 * cancel. Retries and moves all end in one shared helper and differ there only in the target
 * printer and the wording, while cancelling makes its own call with the approving manager. Both
 * ways report by toast, turn an error into false instead of throwing, and refresh the branch's
 * failures whatever happened. Moving everything, or moving to a printer of this computer, needs a
 * printer first and stops with a toast if there is none.
 */
import type { Approver } from '@/device/staff/managerOverride'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { type BranchPrinter, isKitchenPrinter, isSlipPrinter } from '../branchPrinters'
import { type SlipPrinter, takesSlips } from '../kitchen/slipPrinter'
import { choosePrinter } from '../printerChoice'
import { installedPrinter } from '../setup/printerForm'
import { printFailuresOf } from './printFailures'
import { cancelPrintJobs, type ListedPrintJob, nameOfJob } from './printJobs'
import { printQueue } from './printQueue'

/*
 * What people do about slips that didn't print. Each says how it went, and gives whether anything came of it.
 */

/** Where all of them may print: not where they have just failed, and orders in the kitchen if they can. */
export function printerInstead<Printer extends SlipPrinter & Pick<BranchPrinter, 'id'>>(
  printers: readonly Printer[],
  jobs: readonly Pick<ListedPrintJob, 'printer_id' | 'job_type'>[],
): Printer | undefined {
  // One set for all jobs: if they failed on A and B, both are out for every job, and only a
  // printer such as C is left.
  const failing = new Set(jobs.map(({ printer_id }) => printer_id))
  const others = printers.filter((printer) => takesSlips(printer) && !failing.has(printer.id))
  // One kitchen order among the jobs is enough to look for a kitchen printer first.
  const fits = jobs.some(({ job_type }) => job_type === 'kitchen_order') ? isKitchenPrinter : isSlipPrinter
  // Without a fitting printer the first other one that takes slips has to do. Undefined if none is
  // left.
  return others.find(fits) ?? others[0]
}

const idsOf = (jobs: readonly ListedPrintJob[]) => jobs.map(({ id }) => id)

/**
 * The wording of one retry. `done` gets the number that was requeued, `failed` stands in when an
 * error has no text of its own.
 */
interface Retry {
  jobs: readonly ListedPrintJob[]
  /** Else where they should have printed. */
  printerId?: string
  done: (retried: number) => string
  failed: string
}

/**
 * True as soon as one job was requeued, even if others were refused.
 */
async function retry(branchId: string, { jobs, printerId, done, failed }: Retry): Promise<boolean> {
  try {
    const { retried, refused } = await printQueue.retry(branchId, idsOf(jobs), printerId)
    const [first] = refused
    // With 3 requeued and none refused this is a success, with 2 and 1 a warning, with 0 and 1 an
    // error. Only the first refusal's problem is shown.
    if (!first) notify.success(done(retried))
    else if (retried > 0) {
      notify.warning(`${retried} requeued, ${refused.length} still failing: ${first.problem}`)
    } else notify.error(`Retry failed: ${first.problem}`)
    return retried > 0
  } catch (error) {
    notify.error(failureText(error, failed))
    return false
  } finally {
    // Runs after success and failure alike, and callers get their answer only once the refresh is
    // over.
    await printFailuresOf(branchId).refresh()
  }
}

export const retryOne = (branchId: string, job: ListedPrintJob) =>
  retry(branchId, { jobs: [job], done: () => 'Print job requeued', failed: 'Failed to retry print job' })

/** In one request: they come out in the order of the orders. */
export function retryAll(branchId: string, jobs: readonly ListedPrintJob[]): Promise<boolean> {
  notify.info(`Retrying ${counted(jobs.length, 'print job')}…`)
  return retry(branchId, {
    jobs,
    done: (retried) => `${counted(retried, 'print job')} requeued`,
    failed: 'Failed to retry print jobs',
  })
}

/**
 * The chosen printer goes to the queue as it is, without the tests that printerInstead makes.
 */
export const moveOne = (branchId: string, job: ListedPrintJob, printerId: string) =>
  retry(branchId, {
    jobs: [job],
    printerId,
    done: () => 'Print job re-routed to another printer',
    failed: 'Failed to re-route print job',
  })

export async function moveAll(
  branchId: string,
  jobs: readonly ListedPrintJob[],
  printers: readonly BranchPrinter[],
): Promise<boolean> {
  // Chosen once for the whole batch, so that all jobs go to the same printer.
  const printer = printerInstead(printers, jobs)
  if (!printer) {
    notify.error('No active printers available for re-routing')
    return false
  }
  return retry(branchId, {
    jobs,
    printerId: printer.id,
    done: (retried) => `${counted(retried, 'job')} re-routed to ${printer.name}`,
    failed: 'Failed to re-route jobs',
  })
}

/** Makes a printer of this computer the terminal's own for such slips, and prints the job there. */
export async function moveToOwnPrinter(
  branchId: string,
  job: ListedPrintJob,
  name: string,
): Promise<boolean> {
  const failed = 'Failed to create printer route'
  const isOrder = job.job_type === 'kitchen_order'
  try {
    const { printer, problem } = await choosePrinter(
      isOrder ? 'kitchen' : 'thermal_slip',
      installedPrinter(name),
    )
    // The queue can name no printer that the backend doesn't know.
    if (problem) throw problem
    // Worded for a single job, so the number that retry passes is ignored.
    const done = () => `${isOrder ? 'Kitchen slip' : nameOfJob(job)} re-routed to the selected QZ printer`
    // The await keeps a rejection within this try. A bare return would pass it to the caller.
    return await retry(branchId, { jobs: [job], printerId: printer.id, done, failed })
  } catch (error) {
    notify.error(failureText(error, failed))
    return false
  }
}

/**
 * True means that the call went through. The number in the toast is what cancelPrintJobs gave
 * back, not the length of jobIds.
 */
export async function cancelJobs(branchId: string, jobIds: string[], manager: Approver): Promise<boolean> {
  try {
    const cancelled = await cancelPrintJobs(branchId, jobIds, manager)
    notify.success(`${counted(cancelled, 'print job')} cancelled`)
    return true
  } catch (error) {
    notify.error(failureText(error, 'Failed to cancel print job'))
    return false
  } finally {
    await printFailuresOf(branchId).refresh()
  }
}
