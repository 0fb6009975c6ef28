import { useQuery } from '@tanstack/react-query'
import { day } from '@/shared/officeText'
import { sastTimeString, type TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { useRecordFrame } from '@/ui/record/frame'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { type EmployeeRow, employeeName } from '../employees/employees'
import { approveHours, dayOfWork, hoursSchema, saveHours, type Timesheet } from './timesheets'

const REFRESH = ['hr_timesheets']

interface HoursFormProps {
  tenantId: string
  employees: readonly EmployeeRow[]
  sheet: Timesheet | null
}

/** The hours of one person on one day, as somebody types them or corrects those of the clock. */
export function HoursForm({ tenantId, employees, sheet }: HoursFormProps) {
  const form = useRecordForm({
    schema: hoursSchema,
    record: sheet ?? {},
    save: saveHours(tenantId),
    refresh: REFRESH,
  })
  const { control, watch } = form
  const [employeeId, date] = [watch('employee_id'), watch('work_date')]
  const isPaid = Boolean(sheet?.payslip_id)
  const userId = sheet?.employee.user_id ?? employees.find(({ id }) => id === employeeId)?.user_id ?? null
  return (
    <RecordForm
      form={form}
      title={sheet ? employeeName(sheet.employee) : 'Add Hours'}
      subtitle={sheet && `${day(sheet.work_date)}${isPaid ? ', paid' : ''}`}
      readOnly={isPaid}
      action={sheet?.status === 'review' && !form.isDirty && <ApproveButton id={sheet.id} />}
    >
      {!sheet && (
        <div className="grid gap-4 sm:grid-cols-2">
          <FormField control={control} name="employee_id" label="Employee" required>
            {(field) => (
              <SearchSelect
                {...field}
                placeholder="Pick employee"
                options={employees.map((row) => ({ value: row.id, label: employeeName(row) }))}
              />
            )}
          </FormField>
          <FormField control={control} name="work_date" label="Date" required>
            {(field) => <DateField {...field} />}
          </FormField>
        </div>
      )}
      <FormField
        control={control}
        name="worked_hours"
        label="Hours worked"
        required
        hint={
          isPaid ? undefined : 'All hours of the day that aren’t paid yet. They replace those of the clock.'
        }
      >
        {(field) => <NumberField {...field} min={0} max={24} className="w-32" />}
      </FormField>
      {employeeId && date && <Known employeeId={employeeId} userId={userId} date={date} />}
    </RecordForm>
  )
}

function ApproveButton({ id }: { id: string }) {
  const { leave } = useRecordFrame()
  const { mutate, isPending } = useSave(approveHours, {
    success: 'Hours approved',
    refresh: REFRESH,
    onSaved: leave,
  })
  return (
    <Button disabled={isPending} onClick={() => mutate(id)}>
      Approve
    </Button>
  )
}

interface KnownProps {
  employeeId: string
  userId: string | null
  date: TradingDate
}

/** What the clock says of the day, and what of it is paid. */
function Known({ employeeId, userId, date }: KnownProps) {
  const { data } = useQuery(dayOfWork(employeeId, userId, date))
  if (!data) return null
  const paid = data.sheets.filter(({ payslip_id }) => payslip_id)
  return (
    <ul className="grid gap-1 text-muted-foreground text-xs">
      {data.shifts.map(({ id, clock_in, clock_out, hours_worked, notes }) => (
        <li key={id}>
          Clocked in at {sastTimeString(clock_in)}
          {clock_out
            ? `, out at ${sastTimeString(clock_out)}${notes?.includes('AUTO_DAYEND') ? ' by the day end' : ''}: ${(hours_worked ?? 0).toFixed(2)} h`
            : ', and not out yet'}
        </li>
      ))}
      {data.shifts.length === 0 && <li>The clock knows of no shift that began on this day.</li>}
      {paid.map(({ id, worked_hours }) => (
        <li key={id}>{worked_hours.toFixed(2)} h are paid already</li>
      ))}
    </ul>
  )
}
