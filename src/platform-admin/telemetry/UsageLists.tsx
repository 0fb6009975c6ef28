import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { capitalised } from '@/shared/capitals'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Facts } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import { aiUsage, featureLabel, USUAL_HOURS, type UsageSum } from './aiUsage'
import {
  type CloudUsage,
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

const NAME: DataColumn<TableUsage> = {
  key: 'id',
  header: 'Table',
  searchable: true,
  cell: ({ id }) => inCode(id),
}

const WRITE_COLUMNS: DataColumn<TableUsage>[] = [
  NAME,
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
    width: 100,
    hideOnPhone: 'entirely',
    sortable: false,
    value: writeLoad,
    cell: (table) => (
      <State needs={writeLoad(table) === 'High' ? 'soon' : undefined}>{writeLoad(table)}</State>
    ),
  },
]

const SIZE_COLUMNS: DataColumn<TableUsage>[] = [
  NAME,
  {
    key: 'rows',
    header: 'Rows',
    hint: 'As the database last estimated them; a dash until it has.',
    numeric: true,
    width: 140,
    cell: ({ rows }) => count(rows),
  },
  { key: 'bytes', header: 'Size', numeric: true, width: 140, cell: ({ bytes }) => formatBytes(bytes) },
]

const FEATURE_COLUMNS: DataColumn<UsageSum>[] = [
  { key: 'id', header: 'Feature', value: ({ id }) => featureLabel(id) },
  { key: 'calls', header: 'Calls', numeric: true, width: 120, cell: ({ calls }) => count(calls) },
  { key: 'units', header: 'Units', numeric: true, width: 120, cell: ({ units }) => count(units) },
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
  { key: 'created_at', header: 'When', width: 150, cell: ({ created_at }) => dateTime(created_at) },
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
    key: 'question',
    header: 'Question',
    searchable: true,
    sortable: false,
    cell: ({ question }) => question ?? '—',
  },
]

export const JobList = ({ jobs }: { jobs: Job[] }) => (
  <Section
    title="Scheduled jobs (pg_cron)"
    note="Every job here costs CPU + (usually) an edge function call. Reduce frequency on jobs that don't need to run every minute."
  >
    <DataTable
      name="jobs"
      label="Scheduled jobs"
      rows={jobs}
      columns={JOB_COLUMNS}
      defaultSort={{ key: 'estimate', direction: 'desc' }}
      searchPlaceholder="Search job…"
      className="max-h-[30rem]"
      empty={{ title: 'No job has run in the last 24 hours' }}
    />
  </Section>
)

export const WriteActivity = ({ tables }: { tables: TableUsage[] }) => (
  <Section
    title="Write activity by table (last 24h)"
    note="Every INSERT/log row consumes Cloud compute. High-volume writers (heartbeats, analytics, performance metrics, audit logs) are often the silent driver of Cloud-credit burn even when no humans are using the app. Add retention / cleanup jobs for anything that grows forever."
  >
    <DataTable
      name="tables"
      label="Write activity"
      rows={tables.filter(({ writes_day }) => writes_day > 0)}
      columns={WRITE_COLUMNS}
      defaultSort={{ key: 'writes_day', direction: 'desc' }}
      searchPlaceholder="Search table…"
      className="max-h-[30rem]"
      empty={{ title: 'No write activity in the last 24h.' }}
    />
  </Section>
)

const LARGEST = 20

export const LargestTables = ({ tables }: { tables: TableUsage[] }) => (
  <Section
    title={`Top ${LARGEST} tables by storage`}
    note="Large log tables that grow forever inflate database size and backup cost. Add a retention/cleanup job for anything that doesn't need long history."
  >
    <DataTable
      bare
      inAddress={false}
      label="Largest tables"
      rows={tables.toSorted((one, other) => other.bytes - one.bytes).slice(0, LARGEST)}
      columns={SIZE_COLUMNS}
    />
  </Section>
)

/** Read as the detail below it is: each feature of the last 30 days. */
export function AiGatewayUsage({ ai: { calls, units, last_call } }: Pick<CloudUsage, 'ai'>) {
  const { data } = useQuery(aiUsage(USUAL_HOURS, {}))
  return (
    <Section
      title="AI Gateway Usage (last 30 days)"
      note="These are calls to Tillora AI (separate from the Cloud compute/database credits). Billed against your AI balance, not your Cloud balance."
    >
      <div className="grid grid-cols-1 gap-x-8 gap-y-3 lg:grid-cols-[20rem_minmax(0,1fr)]">
        <Facts
          facts={[
            { label: 'Total AI calls', value: <strong>{count(calls)}</strong> },
            { label: 'Total units billed', value: <strong>{count(units)}</strong> },
            { label: 'Last AI call', value: last_call ? dateTime(last_call) : 'Never' },
          ]}
        />
        <DataTable
          bare
          inAddress={false}
          label="AI gateway usage"
          rows={data?.features}
          columns={FEATURE_COLUMNS}
          className="max-h-72"
          empty={{ title: 'No AI Gateway calls in the last 30 days' }}
        />
      </div>
    </Section>
  )
}

export const SystemAiCalls = ({ features }: { features: SystemAi[] }) => (
  <Section
    title="System / public AI calls (last 30 days)"
    note="AI calls that aren't tied to a tenant — public landing chatbot, admin tools, batch jobs. These still bill against your AI balance, so spikes here explain “where did the $$ go?”"
  >
    <DataTable
      bare
      name="system"
      label="System AI calls"
      rows={features}
      columns={SYSTEM_COLUMNS}
      empty={{ title: 'No untracked system AI calls in the last 30 days.' }}
    />
  </Section>
)

export function HelpQuestions() {
  // The list begins where it began, however long somebody scrolls.
  const [source] = useState(helpQuestionsSince)
  return (
    <Section
      title={`Zippie-Chat usage (last ${QUESTION_DAYS} days · who, which tenant, when)`}
      note="Every Zippie help-bot question, attributed to the signed-in user and their tenant."
    >
      <DataTable
        name="questions"
        label="Help questions"
        source={source}
        columns={QUESTION_COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search question…"
        className="max-h-[30rem]"
        empty={{ title: `No Zippie-Chat usage in the last ${QUESTION_DAYS} days.` }}
      />
    </Section>
  )
}
