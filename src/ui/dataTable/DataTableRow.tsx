import { Fragment, memo, type ReactNode } from 'react'
import { cn } from '@/ui/cn'
import {
  ALIGNED,
  alignment,
  cellContent,
  cellText,
  type DataColumn,
  type Details,
  STAYS_AT_END,
  stayingPlace,
} from '@/ui/dataTable/columns'
import { RowMenu } from '@/ui/dataTable/RowMenu'
import { CheckMark } from '@/ui/fields/Checkbox'
import type { MenuActions } from '@/ui/layers/menuActions'

/** Nothing shows through it: the column that stays in sight has it too. */
const STRIPE = 'bg-[color-mix(in_srgb,var(--muted-base)_50%,var(--card-base))]'

type DataTableRowProps<Row> = {
  id: string
  row: Row
  index: number
  height: number
  /** How many rows before this one aren't drawn. */
  gap: number
  columns: readonly DataColumn<Row>[]
  details: Details<Row>
  reachable: boolean
  clickable: boolean
  menu?: (row: Row) => MenuActions
  /** Whether there is room for some of them in words. */
  buttons: boolean
  striped?: boolean
  marked: boolean | undefined
}

function SmallPrint<Row>({ row, details }: { row: Row; details: readonly DataColumn<Row>[] }) {
  const filled = details
    .map((column) => ({ column, content: cellContent(column, row) }))
    .filter(({ content }) => (Boolean(content) || content === 0) && content !== '—')
  return (
    <div className="truncate text-muted-foreground text-xs">
      {filled.map(({ column, content }, index) => (
        <span key={column.key}>
          {index > 0 && ' · '}
          {/* A word explains itself, a figure doesn't. */}
          <span className={column.numeric ? '' : 'sr-only'}>{column.header} </span>
          {content}
        </span>
      ))}
    </div>
  )
}

type CellProps<Row> = {
  id: string
  row: Row
  column: DataColumn<Row>
  className?: string
  children?: ReactNode
}

function Cell<Row>({ id, row, column, className, children }: CellProps<Row>) {
  const given = cellContent(column, row)
  // The element of a row is reused for others; what a component in a cell remembers belongs to one row alone.
  const content = typeof given === 'object' && given ? <Fragment key={id}>{given}</Fragment> : given
  const lines = (
    <>
      {children ? <div className="truncate">{content}</div> : content}
      {children}
    </>
  )
  return (
    <td
      className={cn('content-center truncate px-(--cell) first:pl-3', ALIGNED[alignment(column)], className)}
    >
      {column.picture ? (
        <div className="flex items-center gap-2.5">
          <Fragment key={id}>{column.picture(row)}</Fragment>
          <div className="min-w-0 truncate">{lines}</div>
        </div>
      ) : (
        lines
      )}
    </td>
  )
}

function DataTableRowView<Row>(props: DataTableRowProps<Row>) {
  const { id, row, index, height, gap, columns, details, reachable, clickable, menu, marked } = props
  const staying = stayingPlace(columns)
  return (
    <tr
      aria-rowindex={index + 2}
      aria-selected={marked}
      data-index={index}
      tabIndex={reachable ? 0 : -1}
      style={{ height, marginTop: gap * height }}
      className={cn(
        // Contained, so that a new row doesn't lay out the others again.
        'grid grid-cols-(--columns) bg-card contain-strict',
        // Over the cells: the ones that stay in place would cover the row's own outline.
        'outline-none focus-visible:after:pointer-events-none focus-visible:after:absolute focus-visible:after:inset-0',
        'focus-visible:after:z-20 focus-visible:after:border-2 focus-visible:after:border-ring',
        index > 0 && '*:border-t *:border-hairline',
        props.striped && [index % 2 === 1 && STRIPE, 'hover:bg-muted'],
        clickable && 'cursor-pointer hover:bg-muted',
        marked && 'bg-muted',
      )}
    >
      {marked !== undefined && (
        <td data-select className="sticky left-0 z-10 content-center bg-inherit px-3">
          <CheckMark checked={marked} />
        </td>
      )}
      {columns.map((column, place) => (
        <Cell
          key={column.key}
          id={id}
          row={row}
          column={column}
          className={
            place === staying ? cn('sticky z-10 bg-inherit', marked === undefined ? 'left-0' : 'left-10') : ''
          }
        >
          {details.has(column.key) && <SmallPrint key={id} row={row} details={details.get(column.key)!} />}
        </Cell>
      ))}
      {menu && (
        <td className={cn('flex items-center justify-end gap-1.5 pr-2', STAYS_AT_END)}>
          <RowMenu
            inWords={props.buttons}
            key={id}
            actions={menu(row)}
            name={columns[0] ? cellText(columns[0], row) : ''}
            reachable={reachable}
          />
        </td>
      )}
    </tr>
  )
}

/** Rows that stay on screen while the list scrolls aren't drawn again. */
export const DataTableRow = memo(DataTableRowView) as typeof DataTableRowView
