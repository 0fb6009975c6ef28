import {
  CircleAlert,
  CreditCard,
  FileText,
  KeyRound,
  type LucideIcon,
  MousePointerClick,
  Printer,
  RefreshCw,
  Wifi,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { capitalised } from '@/shared/capitals'
import { cn } from '@/ui/cn'
import type { TerminalActivityEntry } from './activityLog'

export interface LogLine {
  ts: string
  level: string
  message: string
  data?: unknown
}

const COLOURS: Record<string, string> = {
  error: 'text-destructive',
  warn: 'text-warning',
  success: 'text-success',
}

interface LogLinesProps<Line extends LogLine> {
  /** The newest last, as logs keep them. */
  lines: readonly Line[]
  /** What each is about. */
  about: (line: Line) => ReactNode
  empty: string
  className?: string
}

/** A log with its newest entry on top. */
export function LogLines<Line extends LogLine>({ lines, about, empty, className }: LogLinesProps<Line>) {
  if (lines.length === 0) return <p className={cn('py-6 text-muted-foreground', className)}>{empty}</p>
  return (
    <ol
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reached without a mouse
      tabIndex={0}
      aria-label="Log"
      className={cn(
        'focus-ring overflow-y-auto overscroll-contain rounded-md border bg-muted/50 p-3 font-mono text-xs leading-5',
        className,
      )}
    >
      {lines.toReversed().map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: entries have no name, and nothing in them changes
        <li key={`${line.ts} ${lines.length - at}`} className={cn('break-words', COLOURS[line.level])}>
          {timeOf(line)} {about(line)} {line.message}
          {line.data !== undefined && ` :: ${textOf(line.data)}`}
        </li>
      ))}
    </ol>
  )
}

/** By the clock that stands on the same screen. */
const timeOf = ({ ts }: LogLine) => new Date(ts).toLocaleTimeString('en-GB')

const textOf = (data: unknown) => (typeof data === 'string' ? data : JSON.stringify(data))

const ICONS: Record<string, LucideIcon> = {
  connectivity: Wifi,
  sale: CreditCard,
  print: Printer,
  sync: RefreshCw,
  error: CircleAlert,
  auth: KeyRound,
  ui: MousePointerClick,
}

export function ActivityCategory({ category }: Pick<TerminalActivityEntry, 'category'>) {
  const Icon = ICONS[category] ?? FileText
  return (
    <span className="font-semibold">
      <Icon aria-hidden className="mr-1 inline size-3.5 align-text-bottom" />
      {capitalised(category)}
    </span>
  )
}

/** "error" is no category: such an entry has its own, and says by its level that something failed. */
export const matching = (entries: readonly TerminalActivityEntry[], filter: string) =>
  filter === 'all'
    ? entries
    : entries.filter(({ category, level }) => (filter === 'error' ? level === 'error' : category === filter))

interface LogFiltersProps<Filter extends string> {
  filters: readonly Filter[]
  chosen: Filter
  onChoose: (filter: Filter) => void
  nameOf?: (filter: Filter) => string
}

export function LogFilters<Filter extends string>({
  filters,
  chosen,
  onChoose,
  nameOf = capitalised,
}: LogFiltersProps<Filter>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws its legend into its frame
    <div role="group" aria-label="Show" className="flex flex-wrap gap-1">
      {filters.map((filter) => (
        <button
          key={filter}
          type="button"
          aria-pressed={filter === chosen}
          onClick={() => onChoose(filter)}
          className="pressable focus-ring h-control-sm rounded-md px-3 text-control hover:bg-muted aria-pressed:bg-foreground aria-pressed:text-background"
        >
          {nameOf(filter)}
        </button>
      ))}
    </div>
  )
}
