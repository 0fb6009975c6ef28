/*
 * Shows the log of a run as a scrolling list, under a header that tells whether the run still goes
 * on. The entries and the running flag come from the parent; all that is kept here is a reference
 * to the list. Through it an effect scrolls to the foot when the number of entries changes.
 */
import { Loader2 } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { cn } from '@/ui/cn'
import type { LogEntry } from './useRobotRun'

/**
 * Keyed by an entry's status. One that is missing here, such as the default 'info', gets the muted
 * colour.
 */
const COLOURS: Partial<Record<string, string>> = {
  pass: 'text-success',
  fail: 'text-destructive',
  warn: 'text-warning',
  fix: 'text-info',
  running: 'animate-pulse text-primary',
}

/** What the robot says of itself, the newest at the foot. */
export function RunLog({ entries, isRunning }: { entries: readonly LogEntry[]; isRunning: boolean }) {
  // Null until the list is mounted, hence the optional call below. The count is enough for the
  // effect to go by, because useRobotRun either appends an entry or empties the log.
  const list = useRef<HTMLOListElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new line is what it follows
  useEffect(() => void list.current?.scrollTo({ top: list.current.scrollHeight }), [entries.length])
  // The "Processing..." row is a list item but no entry, so the header's figure leaves it out.
  return (
    <div className="rounded-md border">
      <p className="flex items-center gap-2 border-b px-3 py-2 text-muted-foreground text-xs">
        <span
          aria-hidden
          className={cn('size-2 rounded-full', isRunning ? 'animate-pulse bg-success' : 'bg-mark')}
        />
        {isRunning ? 'LIVE — Robot Test Console' : 'Test Complete'}
        <span className="ml-auto tabular-nums">{entries.length} entries</span>
      </p>
      <ol
        ref={list}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reached without a mouse
        tabIndex={0}
        aria-label="Console log"
        className="focus-ring h-75 overflow-y-auto overscroll-contain p-3 font-mono text-xs leading-5"
      >
        {entries.map(({ id, time, module, message, status }) => (
          <li key={id} className={cn('flex gap-2', COLOURS[status] ?? 'text-muted-foreground')}>
            <span className="shrink-0">{time}</span>
            <span className="w-28 shrink-0 truncate" title={module}>
              [{module}]
            </span>
            <span className="wrap-anywhere min-w-0">{message}</span>
          </li>
        ))}
        {isRunning && (
          <li className="flex items-center gap-2 text-muted-foreground">
            <Loader2 aria-hidden className="size-3 animate-spin" />
            Processing...
          </li>
        )}
      </ol>
    </div>
  )
}
