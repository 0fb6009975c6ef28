/*
 * Lists the newest mirror sessions and opens the input log of one of them in a dialog. The rows
 * come from the `mirrorSessions` query, and Refresh runs that query again by hand. View log puts
 * its row into `opened`, which both opens the dialog and tells InputAudit whose inputs to show;
 * closing sets it back to null.
 */
import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { MousePointer2, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { titled } from '@/shared/capitals'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Dialog, DialogContent } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { InputAudit } from './InputAudit'
import { type MirrorSession, mirrorSessions, secondsOf } from './mirrorHistory'

/**
 * The status is a plain string from the database, so the lookup may find nothing. A status other
 * than these two then gets the outline badge through `??`.
 */
const LOOKS = { active: 'destructive', ended: 'secondary' } as const

export function MirrorSessionHistory() {
  // A refetch that fails leaves the earlier rows in `sessions`, so the error is drawn only while
  // no load has succeeded yet.
  const { data: sessions, error, isFetching, refetch } = useQuery(mirrorSessions)
  // Holds the row itself and not its id, so the dialog stays open even if a refetch no longer
  // brings that session among the newest.
  const [opened, open] = useState<MirrorSession | null>(null)
  return (
    <Section
      title="Mirror Session History"
      note="Recent passive-mirror sessions on Kiosk and Customer Display, with the relayed-input audit trail."
      action={
        <Button size="sm" variant="outline" disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} /> Refresh
        </Button>
      }
    >
      {!sessions &&
        (error ? (
          <LoadError what="The mirror sessions" error={error} onRetry={refetch} />
        ) : (
          <Skeleton className="h-32" />
        ))}
      {sessions?.length === 0 && <p className="text-muted-foreground">No mirror sessions yet.</p>}
      <ul className="divide-y divide-hairline">
        {sessions?.map((session) => (
          <li key={session.id} className="flex flex-wrap items-center gap-x-3 gap-y-1 py-2">
            <div className="min-w-0 grow basis-60">
              <p className="truncate font-medium">{placeOf(session)}</p>
              <Details session={session} />
            </div>
            {session.remote_control_enabled && (
              <Badge variant="outline">
                <MousePointer2 aria-hidden /> control
              </Badge>
            )}
            <Badge variant={LOOKS[session.status as keyof typeof LOOKS] ?? 'outline'}>
              {session.status.toUpperCase()}
            </Badge>
            <Button
              size="sm"
              variant="ghost"
              aria-label={`View log: ${placeOf(session)}`}
              onClick={() => open(session)}
            >
              View log
            </Button>
          </li>
        ))}
      </ul>
      <Dialog open={opened !== null} onOpenChange={(isOpen) => isOpen || open(null)}>
        <DialogContent className="max-w-2xl">{opened && <InputAudit session={opened} />}</DialogContent>
      </Dialog>
    </Section>
  )
}

/** Hundreds of shops have a first kiosk. */
const placeOf = ({ device_label, device_key, customers, branches }: MirrorSession) =>
  [device_label ?? device_key, customers?.name, branches?.name].filter(Boolean).join(' · ')

function Details({ session }: { session: MirrorSession }) {
  const { requested_at, device_type, decline_reason } = session
  // Null until the session was both accepted and ended. Accepted at 10:00:00 and ended at 10:01:30
  // gives 90, shown as "90s". The test against null keeps a length of 0, which as the text "0s"
  // also passes the filter below.
  const seconds = secondsOf(session)
  const facts = [
    formatDistanceToNow(requested_at, { addSuffix: true }),
    titled(device_type),
    seconds !== null && `${seconds}s`,
  ]
  return (
    <p className="text-muted-foreground text-xs">
      {facts.filter(Boolean).join(' · ')}
      {decline_reason && (
        <>
          {' · '}
          <em>{decline_reason}</em>
        </>
      )}
    </p>
  )
}
