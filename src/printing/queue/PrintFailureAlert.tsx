/*
 * Joins the failure banner, the dialog that manages failures and the cancelling step for one
 * branch. The shared failure watch supplies the jobs and a counter of alarms; a changed counter
 * opens the dialog during rendering, and the banner opens it on request. Cancel All doesn't cancel
 * by itself: it fills the cancelling state, which CancelPrints receives.
 */
import { Suspense, useState } from 'react'
import { counted } from '@/shared/counted'
import { onDemand } from '@/shared/onDemand'
import { Button } from '@/ui/Button'
import { type Cancellation, CancelPrints } from './CancelPrints'
import { PrintFailureBanner } from './PrintFailureBanner'
import { isCritical, usePrintFailures } from './printFailures'
import { moveAll, printerInstead } from './seeToFailures'
import { useSlipPrinters } from './useSlipPrinters'

const PrintFailureDialog = onDemand(() => import('./PrintFailureDialog'))

interface PrintFailureAlertProps {
  branchId: string
  className?: string
}

/** For the back office, where it may interrupt: what can't wait opens by itself. */
export function PrintFailureAlert({ branchId, className }: PrintFailureAlertProps) {
  const { jobs, alarms } = usePrintFailures(branchId)
  const printers = useSlipPrinters(branchId, jobs.length > 0)
  // Starts at 0, so a watch that already counts 2 alarms when this mounts opens the dialog at once
  // if a critical job is still listed.
  const [seen, setSeen] = useState(0)
  const [isOpen, setOpen] = useState(false)
  const [cancelling, setCancelling] = useState<Cancellation | null>(null)
  // React allows setting state while rendering if a condition ends it: once seen equals alarms,
  // the next pass skips this block. Closing the dialog leaves seen alone, so it stays closed until
  // the counter moves again.
  if (alarms !== seen) {
    setSeen(alarms)
    setOpen(jobs.some(isCritical))
  }
  return (
    <>
      <PrintFailureBanner branchId={branchId} onManage={() => setOpen(true)} className={className}>
        {printerInstead(printers, jobs) && (
          <Button
            variant="ghost"
            size="sm"
            className="hover:bg-white/15 @max-2xl:hidden"
            onClick={() => void moveAll(branchId, jobs, printers)}
          >
            Re-route
          </Button>
        )}
        <Button
          variant="ghost"
          size="sm"
          className="hover:bg-white/15 @max-2xl:hidden"
          title="Cancel all failed prints (requires manager PIN)"
          onClick={() => setCancelling({ jobs, label: `Cancel ${counted(jobs.length, 'failed print job')}` })}
        >
          Cancel All
        </Button>
      </PrintFailureBanner>
      {isOpen && (
        <Suspense>
          <PrintFailureDialog open branchId={branchId} onOpenChange={setOpen} />
        </Suspense>
      )}
      <CancelPrints branchId={branchId} cancelling={cancelling} onClose={() => setCancelling(null)} />
    </>
  )
}
