import { type ReactNode, useState } from 'react'
import { day } from '@/shared/officeText'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { employeeName } from '../employees/employees'
import { LEAVE_STATE } from './leaveColumns'
import type { LeaveRequest, OwnRequest } from './leaveRequests'

type AnyRequest = OwnRequest | LeaveRequest

interface LeaveDetails {
  open: (request: AnyRequest) => void
  dialog: ReactNode
}

/** One request whole, with what a list has no room for: why somebody asked, and why it was refused. */
export function useLeaveDetails(): LeaveDetails {
  const [request, open] = useState<AnyRequest | null>(null)
  const dialog = request && (
    <RecordFacts title={request.type?.name ?? 'Leave'} facts={factsOf(request)} onClose={() => open(null)} />
  )
  return { open, dialog }
}

function factsOf(request: AnyRequest) {
  const { start_date, end_date, total_days, submitted_at, reason, status } = request
  return [
    ...('employee' in request ? [{ label: 'Employee', value: employeeName(request.employee) }] : []),
    { label: 'Days', value: `${day(start_date)} – ${day(end_date)}, ${total_days.toFixed(1)} working days` },
    { label: 'Asked on', value: day(submitted_at) },
    { label: 'Reason', value: reason || '—' },
    { label: 'Status', value: LEAVE_STATE.cell?.(request) },
    ...(status === 'rejected'
      ? [{ label: 'Reason for rejection', value: request.review_notes || 'None given' }]
      : []),
    ...(status === 'cancelled' ? [{ label: 'Cancelled', value: request.cancellation_reason || '—' }] : []),
  ]
}
