import { ServerFunctionError } from '@/core/serverFunctions'
import { backendNow } from '@/device/backendClock'
import type { SyncCounts } from '@/device/queue/queueRecords'
import { isPassing } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionFields, type ActionReply, askForBranch } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import { newId } from '@/shared/ids'
import { withTimeout } from '@/shared/withTimeout'
import {
  type BranchPrinter,
  loadCachedBranchPrinterById,
  loadCachedBranchPrinters,
  loadCachedKitchenPrinters,
} from '../branchPrinters'
import { findInstalledPrinters } from '../installedPrinters'
import { endPrintIssues, reportPrintIssue } from '../kitchen/reportPrintIssue'
import { mayHavePrinted, messageOf, POSSIBLE_COPY, systemNameOf } from '../kitchen/slipPrinter'
import { refreshBranchPrinters } from '../kitchen/terminalProxyPrinters'
import { sendPrinterChoices } from '../printerChoice'
import { reachablePrinters, reachesPrinter } from '../reachesPrinter'
import { forgetPrinted, notePrinted, printedJobs } from './printedJobs'
import { printOnPrinter, QueuedPrintError } from './printOnPrinter'
import { forgetWaitingJob, keepWaitingJob, type PrintJob, readWaitingJobs } from './waitingJobs'

export interface PrintJobDescriptor {
  /** For whoever wants to know when it has left the device. */
  id?: string
  branchId: string
  printerId: string
  /** Kitchen and bar slips, the till's own reports, or what somebody sends to see whether the printer works. */
  jobType: 'kitchen_order' | 'report' | 'test'
  /** Printer commands, one character for each byte. */
  payload: string
  /** For the people who wait, should it not print. */
  orderNumber?: string | null
  /** Slips that come too late are reported instead of printed. Now, unless it says otherwise. */
  orderedAt?: string
  /** The kitchen may have it already. */
  mayBeCopy?: boolean
}

/** JSON in the database has no place for NUL. */
const encodePayload = (payload: string) => payload.replaceAll('\0', '\x1f\x1f')
const decodePayload = (payload: string) => payload.replaceAll('\x1f\x1f', '\0')

/** Slips wait for this answer. Without one they print at once, and the backend hears of it later. */
const QUEUE_LIMIT_MS = 2500
const REQUEST_LIMIT_MS = 10_000
/** After a request that nobody answered. */
const ASK_AGAIN_MS = 5000
/** How soon somebody notices what a till left behind that was switched off. */
const LOOK_AROUND_MS = 60_000
/** Printers that were added, moved or switched off meanwhile. */
const REFRESH_MS = 5 * 60_000
/** For a printer that isn't known here, or is another till's: not with every slip. */
const REFRESH_UNKNOWN_MS = 10_000
/** For one that the device has never heard of: whoever has just set it up waits for its test. */
const REFRESH_NEW_MS = 1000

/**
 * Prints on the branch's printers, and keeps a record of each job that every till of the branch can see. What this
 * device can't reach is left to the tills that can, which are called. The backend hands out the jobs one by one, so none
 * is printed by two tills; it also counts attempts, moves jobs away from a broken printer and reports those that no
 * printer took.
 */
export class PrintQueue {
  private readonly pageId = newId()
  /** Printers that this page is printing on: each gets one job at a time. */
  private readonly busy = new Set<string>()
  /** Busy printers that were given more since the backend was last asked. */
  private readonly more = new Set<string>()
  /** Jobs that print without the backend, which may hand them out all the same once its answer was lost. */
  private readonly unrecorded = new Map<string, Promise<void>>()
  private readonly alarms = new Map<string, ReturnType<typeof setTimeout>>()
  private refreshedAt = 0

  /**
   * Gives the job's id once it was tried, or waits its turn. Throws what is wrong with the printer when the job has to
   * wait on this device: nobody knows when it prints then.
   */
  async enqueue(descriptor: PrintJobDescriptor): Promise<string> {
    const job = newJob(descriptor)
    const { id, branchId, printerId } = job
    if (!(await this.isHere(branchId, printerId))) {
      await this.leaveToOthers(job)
      return id
    }
    const take = this.reserve(printerId)
    const reply = await this.hand(job, take, QUEUE_LIMIT_MS).catch((error) => {
      console.warn('[printQueue] cloud log skipped (offline) — printing locally:', error)
      return null
    })
    if (reply?.problem) {
      if (take) this.release(branchId, printerId, null)
      throw new Error(reply.problem)
    }
    if (reply) {
      await this.goOn(branchId, printerId, take, reply)
      return id
    }
    const printed = printUnrecorded(descriptor)
    this.unrecorded.set(id, printed)
    try {
      await printed
      // The backend may have the job all the same, and would give it to another till.
      notePrinted(branchId, id)
      return id
    } catch (error) {
      await keep({ ...job, mayBeCopy: job.mayBeCopy || mayBeOut(error) })
      throw error
    } finally {
      this.unrecorded.delete(id)
      if (take) this.busy.delete(printerId)
      this.wake(branchId, printerId, ASK_AGAIN_MS)
    }
  }

