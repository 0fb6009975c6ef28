import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { Facts } from '@/ui/Facts'
import { StatCard, StatRow } from '@/ui/StatCard'
import { RunState } from './RunState'
import { scheduledReportName } from './scheduledReports'
import { activeSchedulesOf, lastDay, type Run, runsOf } from './schedules'

const REFRESH_MS = 30_000

const secondsOf = ({ started_at, finished_at }: Run) =>
  finished_at
    ? `${Math.max(0, Math.round((Date.parse(finished_at) - Date.parse(started_at)) / 100) / 10)}s`
    : ''

const COLUMNS: DataColumn<Run>[] = [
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

/** What went out, and whom it has reached. */
export function SchedulingStatus({ tenantId }: { tenantId: string }) {
  const [opened, open] = useState<Run | null>(null)
  const { data: runs, error, refetch } = useQuery({ ...runsOf(tenantId), refetchInterval: REFRESH_MS })
  const { data: schedules } = useQuery(activeSchedulesOf(tenantId))
  const today = runs && lastDay(runs)
  return (
    <div className="grid grid-cols-1 gap-4">
      <StatRow>
        <StatCard label="Runs (24h)" value={count(today?.runs)} sub={schedules ?? '—'} />
        <StatCard label="Success (24h)" value={count(today?.success)} sub="Handed to the mail service" />
        <StatCard label="Partial (24h)" value={count(today?.partial)} sub="Some addresses failed" />
        <StatCard label="Failed (24h)" value={count(today?.failed)} sub="Nobody got anything" />
      </StatRow>
      <DataTable
        label="Recent runs (last 100)"
        named
        name="runs"
        rows={runs}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        onRowClick={open}
        empty={{ title: 'No runs yet — they will appear here as the scheduler executes.' }}
      />
      <Dialog open={opened !== null} onOpenChange={(isOpen) => isOpen || open(null)}>
        <DialogContent aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>{opened && scheduledReportName(opened.report_key)}</DialogTitle>
          </DialogHeader>
          <DialogBody className="grid grid-cols-1 gap-4">
            {opened?.error && <p className="whitespace-pre-line text-destructive">{opened.error}</p>}
            <Facts
              facts={(opened?.results.length
                ? opened.results
                : (opened?.recipients ?? []).map((email) => ({
                    email,
                    status: opened!.status,
                    error: undefined,
                  }))
              ).map(({ email, status, error }) => ({
                label: email,
                value: error ?? <RunState status={status} />,
              }))}
            />
          </DialogBody>
        </DialogContent>
      </Dialog>
    </div>
  )
}
