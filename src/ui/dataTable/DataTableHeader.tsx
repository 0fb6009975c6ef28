import { Checkbox } from '@/ui/Checkbox'
import { cn } from '@/ui/cn'
import type { DataColumn } from '@/ui/dataTable/columns'
import { SortableTableHead } from '@/ui/SortableTableHead'
import type { SortDirection } from '@/ui/sortRows'

type DataTableHeaderProps<Row> = {
  columns: readonly DataColumn<Row>[]
  sort: { key: string; direction: SortDirection } | undefined
  onSort: (key: string) => void
  /** Undefined where rows can't be selected. */
  allSelected: boolean | 'indeterminate' | undefined
  onSelectAll: () => void
}

export function DataTableHeader<Row>(props: DataTableHeaderProps<Row>) {
  const { columns, sort, onSort, allSelected, onSelectAll } = props
  return (
    <thead className="sticky block top-0 z-20">
      <tr className="grid h-row grid-cols-(--columns) bg-card">
        {allSelected !== undefined && (
          <th scope="col" className="sticky left-0 z-10 border-b bg-inherit content-center px-3">
            <Checkbox
              aria-label="Select all rows"
              checked={allSelected}
              onCheckedChange={onSelectAll}
              className="flex"
            />
          </th>
        )}
        {columns.map((column, place) => {
          const { key, header, numeric, sortable = true } = column
          const className = cn(
            'border-b bg-inherit',
            place === 0 && ['sticky z-10', allSelected === undefined ? 'left-0' : 'left-10'],
          )
          return sortable ? (
            <SortableTableHead
              key={key}
              label={header}
              sortKey={key}
              currentSortKey={sort?.key}
              currentSortDir={sort?.direction ?? 'asc'}
              onSort={onSort}
              numeric={numeric}
              className={className}
            />
          ) : (
            <th
              key={key}
              scope="col"
              className={cn(
                'truncate content-center px-3 font-medium text-muted-foreground text-xs',
                numeric ? 'text-right' : 'text-left',
                className,
              )}
            >
              {header}
            </th>
          )
        })}
      </tr>
    </thead>
  )
}