  /** Throws when the backend doesn't answer. The job waits on this device then, for the other till may have it already. */
  private async leaveToOthers(job: PrintJob): Promise<void> {
    await keep(job)
    try {
      await this.handOver(job, QUEUE_LIMIT_MS)
    } catch (error) {
      setTimeout(() => void this.sendWaiting().catch(() => {}), ASK_AGAIN_MS)
      throw new Error('It hangs on another till, which could not be told', { cause: error })
    }
  }

  /** Takes over what this till could not print by itself. Throws that failure as `enqueue` does. */
  async takeOver(descriptor: PrintJobDescriptor, failure: unknown): Promise<void> {
    const { branchId, printerId, mayBeCopy } = descriptor
    const job = newJob({ ...descriptor, mayBeCopy: mayBeCopy || mayBeOut(failure) })
    await keep(job)
    try {
      await this.handOver(job, QUEUE_LIMIT_MS)
    } catch (error) {
      console.warn('[printQueue] a job waits on this device', error)
      this.wake(branchId, printerId, ASK_AGAIN_MS)
      throw failure
    }
  }

  /** Gives the backend what waits on this device, and prints it where it isn't too late. */
  async sendWaiting(): Promise<SyncCounts> {
    // Slips may wait for a printer that was chosen while the backend was away.
    const counts = await sendPrinterChoices()
    for (const job of await readWaitingJobs()) {
      try {
        await this.handOver(job)
        counts.synced++
      } catch (error) {
        counts.failed++
        if (isForLater(error, job)) break
        // Its printer was removed, or this terminal has moved, and the order is still one that nobody cooks.
        await this.forgetWaiting(job)
        reportPrintIssue([messageOf(error)], job.orderNumber)
      }
    }
    return counts
  }

  private async handOver(job: PrintJob, timeoutMs?: number): Promise<void> {
    const { branchId, printerId } = job
    const leave = !(await this.isHere(branchId, printerId))
    const { problem } = await this.hand(job, false, timeoutMs, leave)
    await this.forgetWaiting(job)
    if (problem) return reportPrintIssue([problem], job.orderNumber)
    if (!leave) this.wake(branchId, printerId, 0)
  }

  private async forgetWaiting({ id }: PrintJob): Promise<void> {
    await forgetWaitingJob(id)
    endPrintIssues([id])
  }

  private hand({ branchId, orderedAt, ...job }: PrintJob, take: boolean, timeoutMs?: number, leave = false) {
    const waitedMs = Math.max(0, backendNow().getTime() - Date.parse(orderedAt))
    const fields = { job: { ...job, waitedMs }, pageId: this.pageId, take, leave }
    return this.ask('queue_print_job', branchId, fields, timeoutMs)
  }

  /**
   * Begins again with jobs that failed or that nobody prints, on another printer where one is named. Whoever reaches the
   * printer prints them, this device or another.
   */
  async retry(branchId: string, jobIds: string[], printerId: string | null = null): Promise<RetryResult> {
    const reply = await this.ask('retry_print_jobs', branchId, { jobIds, printerId })
    for (const id of reply.printerIds) await this.wakeIfHere(branchId, id)
    return { retried: reply.retried, refused: reply.refused }
  }

  /** What others reach, the backend has called them for. */
  private async wakeIfHere(branchId: string, printerId: string): Promise<void> {
    if (await this.isHere(branchId, printerId)) this.wake(branchId, printerId, 0)
  }

