import { useQuery } from '@tanstack/react-query'
import { branchesOf } from '@/core/companyBranches'
import { Checkbox } from '@/ui/fields/Checkbox'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { Select } from '@/ui/fields/Select'
import { Alert } from '@/ui/page/Alert'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { buildScheduleCron, parseScheduleCron, USUAL_TIMEZONE, WEEKDAYS } from './scheduleCron'
import { SCHEDULED_REPORTS } from './scheduledReports'
import {
  groupListOf,
  type Schedule,
  type SchedulePlace,
  saveSchedule,
  scheduleSchema,
  TIMEZONES,
} from './schedules'

const FREQUENCIES = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
  { value: 'custom', label: 'Custom (cron)' },
] as const

const HOURS = Array.from({ length: 24 }, (_, hour) => {
  const time = `${String(hour).padStart(2, '0')}:00`
  return { value: time, label: time }
})

const WEEKDAY_OPTIONS = [1, 2, 3, 4, 5, 6, 0].map((day) => ({ value: String(day), label: WEEKDAYS[day]! }))

const MONTH_DAYS = Array.from({ length: 28 }, (_, day) => ({
  value: String(day + 1),
  label: String(day + 1),
}))

/** What was stored and isn't offered stays what it is until something else is chosen. */
const withStored = (options: readonly { value: string; label: string }[], stored: string) =>
  options.some(({ value }) => value === stored) ? options : [{ value: stored, label: stored }, ...options]

/** In a store nobody changes whom a schedule is about: a mend there must not narrow the owner's report. */
const scopeOf = (schedule: Schedule | null) => {
  if (!schedule) return 'This schedule will be scoped to the current branch.'
  return schedule.branch_id
    ? `This schedule is scoped to ${schedule.branch?.name ?? 'the current branch'}.`
    : 'This schedule covers all branches.'
}

interface ScheduleFormProps {
  place: SchedulePlace
  schedule: Schedule | null
  readOnly: boolean
  /** Whether the user may schedule the figures of all branches together. */
  keepsAll: boolean
}

export function ScheduleForm({ place, schedule, readOnly, keepsAll }: ScheduleFormProps) {
  const { tenantId, branchId } = place
  const { data: branches = [] } = useQuery({ ...branchesOf(tenantId), enabled: !branchId })
  const { data: groups = [] } = useQuery(groupListOf(tenantId))
  const form = useRecordForm({
    schema: scheduleSchema,
    record: {
      id: schedule?.id,
      report_key: schedule?.report_key ?? SCHEDULED_REPORTS[0]!.key,
      branch_id: schedule ? (schedule.branch_id ?? '') : (branchId ?? ''),
      ...parseScheduleCron(schedule?.schedule_cron ?? '0 7 * * *'),
      timezone: schedule?.timezone ?? USUAL_TIMEZONE,
      name: schedule?.name ?? '',
      groups: schedule?.recipient_group_ids ?? [],
      addresses: schedule?.recipients.join(', ') ?? '',
    },
    save: saveSchedule(tenantId),
    success: schedule ? 'Schedule updated' : 'Schedule created',
    failure: 'Failed to save schedule',
    refresh: ['bi_report_schedules'],
  })
  const { control, watch } = form
  const values = watch()
  return (
    <RecordForm
      form={form}
      readOnly={readOnly}
      incomplete={!keepsAll && !values.branch_id}
      title={schedule ? 'Edit Schedule' : 'Schedule Report Delivery'}
      saveLabel={schedule ? 'Save Changes' : 'Create Schedule'}
    >
      {schedule?.last_error && (
        <Alert
          variant="warning"
          title={
            schedule.failure_count > 1
              ? `The last ${schedule.failure_count} runs did not reach everybody`
              : 'The last run did not reach everybody'
          }
        >
          {schedule.last_error}
        </Alert>
      )}
      <FormField control={control} name="report_key" label="Report" required>
        {(field) => (
          <Select {...field} options={SCHEDULED_REPORTS.map(({ key, label }) => ({ value: key, label }))} />
        )}
      </FormField>
      {branchId ? (
        <p className="text-muted-foreground">{scopeOf(schedule)}</p>
      ) : (
        <FormField
          control={control}
          name="branch_id"
          label="Branch scope"
          hint={keepsAll && 'Leave on “All branches” for tenant-wide reports, or target a single branch.'}
        >
          {(field) => (
            <Select
              {...field}
              options={[
                ...(keepsAll ? [{ value: '', label: 'All branches (tenant-wide)' }] : []),
                ...branches.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
          )}
        </FormField>
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="frequency" label="Frequency">
          {(field) => <Select {...field} options={FREQUENCIES} />}
        </FormField>
        {values.frequency === 'custom' ? (
          <FormField
            control={control}
            name="custom"
            label="Cron expression"
            hint="Format: minute hour day-of-month month day-of-week."
          >
            {(field) => <Input {...field} placeholder="0 7 * * *" autoComplete="off" />}
          </FormField>
        ) : (
          <FormField control={control} name="time" label="Hour">
            {(field) => <Select {...field} options={withStored(HOURS, values.time)} />}
          </FormField>
        )}
        {values.frequency === 'weekly' && (
          <FormField control={control} name="weekday" label="Day of week">
            {(field) => <Select {...field} options={WEEKDAY_OPTIONS} />}
          </FormField>
        )}
        {values.frequency === 'monthly' && (
          <FormField control={control} name="monthDay" label="Day of month">
            {(field) => <Select {...field} options={withStored(MONTH_DAYS, values.monthDay)} />}
          </FormField>
        )}
        <FormField control={control} name="timezone" label="Timezone">
          {(field) => <Select {...field} options={withStored(TIMEZONES, values.timezone)} />}
        </FormField>
      </div>
      <p className="text-muted-foreground text-xs">
        Will run as: {buildScheduleCron(values)} ({values.timezone})
      </p>
      <FormField control={control} name="name" label="Schedule name (optional)">
        {(field) => <Input {...field} placeholder="e.g. Daily 7am Branch Summary" autoComplete="off" />}
      </FormField>
      <FormField
        control={control}
        name="groups"
        label="Recipient groups"
        hint={
          groups.length === 0 &&
          'No groups yet — create one in the Recipient Groups panel to reuse lists across schedules.'
        }
      >
        {({ value, onValueChange }) => (
          <div className="flex flex-wrap gap-x-5">
            {groups.map(({ id, name, emails }) => (
              <Label key={id} className="flex items-center gap-2 py-1.5 font-normal">
                <Checkbox
                  checked={value.includes(id)}
                  onCheckedChange={(on) =>
                    onValueChange(on ? [...value, id] : value.filter((each) => each !== id))
                  }
                />
                {name} ({emails.length})
              </Label>
            ))}
          </div>
        )}
      </FormField>
      <FormField
        control={control}
        name="addresses"
        label="Additional recipients (comma-separated emails)"
        hint="Added on top of selected groups. Leave empty to use only groups."
      >
        {(field) => (
          <Input {...field} placeholder="owner@example.com, accounts@example.com" autoComplete="off" />
        )}
      </FormField>
    </RecordForm>
  )
}
