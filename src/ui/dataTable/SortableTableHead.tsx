import { ArrowDown, ArrowUp, ArrowUpDown, Info } from 'lucide-react'
import { cn } from '@/ui/cn'
import type { SortDirection } from '@/ui/dataTable/sortRows'
import { Tooltip } from '@/ui/layers/Tooltip'

type SortableTableHeadProps = {
  label: string
  sortKey: string
  currentSortKey: string | undefined
  currentSortDir: SortDirection
  onSort: (key: string) => void
  align?: 'left' | 'right' | 'center'
  /** Opened from a mark beside the label. */
  hint?: string
  className?: string
}

const HINT_DELAY_MS = 100

/** A column header that sorts its list: the whole cell is the button. */
export function SortableTableHead(props: SortableTableHeadProps) {
  const { label, sortKey, currentSortKey, currentSortDir, onSort, align, hint, className } = props
  const sorted = sortKey === currentSortKey
  const Arrow = sorted ? (currentSortDir === 'asc' ? ArrowUp : ArrowDown) : ArrowUpDown
  return (
    <th
      scope="col"
      aria-sort={sorted ? (currentSortDir === 'asc' ? 'ascending' : 'descending') : undefined}
      className={cn('flex p-0 font-medium text-muted-foreground text-xs', className)}
    >
      <button
        type="button"
        onClick={() => onSort(sortKey)}
        className={cn(
          'group flex h-row min-w-0 grow select-none items-center gap-1 px-(--cell) outline-ring -outline-offset-2 [th:first-child>&]:pl-3',
          'hover:bg-muted hover:text-foreground focus-visible:outline-2',
          // The arrow stands on the inner side, so that the label lines up with the figures.
          align === 'right' && 'flex-row-reverse',
          align === 'center' && 'justify-center',
          sorted && 'text-foreground',
        )}
      >
        <span className="truncate">{label}</span>
        <Arrow
          aria-hidden="true"
          data-sorted={sorted}
          // It stands in the room around the text, so that no word is cut for an arrow.
          className={cn(
            'size-3 shrink-0',
            align === 'right' ? '-ml-3' : '-mr-3',
            !sorted && 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100',
          )}
        />
      </button>
      {hint && (
        <Tooltip content={hint} delayDuration={HINT_DELAY_MS}>
          <button type="button" aria-label={`About ${label}`} className="focus-ring touch-area mr-2 shrink-0">
            <Info aria-hidden="true" className="size-3" />
          </button>
        </Tooltip>
      )}
    </th>
  )
}