  private async isHere(branchId: string, printerId: string): Promise<boolean> {
    if (!readTerminalSession()) return false
    let printer = cachedPrinter(branchId, printerId)
    if (!printer) {
      const refreshed = this.refreshPrinters(branchId, REFRESH_UNKNOWN_MS)
      await withTimeout(refreshed, QUEUE_LIMIT_MS, 'printers of the branch').catch(() => {})
      printer = cachedPrinter(branchId, printerId)
    }
    return printer !== null && reachesPrinter({ ...printer, branch_id: branchId })
  }

  /** Another device has left jobs for a printer to whoever reaches it. */
  async answerCall(branchId: string, printerId: unknown): Promise<void> {
    if (typeof printerId !== 'string') await this.refreshPrinters(branchId, REFRESH_UNKNOWN_MS)
    else if (!(await this.isHere(branchId, printerId))) {
      // It may be new, changed, or this till's own since a moment ago. A call that came too soon would be lost.
      const olderThanMs = cachedPrinter(branchId, printerId) ? REFRESH_UNKNOWN_MS : REFRESH_NEW_MS
      const waitMs = this.refreshedAt + olderThanMs - Date.now()
      await new Promise((resolve) => setTimeout(resolve, waitMs))
      // Unless another call has waited as well.
      await this.refreshPrinters(branchId, olderThanMs / 2)
    }
    await this.lookAround(branchId)
  }

  /** Keeps looking for jobs that other tills left behind. Returns what ends it. */
  watch(branchId: string): () => void {
    const look = () => void this.refreshPrinters(branchId, REFRESH_MS).then(() => this.lookAround(branchId))
    const timer = setInterval(look, LOOK_AROUND_MS)
    window.addEventListener('online', look)
    look()
    return () => {
      clearInterval(timer)
      window.removeEventListener('online', look)
    }
  }

  /** Never throws: what was last known still holds. */
  private async refreshPrinters(branchId: string, olderThanMs: number): Promise<void> {
    if (navigator.onLine === false || Date.now() - this.refreshedAt < olderThanMs) return
    this.refreshedAt = Date.now()
    try {
      await refreshBranchPrinters(branchId)
      // Slips go by this answer.
      if (loadCachedBranchPrinters(branchId).some(systemNameOf)) await findInstalledPrinters()
    } catch (error) {
      this.refreshedAt = 0
      console.warn('[printQueue] printers as they were last known', error)
    }
  }

  /** Prints what is late on any printer that this terminal has a way to. */
  async lookAround(branchId: string): Promise<void> {
    if (navigator.onLine === false) return
    const idle = new Set<string>()
    try {
      for (const { id } of await reachablePrinters(branchId)) {
        if (this.reserve(id)) idle.add(id)
        else this.more.add(id)
      }
      if (idle.size === 0 && printedJobs(branchId).length === 0) return
      for (;;) {
        const reply = await this.next(branchId, [...idle])
        if (!reply.job) return
        const printerId = reply.job.printer.id
        idle.delete(printerId)
        void this.goOn(branchId, printerId, true, reply)
      }
    } catch (error) {
      console.warn('[printQueue] could not look for waiting jobs', error)
    } finally {
      for (const id of idle) this.release(branchId, id, null)
    }
  }

  private reserve(printerId: string): boolean {
    if (this.busy.has(printerId)) return false
    this.busy.add(printerId)
    return true
  }

  private release(branchId: string, printerId: string, waitMs: number | null): void {
    this.busy.delete(printerId)
    this.wake(branchId, printerId, this.more.delete(printerId) ? 0 : waitMs)
  }

  private wake(branchId: string, printerId: string, waitMs: number | null): void {
    if (waitMs === null) return
    clearTimeout(this.alarms.get(printerId))
    const alarm = setTimeout(() => {
      if (this.reserve(printerId)) void this.workOff(branchId, printerId)
      else this.more.add(printerId)
    }, waitMs)
    this.alarms.set(printerId, alarm)
  }

  private ask<Name extends 'queue_print_job' | 'retry_print_jobs' | 'next_print_job'>(
    action: Name,
    branchId: string,
    fields: ActionFields<Name>,
    timeoutMs = REQUEST_LIMIT_MS,
  ) {
    return askForBranch(action, branchId, getTerminalAuth({ branchId }), fields as never, { timeoutMs })
  }

  private async next(branchId: string, printerIds: string[], failed: Failure | null = null) {
    const printed = printedJobs(branchId)
    const fields = { pageId: this.pageId, printerIds, printed, failed }
    const reply = await this.ask('next_print_job', branchId, fields)
    if (printed.length > 0) forgetPrinted(branchId, printed)
    // Every till shows what failed for as long as it does. A backend of an earlier release has no list of it.
    if (!reply.unprinted) for (const problem of reply.gaveUp) reportPrintIssue([problem])
    return reply
  }

