import { useQuery } from '@tanstack/react-query'
import { Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { deleteRow } from '@/core/writes'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { Alert } from '@/ui/page/Alert'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { employeeName, employeesOf } from '../employees/employees'
import type { HrProps } from '../hrSections'
import { HoursForm } from './HoursForm'
import { HOUR_COLUMNS, HourFigures, WORK_DATE } from './hourColumns'
import { useRange } from './month'
import { RangeFields } from './RangeFields'
import { approveHours, type Timesheet, timesheetsOf } from './timesheets'

const REFRESH = ['hr_timesheets']

const COLUMNS: DataColumn<Timesheet>[] = [
  WORK_DATE,
  {
    key: 'employee',
    header: 'Employee',
    value: ({ employee }) => employeeName(employee),
    searchable: true,
    hideOnPhone: true,
  },
  {
    key: 'scheduled_hours',
    header: 'Scheduled',
    width: 110,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ scheduled_hours }) => (scheduled_hours ?? 0).toFixed(2),
  },
  ...HOUR_COLUMNS,
]

/** The hours by which people are paid: made of the clock, or typed. */
export default function TimesheetList({ tenantId, branchId }: HrProps) {
  const [range, choose] = useRange()
  const { data, error, refetch } = useQuery(timesheetsOf(tenantId, branchId, range))
  const { data: employees = [] } = useQuery(employeesOf(tenantId, branchId))
  const [opened, setOpened] = useState<Timesheet | 'new' | null>(null)
  const sync = useSave(
    () =>
      callServerFunction('hr-timesheet-sync', {
        tenant_id: tenantId,
        start_date: range.from,
        end_date: range.to,
      }),
    {
      success: ({ timesheets, employees }) =>
        `Synced ${timesheets} timesheets from ${employees} clock-in employees`,
      refresh: REFRESH,
    },
  )
  const approval = useSave(approveHours, { success: 'Hours approved', refresh: REFRESH })
  const deletion = useSave((id: string) => deleteRow('hr_timesheets', id), {
    success: 'Deleted',
    refresh: REFRESH,
  })
  const waiting = data?.filter(({ status }) => status === 'review').length ?? 0

  async function remove({ id, employee }: Timesheet) {
    const isAgreed = await confirm({
      title: `Delete these hours of ${employeeName(employee)}?`,
      consequence: 'The next sync brings back what the clock says of the day.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(id)
  }

  return (
    <>
      <div className="flex shrink-0 flex-wrap items-center gap-2">
        <RangeFields range={range} onChange={choose} />
        <Button
          size="sm"
          variant="outline"
          className="ml-auto"
          disabled={sync.isPending}
          onClick={() => sync.mutate()}
        >
          <RefreshCw className={cn(sync.isPending && 'animate-spin')} />
          Sync clock-in
        </Button>
        <Button size="sm" onClick={() => setOpened('new')}>
          <Plus />
          Add hours
        </Button>
      </div>
      {(data || !error) && <HourFigures rows={data} />}
      {waiting > 0 && (
        <Alert
          variant="warning"
          className="shrink-0"
          title={waiting === 1 ? '1 day waits for you' : `${count(waiting)} days wait for you`}
        >
          <p>Somebody forgot to clock out. These hours are paid once you have corrected or approved them.</p>
        </Alert>
      )}
      <DataTable
        label="Timesheets"
        note="Auto-generated from POS clock-in for opted-in employees, or captured manually."
        fill
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        filters={[{ key: 'status', label: 'Status', kind: 'choice' }]}
        searchPlaceholder="Search by name..."
        onRowClick={setOpened}
        rowMenu={({ payslip_id, source, status, ...sheet }) => [
          status === 'review' && { label: 'Approve', onSelect: () => approval.mutate(sheet.id) },
          source === 'manual' &&
            !payslip_id && {
              label: 'Delete',
              destructive: true,
              onSelect: () => remove({ payslip_id, source, status, ...sheet }),
            },
        ]}
        empty={{ title: 'No timesheet entries in range', description: 'Click “Sync clock-in”.' }}
      />
      <FormDialog open={opened !== null} onClose={() => setOpened(null)}>
        {opened && (
          <HoursForm tenantId={tenantId} employees={employees} sheet={opened === 'new' ? null : opened} />
        )}
      </FormDialog>
    </>
  )
}
