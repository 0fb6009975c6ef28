import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { useState } from 'react'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import { PanelHead } from './PanelHead'
import { RunState } from './RunState'
import { scheduledReportName } from './scheduledReports'
import { everyScheduleOf, lastDay, type Run, runsOf, type Schedule } from './schedules'
import { useKeepsAll } from './useKeepsAll'
import { useSendNow } from './useSendNow'

const REFRESH_MS = 30_000

const secondsOf = ({ started_at, finished_at }: Run) =>
  finished_at
    ? `${Math.max(0, Math.round((Date.parse(finished_at) - Date.parse(started_at)) / 100) / 10)}s`
    : ''

const SCHEDULES: DataColumn<Schedule>[] = [
  {
    key: 'name',
    header: 'Name',
    cell: ({ name, is_active }) => (
      <span className="inline-flex max-w-full items-center gap-2">
        <span className={name ? 'truncate' : 'text-muted-foreground italic'}>{name || 'Unnamed'}</span>
        {!is_active && <State>Paused</State>}
      </span>
    ),
  },
  {
    key: 'report_key',
    header: 'Report',
    hideOnPhone: true,
    value: ({ report_key }) => scheduledReportName(report_key),
    cell: ({ report_key, schedule_cron }) => (
      <>
        {scheduledReportName(report_key)}{' '}
        <span className="font-mono text-muted-foreground text-xs">{schedule_cron}</span>
      </>
    ),
  },
  {
    key: 'last_run_at',
    header: 'Last run',
    width: 180,
    hideOnPhone: true,
    cell: ({ last_run_at }) =>
      last_run_at ? (
        <span title={dateTime(last_run_at)}>
          {formatDistanceToNow(new Date(last_run_at), { addSuffix: true })}
        </span>
      ) : (
        '—'
      ),
  },
  {
    key: 'last_status',
    header: 'Last status',
    width: 200,
    cell: ({ last_status, last_error }) => (
      <>
        <RunState status={last_status} />
        {last_error && (
          <span title={last_error} className="text-destructive text-xs">
            {` ${last_error}`}
          </span>
        )}
      </>
    ),
  },
  {
    key: 'failure_count',
    header: 'Failures',
    width: 90,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ failure_count }) =>
      failure_count > 0 ? <State needs="now">{count(failure_count)}</State> : '0',
  },
]

const RUNS: DataColumn<Run>[] = [
  {
    key: 'started_at',
    header: 'Started',
    width: 170,
    cell: ({ started_at }) => dateTime(started_at),
  },
  {
    key: 'report_key',
    header: 'Report',
    searchable: true,
    value: ({ report_key }) => scheduledReportName(report_key),
    cell: ({ report_key }) => scheduledReportName(report_key),
  },
  { key: 'status', header: 'Status', width: 110, cell: ({ status }) => <RunState status={status} /> },
  {
    key: 'recipients',
    header: 'Recipients',
    width: 110,
    numeric: true,
    hideOnPhone: true,
    value: ({ recipients }) => recipients?.length ?? 0,
    cell: ({ recipients }) => count(recipients?.length ?? 0),
  },
  {
    key: 'pdf_bytes',
    header: 'PDF',
    width: 90,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ pdf_bytes }) => (pdf_bytes ? `${Math.round(pdf_bytes / 1024)} KB` : '—'),
  },
  { key: 'duration', header: 'Took', width: 80, hideOnPhone: 'entirely', value: secondsOf, cell: secondsOf },
  { key: 'triggered_by', header: 'Trigger', width: 100, hideOnPhone: 'entirely' },
]

/** What goes out by itself, and whom it has reached. */
export function SchedulingStatus({ tenantId }: { tenantId: string }) {
  const [opened, open] = useState<Run | null>(null)
  const runs = useQuery({ ...runsOf(tenantId), refetchInterval: REFRESH_MS })
  const schedules = useQuery({ ...everyScheduleOf(tenantId), refetchInterval: REFRESH_MS })
  const keepsAll = useKeepsAll(tenantId)
  const { mutate: run } = useSendNow({
    success: 'Run triggered — refreshing in a few seconds',
    failure: 'Failed to trigger run',
  })
  const today = runs.data && lastDay(runs.data)
  const active = schedules.data?.filter(({ is_active }) => is_active).length
  return (
    <div className="grid grid-cols-1 gap-4">
      <PanelHead
        title="Scheduling Status"
        note="Live view of scheduled report deliveries. Auto-refreshes every 30s."
        isLoading={runs.isFetching}
        onRefresh={runs.refetch}
      />
      <StatRow columns={5}>
        <StatCard
          label="Active schedules"
          value={schedules.data ? `${count(active)}/${count(schedules.data.length)}` : '—'}
        />
        <StatCard label="Runs (24h)" value={count(today?.runs)} />
        <StatCard label="Success (24h)" value={count(today?.success)} sub="Handed to the mail service" />
        <StatCard label="Partial (24h)" value={count(today?.partial)} sub="Some addresses failed" />
        <StatCard label="Failed (24h)" value={count(today?.failed)} sub="Nobody got anything" />
      </StatRow>
      <DataTable
        label="Schedule health"
        named
        name="health"
        rows={schedules.data}
        error={schedules.error}
        onRetry={schedules.refetch}
        columns={SCHEDULES}
        rowButtons={['Run now']}
        rowMenu={({ id, branch_id }) => [
          (keepsAll || branch_id !== null) && { label: 'Run now', inRow: true, onSelect: () => run(id) },
        ]}
        empty={{ title: 'No schedules configured yet.' }}
      />
      <DataTable
        label="Recent runs (last 100)"
        named
        name="runs"
        rows={runs.data}
        error={runs.error}
        onRetry={runs.refetch}
        columns={RUNS}
        onRowClick={open}
        empty={{ title: 'No runs yet — they will appear here as the scheduler executes.' }}
      />
      <Dialog open={opened !== null} onOpenChange={(isOpen) => isOpen || open(null)}>
        <DialogContent aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>{opened && scheduledReportName(opened.report_key)}</DialogTitle>
          </DialogHeader>
          <DialogBody>{opened && <RunDetails run={opened} />}</DialogBody>
        </DialogContent>
      </Dialog>
    </div>
  )
}

function RunDetails({ run }: { run: Run }) {
  const addresses = run.recipients ?? []
  const results = run.results.length
    ? run.results
    : addresses.map((email) => ({ email, status: run.status, error: undefined }))
  return (
    <div className="grid grid-cols-1 gap-4">
      {run.error && <p className="whitespace-pre-line text-destructive">{run.error}</p>}
      <Section title={`Recipients (${addresses.length})`}>
        <Facts
          facts={results.map(({ email, status, error }) => ({
            label: email,
            value: error ?? <RunState status={status} />,
          }))}
        />
      </Section>
    </div>
  )
}
