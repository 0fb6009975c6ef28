import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { employeeName, employeesOf } from '../employees/employees'
import type { HrProps } from '../hrSections'
import { LeaveRequestForm } from './LeaveRequestForm'
import { LEAVE_DAYS, LEAVE_STATE, LEAVE_TYPE } from './leaveColumns'
import {
  cancelLeave,
  LEAVE_STATES,
  type LeaveRequest,
  leaveRequestsOf,
  REFRESHED_BY_LEAVE,
} from './leaveRequests'
import { useLeaveDecision } from './useLeaveDecision'
import { useLeaveDetails } from './useLeaveDetails'

const ALL: DataColumn<LeaveRequest>[] = [
  { key: 'employee', header: 'Employee', value: ({ employee }) => employeeName(employee) },
  { ...LEAVE_TYPE, hideOnPhone: true },
  ...LEAVE_DAYS,
  { key: 'reason', header: 'Reason', hideOnPhone: 'entirely', cell: ({ reason }) => reason || '—' },
  LEAVE_STATE,
]
/** The list grows without end, and is kept in the order in which people have asked. */
const COLUMNS = ALL.map((column): DataColumn<LeaveRequest> => ({ ...column, sortable: false }))

/** Who has asked for leave, and what was decided. */
export default function LeaveRequestList({ tenantId, branchId }: HrProps) {
  const { data: employees } = useQuery(employeesOf(tenantId, branchId))
  const [isAsking, setAsking] = useState(false)
  const { column: decision, actions, dialog } = useLeaveDecision()
  const details = useLeaveDetails()
  const accrual = useSave(() => callServerFunction('hr-leave-accrue', { tenant_id: tenantId }), {
    success: ({ accrued }) => `Accrual run: ${accrued} balance rows updated`,
    refresh: ['hr_leave_balances', 'hr_employees'],
  })
  const cancelling = useSave(cancelLeave('Cancelled by the office'), {
    success: 'Leave cancelled',
    refresh: REFRESHED_BY_LEAVE,
  })

  async function cancel({ id, employee, start_date, end_date }: LeaveRequest) {
    const isAgreed = await confirm({
      title: `Cancel the leave of ${employeeName(employee)}?`,
      consequence: `The days from ${day(start_date)} to ${day(end_date)} are given back.`,
      action: 'Cancel leave',
      cancel: 'Keep it',
      destructive: true,
    })
    if (isAgreed) cancelling.mutate(id)
  }

  return (
    <>
      <DataTable
        label="Leave Requests"
        note="Maker-checker workflow with BCEA balance tracking."
        fill
        source={useMemo(() => leaveRequestsOf(tenantId, branchId), [tenantId, branchId])}
        defaultSort={{ key: 'submitted_at', direction: 'desc' }}
        columns={[...COLUMNS, { ...decision, hideOnPhone: 'entirely' }]}
        filters={[
          { key: 'status', label: 'Status', kind: 'choice', options: LEAVE_STATES },
          {
            key: 'employee_id',
            label: 'Employee',
            kind: 'choice',
            options: (employees ?? []).map((row) => ({ value: row.id, label: employeeName(row) })),
          },
        ]}
        onRowClick={details.open}
        rowMenu={(request) => [
          ...actions(request),
          request.status === 'approved' && {
            label: 'Cancel leave',
            destructive: true,
            onSelect: () => cancel(request),
          },
        ]}
        empty={{ title: 'No leave requests' }}
        actions={
          <>
            <Button size="sm" variant="outline" disabled={accrual.isPending} onClick={() => accrual.mutate()}>
              Run accrual
            </Button>
            <Button size="sm" onClick={() => setAsking(true)}>
              <Plus />
              New request
            </Button>
          </>
        }
      />
      {dialog}
      {details.dialog}
      <FormDialog open={isAsking} onClose={() => setAsking(false)}>
        <LeaveRequestForm tenantId={tenantId} employees={employees} />
      </FormDialog>
    </>
  )
}
