import { useQuery } from '@tanstack/react-query'
import { dateTime } from '@/shared/officeText'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { statusChange, type UnitEvent, unitTimeline } from './serialUnits'

/** All that has happened to a unit, the latest first. */
export function UnitTimeline({ unitId }: { unitId: string }) {
  const { data: events, error, refetch } = useQuery(unitTimeline(unitId))
  return (
    <Section title="Chain of custody" note="Events are only ever added.">
      {error && !events && <LoadError what="The timeline" error={error} onRetry={refetch} />}
      {!error && !events && <Skeleton className="h-24" />}
      {events?.length === 0 && <p className="text-muted-foreground">No events recorded.</p>}
      {events && events.length > 0 && (
        <ol className="grid gap-4 border-l pl-4">
          {events.map((event) => (
            <li key={event.id}>
              <p>
                <span className="font-medium">{event.event_type}</span>{' '}
                <span className="text-muted-foreground">{statusChange(event)}</span>
              </p>
              <p className="text-muted-foreground">{whenAndWho(event)}</p>
              {event.notes && <p className="whitespace-pre-line wrap-anywhere">{event.notes}</p>}
            </li>
          ))}
        </ol>
      )}
    </Section>
  )
}

const whenAndWho = ({ occurred_at, actor_name, source_type, source_number }: UnitEvent) =>
  [
    dateTime(occurred_at),
    actor_name && `by ${actor_name}`,
    [source_type, source_number].filter(Boolean).join(' '),
  ]
    .filter(Boolean)
    .join(' · ')
