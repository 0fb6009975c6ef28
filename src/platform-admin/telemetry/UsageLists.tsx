import { useState } from 'react'
import { capitalised } from '@/shared/capitals'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { Section } from '@/ui/Section'
import { State } from '@/ui/State'
import {
  formatBytes,
  type HelpQuestion,
  helpQuestionsSince,
  type Job,
  jobLoad,
  perMinute,
  QUESTION_DAYS,
  runsPerDay,
  type SystemAi,
  type TableUsage,
  writeLoad,
} from './cloudUsage'

const inCode = (text: string) => <span className="truncate font-mono text-xs">{text}</span>

export const scheduleOf = ({ schedule, every_minutes = 0 }: Job) => {
  if (schedule) return schedule
  if (every_minutes < 1) return `Every ${count(every_minutes * 60)} s`
  return every_minutes === 1 ? 'Every minute' : `Every ${count(every_minutes)} min`
}

const JOB_COLUMNS: DataColumn<Job>[] = [
  { key: 'name', header: 'Job', searchable: true, value: ({ name }) => capitalised(name) },
  { key: 'schedule', header: 'Schedule', width: 130, hideOnPhone: true, sortable: false, value: scheduleOf },
  {
    key: 'estimate',
    header: 'Est. /day',
    numeric: true,
    width: 110,
    hideOnPhone: 'entirely',
    value: runsPerDay,
    cell: (job) => count(runsPerDay(job)),
  },
  { key: 'runs', header: 'Runs 24h', numeric: true, width: 110, cell: ({ runs }) => count(runs) },
  {
    key: 'failures',
    header: 'Failures',
    numeric: true,
    width: 100,
    cell: ({ failures }) => (failures > 0 ? <State needs="now">{count(failures)}</State> : '—'),
  },
  {
    key: 'avg_ms',
    header: 'Avg ms',
    numeric: true,
    width: 100,
    hideOnPhone: 'entirely',
    cell: ({ avg_ms }) => (avg_ms ? count(avg_ms) : '—'),
  },
  {
    key: 'load',
    header: 'Load',
    width: 110,
    hideOnPhone: 'entirely',
    sortable: false,
    value: jobLoad,
    // A job of the database alone may be busy: only one that calls server functions costs more for it.
    cell: (job) => (
      <State needs={job.calls_function && jobLoad(job) === 'High' ? 'soon' : undefined}>{jobLoad(job)}</State>
    ),
  },
]

const TABLE_COLUMNS: DataColumn<TableUsage>[] = [
  { key: 'id', header: 'Table', searchable: true, cell: ({ id }) => inCode(id) },
  {
    key: 'rows',
    header: 'Rows',
    hint: 'As the database last estimated them; a dash until it has.',
    numeric: true,
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ rows }) => count(rows),
  },
  { key: 'bytes', header: 'Size', numeric: true, width: 110, cell: ({ bytes }) => formatBytes(bytes) },
  {
    key: 'writes_day',
    header: 'Writes 24h',
    numeric: true,
    width: 120,
    cell: ({ writes_day }) => count(writes_day),
  },
  {
    key: 'writes_hour',
    header: 'Writes 1h',
    numeric: true,
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ writes_hour }) => count(writes_hour),
  },
  {
    key: 'per_minute',
    header: 'Per minute (1h)',
    numeric: true,
    width: 140,
    hideOnPhone: 'entirely',
    value: ({ writes_hour }) => writes_hour,
    cell: ({ writes_hour }) => perMinute(writes_hour),
  },
  {
    key: 'last_write',
    header: 'Last write',
    hint: 'Looked at every ten minutes.',
    width: 160,
    hideOnPhone: 'entirely',
    cell: ({ last_write }) => dateTime(last_write),
  },
  {
    key: 'load',
    header: 'Load',
    width: 90,
    hideOnPhone: 'entirely',
    sortable: false,
    value: writeLoad,
    cell: (table) => (
      <State needs={writeLoad(table) === 'High' ? 'soon' : undefined}>{writeLoad(table)}</State>
    ),
  },
]

const SYSTEM_COLUMNS: DataColumn<SystemAi>[] = [
  { key: 'id', header: 'Feature' },
  { key: 'calls', header: 'Calls', numeric: true, width: 96, cell: ({ calls }) => count(calls) },
  { key: 'units', header: 'Units', numeric: true, width: 96, cell: ({ units }) => count(units) },
  {
    key: 'last_call',
    header: 'Last call',
    width: 160,
    hideOnPhone: true,
    cell: ({ last_call }) => dateTime(last_call),
  },
]

const QUESTION_COLUMNS: DataColumn<HelpQuestion>[] = [
  {
    // People's own words stay in their conversations.
    key: 'answer',
    header: 'Answered With',
    searchable: true,
    sortable: false,
  },
  {
    key: 'tenant',
    header: 'Tenant',
    width: 200,
    hideOnPhone: true,
    sortable: false,
    value: ({ tenant }) => tenant?.name ?? 'No tenant',
  },
  {
    key: 'person',
    header: 'User',
    width: 200,
    hideOnPhone: true,
    sortable: false,
    value: ({ person }) => person?.full_name || person?.email || 'Anonymous',
  },
  {
    key: 'page_context',
    header: 'Page',
    width: 160,
    hideOnPhone: 'entirely',
    sortable: false,
    value: ({ page_context }) => page_context ?? '—',
  },
  {
    key: 'created_at',
    header: 'When',
    width: 160,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

export const JobList = ({ jobs }: { jobs: Job[] }) => (
  <DataTable
    name="jobs"
    label="Scheduled jobs"
    rows={jobs}
    columns={JOB_COLUMNS}
    defaultSort={{ key: 'estimate', direction: 'desc' }}
    searchPlaceholder="Search job…"
    empty={{ title: 'No job has run in the last 24 hours' }}
  />
)

export const TableList = ({ tables }: { tables: TableUsage[] }) => (
  <DataTable
    name="tables"
    label="Tables"
    rows={tables}
    columns={TABLE_COLUMNS}
    defaultSort={{ key: 'writes_day', direction: 'desc' }}
    searchPlaceholder="Search table…"
  />
)

export const SystemAiCalls = ({ features }: { features: SystemAi[] }) => (
  <Section
    title="System / public AI calls (last 30 days)"
    note="Calls that belong to no tenant, such as those of the platform’s own people. They are billed all the same."
  >
    <DataTable
      bare
      name="system"
      label="System AI calls"
      rows={features}
      columns={SYSTEM_COLUMNS}
      empty={{ title: 'No system AI calls in the last 30 days' }}
    />
  </Section>
)

export function HelpQuestions() {
  // The list begins where it began, however long somebody scrolls.
  const [source] = useState(helpQuestionsSince)
  return (
    <DataTable
      name="questions"
      label="Help questions"
      source={source}
      columns={QUESTION_COLUMNS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search answer…"
      empty={{ title: `Nobody has asked the help assistant in the last ${QUESTION_DAYS} days` }}
    />
  )
}
