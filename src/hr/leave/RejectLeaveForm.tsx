import { day } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { employeeName } from '../employees/employees'
import { decideLeave, type LeaveRequest, REFRESHED_BY_LEAVE } from './leaveRequests'

const schema = z.object({ reason: z.string().check(z.trim()) })

export function RejectLeaveForm({ request }: { request: LeaveRequest }) {
  const form = useRecordForm({
    schema,
    record: {},
    save: ({ values }) => decideLeave({ id: request.id, status: 'rejected', notes: values.reason }),
    success: 'Request rejected',
    refresh: REFRESHED_BY_LEAVE,
  })
  return (
    <RecordForm
      form={form}
      title="Reject Leave Request"
      subtitle={`${employeeName(request.employee)}, ${day(request.start_date)} to ${day(request.end_date)}`}
      saveLabel="Reject"
    >
      <FormField control={form.control} name="reason" label="Reason for rejection">
        {(field) => <Textarea {...field} rows={3} />}
      </FormField>
    </RecordForm>
  )
}
