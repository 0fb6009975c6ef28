/*
 * Holds the building blocks the portal dialog's columns share: a titled frame with a scrolling
 * list, a dashed note, the states of a read, and a selectable entry. Loaded takes a query and
 * calls its children only with data that is there, so the columns need no loading or failure
 * branches of their own.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Skeleton } from '@/ui/page/Skeleton'

interface ColumnProps {
  title: string
  className?: string
  /** Stays in place while the list below it is scrolled. */
  above?: ReactNode
  children: ReactNode
}

/**
 * From the medium width up the list scrolls within its column, which needs a parent of limited
 * height; below that it grows with its content.
 */
export function Column({ title, className, above, children }: ColumnProps) {
  return (
    <section aria-label={title} className={cn('flex min-h-0 min-w-0 flex-col gap-2', className)}>
      <h3 className="truncate font-medium text-muted-foreground text-xs uppercase tracking-wide">{title}</h3>
      {above}
      <div className="min-h-0 space-y-1 md:flex-1 md:overflow-y-auto md:overscroll-contain md:pr-1">
        {children}
      </div>
    </section>
  )
}

export const ColumnNote = ({ className, children }: { className?: string; children: ReactNode }) => (
  <p className={cn('rounded-md border border-dashed px-3 py-6 text-center text-muted-foreground', className)}>
    {children}
  </p>
)

/** The list of a read, or what stands there while there is none. */
export function Loaded<Data>({
  query,
  children,
}: {
  query: UseQueryResult<Data>
  children: (data: Data) => ReactNode
}) {
  // Data is checked before the error, so a list once read stays visible when a later refresh
  // fails. An empty list counts as data, and the children have to say so themselves.
  if (query.data !== undefined) return children(query.data)
  if (!query.isError) {
    return (
      <>
        <Skeleton className="h-14" />
        <Skeleton className="h-14" />
        <Skeleton className="h-14" />
      </>
    )
  }
  return (
    <ColumnNote>
      This list could not be loaded.{' '}
      <Button variant="link" className="h-auto px-0" onClick={() => query.refetch()}>
        Try again
      </Button>
    </ColumnNote>
  )
}

interface ChoiceProps {
  title: string
  line: ReactNode
  isSelected: boolean
  /**
   * Marks where the user is working now, which is separate from what is highlighted in the dialog.
   */
  isCurrent?: boolean
  onSelect: () => void
  /** Also by a double click on the whole entry. */
  open?: { label: string; run: () => void }
  hint?: string
}

/**
 * The arrow sits beside the main button, not in it, because buttons can't be nested. A double
 * click fires two clicks first, so onSelect runs twice before the entry opens and has to bear
 * being repeated.
 */
export function Choice({ title, line, isSelected, isCurrent, onSelect, open, hint }: ChoiceProps) {
  return (
    <div
      className={cn(
        'flex items-center rounded-md border border-transparent hover:bg-accent',
        isSelected && 'border-primary/40 bg-primary/8',
      )}
    >
      <button
        type="button"
        aria-pressed={isSelected}
        title={hint}
        onClick={onSelect}
        onDoubleClick={open?.run}
        className="focus-ring min-w-0 grow rounded-md px-3 py-2 text-left"
      >
        <span className="flex items-center gap-2">
          <span className="truncate font-medium">{title}</span>
          {isCurrent && <Badge variant="secondary">Current</Badge>}
        </span>
        <span className="block truncate text-muted-foreground text-xs">{line}</span>
      </button>
      {open && (
        <Button
          variant="ghost"
          size="icon"
          instantTouch={false}
          aria-label={`${open.label}: ${title}`}
          title={open.label}
          onClick={open.run}
        >
          <ArrowRight />
        </Button>
      )}
    </div>
  )
}
