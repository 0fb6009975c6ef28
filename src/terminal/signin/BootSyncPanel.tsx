/*
 * Draws the progress of the boot sync as a message, a percentage and a bar. It only reads the
 * shared sync status and starts nothing itself.
 */
import { isDesktop } from '@/core/shell/platform'
import { cn } from '@/ui/cn'
import type { BootSyncStatus } from '../bootSync/bootSyncStatus'
import { useBootSyncStatus } from '../bootSync/useBootSyncStatus'

/**
 * Colours that replace the usual one of the bar; a status not listed here keeps it.
 */
const BAR: Partial<Record<BootSyncStatus['status'], string>> = {
  error: 'bg-warning',
  done: 'bg-success',
}

/** How far the data of a Windows terminal is, while people wait for it to sign in. */
export function BootSyncPanel({ busy }: { busy: boolean }) {
  const { status, message, progress = 0 } = useBootSyncStatus()
  // Comes after the hook, which React needs to run on every render.
  if (!isDesktop() || !busy || status === 'idle') return null
  // Kept within 0 and 100, as it is also the width of the bar: 140 becomes 100, and 42.6 shows as
  // 43.
  const percent = Math.round(Math.min(100, Math.max(0, progress)))
  return (
    <div role="status" className="grid gap-2 rounded-md border p-3 text-sm">
      <p className="flex justify-between gap-2">
        <span>{message || 'Preparing Windows terminal sync…'}</span>
        <span className="tabular-nums">{percent}%</span>
      </p>
      <div className="h-2 overflow-hidden rounded-full bg-secondary">
        <div className={cn('h-full bg-primary', BAR[status])} style={{ width: `${percent}%` }} />
      </div>
      <p className="text-muted-foreground text-xs">
        Runs only after the terminal is confirmed online. Offline terminals continue with local data.
      </p>
    </div>
  )
}
