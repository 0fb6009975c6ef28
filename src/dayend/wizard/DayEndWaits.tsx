/*
 * Shows a day-end closure that waits in this device's queue and lets a manager approve it with a
 * PIN. The queued record decides what appears: a button and its explanation while a manager is
 * needed, otherwise the text of the last failed try, if there was one. An approval goes to the
 * queue first, and then the branch's closure queries are invalidated.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { type QueuedDayEndClosure, waitsForManager } from '@/device/queue/queueRecords'
import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import type { Approver } from '@/device/staff/managerOverride'
import { readTerminalSession } from '@/device/terminalSession'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { allowQueuedClosure } from '../offlineCashUp'
import { StepFoot } from './StepFoot'

interface DayEndWaitsProps {
  waiting: QueuedDayEndClosure
  onDone?: () => void
}

/**
 * Nobody answered, so nobody has looked whether the day may be closed. At a till a manager has to allow that now, or
 * whenever he is there: until then the counts wait.
 */
export function DayEndWaits({ waiting, onDone }: DayEndWaitsProps) {
  const { id, last_error: problem, payload } = waiting
  const queryClient = useQueryClient()
  const [isAsking, setIsAsking] = useState(false)
  // Chooses between the two texts below: a last error is shown just when no manager is needed, so
  // a closure that waits for approval doesn't report a failed try as well.
  const needsManager = waitsForManager(waiting)

  async function allow(manager: Approver) {
    try {
      // Has to finish before the queries are invalidated, or they could be read again while the
      // closure still lacks its approval.
      await allowQueuedClosure(id, manager)
      // Looked at anew, it is sent.
      await queryClient.invalidateQueries({ queryKey: ['day_end_closures', payload.branch_id] })
    } catch (error) {
      // Catches a failure of either await. The button stays for as long as the record still asks
      // for a manager.
      notify.error(error)
    }
  }
  return (
    <>
      <Alert
        variant="warning"
        title="Day-end saved offline (Pending sync)"
        actions={needsManager && <Button onClick={() => setIsAsking(true)}>Enter Manager PIN</Button>}
      >
        <p>
          HQ will see it as soon as this {readTerminalSession() ? 'terminal' : 'device'} reconnects. Leave it
          on, and don't close the day elsewhere.
        </p>
        {needsManager && (
          <p className="font-medium">
            A manager has to allow it, or the day stays open. If none is here, the PIN can be entered
            tomorrow: the counts are kept.
          </p>
        )}
        {problem && !needsManager && <p>The last try failed: {failureText(problem)}</p>}
      </Alert>
      {onDone && <StepFoot action="Done" onAction={onDone} />}
      <ManagerOverrideDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        onAuthorized={allow}
        permission="close_day"
        title="Allow this day-end"
        description="The day is closed with these counts as soon as there is a line."
        branchId={payload.branch_id}
        tenantId={payload.tenant_id ?? null}
      />
    </>
  )
}
