/*
 * Shows in a dialog how far a complete sync has come, what still waits on the terminal and when
 * the last run was, and starts a new one. The state of a run lives outside the components, in the
 * store that SyncCentre subscribes to. From there it goes down to the stages, the alert and the
 * buttons, while the waiting items come from a hook of their own. Closing the dialog calls nothing
 * that would stop a run.
 */
import { formatDistanceToNow } from 'date-fns'
import { ChevronDown, RefreshCw, TriangleAlert } from 'lucide-react'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { PartialPlace } from '@/core/place'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import {
  forgetFinishedRun,
  getCompleteSync,
  isRunning,
  readLastCompleteSync,
  runCompleteSync,
  subscribeCompleteSync,
} from './completeSync'
import { SyncStages } from './SyncStages'
import { usePendingQueue } from './usePendingQueue'
import { WaitingList } from './WaitingList'

interface CompleteSyncPanelProps extends PartialPlace {
  open: boolean
  onOpenChange: (open: boolean) => void
  terminalCode?: string | null
}

/** What still waits on this terminal, and one button that makes it ready for a time without a network. */
export function CompleteSyncPanel({ open, onOpenChange, ...props }: CompleteSyncPanelProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-h-[92dvh] w-[98%] max-w-[1180px]">
        <SyncCentre {...props} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

interface SyncCentreProps extends PartialPlace {
  terminalCode?: string | null
  onClose: () => void
}

function SyncCentre({ branchId, tenantId, terminalCode, onClose }: SyncCentreProps) {
  // The store calls back on a change and React then takes a new snapshot. It compares snapshots by
  // identity, so getCompleteSync has to return the same object until something changes.
  const progress = useSyncExternalStore(subscribeCompleteSync, getCompleteSync)
  // Decides whether the list is rendered, and is handed to the hook as well, so both must get the
  // same value.
  const [listed, setListed] = useState(false)
  // `total` is undefined until the items are counted. The button then says (…) and not (0), and
  // the last stage gets the same undefined to say that it is counting.
  const { total, items, reload } = usePendingQueue({ listed })
  // Holds back a second start and changes the words in the footer. The Close button stays usable
  // meanwhile.
  const running = isRunning(progress)
  const body = useRef<HTMLDivElement>(null)
  // Once for each mount, so that the outcome of an earlier run doesn't greet whoever opens the
  // centre again.
  useEffect(forgetFinishedRun, [])

  // Reached only with a branch and while nothing runs, as the button is disabled otherwise.
  function start() {
    // The stages stand above the list.
    body.current?.scrollTo({ top: 0 })
    // Not awaited: progress and failure reach the screen through the store, not through this
    // promise.
    void runCompleteSync({ branchId, tenantId })
  }

  return (
    <>
      <DialogHeader>
        <DialogTitle className="flex flex-wrap items-center gap-2">
          <RefreshCw aria-hidden className="size-5 text-muted-foreground" />
          Windows Complete Sync
          {terminalCode && (
            <Badge variant="secondary" className="font-mono">
              {terminalCode}
            </Badge>
          )}
        </DialogTitle>
        <DialogDescription>
          Download every product, image, receipt template, user and permission this terminal needs to keep
          trading offline — and push any queued sales back to the cloud.
        </DialogDescription>
      </DialogHeader>
      <DialogBody ref={body} className="grid content-start gap-3">
        <LastRun />
        {progress.error && (
          <Alert variant="destructive" title={`Complete Sync stopped at ${progress.errorPhase ?? 'sync'}.`}>
            <p className="wrap-anywhere">{progress.error}</p>
            <p>Nothing is lost: the terminal goes on with the data it has, and what waits stays on it.</p>
          </Alert>
        )}
        <SyncStages progress={progress} waiting={total} />
        <Button
          variant="outline"
          aria-expanded={listed}
          className="justify-start"
          onClick={() => {
            // Happens on opening the list and on closing it alike.
            forgetFinishedRun()
            setListed(!listed)
          }}
        >
          <TriangleAlert className={cn(total ? 'text-warning' : 'text-muted-foreground')} />
          What's stuck? ({total ?? '…'})
          <ChevronDown className={cn('ml-auto', listed && 'rotate-180')} />
        </Button>
        {listed && <WaitingList items={items} reload={reload} />}
      </DialogBody>
      <DialogFooter className="sm:items-center">
        <p className="mr-auto text-muted-foreground text-sm">
          {running
            ? 'Sync continues in the background — safe to close this window.'
            : 'Run this whenever the catalog changes or before a known offline period.'}
        </p>
        <Button variant="outline" onClick={onClose}>
          Close
        </Button>
        <Button disabled={running || !branchId} onClick={start}>
          <RefreshCw className={cn(running && 'animate-spin')} />
          {running ? 'Syncing…' : 'Run Complete Sync'}
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * Built once for the module, since making a formatter costs far more than using it. It writes the
 * time in the zone of the device.
 */
const FULL_TIME = new Intl.DateTimeFormat('en-ZA', { dateStyle: 'full', timeStyle: 'short' })

function LastRun() {
  // Read from the record at each render, without a subscription of its own. Without a run on
  // record it says Never and leaves out the full date.
  const last = readLastCompleteSync()
  return (
    <dl className="flex flex-wrap items-baseline gap-x-3 rounded-md bg-muted px-3 py-2 text-sm">
      <dt className="text-muted-foreground">Last Complete Sync</dt>
      <dd className="font-medium">{last ? formatDistanceToNow(last, { addSuffix: true }) : 'Never'}</dd>
      {last && <dd className="text-muted-foreground text-xs">{FULL_TIME.format(last)}</dd>}
    </dl>
  )
}
