import { useQuery } from '@tanstack/react-query'
import { Activity, Database, Gauge, RefreshCw, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { ReportChart } from '@/frame/output/ReportChart'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { bucketLabel, errorRate, needsOf, type PerformanceFigures, type Speed } from './performance'

const WINDOWS = [
  { value: 60, label: '1h' },
  { value: 360, label: '6h' },
  { value: 1440, label: '24h' },
  { value: 10_080, label: '7d' },
]
const USUAL_MINUTES = 360
const CHART_HEIGHT = 240

type Endpoint = PerformanceFigures['endpoints'][number] & { id: string }

const COLUMNS: DataColumn<Endpoint>[] = [
  {
    key: 'name',
    header: 'Name',
    cell: ({ name }) => <span className="truncate font-mono text-xs">{name}</span>,
  },
  { key: 'type', header: 'Type', width: 80, hideOnPhone: 'entirely' },
  {
    key: 'calls',
    header: 'Calls',
    numeric: true,
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ calls }) => count(calls),
  },
  {
    key: 'failures',
    header: 'Failures',
    numeric: true,
    width: 100,
    hideOnPhone: 'entirely',
    cell: ({ failures }) => (failures > 0 ? <State needs="now">{count(failures)}</State> : '—'),
  },
  { key: 'p95', header: 'p95 (ms)', numeric: true, width: 100, cell: ({ p95 }) => count(p95) },
]

/** How long the backend takes, as the browsers of signed-in people measure it. */
export function PerformanceMonitor() {
  const [minutes, setMinutes] = useState(USUAL_MINUTES)
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['performance_metrics', minutes],
    async queryFn() {
      const { data: figures } = await backendClient
        .rpc('performance_figures', { _minutes: minutes })
        .throwOnError()
      return figures as unknown as PerformanceFigures
    },
  })
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <div className="flex flex-wrap items-center gap-3">
        <SegmentedToggle options={WINDOWS} value={minutes} onChange={setMinutes} />
        <Button size="sm" variant="outline" disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} /> Refresh
        </Button>
        <p className="text-muted-foreground sm:ml-auto">
          Measured by signed-in people’s browsers. Tills send no samples.
        </p>
      </div>
      {data ? (
        <Figures figures={data} minutes={minutes} />
      ) : error ? (
        <LoadError what="The figures" error={error} onRetry={refetch} />
      ) : (
        <Skeleton className="h-96" />
      )}
    </div>
  )
}

const speedFigure = (speed: Speed | null, missing: string) =>
  speed
    ? { value: `${count(speed.p95)} ms`, sub: `p50 ${count(speed.p50)} ms` }
    : { value: '—', sub: missing }

function Figures({ figures, minutes }: { figures: PerformanceFigures; minutes: number }) {
  const { samples, calls, failed, api, db, buckets, endpoints } = figures
  const rate = errorRate({ calls, failed })
  const rows = buckets.map((bucket) => ({
    ...bucket,
    label: bucketLabel(bucket.at, minutes),
    rate: errorRate(bucket),
  }))
  const nothing = 'No samples in this window yet.'
  return (
    <>
      <StatRow>
        <StatCard label="API p95" icon={Gauge} {...speedFigure(api, 'No samples')} />
        <StatCard label="DB p95" icon={Database} color="info" {...speedFigure(db, 'Nothing measures it')} />
        <StatCard
          label="Error rate"
          icon={TriangleAlert}
          color="warning"
          value={rate === null ? '—' : `${rate.toFixed(2)}%`}
          sub={rate === null ? 'No samples' : <State needs={needsOf(rate)}>{count(failed)} failed</State>}
        />
        <StatCard
          label="Requests"
          icon={Activity}
          color="success"
          value={calls > 0 ? count(calls) : '—'}
          sub={
            calls > 0
              ? `Estimated from ${count(samples)} ${samples === 1 ? 'sample' : 'samples'}`
              : 'No samples'
          }
        />
      </StatRow>
      <div className="grid gap-4 xl:grid-cols-2">
        <Section
          title="Latency over time (p95, ms)"
          note="Tracks the slowest 5% of API and database calls per bucket."
        >
          <ReportChart
            type="area"
            data={samples > 0 ? rows : []}
            xKey="label"
            series={[
              { key: 'api_p95', label: 'API p95' },
              ...(db ? [{ key: 'db_p95', label: 'DB p95' }] : []),
            ]}
            height={CHART_HEIGHT}
            empty={nothing}
          />
        </Section>
        <Section title="Error rate over time (%)" note="Failed requests vs total requests per bucket.">
          <ReportChart
            type="bar"
            data={samples > 0 ? rows : []}
            xKey="label"
            series={[{ key: 'rate', label: 'Error rate %', color: 'var(--destructive-base)' }]}
            height={CHART_HEIGHT}
            empty={nothing}
          />
        </Section>
      </div>
      <Section title="Slowest endpoints" note="Top 10 endpoints by p95 latency in the selected window.">
        <DataTable
          bare
          inAddress={false}
          label="Slowest endpoints"
          rows={endpoints.map((endpoint) => ({ ...endpoint, id: `${endpoint.type} ${endpoint.name}` }))}
          columns={COLUMNS}
          empty={{ title: nothing }}
        />
      </Section>
    </>
  )
}
