import { memo, type ReactNode } from 'react'
import { Checkbox } from '@/ui/Checkbox'
import { cn } from '@/ui/cn'
import { ALIGNED, cellContent, type DataColumn } from '@/ui/dataTable/columns'

type DataTableRowProps<Row> = {
  row: Row
  index: number
  height: number
  columns: readonly DataColumn<Row>[]
  /** Columns that a phone shows in small print under the first one. */
  details: readonly DataColumn<Row>[]
  reachable: boolean
  clickable: boolean
  selected: boolean | undefined
}

function Details<Row>({ row, details }: { row: Row; details: readonly DataColumn<Row>[] }) {
  return (
    <div className="truncate text-muted-foreground text-xs">
      {details.map((column, index) => (
        <span key={column.key}>
          {index > 0 && ' · '}
          <span className="sr-only">{column.header}: </span>
          {cellContent(column, row)}
        </span>
      ))}
    </div>
  )
}

type CellProps<Row> = { row: Row; column: DataColumn<Row>; className?: string; children?: ReactNode }

function Cell<Row>({ row, column, className, children }: CellProps<Row>) {
  const content = cellContent(column, row)
  return (
    <td
      className={cn('truncate border-b bg-inherit px-3 py-0', ALIGNED[column.align ?? 'left'], className)}
      title={typeof content === 'string' ? content : undefined}
    >
      {children ? <div className="truncate">{content}</div> : content}
      {children}
    </td>
  )
}

function DataTableRowView<Row>(props: DataTableRowProps<Row>) {
  const { row, index, height, columns, details, reachable, clickable, selected } = props
  return (
    <tr
      aria-rowindex={index + 2}
      aria-selected={selected}
      data-index={index}
      tabIndex={reachable ? 0 : -1}
      style={{ height }}
      className={cn(
        '-outline-offset-2 bg-card outline-ring focus-visible:outline-2',
        clickable && 'cursor-pointer hover:bg-muted',
        selected && 'bg-accent hover:bg-accent',
      )}
    >
      {selected !== undefined && (
        <td data-select className="sticky left-0 z-10 border-b bg-inherit px-3 py-0">
          <Checkbox checked={selected} tabIndex={-1} aria-label="Select row" />
        </td>
      )}
      {columns.map((column, place) => (
        <Cell
          key={column.key}
          row={row}
          column={column}
          className={place === 0 ? cn('sticky z-10', selected === undefined ? 'left-0' : 'left-10') : ''}
        >
          {place === 0 && details.length > 0 && <Details row={row} details={details} />}
        </Cell>
      ))}
    </tr>
  )
}

/** Rows that stay on screen while the list scrolls aren't drawn again. */
export const DataTableRow = memo(DataTableRowView) as typeof DataTableRowView
