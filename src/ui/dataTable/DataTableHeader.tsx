import { cn } from '@/ui/cn'
import { ALIGNED, alignment, type DataColumn, STAYS_AT_END, stayingPlace } from '@/ui/dataTable/columns'
import { SortableTableHead } from '@/ui/dataTable/SortableTableHead'
import type { Sort } from '@/ui/dataTable/tableView'
import { Checkbox } from '@/ui/fields/Checkbox'

type DataTableHeaderProps<Row> = {
  columns: readonly DataColumn<Row>[]
  sort: Sort | undefined
  onSort: (key: string) => void
  /** Undefined where rows can't be marked. */
  allMarked: boolean | 'indeterminate' | undefined
  onMarkAll: () => void
  /** Keeps the place above the rows' menus. */
  menu: boolean
  /** The rows have buttons in words there. */
  buttons: boolean
  className?: string
}

export function DataTableHeader<Row>(props: DataTableHeaderProps<Row>) {
  const { columns, sort, onSort, allMarked, onMarkAll, menu } = props
  const staying = stayingPlace(columns)
  return (
    <thead className="sticky block top-0 z-20">
      <tr className={cn('grid h-row grid-cols-(--columns) bg-card', props.className)}>
        {allMarked !== undefined && (
          <th scope="col" className="sticky left-0 z-10 border-b bg-inherit content-center px-3">
            <Checkbox
              aria-label="Select all rows"
              checked={allMarked}
              onCheckedChange={onMarkAll}
              className="flex"
            />
          </th>
        )}
        {columns.map((column, place) => {
          const { key, header, hint, sortable = true } = column
          const align = alignment(column)
          const className = cn(
            'border-b bg-inherit',
            place === staying && ['sticky z-10', allMarked === undefined ? 'left-0' : 'left-10'],
          )
          return sortable ? (
            <SortableTableHead
              key={key}
              label={header}
              sortKey={key}
              currentSortKey={sort?.key}
              currentSortDir={sort?.direction ?? 'asc'}
              onSort={onSort}
              align={align}
              hint={hint}
              className={className}
            />
          ) : (
            <th
              key={key}
              scope="col"
              className={cn(
                'truncate content-center px-(--cell) font-medium first:pl-3 text-muted-foreground text-xs',
                ALIGNED[align],
                className,
              )}
            >
              {header}
            </th>
          )
        })}
        {menu && (
          <th
            scope="col"
            aria-label="Actions"
            className={cn(
              'content-center border-b px-3 text-right font-medium text-muted-foreground text-xs',
              STAYS_AT_END,
            )}
          >
            {props.buttons && 'Actions'}
          </th>
        )}
      </tr>
    </thead>
  )
}
