import { Suspense } from 'react'
import { onDemand } from '@/shared/onDemand'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Skeleton } from '@/ui/page/Skeleton'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { finishDayEnd, pauseDayEnd } from './dayEnd'

const DayEndWizard = onDemand(() => import('@/dayend/wizard/DayEndWizard'))

/** Closes the day of the branch from this till. */
export function DayEndDialog() {
  const till = useTill()
  const { open, input } = useTillDialog('dayEnd')
  const session = useTillState(({ place }) => place.session)
  if (!open || !input || !session?.branch_id || !session.customer_id) return null
  return (
    <Dialog open onOpenChange={() => pauseDayEnd(till)}>
      <DialogContent
        {...TAKES_NO_SCANS}
        className="h-[92dvh] w-[95vw] max-w-7xl"
        holdsPage={false}
        aria-describedby={undefined}
        // It may open on a sign-in by code, whose Enter would press its first button.
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          ;(event.currentTarget as HTMLElement).focus()
        }}
        onInteractOutside={(event) => event.preventDefault()}
        onEscapeKeyDown={(event) => event.preventDefault()}
      >
        <DialogHeader>
          <DialogTitle>Day-End Close{input.isResumed && ' — Resuming'}</DialogTitle>
        </DialogHeader>
        {/* The wizard's own foot stands at the very end, or what is scrolled shows below it. */}
        <DialogBody className="rounded-b-lg pb-0">
          <Suspense fallback={<Skeleton className="size-full" />}>
            <DayEndWizard
              branchId={session.branch_id}
              tenantId={session.customer_id}
              tradingDate={input.tradingDate}
              coveredDates={input.coveredDates}
              onExit={() => pauseDayEnd(till)}
              onClosed={() => void finishDayEnd(till)}
            />
          </Suspense>
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}
