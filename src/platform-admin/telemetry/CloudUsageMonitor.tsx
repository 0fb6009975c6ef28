import { useQuery } from '@tanstack/react-query'
import { CircleAlert, Cloud, Database, Globe, RefreshCw, Timer } from 'lucide-react'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { WhenInSight } from '../insights/WhenInSight'
import { AiBillingItemizedPanel } from './AiBillingItemizedPanel'
import { AiUsageDetailPanel } from './AiUsageDetailPanel'
import { busiestCaller, type CloudUsage, cloudUsage, formatBytes } from './cloudUsage'
import {
  AiGatewayUsage,
  HelpQuestions,
  JobList,
  LargestTables,
  SystemAiCalls,
  scheduleOf,
  WriteActivity,
} from './UsageLists'

const MINUTE_MS = 60_000

/** What the backend's work and its AI calls are spent on. Embedded, it stands on another page. */
export function CloudUsageMonitor({ embedded }: { embedded?: boolean }) {
  const { data, error, isFetching, refetch } = useQuery({ ...cloudUsage, refetchInterval: MINUTE_MS })
  return (
    <div className="flex min-w-0 flex-col gap-4">
      <PageHeader
        embedded={embedded}
        icon={<Cloud />}
        title="Cloud Usage Monitor"
        subtitle="What's actually consuming your Tillora Cloud credits — database, scheduled jobs, and HTTP background calls"
        actions={
          <Button variant="outline" disabled={isFetching} onClick={() => refetch()}>
            <RefreshCw className={cn(isFetching && 'animate-spin')} />
            <span className="max-sm:sr-only">Refresh</span>
          </Button>
        }
      />
      {error ? (
        <LoadError what="The usage" error={error} onRetry={refetch} />
      ) : data ? (
        <Usage usage={data} />
      ) : (
        <Skeleton className="h-96" />
      )}
    </div>
  )
}

function Usage({ usage }: { usage: CloudUsage }) {
  const { at, ai, system_ai, jobs, tables } = usage
  return (
    <>
      <Figures usage={usage} />
      <BusiestJob jobs={jobs} />
      <AiGatewayUsage ai={ai} />
      <WhenInSight className="min-h-96">
        <AiUsageDetailPanel />
      </WhenInSight>
      <SystemAiCalls features={system_ai} />
      <WhenInSight className="min-h-96">
        <AiBillingItemizedPanel />
      </WhenInSight>
      <WhenInSight className="min-h-40">
        <HelpQuestions />
      </WhenInSight>
      <JobList jobs={jobs} />
      <WriteActivity tables={tables} />
      <LargestTables tables={tables} />
      <p className="text-muted-foreground text-xs">
        Snapshot generated {dateTime(at)}. Auto-refreshes every 60 seconds.
      </p>
    </>
  )
}

const MANY_RUNS = 3000

function Figures({ usage: { database_bytes, jobs } }: { usage: CloudUsage }) {
  const runs = jobs.reduce((sum, job) => sum + job.runs, 0)
  const failures = jobs.reduce((sum, job) => sum + job.failures, 0)
  return (
    <StatRow>
      <StatCard
        label="Database size"
        icon={Database}
        value={formatBytes(database_bytes)}
        sub="Total on disk"
      />
      <StatCard
        label="Cron runs / 24h"
        icon={Timer}
        color={runs > MANY_RUNS ? 'warning' : 'success'}
        value={count(runs)}
        sub={`${count(jobs.length)} jobs scheduled`}
      />
      <StatCard
        label="Cron failures / 24h"
        icon={CircleAlert}
        color={failures > 0 ? 'destructive' : 'success'}
        value={count(failures)}
        sub={failures > 0 ? 'Investigate failing jobs' : 'All green'}
      />
      {/* The server functions call out themselves: nothing waits in the database. */}
      <StatCard
        label="pg_net HTTP queue"
        icon={Globe}
        color="info"
        value="—"
        sub="No queue in the database"
      />
    </StatRow>
  )
}

function BusiestJob({ jobs }: Pick<CloudUsage, 'jobs'>) {
  const busiest = busiestCaller(jobs)
  if (!busiest) return null
  return (
    <Alert variant="warning" title="High-frequency job detected">
      {busiest.name} fired {count(busiest.runs)} times in the last 24h ({scheduleOf(busiest)}). Each run
      invokes an edge function — that’s the biggest single driver of Cloud credit spend when no humans are
      using the app.
    </Alert>
  )
}
