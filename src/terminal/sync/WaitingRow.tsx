/*
 * Shows one waiting item with its state, its age, the reason why it waits and the last error,
 * beside buttons to repair or discard it. It keeps no state: the words come from `explainItem` at
 * each drawing, so they change with the connection, and presses go to the callbacks of the caller.
 */
import { RefreshCw, Trash2 } from 'lucide-react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import type { PendingItemView } from '../queue/queueRepair'
import { ageText, explainItem } from './plainWords'

/**
 * A status that isn't listed gives undefined, which `cn` drops, and is drawn in the colour of the
 * text around it.
 */
const STATUS_COLOUR: Record<string, string> = {
  failed: 'text-destructive',
  needs_review: 'text-warning',
  retrying: 'text-primary',
}

interface WaitingRowProps {
  item: PendingItemView
  isOnline: boolean
  /** Being repaired or discarded. */
  busy: boolean
  /**
   * True while any item is being worked on, not just this one; `busy` only turns the icon.
   */
  disabled: boolean
  onRepair: () => void
  /** Absent for what nobody may give up here. */
  onDiscard?: () => void
}

/**
 * Without `onDiscard` the bin is hidden but keeps its place, so the Repair buttons stay in one
 * column. The error is cut to one line, with its full text in the title.
 */
export function WaitingRow({ item, isOnline, busy, disabled, onRepair, onDiscard }: WaitingRowProps) {
  const { summary, kind, status, ageMs, attempts, lastError } = item
  const { why, what } = explainItem(item, isOnline)
  return (
    <li className="flex items-start gap-3 py-3">
      <div className="grid min-w-0 flex-1 gap-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span className="truncate font-medium">{summary}</span>
          <Badge variant="secondary" className="font-mono">
            {kind}
          </Badge>
          <span className="text-muted-foreground text-xs">
            <span className={cn(STATUS_COLOUR[status])}>{status}</span> · {ageText(ageMs)} old
            {attempts > 0 && ` · ${attempts} attempts`}
          </span>
        </div>
        <p className="text-sm">
          {why} <span className="text-muted-foreground">{what}</span>
        </p>
        {lastError && (
          <p title={lastError} className="truncate text-destructive text-xs">
            {lastError}
          </p>
        )}
      </div>
      <Button
        variant="outline"
        size="sm"
        instantTouch={false}
        disabled={disabled}
        onClick={onRepair}
        aria-label={`Repair ${summary}`}
      >
        <RefreshCw className={cn(busy && 'animate-spin')} />
        Repair
      </Button>
      <Button
        variant="ghost"
        size="icon"
        instantTouch={false}
        disabled={disabled}
        onClick={onDiscard}
        aria-label={`Discard ${summary}`}
        className={cn('size-control-sm text-destructive', !onDiscard && 'invisible')}
      >
        <Trash2 />
      </Button>
    </li>
  )
}