  /** Prints the job at hand. Whoever brought it needn't wait for what stands behind it. */
  private async goOn(
    branchId: string,
    printerId: string,
    isReserved: boolean,
    { job, waitMs }: PrintQueueReply,
  ): Promise<void> {
    if (!isReserved) {
      if (this.busy.has(printerId)) this.more.add(printerId)
      else this.wake(branchId, printerId, 0)
    } else if (!job) this.release(branchId, printerId, waitMs)
    else void this.workOff(branchId, printerId, await this.attempt(branchId, job))
  }

  private async workOff(
    branchId: string,
    printerId: string,
    lastFailure: Failure | null = null,
  ): Promise<void> {
    let failed = lastFailure
    for (;;) {
      try {
        await this.sendWaiting().catch((error) => console.warn('[printQueue] waiting jobs not read', error))
        const { job, waitMs, movedTo } = await this.next(branchId, [printerId], failed)
        if (movedTo) await this.wakeIfHere(branchId, movedTo)
        if (!job) return this.release(branchId, printerId, waitMs)
        failed = await this.attempt(branchId, job)
      } catch (error) {
        console.warn('[printQueue] the queue could not be asked', error)
        if (!isUnanswered(error)) return this.release(branchId, printerId, null)
        await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS))
      }
    }
  }

  /** Gives what the backend must know of a job that failed. */
  private async attempt(branchId: string, job: TakenPrintJob): Promise<Failure | null> {
    const isOnPaper = await this.unrecorded.get(job.id)?.then(
      () => true,
      () => false,
    )
    const isCopy = job.mayBeCopy && job.job_type === 'kitchen_order'
    try {
      if (!isOnPaper)
        await printOnPrinter(job.printer, (isCopy ? POSSIBLE_COPY : '') + decodePayload(job.payload))
    } catch (error) {
      return { jobId: job.id, error: messageOf(error), mayHavePrinted: mayBeOut(error) }
    }
    notePrinted(branchId, job.id)
    return null
  }
}

type PrintQueueReply = Pick<ActionReply<'queue_print_job'>, 'job' | 'waitMs'>
export type RetryResult = Pick<ActionReply<'retry_print_jobs'>, 'retried' | 'refused'>
type TakenPrintJob = NonNullable<PrintQueueReply['job']>
type Failure = NonNullable<ActionFields<'next_print_job'>['failed']>

function newJob(descriptor: PrintJobDescriptor): PrintJob {
  const { id = newId(), payload, orderedAt = backendNow().toISOString(), ...job } = descriptor
  if (!payload) throw new Error('Nothing to print')
  return { id, payload: encodePayload(payload), orderedAt, ...job }
}

/** A device that can't keep it has at least told its people. */
const keep = (job: PrintJob) =>
  keepWaitingJob(job).catch((error) => console.error('[printQueue] a job could not be kept', error))

const mayBeOut = (error: unknown) =>
  error instanceof QueuedPrintError ? error.mayHavePrinted : mayHavePrinted(error)

const isUnanswered = (error: unknown) =>
  !(error instanceof ServerFunctionError) || error.kind === 'connection'

/** A till that was signed out, or is not trusted for the moment, is let in again: its jobs wait for that. */
const isForLater = (error: unknown, { branchId }: PrintJob) =>
  isUnanswered(error) ||
  isPassing(error) ||
  ((error as ServerFunctionError).kind === 'identity' &&
    (readTerminalSession()?.branch_id ?? branchId) === branchId)

const cachedPrinter = (branchId: string, printerId: string): BranchPrinter | null =>
  // Each order brings the kitchen's anew.
  loadCachedKitchenPrinters(branchId).find(({ id }) => id === printerId) ??
  loadCachedBranchPrinterById(printerId)

async function printUnrecorded(job: PrintJobDescriptor): Promise<void> {
  const { branchId, printerId, jobType, mayBeCopy } = job
  const printer = cachedPrinter(branchId, printerId)
  if (!printer) throw new Error('Printer not found (cloud + cache miss)')
  await printOnPrinter(printer, (mayBeCopy && jobType === 'kitchen_order' ? POSSIBLE_COPY : '') + job.payload)
}

export const printQueue = new PrintQueue()
