import { HardDrive, RefreshCw, TriangleAlert, Wifi, WifiOff } from 'lucide-react'
import type { OfflineSyncSummary } from '@/terminal/queue/offlineQueue'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { BarButton } from './BarButton'

export interface States {
  isOnline: boolean
  onRunDiagnostic?: () => void
  isOfflineCatalog?: boolean
  syncSummary?: OfflineSyncSummary
  onRetrySync?: () => void
  /** The branch's day end of an earlier trading day is missing. */
  missedYesterday?: boolean
  onResolveMissed?: () => void
}

const CACHED = 'Products, images & templates are cached locally — terminal can run fully offline'

/** What needs attention, and whether the till could go on without a line. */
export function BarStates({ isOfflineCatalog, syncSummary, onRetrySync, ...states }: States) {
  return (
    <>
      {states.missedYesterday && (
        <Button
          variant="destructive"
          title="Branch day-end was NOT run for the previous trading day — click to complete it now"
          className="h-11 animate-pulse px-3"
          onClick={states.onResolveMissed}
        >
          <TriangleAlert aria-hidden />
          <span className="max-xl:sr-only">Branch DE missing</span>
        </Button>
      )}
      <Connectivity isOnline={states.isOnline} onRunDiagnostic={states.onRunDiagnostic} />
      {isOfflineCatalog && (
        <span
          role="img"
          aria-label={CACHED}
          title={CACHED}
          className="grid size-9 shrink-0 place-items-center text-muted-foreground max-xl:hidden"
        >
          <HardDrive aria-hidden className="size-5" />
        </span>
      )}
      {syncSummary && syncSummary.total > 0 && onRetrySync && (
        <BarButton
          icon={syncSummary.needsReview > 0 ? TriangleAlert : RefreshCw}
          title={queueText(syncSummary)}
          className="text-warning"
          onClick={onRetrySync}
        />
      )}
    </>
  )
}

const queueText = ({ queued, retrying, failed, needsReview }: OfflineSyncSummary) =>
  `Sync queue — ${queued} queued, ${retrying} retrying, ${failed} failed, ${needsReview} need review`

function Connectivity({ isOnline, onRunDiagnostic }: Pick<States, 'isOnline' | 'onRunDiagnostic'>) {
  const Icon = isOnline ? Wifi : WifiOff
  const colour = isOnline ? 'text-muted-foreground' : 'text-destructive'
  const state = isOnline ? 'Connected' : 'Offline'
  if (onRunDiagnostic) {
    const title = `${state} — click to run connectivity diagnostic`
    return <BarButton icon={Icon} title={title} className={colour} onClick={onRunDiagnostic} />
  }
  return (
    <span
      role="img"
      aria-label={state}
      title={state}
      className={cn('grid size-11 shrink-0 place-items-center', colour)}
    >
      <Icon aria-hidden className="size-5" />
    </span>
  )
}
