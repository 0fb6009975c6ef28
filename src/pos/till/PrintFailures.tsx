import { useEffect } from 'react'
import { createPortal } from 'react-dom'
import { PrintFailureBanner } from '@/printing/queue/PrintFailureBanner'
import { printFailuresOf } from '@/printing/queue/printFailures'
import { isAtLauncher, useTill, useTillState } from './useTill'

/** What didn't print in the branch. It opens nothing by itself: a customer may be paying. */
export function PrintFailures({ className }: { className?: string }) {
  const till = useTill()
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  if (!branchId) return null
  return (
    <PrintFailureBanner
      branchId={branchId}
      className={className}
      onManage={() => void till.ask('printFailures')}
    />
  )
}

/** Tills are locked between two sales, and that is when somebody has time for the printer. */
export function FailuresOverLauncher() {
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const isLocked = useTillState((state) => isAtLauncher(state) || state.staff.launcherOverlayOpen)
  // It rings on every screen of the till, and not anew on the next one.
  useEffect(() => (branchId ? printFailuresOf(branchId).subscribe(() => {}) : undefined), [branchId])
  if (!isLocked) return null
  // The till itself is out of sight then. On top stand the messages, and that a receipt failed too must not hide an order.
  return createPortal(
    <div className="fixed inset-x-0 bottom-0 z-45 flex justify-end p-2 low:top-0 low:bottom-auto low:pr-[50%] empty:hidden">
      <PrintFailures className="w-full max-w-2xl" />
    </div>,
    document.body,
  )
}
