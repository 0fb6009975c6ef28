import { useQuery } from '@tanstack/react-query'
import { saveRow } from '@/core/writes'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { EmployeeRow } from '../employees/employees'
import { leaveRequestSchema, REFRESHED_BY_LEAVE } from './leaveRequests'
import { leaveTypesOf } from './leaveTypes'
import { countWorkingDays } from './workingDays'

interface LeaveRequestFormProps {
  tenantId: string
  /** Of whoever asks for himself. */
  own?: { id: string; branch_id: string | null }
  /** Of whoever asks for others: whom he can choose. */
  employees?: readonly EmployeeRow[]
}

export function LeaveRequestForm({ tenantId, own, employees = [] }: LeaveRequestFormProps) {
  const { data: types = [] } = useQuery(leaveTypesOf(tenantId))
  const form = useRecordForm({
    schema: leaveRequestSchema,
    record: { employee_id: own?.id },
    save: saveRow('hr_leave_requests', { tenant_id: tenantId, ...(own && { branch_id: own.branch_id }) }),
    success: (_, { values }) =>
      `Request submitted (${countWorkingDays(values.start_date, values.end_date)} days)`,
    refresh: REFRESHED_BY_LEAVE,
  })
  const { control, watch } = form
  const [start, end] = [watch('start_date'), watch('end_date')]
  return (
    <RecordForm form={form} title={own ? 'Request Leave' : 'New Leave Request'} saveLabel="Submit">
      {!own && (
        <FormField control={control} name="employee_id" label="Employee" required>
          {(field) => (
            <SearchSelect
              {...field}
              placeholder="Pick employee"
              options={employees
                .filter(({ is_active }) => is_active)
                .map(({ id, first_name, last_name, employee_number }) => ({
                  value: id,
                  label: `${last_name}, ${first_name} (${employee_number})`,
                }))}
            />
          )}
        </FormField>
      )}
      <FormField control={control} name="leave_type_id" label="Leave Type" required>
        {(field) => (
          <Select
            {...field}
            placeholder="Pick type"
            options={types
              .filter(({ is_active }) => is_active)
              .map(({ id, name }) => ({ value: id, label: name }))}
          />
        )}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="start_date" label="Start Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="end_date" label="End Date" required>
          {(field) => <DateField {...field} min={start || undefined} />}
        </FormField>
      </div>
      {start && end && (
        <p>
          Working days: <b>{countWorkingDays(start, end)}</b>{' '}
          <span className="text-muted-foreground">(weekends excluded)</span>
        </p>
      )}
      <FormField control={control} name="reason" label="Reason">
        {(field) => <Textarea {...field} rows={3} />}
      </FormField>
    </RecordForm>
  )
}
