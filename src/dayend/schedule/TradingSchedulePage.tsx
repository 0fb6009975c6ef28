/*
 * Shows and edits the days on which one branch of the tenant is closed. The page loads the
 * branches, settles on one and gives its id to RecordPage, which reads the schedule and passes it
 * to the form. The form holds the edits, saves them through saveSchedule together with the
 * schedule as it was read, and feeds its current values to a preview of the coming closed days.
 * Choosing another branch goes back up into the page's state, which starts the same path for that
 * branch.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Controller } from 'react-hook-form'
import { branchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { managerLevel } from '@/device/staff/managerRights'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormSection, Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { dayLabel } from '../hub/dayEnds'
import { type TradingSchedule, upcomingClosedDays } from '../tradingSchedule'
import { ClosedDates, ClosedRanges, ClosedWeekdays } from './ClosedDays'
import { readSchedule, saveSchedule } from './schedules'

const TITLE = 'Trading Schedule'

/** How far ahead closed days are shown: a manager plans his staff by them. */
const PREVIEW_DAYS = 60

/** The days on which a branch doesn't trade, so that nobody is asked for a cash-up then. */
export default function TradingSchedulePage() {
  const { tenantId, branchId } = usePortalContext().context
  // The branch of the context is only the starting value: once the page is mounted, the choice
  // made in the form counts, even if the context changes.
  const [chosen, setChosen] = useState(branchId)
  const { data: branches, error, refetch } = useQuery(branchesOf(tenantId ?? ''))
  // The chosen id may be missing or not among the tenant's branches; the first branch then stands
  // in. With no branches, or before they have loaded, this is undefined and the page falls through
  // to the messages at the end.
  const branch = branches?.find(({ id }) => id === chosen) ?? branches?.[0]
  // Comes before the check for an error, so a list that has loaded keeps the form on screen when a
  // later fetch of the branches fails.
  if (branch && tenantId) {
    return (
      <RecordPage
        id={branch.id}
        name="trading schedule"
        title={TITLE}
        queryKey={['branch_trading_schedules', tenantId]}
        read={async (id) => ({ schedule: await readSchedule(id) })}
      >
        {(found) =>
          found && (
            <ScheduleForm
              schedule={found.schedule}
              branch={branch}
              branches={branches ?? []}
              tenantId={tenantId}
              onChoose={setChosen}
            />
          )
        }
      </RecordPage>
    )
  }
  return (
    <>
      <PageHeader title={TITLE} />
      {!tenantId && <p className="text-muted-foreground">No tenant context.</p>}
      {tenantId && !branches && !error && <Skeleton className="h-72" />}
      {error && <LoadError what="The branches" error={error} onRetry={refetch} />}
      {branches?.length === 0 && <EmptyState title="There is no branch yet" />}
    </>
  )
}

/**
 * Checks only the shape of the values. That a range doesn't end before it starts is seen to by
 * ClosedRanges, when the range is added.
 */
const schema = z.object({
  closed_weekdays: z.array(z.number()),
  closed_dates: z.array(z.string()),
  closed_ranges: z.array(z.object({ from: z.string(), to: z.string(), reason: z.optional(z.string()) })),
  notes: z.string(),
})

interface Branch {
  id: string
  name: string
}

interface ScheduleFormProps {
  /**
   * Null for a branch that has no schedule yet; saving then inserts a row instead of changing one.
   */
  schedule: Awaited<ReturnType<typeof readSchedule>>
  branch: Branch
  branches: readonly Branch[]
  tenantId: string
  onChoose: (branchId: string) => void
}

function ScheduleForm({ schedule, branch, branches, tenantId, onChoose }: ScheduleFormProps) {
  // The permission list is passed empty, so the user's role alone decides. A null level makes the
  // form read-only and adds the sentence about managers to the subtitle.
  const isManager = managerLevel({ roles: [useAuth().userRole ?? ''], manager_permissions: [] }) !== null
  // The record's id is the branch's and covers the schedule's own, so the save is given the
  // schedule itself: its row id, or its being null, decides between changing and inserting.
  // Spreading a null schedule adds nothing, which leaves a record with just the id.
  const form = useRecordForm({
    schema,
    // The branch stands for its schedule, which may not be there yet.
    record: { ...schedule, id: branch.id } as Parameters<typeof useRecordForm<typeof schema>>[0]['record'],
    save: saveSchedule({ branch_id: branch.id, tenant_id: tenantId }, schedule),
    success: 'Trading schedule saved',
    failure: 'Could not save trading schedule',
  })
  const { control } = form
  async function choose(branchId: string) {
    // Changing the branch replaces the form's record, so the form is asked first. On a no, nothing
    // is set, and the select still shows the current branch because its value comes from
    // branch.id.
    if (await form.mayLeave()) onChoose(branchId)
  }
  return (
    <RecordForm
      form={form}
      title={TITLE}
      subtitle={
        <>
          Declare the days a branch does <strong>not</strong> trade. The system will stop demanding cash-up or
          day-end on those days. If the branch trades anyway, a manager PIN opens the till on the terminal and
          the day is recorded as a normal trading day.
          {!isManager && <strong> Only managers can change it.</strong>}
        </>
      }
      readOnly={!isManager}
      saveLabel="Save schedule"
      savingLabel="Saving…"
      state={
        <Select
          aria-label="Branch"
          className="h-control-sm w-72 max-w-full"
          options={branches.map(({ id, name }) => ({ value: id, label: name }))}
          value={branch.id}
          onValueChange={choose}
        />
      }
      aside={<ClosedSoon schedule={{ branch_id: branch.id, tenant_id: tenantId, ...form.watch() }} />}
    >
      <FormSection
        title="Closed weekdays"
        note="Click a day to toggle it closed. E.g. select Sunday to close every Sunday."
      >
        <Controller
          control={control}
          name="closed_weekdays"
          render={({ field }) => <ClosedWeekdays value={field.value} onChange={field.onChange} />}
        />
      </FormSection>
      <FormSection title="One-off closed dates">
        <Controller
          control={control}
          name="closed_dates"
          render={({ field }) => <ClosedDates value={field.value} onChange={field.onChange} />}
        />
      </FormSection>
      <FormSection title="Closed date ranges">
        <Controller
          control={control}
          name="closed_ranges"
          render={({ field }) => <ClosedRanges value={field.value} onChange={field.onChange} />}
        />
      </FormSection>
      <FormSection title="Notes (internal)">
        <FormField control={control} name="notes" label="Notes" className="sm:col-span-6">
          {(field) => <Textarea {...field} rows={2} />}
        </FormField>
      </FormSection>
    </RecordForm>
  )
}

/** Follows what is typed, saved or not. */
function ClosedSoon({ schedule }: { schedule: TradingSchedule }) {
  // Worked out on each render, and form.watch() in the form causes one whenever a value changes.
  // The date is the key of its item below, so a day closed for several reasons must come back only
  // once.
  const days = upcomingClosedDays(schedule, PREVIEW_DAYS)
  return (
    <Section title={`Next ${PREVIEW_DAYS} days — closed`}>
      {days.length === 0 && (
        <p className="text-muted-foreground">No closed days in the next {PREVIEW_DAYS} days.</p>
      )}
      <ul className="divide-y divide-hairline border-t empty:hidden">
        {days.map(({ date, reason }) => (
          <li key={date} className="py-1.5">
            <span className="tabular-nums">{dayLabel(date)}</span>
            <p className="text-muted-foreground text-xs">{reason}</p>
          </li>
        ))}
      </ul>
    </Section>
  )
}
