/*
 * Shows the counts of one comparison as six tiles under a verdict, with advice below for the kinds
 * of drift that were found. It keeps no state: verdict, colours and paragraphs all follow from the
 * summary it is given.
 */
import { cn } from '@/ui/cn'
import type { ReconcileSummary } from './reconcile'

/** What a comparison has found, and what it means. */
export function ReconcileOutcome({ summary }: { summary: ReconcileSummary }) {
  const { local, cloud, matched, localOnly, cloudOnly, different } = summary
  // The same sum decides between success and warning in the panel's message, so a change to what
  // counts as drift has to be made in both places. Comparing local with cloud wouldn't do: 3 and 3
  // can still hide one local-only and one cloud-only row.
  const isDrift = localOnly + cloudOnly + different > 0
  // Gives the tone for counts that should be zero: 0 is ok, 1 or more warns.
  const found = (count: number) => (count > 0 ? 'warn' : 'ok')
  return (
    <section aria-live="polite" className="grid gap-3 rounded-md border p-4">
      <h3 className={cn('font-semibold', isDrift ? 'text-destructive' : 'text-success')}>
        {isDrift ? 'Drift detected' : 'Local and cloud agree'}
      </h3>
      <dl className="grid grid-cols-2 gap-3 sm:grid-cols-3 lg:grid-cols-6">
        <JournalStatTile label="Local" value={local} />
        <JournalStatTile label="Cloud" value={cloud} />
        <JournalStatTile label="Matched" value={matched} tone="ok" />
        <JournalStatTile label="Different" value={different} tone={found(different)} />
        <JournalStatTile label="Local only" value={localOnly} tone={found(localOnly)} />
        <JournalStatTile label="Cloud only" value={cloudOnly} tone={found(cloudOnly)} />
      </dl>
      {localOnly + cloudOnly > 0 && (
        <p className="text-muted-foreground text-sm">
          Local-only rows haven't been pushed yet (or failed silently) — run Complete Sync on the till to
          retry. Cloud-only rows came from another terminal or were posted directly online.
        </p>
      )}
      {different > 0 && (
        <p className="text-muted-foreground text-sm">
          Different rows are on both sides, but not with the same amount or state. The diff report shows both.
        </p>
      )}
    </section>
  )
}

/**
 * Without a tone the number keeps the normal text colour, as for the Local and Cloud totals, which
 * are neither good nor bad by themselves.
 */
function JournalStatTile({ label, value, tone }: { label: string; value: number; tone?: 'warn' | 'ok' }) {
  return (
    <div className="rounded-md bg-muted px-3 py-2">
      <dt className="text-muted-foreground text-xs uppercase tracking-wide">{label}</dt>
      <dd
        className={cn(
          'font-semibold text-2xl tabular-nums',
          tone === 'warn' && 'text-destructive',
          tone === 'ok' && 'text-success',
        )}
      >
        {value}
      </dd>
    </div>
  )
}
