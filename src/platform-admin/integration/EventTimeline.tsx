import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { ArrowDownLeft, ArrowUpRight } from 'lucide-react'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { EventState } from './EventState'
import { newestEvents, whoIsMeant } from './integration'

export function EventTimeline() {
  const { data: events, error, refetch } = useQuery(newestEvents)
  if (!events) {
    return error ? (
      <LoadError what="The events" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-96" />
    )
  }
  if (events.length === 0) {
    return (
      <EmptyState title="No integration events yet" description="Events will appear here as syncs occur." />
    )
  }
  return (
    <ol aria-label="Integration Timeline" className="divide-y divide-hairline">
      {events.map((event) => {
        const Arrow = event.direction === 'inbound' ? ArrowDownLeft : ArrowUpRight
        return (
          <li key={event.id} className="flex gap-3 py-2">
            <Arrow aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
            <div className="min-w-0 grow">
              <p className="flex flex-wrap gap-x-3">
                <span className="font-medium">{event.event_type?.replaceAll('_', ' ')}</span>
                <EventState state={event.status} />
              </p>
              <p className="wrap-anywhere text-muted-foreground text-xs">
                {[`${event.source_system} → ${event.target_system}`, ...whoIsMeant(event.payload)].join(
                  ' • ',
                )}
              </p>
              {event.error_message && (
                <p className="truncate text-destructive text-xs">{event.error_message}</p>
              )}
            </div>
            <time dateTime={event.created_at} className="shrink-0 text-muted-foreground text-xs">
              {formatDistanceToNow(event.created_at, { addSuffix: true })}
            </time>
          </li>
        )
      })}
    </ol>
  )
}
