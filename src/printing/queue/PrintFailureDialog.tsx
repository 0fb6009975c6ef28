/*
 * Lists the failed prints of a branch and offers retrying, re-routing or cancelling them, singly
 * or together. The outer component follows the shared failure watch and closes itself when no job
 * is left; the inner one holds which row is being moved, what is being cancelled and whether work
 * is under way. Retries and moves go through run, which locks the buttons and tidies up on
 * success. Cancelling goes through CancelPrints instead. The list itself changes when the watch
 * delivers new jobs, not by anything removed here.
 */
import { Ban, ChefHat, type LucideIcon, Printer, Receipt, RotateCcw, Route } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { clockTime } from '@/shared/clockTime'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { type Cancellation, CancelPrints } from './CancelPrints'
import { MoveJob } from './MoveJob'
import { isCritical, usePrintFailures } from './printFailures'
import { type ListedPrintJob, nameOfJob } from './printJobs'
import { moveAll, printerInstead, retryAll, retryOne } from './seeToFailures'
import { useSlipPrinters } from './useSlipPrinters'

interface PrintFailureDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  branchId: string
  /** Asked before a printer of this computer becomes the terminal's own. */
  mayChange?: () => Promise<boolean>
}

/** What didn't print in the branch, the urgent first, and what can be done about it. */
export default function PrintFailureDialog({
  open,
  onOpenChange,
  branchId,
  mayChange,
}: PrintFailureDialogProps) {
  const { jobs } = usePrintFailures(branchId)
  // Hides the dialog in the same render in which the last job goes; the effect then tells the
  // parent, whose own open state would otherwise stay true.
  const isDone = open && jobs.length === 0
  useEffect(() => {
    // Else it would open by itself with the next failure.
    if (isDone) onOpenChange(false)
  }, [isDone, onOpenChange])
  return (
    <Dialog open={open && !isDone} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-3xl">
        <Failures jobs={jobs} branchId={branchId} mayChange={mayChange} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

/**
 * Borrows the two props from the dialog's own, so their types can't drift apart.
 */
interface FailuresProps extends Pick<PrintFailureDialogProps, 'branchId' | 'mayChange'> {
  jobs: readonly ListedPrintJob[]
  onClose: () => void
}

function Failures({ jobs, branchId, mayChange, onClose }: FailuresProps) {
  const [cancelling, setCancelling] = useState<Cancellation | null>(null)
  // One id for the whole list, so opening the re-route panel of one row closes that of another.
  const [movingId, setMovingId] = useState<string | null>(null)
  // Shared by all rows and the footer: while one piece of work runs, no second retry, move or
  // cancel can be started from here.
  const [isBusy, setBusy] = useState(false)
  const printers = useSlipPrinters(branchId)
  const critical = jobs.filter(isCritical)
  // Critical jobs push the others out of view. With 2 receipts and 3 reports failed, the list and
  // the Cancel button count 2, while Retry All and Re-route All still take all 5. Once the
  // receipts are gone, the 3 reports appear.
  const shown = critical.length > 0 ? critical : jobs
  const { length: count } = shown

  // Follows one piece of work to its end. True closes the re-route panel, and the dialog as well
  // if closes is set, which the two footer actions do. False leaves both open so that another way
  // can be tried. MoveJob and the single retry leave closes at false, since other rows may still
  // need attention.
  async function run(work: Promise<boolean>, closes = false) {
    setBusy(true)
    const isDone = await work
    setBusy(false)
    if (isDone) setMovingId(null)
    if (isDone && closes) onClose()
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle>
          {critical.length > 0 ? 'Critical Print Failure' : `Failed Print Jobs (${count})`}
        </DialogTitle>
        <DialogDescription>
          {critical.length > 0
            ? `${counted(count, 'critical print job')} failed. Orders may not reach the kitchen or customer receipts are missing.`
            : 'Retry them once the printer works, or choose another one.'}
        </DialogDescription>
      </DialogHeader>
      <DialogBody>
        <ul className="divide-y divide-hairline">
          {shown.map((job) => (
            <li key={job.id} className="grid gap-3 py-2.5">
              <JobLine job={job}>
                <Button variant="outline" disabled={isBusy} onClick={() => run(retryOne(branchId, job))}>
                  <RotateCcw aria-hidden />
                  Retry
                </Button>
                <Button
                  variant="outline"
                  size="icon"
                  disabled={isBusy}
                  aria-label="Re-route this print"
                  title="Re-route this print"
                  aria-expanded={job.id === movingId}
                  onClick={() => setMovingId(job.id === movingId ? null : job.id)}
                >
                  <Route aria-hidden />
                </Button>
                <Button
                  variant="outline"
                  size="icon"
                  disabled={isBusy}
                  aria-label="Cancel this print (requires manager PIN)"
                  title="Cancel this print (requires manager PIN)"
                  onClick={() =>
                    setCancelling({
                      jobs: [job],
                      label: ['Cancel', nameOfJob(job).toLowerCase(), 'print', job.order_number]
                        .filter(Boolean)
                        .join(' '),
                    })
                  }
                >
                  <Ban aria-hidden />
                </Button>
              </JobLine>
              {job.id === movingId && (
                <MoveJob
                  job={job}
                  branchId={branchId}
                  printers={printers}
                  mayChange={mayChange}
                  isBusy={isBusy}
                  run={run}
                />
              )}
            </li>
          ))}
        </ul>
      </DialogBody>
      <DialogFooter className="flex-wrap">
        <Button
          variant="outline"
          disabled={isBusy}
          onClick={() =>
            setCancelling({
              jobs: shown,
              label: `Cancel ${counted(count, critical.length > 0 ? 'critical print' : 'failed print')}`,
            })
          }
        >
          {critical.length > 0 ? 'Cancel' : 'Cancel All'} ({count})
        </Button>
        {printerInstead(printers, jobs) && (
          <Button
            variant="outline"
            disabled={isBusy}
            onClick={() => run(moveAll(branchId, jobs, printers), true)}
          >
            Re-route All
          </Button>
        )}
        <Button variant="outline" onClick={onClose}>
          Keep Working
        </Button>
        <Button disabled={isBusy} onClick={() => run(retryAll(branchId, jobs), true)}>
          Retry All ({jobs.length})
        </Button>
      </DialogFooter>
      <CancelPrints branchId={branchId} cancelling={cancelling} onClose={() => setCancelling(null)} />
    </>
  )
}

/** Whoever stands before the printer finds nothing wrong with it. */
const OFF = 'The till that prints there is off, or has no connection'

/**
 * Job types without an entry, such as a report, get the plain printer icon in JobLine.
 */
const ICONS: Record<string, LucideIcon> = { kitchen_order: ChefHat, receipt: Receipt }

/**
 * Draws one job and puts the action buttons given as children beside it, so it needs to know
 * nothing of retrying or moving.
 */
function JobLine({ job, children }: { job: ListedPrintJob; children: ReactNode }) {
  // A recorded error goes before lateness, as it is more exact. With neither, problem is null and
  // the line below shows the time alone.
  const problem = job.error_message ?? (job.is_late ? OFF : null)
  // A job without a type looks up the empty string, finds no icon and falls back to Printer.
  const JobIcon = ICONS[job.job_type ?? ''] ?? Printer
  return (
    <div className="flex flex-wrap items-center gap-2">
      <div className="min-w-0 flex-1 basis-64">
        <p className="font-medium">
          <JobIcon aria-hidden className="mr-1.5 inline size-4 align-[-0.15em]" />
          {nameOfJob(job)} {job.order_number} → {job.printer_name ?? 'Unknown Printer'}
        </p>
        <p className="text-muted-foreground text-sm">
          {[clockTime(job.created_at), problem].filter(Boolean).join(' • ')}
        </p>
      </div>
      {children}
    </div>
  )
}
