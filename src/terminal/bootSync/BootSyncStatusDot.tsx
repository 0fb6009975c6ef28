/*
 * Shows the state of the local data sync as a coloured dot with a tooltip, and starts a sync on a
 * click. The status comes from useBootSyncStatus, LOOKS turns it into colours and fallback texts,
 * and Details adds progress and times. A click doesn't set the status itself: the sync reports its
 * steps, and they come back through the hook.
 */
import { LoaderCircle } from 'lucide-react'
import { useState } from 'react'
import { isElectronDesktop } from '@/core/shell/platform'
import { cn } from '@/ui/cn'
import { Progress } from '@/ui/figures/Progress'
import { Tooltip } from '@/ui/layers/Tooltip'
import type { BootSyncStatus } from './bootSyncStatus'
import { lastBootSyncAt, runDesktopBootSync } from './desktopBootSync'
import { useBootSyncStatus } from './useBootSyncStatus'

interface Look {
  title: string
  /** Where the sync itself says nothing. */
  message: string
  dot: string
  bar?: string
}

/**
 * One object for both waiting and syncing, because StatusDot compares with it by identity to show
 * the spinner. A copy would lose the spinner.
 */
const WORKING: Look = {
  title: 'Syncing',
  message: 'Syncing local data…',
  dot: 'animate-pulse bg-destructive shadow-[0_0_8px] shadow-destructive motion-reduce:animate-none',
}

const LOOKS: Record<BootSyncStatus['status'], Look> = {
  waiting: WORKING,
  syncing: WORKING,
  error: {
    title: 'Sync warnings',
    message: 'Last sync finished with warnings',
    dot: 'bg-warning',
    bar: '[&>*]:bg-warning',
  },
  done: { title: 'Synced', message: 'Local data is up to date', dot: 'bg-success', bar: '[&>*]:bg-success' },
  idle: { title: 'Idle', message: 'Local sync has not run yet', dot: 'bg-muted-foreground' },
}

const TIME = new Intl.DateTimeFormat('en-ZA', { timeStyle: 'medium' })
const DAY_AND_TIME = new Intl.DateTimeFormat('en-ZA', { dateStyle: 'medium', timeStyle: 'short' })

/** In the till's header on a Windows terminal: how the local data stands, and a click to refresh it. */
export function BootSyncStatusDot() {
  // The hooks sit in StatusDot, so elsewhere nothing subscribes to the status.
  return isElectronDesktop() ? <StatusDot /> : null
}

function StatusDot() {
  const status = useBootSyncStatus()
  const [busy, setBusy] = useState(false)
  // The status may come from localStorage, where reading checks just that it isn't empty. An
  // unknown word falls back to the idle look.
  const look = LOOKS[status.status] ?? LOOKS.idle

  async function syncAgain() {
    if (busy) return
    setBusy(true)
    // With force a run within the last minute doesn't count as recent. If a sync is already under
    // way, the click joins it and stays busy until it ends.
    await runDesktopBootSync({ force: true }).catch(() => {})
    setBusy(false)
  }

  return (
    <Tooltip content={<Details status={status} look={look} />}>
      <button
        type="button"
        aria-label="Desktop sync status"
        aria-busy={busy}
        onClick={syncAgain}
        className={cn(
          'focus-ring inline-flex h-11 min-w-11 items-center justify-center gap-1.5 rounded-md hover:bg-muted',
          busy && 'cursor-wait opacity-60',
        )}
      >
        <span className={cn('size-2.5 rounded-full', look.dot)} />
        {look === WORKING && (
          <LoaderCircle aria-hidden className="size-3.5 animate-spin text-muted-foreground" />
        )}
      </button>
    </Tooltip>
  )
}

function Details({ status, look }: { status: BootSyncStatus; look: Look }) {
  // After a run the status clears to idle with an empty message, and the stored time of the last
  // run takes its place. An offline attempt doesn't move that time.
  const { message, progress, phase, at } = status
  // A status is gone after some seconds, and what it told of isn't undone.
  const lastRun = status.status === 'idle' ? lastBootSyncAt() : 0
  // A progress of 82 in the phase uploading reads "82% • uploading"; a status without a number has
  // no bar. The time is left out for idle, where it tells when the status was cleared, not when a
  // run ended.
  return (
    <div className="grid min-w-44 gap-1 text-left">
      <p className="font-medium">{look.title}</p>
      <p>{lastRun > 0 ? `Last sync: ${DAY_AND_TIME.format(lastRun)}` : message || look.message}</p>
      {typeof progress === 'number' && (
        <>
          <Progress label={look.title} value={progress} className={cn('h-1.5', look.bar)} />
          <p className="tabular-nums">
            {Math.round(Math.min(100, Math.max(0, progress)))}%{phase && ` • ${phase}`}
          </p>
        </>
      )}
      {at > 0 && status.status !== 'idle' && <p>{TIME.format(at)}</p>}
      <p className="opacity-75">Click to re-sync now</p>
    </div>
  )
}
