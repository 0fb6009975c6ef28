import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import { notify } from '@/ui/layers/toast'
import type { ListedPrintJob } from './printJobs'
import { cancelJobs } from './seeToFailures'

export interface Cancellation {
  jobs: readonly ListedPrintJob[]
  /** What is cancelled, for the manager. */
  label: string
}

interface CancelPrintsProps {
  branchId: string
  cancelling: Cancellation | null
  onClose: () => void
}

/** A cancelled order is one that nobody cooks: a manager allows it, and the backend takes his word alone. */
export const CancelPrints = ({ branchId, cancelling, onClose }: CancelPrintsProps) => (
  <ManagerOverrideDialog
    open={cancelling !== null}
    onOpenChange={(open) => !open && onClose()}
    permission="cancel_print_jobs"
    onlineOnly
    branchId={branchId}
    title="Cancel Print Job"
    description={`${cancelling?.label}. Cancelled jobs will NOT be reprinted. Enter a manager PIN to confirm.`}
    onAuthorized={(manager) => {
      const ids = cancelling?.jobs.map(({ id }) => id) ?? []
      void cancelJobs(branchId, ids, manager)
    }}
    onDenied={(reason) => notify.error(reason || 'Manager override denied')}
  />
)
