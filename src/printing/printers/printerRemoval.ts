import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { deleteRow } from '@/core/writes'
import { type BranchPrinter, isKitchenPrinter } from '../branchPrinters'
import { takesSlips } from '../kitchen/slipPrinter'
import { printQueue } from '../queue/printQueue'

/** The slips that still have to come out of a printer, in the order of their orders. */
export async function readWaitingSlips({ id }: Pick<BranchPrinter, 'id'>) {
  const jobs = await readAllPages((from, to) =>
    backendClient
      .from('print_jobs')
      .select('id, job_type, order_number')
      .eq('printer_id', id)
      .in('status', ['queued', 'retrying'])
      .order('created_at')
      .order('id')
      .range(from, to),
  )
  return jobs.filter(({ job_type }) => job_type !== 'test')
}

export type WaitingSlip = Awaited<ReturnType<typeof readWaitingSlips>>[number]

/** What its slips may be moved to, those of its own kind first. */
export function printersInPlaceOf(gone: BranchPrinter, printers: readonly BranchPrinter[]): BranchPrinter[] {
  const isAlike = (printer: BranchPrinter) => isKitchenPrinter(printer) === isKitchenPrinter(gone)
  const others = printers.filter((printer) => printer.id !== gone.id && takesSlips(printer))
  return others.sort((one, other) => Number(isAlike(other)) - Number(isAlike(one)))
}

interface Removal {
  printer: BranchPrinter
  /** Prints what waits. Without one it turns up among the failed jobs. */
  moveTo: string | null
}

export async function removePrinter({ printer, moveTo }: Removal): Promise<void> {
  const slips = moveTo ? await readWaitingSlips(printer) : []
  if (slips.length > 0) {
    await printQueue.retry(
      printer.branch_id,
      slips.map(({ id }) => id),
      moveTo,
    )
    if ((await readWaitingSlips(printer)).length > 0) {
      throw new Error('It is printing right now. Try again when it has finished.')
    }
  }
  await deleteRow('branch_printers', printer.id)
}
