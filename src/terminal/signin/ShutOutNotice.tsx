import { mayBePending } from '@/device/queue/pendingHint'
import { Alert } from '@/ui/page/Alert'

/** Why a till that was at work is asked to sign in. */
export function ShutOutNotice({ reason }: { reason?: string }) {
  if (!reason) return null
  return (
    <Alert variant="destructive" title={reason} className="mb-6">
      {mayBePending() && 'Sales that were not uploaded yet are safe on this device.'}
    </Alert>
  )
}
