import { ArrowDown, ArrowUp, ArrowUpDown } from 'lucide-react'
import { cn } from '@/ui/cn'
import type { SortDirection } from '@/ui/sortRows'

type SortableTableHeadProps = {
  label: string
  sortKey: string
  currentSortKey: string | undefined
  currentSortDir: SortDirection
  onSort: (key: string) => void
  numeric?: boolean
  className?: string
}

/** A column header that sorts its list: the whole cell is the button. */
export function SortableTableHead(props: SortableTableHeadProps) {
  const { label, sortKey, currentSortKey, currentSortDir, onSort, numeric, className } = props
  const sorted = sortKey === currentSortKey
  const Arrow = sorted ? (currentSortDir === 'asc' ? ArrowUp : ArrowDown) : ArrowUpDown
  return (
    <th
      scope="col"
      aria-sort={sorted ? (currentSortDir === 'asc' ? 'ascending' : 'descending') : undefined}
      className={cn('p-0 font-medium text-muted-foreground text-xs', className)}
    >
      <button
        type="button"
        onClick={() => onSort(sortKey)}
        className={cn(
          'group flex h-row w-full select-none items-center gap-1 px-3 outline-ring -outline-offset-2',
          'hover:bg-muted hover:text-foreground focus-visible:outline-2',
          // The arrow stands on the inner side, so that the label lines up with the figures.
          numeric && 'flex-row-reverse',
          sorted && 'text-foreground',
        )}
      >
        <span className="truncate">{label}</span>
        <Arrow
          aria-hidden="true"
          className={cn(
            'size-3 shrink-0',
            !sorted && 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100',
          )}
        />
      </button>
    </th>
  )
}
