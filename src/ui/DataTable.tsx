import { SearchX } from 'lucide-react'
import {
  type ComponentProps,
  type ReactNode,
  useDeferredValue,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { cn } from '@/ui/cn'
import { columnGrid, type DataColumn, valueReader } from '@/ui/dataTable/columns'
import { DataTableBody } from '@/ui/dataTable/DataTableBody'
import { DataTableFooter } from '@/ui/dataTable/DataTableFooter'
import { DataTableHeader } from '@/ui/dataTable/DataTableHeader'
import { DataTableSkeleton } from '@/ui/dataTable/DataTableSkeleton'
import { DataTableToolbar, StaleNotice } from '@/ui/dataTable/DataTableToolbar'
import { useKeptPlace } from '@/ui/dataTable/useKeptPlace'
import { EmptyState } from '@/ui/EmptyState'
import { ErrorState } from '@/ui/ErrorState'
import { type SortDirection, searchRows, sortRows } from '@/ui/sortRows'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'

export type { DataColumn } from '@/ui/dataTable/columns'

const ROW_HEIGHT = 36
const TOUCH_ROW_HEIGHT = 44
const TWO_LINE_ROW_HEIGHT = 56

type DataTableProps<Row> = {
  /** Names the table to a screen reader. */
  label: string
  /** Undefined until the first answer has come. */
  rows: readonly Row[] | undefined
  rowId: (row: Row) => string
  columns: readonly DataColumn<Row>[]
  defaultSort?: { key: string; direction: SortDirection }
  error?: unknown
  onRetry?: () => unknown
  onRowClick?: (row: Row) => void
  selected?: ReadonlySet<string>
  onSelectedChange?: (selected: ReadonlySet<string>) => void
  searchPlaceholder?: string
  /** What stands here when there are no rows at all. */
  empty?: ComponentProps<typeof EmptyState>
  /** Filters and buttons beside the search field. */
  toolbar?: ReactNode
  /** Takes the height of its parent; otherwise the table grows with its rows up to most of the screen. */
  fill?: boolean
  className?: string
}

export function DataTable<Row>(props: DataTableProps<Row>) {
  const { label, rows, rowId, columns, defaultSort, error, onRetry, selected, onSelectedChange } = props
  const scroller = useRef<HTMLDivElement>(null)
  const [search, setSearch] = useState('')
  const [sort, setSort] = useState(defaultSort)

  const phone = useMediaQuery(PHONE)
  const [shown, details] = useMemo(
    () => [
      columns.filter((column) => !phone || !column.hideOnPhone),
      columns.filter((column) => phone && column.hideOnPhone === true),
    ],
    [columns, phone],
  )
  // A screen sets its density once it is mounted, after the first drawing of what it holds.
  const [till, setTill] = useState(false)
  useEffect(() => setTill(document.documentElement.dataset.density === 'till'), [])
  const rowHeight = details.length > 0 ? TWO_LINE_ROW_HEIGHT : phone || till ? TOUCH_ROW_HEIGHT : ROW_HEIGHT

  const sortColumn = columns.find((column) => column.key === sort?.key)
  const sorted = useMemo(
    () =>
      rows && sort && sortColumn ? sortRows(rows, valueReader(sortColumn), sort.direction) : (rows ?? []),
    [rows, sort, sortColumn],
  )
  const wanted = useDeferredValue(search)
  const found = useMemo(
    () => searchRows(sorted, columns.filter((column) => column.searchable).map(valueReader), wanted),
    [sorted, columns, wanted],
  )
  const onScrolled = useKeptPlace(
    scroller,
    found,
    rowId,
    rowHeight,
    `${sort?.key} ${sort?.direction} ${wanted}`,
  )

  // A click on another column starts where people look: amounts at the largest, names at A.
  function sortBy(key: string) {
    const amounts = columns.find((column) => column.key === key)?.numeric
    setSort((now) => ({
      key,
      direction: now?.key === key ? (now.direction === 'asc' ? 'desc' : 'asc') : amounts ? 'desc' : 'asc',
    }))
  }

  function toggle(row: Row) {
    const next = new Set(selected)
    if (!next.delete(rowId(row))) next.add(rowId(row))
    onSelectedChange?.(next)
  }

  // Rows that the search hides keep their mark.
  const marked = selected ? found.filter((row) => selected.has(rowId(row))).length : 0
  const allMarked = marked > 0 && marked === found.length
  function toggleAll() {
    const next = new Set(selected)
    for (const row of found) allMarked ? next.delete(rowId(row)) : next.add(rowId(row))
    onSelectedChange?.(next)
  }

  if (error && !rows) {
    return (
      <ErrorState
        title="This list could not be loaded"
        safe="Nothing was changed."
        advice="Check the connection, then try again."
        onRetry={onRetry}
        detail={error instanceof Error ? error.message : undefined}
      />
    )
  }

  const searchable = columns.some((column) => column.searchable)
  return (
    <div className={cn('flex min-h-0 flex-col gap-2', props.fill && 'h-full', props.className)}>
      {(searchable || props.toolbar) && (
        <DataTableToolbar
          search={searchable ? search : undefined}
          onSearch={setSearch}
          placeholder={props.searchPlaceholder}
          total={rows?.length}
          found={found.length}
        >
          {props.toolbar}
        </DataTableToolbar>
      )}
      {Boolean(error) && <StaleNotice onRetry={onRetry} />}
      <div
        ref={scroller}
        onScroll={(event) => onScrolled(event.currentTarget.scrollTop)}
        // The browser's own way of keeping the place would move the list a second time.
        className={cn(
          // Its text lines up with the page's heading; the marking of a row reaches a little further.
          'relative -mx-3 overflow-auto [overflow-anchor:none]',
          props.fill ? 'min-h-0' : 'max-h-[max(20rem,70dvh)]',
        )}
      >
        <table
          // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its rows take the focus and the arrow keys.
          role="grid"
          aria-label={label}
          aria-rowcount={found.length + 1}
          aria-busy={!rows}
          className="block"
          style={columnGrid(shown, Boolean(selected), till)}
        >
          <DataTableHeader
            columns={shown}
            sort={sort}
            onSort={sortBy}
            allSelected={selected && (allMarked || (marked > 0 && 'indeterminate'))}
            onSelectAll={toggleAll}
          />
          {rows ? (
            <DataTableBody
              rows={found}
              rowId={rowId}
              rowHeight={rowHeight}
              columns={shown}
              details={details}
              onRowClick={props.onRowClick}
              selected={selected}
              onToggle={toggle}
            />
          ) : (
            <DataTableSkeleton columns={shown} selectable={Boolean(selected)} rowHeight={rowHeight} />
          )}
          {found.length > 0 && (
            <DataTableFooter rows={found} columns={shown} selectable={Boolean(selected)} />
          )}
        </table>
        {rows?.length === 0 && <EmptyState title="Nothing here yet" {...props.empty} />}
        {rows && rows.length > 0 && found.length === 0 && (
          <EmptyState
            icon={SearchX}
            title={`Nothing matches “${wanted}”`}
            action={{ label: 'Clear the search', onClick: () => setSearch('') }}
          />
        )}
      </div>
    </div>
  )
}
