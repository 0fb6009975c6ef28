import { Plus } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { deleteRow, reachedRow } from '@/core/writes'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Switch } from '@/ui/fields/Switch'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { RunState } from './RunState'
import { ScheduleForm } from './ScheduleForm'
import { timesInWords } from './scheduleCron'
import { scheduledReportName } from './scheduledReports'
import { type Schedule, type SchedulePlace, schedulesOf } from './schedules'
import { useKeepsAll } from './useKeepsAll'
import { useSendNow } from './useSendNow'

const columnsWith = (
  mayChange: (schedule: Schedule) => boolean,
  turn: (schedule: Schedule) => void,
): DataColumn<Schedule>[] => [
  {
    key: 'report_key',
    header: 'Report',
    cell: ({ report_key, name }) => {
      const report = scheduledReportName(report_key)
      return name ? `${name} (${report})` : report
    },
  },
  {
    key: 'branch',
    header: 'Scope',
    width: 130,
    sortable: false,
    hideOnPhone: true,
    cell: ({ branch_id, branch }) => (branch_id ? (branch?.name ?? 'Branch') : 'Tenant-wide'),
  },
  {
    key: 'schedule_cron',
    header: 'Schedule',
    width: 140,
    sortable: false,
    hideOnPhone: true,
    cell: ({ schedule_cron, timezone }) => (
      <span title={`${schedule_cron} (${timezone})`}>{timesInWords(schedule_cron, timezone)}</span>
    ),
  },
  {
    key: 'recipients',
    header: 'Recipients',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ recipients }) => recipients.join(', ') || '—',
  },
  {
    key: 'is_active',
    header: 'Active',
    width: 72,
    sortable: false,
    hideOnPhone: true,
    cell: (schedule) =>
      mayChange(schedule) ? (
        <Switch
          aria-label={`${schedule.name || scheduledReportName(schedule.report_key)} is sent`}
          checked={schedule.is_active}
          onCheckedChange={() => turn(schedule)}
        />
      ) : (
        <State>{schedule.is_active ? 'Active' : 'Paused'}</State>
      ),
  },
  {
    key: 'last_run_at',
    header: 'Last Run',
    width: 150,
    hideOnPhone: 'entirely',
    cell: ({ last_run_at }) => dateTime(last_run_at),
  },
  {
    key: 'last_status',
    header: 'Status',
    width: 92,
    sortable: false,
    cell: ({ last_status, last_error }) => (
      <span title={last_error ?? undefined}>
        <RunState status={last_status} />
      </span>
    ),
  },
]

async function switchActive({ id, is_active }: Schedule) {
  const { data } = await backendClient
    .from('bi_report_schedules')
    .update({ is_active: !is_active })
    .eq('id', id)
    .select('id')
    .throwOnError()
  reachedRow(data)
}

/** Reports that go out by the clock. */
export function ReportSchedules({ place }: { place: SchedulePlace }) {
  const [edited, edit] = useState<Schedule | 'new' | null>(null)
  const keepsAll = useKeepsAll(place.tenantId)
  const mayChange = useCallback((schedule: Schedule) => keepsAll || schedule.branch_id !== null, [keepsAll])
  const refresh = ['bi_report_schedules']
  const { mutate: turn } = useSave(switchActive, { refresh })
  const columns = useMemo(() => columnsWith(mayChange, turn), [mayChange, turn])
  const removing = useSave((id: string) => deleteRow('bi_report_schedules', id), {
    success: 'Schedule deleted',
    refresh,
  })
  const trying = useSendNow({
    success: 'Test run triggered — check your inbox shortly',
    failure: 'Failed to trigger test run',
  })

  async function remove({ id, name, report_key }: Schedule) {
    const isAgreed = await confirm({
      title: `Delete the schedule "${name || scheduledReportName(report_key)}"?`,
      consequence: 'Its mails end. What was sent stays in the list of runs.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removing.mutate(id)
  }

  return (
    <>
      <DataTable
        label="Report Schedules"
        named
        note="Mailed as a PDF, about the days that are over."
        name="schedules"
        source={useMemo(() => schedulesOf(place), [place])}
        columns={columns}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={edit}
        rowButtons={['Test']}
        rowMenu={(schedule) =>
          mayChange(schedule)
            ? [
                { label: 'Edit schedule', onSelect: () => edit(schedule) },
                {
                  label: 'Test',
                  hint: 'Run now and email recipients',
                  inRow: true,
                  onSelect: () => trying.mutate(schedule.id),
                },
                {
                  label: schedule.is_active ? 'Pause' : 'Resume',
                  onSelect: () => turn(schedule),
                },
                { label: 'Delete schedule', onSelect: () => void remove(schedule), destructive: true },
              ]
            : []
        }
        actions={
          <Button size="sm" onClick={() => edit('new')}>
            <Plus /> New Schedule
          </Button>
        }
        empty={{ title: 'No scheduled reports yet' }}
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        <ScheduleForm
          place={place}
          keepsAll={keepsAll}
          schedule={edited === 'new' ? null : edited}
          readOnly={edited !== null && edited !== 'new' && !mayChange(edited)}
        />
      </FormDialog>
    </>
  )
}
