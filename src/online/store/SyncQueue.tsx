import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { callServerFunction } from '@/core/serverFunctions'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { type QueueCounts, readQueue, requeue } from './storeActivity'

const TILES: readonly [keyof QueueCounts, string, string?][] = [
  ['queued', 'Queued'],
  ['running', 'Running'],
  ['done', 'Done 24h', 'text-success'],
  ['failed', 'Failed', 'text-warning'],
  ['dead', 'Dead', 'text-destructive'],
]

/** While the backend works through the queue, its figures move. */
const WATCHED_MS = 5000

export function SyncQueue({ storeId }: { storeId: string }) {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['woocommerce_sync_jobs', storeId, 'queue'],
    queryFn: () => readQueue(storeId),
    refetchInterval: ({ state: { data } }) =>
      data && data.counts.queued + data.counts.running > 0 ? WATCHED_MS : false,
  })
  const refresh = ['woocommerce_sync_jobs']
  const drain = useSave(() => callServerFunction('woocommerce-cron', { storeId }), {
    success: 'Drain triggered',
    failure: 'Drain failed',
    refresh,
  })
  const retry = useSave(requeue, { success: 'Requeued', refresh })
  if (error && !data) return <LoadError what="The queue" error={error} onRetry={refetch} />
  return (
    <Section
      title="Outbound sync queue"
      action={
        <div className="flex gap-2">
          <Button
            size="icon"
            variant="outline"
            aria-label="Refresh the queue"
            disabled={isFetching}
            onClick={() => refetch()}
          >
            <RefreshCw className={cn(isFetching && 'animate-spin motion-reduce:animate-none')} />
          </Button>
          <Button variant="outline" disabled={drain.isPending} onClick={() => drain.mutate()}>
            Drain now
          </Button>
        </div>
      }
    >
      <dl className="grid grid-cols-3 gap-4 sm:grid-cols-5">
        {TILES.map(([key, label, look]) => (
          <div key={key}>
            <dt className="text-muted-foreground">{label}</dt>
            <dd className={cn('font-semibold text-xl tabular-nums', data?.counts[key] ? look : undefined)}>
              {count(data?.counts[key])}
            </dd>
          </div>
        ))}
      </dl>
      {data && data.dead.length > 0 && (
        <section className="mt-6">
          <h3 className="mb-1 font-medium">Dead-lettered</h3>
          <ul className="divide-y divide-hairline">
            {data.dead.map((job) => (
              <li key={job.id} className="flex min-h-10 flex-wrap items-center gap-x-4 py-1">
                <span className="text-destructive">{job.kind}</span>
                <span className="text-muted-foreground tabular-nums">{dateTime(job.updated_at)}</span>
                <span
                  className="min-w-0 flex-1 basis-48 truncate text-destructive"
                  title={job.last_error ?? ''}
                >
                  {job.last_error ?? 'Unknown error'}
                </span>
                <Button
                  size="sm"
                  variant="outline"
                  disabled={retry.isPending}
                  onClick={() => retry.mutate(job)}
                >
                  Retry
                </Button>
              </li>
            ))}
          </ul>
        </section>
      )}
    </Section>
  )
}
