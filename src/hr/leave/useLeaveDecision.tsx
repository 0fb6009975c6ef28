import { Check, X } from 'lucide-react'
import { type ReactNode, useMemo, useState } from 'react'
import { Button } from '@/ui/Button'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import type { MenuActions } from '@/ui/layers/menuActions'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { employeeName } from '../employees/employees'
import { decideLeave, type LeaveRequest, REFRESHED_BY_LEAVE } from './leaveRequests'
import { RejectLeaveForm } from './RejectLeaveForm'

interface Decision {
  column: DataColumn<LeaveRequest>
  /** The same for a row's menu. */
  actions: (request: LeaveRequest) => MenuActions
  /** Asks why a request is rejected. */
  dialog: ReactNode
}

/** Where requests for leave are approved and rejected. */
export function useLeaveDecision(): Decision {
  const [rejected, reject] = useState<LeaveRequest | null>(null)
  const { mutate, isPending } = useSave(decideLeave, {
    success: 'Request approved',
    refresh: REFRESHED_BY_LEAVE,
  })
  const column = useMemo(
    (): DataColumn<LeaveRequest> => ({
      key: 'decision',
      header: 'Decision',
      width: 100,
      sortable: false,
      csv: false,
      cell: (request) =>
        request.status === 'pending' && (
          <span className="-my-2 flex">
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Approve the leave of ${employeeName(request.employee)}`}
              title="Approve"
              disabled={isPending}
              onClick={() => mutate({ id: request.id, status: 'approved' })}
            >
              <Check />
            </Button>
            <Button
              variant="ghost"
              size="icon"
              aria-label={`Reject the leave of ${employeeName(request.employee)}`}
              title="Reject"
              disabled={isPending}
              onClick={() => reject(request)}
            >
              <X />
            </Button>
          </span>
        ),
    }),
    [mutate, isPending],
  )
  const actions = (request: LeaveRequest): MenuActions =>
    request.status === 'pending'
      ? [
          { label: 'Approve', onSelect: () => mutate({ id: request.id, status: 'approved' }) },
          { label: 'Reject', onSelect: () => reject(request) },
        ]
      : []
  const dialog = (
    <FormDialog open={rejected !== null} onClose={() => reject(null)}>
      {rejected && <RejectLeaveForm request={rejected} />}
    </FormDialog>
  )
  return { column, actions, dialog }
}
