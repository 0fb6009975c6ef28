import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { count, dateTime } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Figure, FigureRow } from '@/ui/Figure'
import { LoadError } from '@/ui/LoadError'
import { Skeleton } from '@/ui/Skeleton'
import { State } from '@/ui/State'
import { TabbedSections } from '@/ui/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { AiBillingItemizedPanel } from './AiBillingItemizedPanel'
import { AiUsageDetailPanel } from './AiUsageDetailPanel'
import { busiestCaller, type CloudUsage, cloudUsage, formatBytes } from './cloudUsage'
import { HelpQuestions, JobList, SystemAiCalls, scheduleOf, TableList } from './UsageLists'

const MINUTE_MS = 60_000
const PART = 'part'

/** What the backend's work and its AI calls are spent on. */
export function CloudUsageMonitor() {
  const [params, change] = useAddress()
  const { data, error, isFetching, refetch } = useQuery({ ...cloudUsage, refetchInterval: MINUTE_MS })
  const ofUsage = (show: (usage: CloudUsage) => ReactNode) => {
    if (error) return <LoadError what="The usage" error={error} onRetry={refetch} />
    return data ? show(data) : <Skeleton className="h-96" />
  }
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <div className="flex flex-wrap items-center gap-3">
        <Button size="sm" variant="outline" disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} /> Refresh
        </Button>
        {data && <p className="text-muted-foreground">As at {dateTime(data.at)}. Read again each minute.</p>}
      </div>
      {data && !error && <Figures usage={data} />}
      <TabbedSections
        value={params.get(PART) ?? 'jobs'}
        onValueChange={(part) => change((now) => now.set(PART, part))}
        tabs={[
          { value: 'jobs', label: 'Scheduled Jobs', content: ofUsage(({ jobs }) => <JobList jobs={jobs} />) },
          {
            value: 'tables',
            label: 'Tables',
            content: ofUsage(({ tables }) => <TableList tables={tables} />),
          },
          { value: 'ai-usage', label: 'AI Usage', content: <AiUsageDetailPanel /> },
          {
            value: 'system-ai',
            label: 'System AI Calls',
            content: ofUsage(({ system_ai }) => <SystemAiCalls features={system_ai} />),
          },
          { value: 'ai-billing', label: 'AI Billing', content: <AiBillingItemizedPanel /> },
          { value: 'questions', label: 'Help Questions', content: <HelpQuestions /> },
        ]}
      />
    </div>
  )
}

function Figures({ usage: { database_bytes, ai, jobs, writes_since, tables } }: { usage: CloudUsage }) {
  const runs = jobs.reduce((sum, job) => sum + job.runs, 0)
  const failures = jobs.reduce((sum, job) => sum + job.failures, 0)
  const writes = tables.reduce((sum, table) => sum + table.writes_day, 0)
  const busiest = busiestCaller(jobs)
  return (
    <>
      {busiest && (
        <Alert variant="warning" title="High-frequency job detected">
          {busiest.name} ran {count(busiest.runs)} times in the last 24 hours ({scheduleOf(busiest)}), and
          calls a server function each time.
        </Alert>
      )}
      <FigureRow>
        <Figure
          label="Database size"
          value={formatBytes(database_bytes)}
          note={`${count(tables.length)} tables and what belongs to them`}
        />
        <Figure
          label="Job runs (24h)"
          value={jobs.length > 0 ? count(runs) : '—'}
          note={
            jobs.length === 0 ? (
              'No job has run'
            ) : failures > 0 ? (
              <State needs="now">{count(failures)} failed</State>
            ) : (
              'None failed'
            )
          }
        />
        <Figure
          label="Writes (24h)"
          value={writes_since ? count(writes) : '—'}
          note={writes_since ? `Since ${dateTime(writes_since)}` : 'Not counted yet'}
        />
        <Figure
          label="AI calls (30 days)"
          value={count(ai.calls)}
          note={ai.last_call ? `${count(ai.units)} units, last ${dateTime(ai.last_call)}` : 'None was made'}
        />
      </FigureRow>
    </>
  )
}
