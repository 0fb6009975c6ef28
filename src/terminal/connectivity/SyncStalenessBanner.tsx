/*
 * Warns in two degrees that this terminal's sales haven't reached the cloud, going by the
 * staleness hook, and draws nothing while the last sync is recent enough.
 */
import { TriangleAlert, WifiOff } from 'lucide-react'
import { cn } from '@/ui/cn'
import { useSyncStaleness } from './useSyncStaleness'

const ADVICE =
  "The branch day-end can't process this terminal's sales until it syncs. Reconnect to the internet, or a branch manager can mark this terminal as offline in the Day-End Wizard."

/** Across the top of the till, once its sales have been missing elsewhere for days. */
export function SyncStalenessBanner() {
  const { isStale, neverSynced, stalenessDays, thresholdDays } = useSyncStaleness()
  // A terminal that has never synced has no age to show, so it counts separately. Past this line,
  // any other has a number of days for the headline.
  if (!isStale && !neverSynced) return null
  // With a threshold of 3 days, 3.5 gives the mild warning and 6.5 the severe one; exactly 6 is
  // still mild.
  const isSevere = neverSynced || (stalenessDays ?? 0) > 2 * thresholdDays
  const Icon = isSevere ? WifiOff : TriangleAlert
  return (
    <div
      role="status"
      className={cn(
        'flex items-start gap-3 border-b px-4 py-2 text-sm',
        isSevere
          ? 'border-destructive/40 bg-destructive/10 text-destructive'
          : 'border-warning/40 bg-warning/10 text-foreground',
      )}
    >
      <Icon className="mt-0.5 size-5 shrink-0" aria-hidden />
      <div>
        <p className="font-semibold">
          {neverSynced
            ? 'This terminal has never synced with the cloud'
            : `Last successful sync was ${stalenessDays!.toFixed(1)} days ago`}
        </p>
        <p className="text-foreground">
          {ADVICE}
          {isSevere && ' Contact support if the issue persists.'}
        </p>
      </div>
    </div>
  )
}
