import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import {
  arrangeColumns,
  columnGrid,
  type DataColumn,
  type Lengths,
  lengthsOf,
  type TableRow,
  widthOfButtons,
} from '@/ui/dataTable/columns'
import { DataTableBody } from '@/ui/dataTable/DataTableBody'
import { DataTableFooter } from '@/ui/dataTable/DataTableFooter'
import { DataTableHeader } from '@/ui/dataTable/DataTableHeader'
import { DataTableSkeleton } from '@/ui/dataTable/DataTableSkeleton'
import { fontWidth } from '@/ui/dataTable/fontWidth'
import type { FoundRows } from '@/ui/dataTable/foundRows'
import type { Sort } from '@/ui/dataTable/tableView'
import { useKeptPlace } from '@/ui/dataTable/useKeptPlace'
import type { Marks } from '@/ui/dataTable/useMarks'
import type { MenuActions } from '@/ui/layers/menuActions'
import { PHONE, TOUCH, useMediaQuery } from '@/ui/useMediaQuery'

/** Tills write 16 px. */
const TILL_SCALE = 16 / 14

const ROW_HEIGHT = 36
const TOUCH_ROW_HEIGHT = 44
const TWO_LINE_ROW_HEIGHT = 48
const TOUCH_TWO_LINE_ROW_HEIGHT = 56

/** From here on a list in the middle of a page scrolls by itself: its page would be 200 rows long. */
const SCROLLS_FROM = 200

/** Fewer fit on any screen, and nothing covers the last of them. */
const SHORT = 10

/** More rows are asked for this long before the last one is in view. */
const AHEAD_PX = 2_000

type TableGridProps<Row> = {
  label: string
  found: Pick<FoundRows<Row>, 'rows' | 'order' | 'isBusy' | 'count' | 'more'>
  columns: readonly DataColumn<Row>[]
  sort: Sort | undefined
  onSort: (key: string) => void
  onRowClick?: (row: Row) => void
  rowMenu?: (row: Row) => MenuActions
  rowButtons?: readonly string[]
  marks?: Marks<Row>
  /** Takes the height that its parent has left. */
  fill?: boolean
  /** Every other row has another ground, and the totals stand there without rows too. */
  isReport?: boolean
  className?: string
  headerClassName?: string
  /** What stands under the header when there are no rows, or after the last one. */
  children?: ReactNode
}

/** What a page puts into its cells looks like the rows' own buttons. */
const SMALL_BUTTONS = cn(
  '[&_td]:[--control-sm:1.75rem]',
  '[&_td_button.h-control-sm]:px-2.5 [&_td_button.h-control-sm]:text-xs [&_td_button.h-control-sm]:[&_svg]:size-3.5',
)

const noRows: readonly never[] = []

/** What an amount needs. Notes beside it are for wider screens, and the name of the row has their room. */
const PHONE_AMOUNT = 116
const narrowed = <Row,>(column: DataColumn<Row>): DataColumn<Row> =>
  column.numeric && (column.width ?? 0) > PHONE_AMOUNT ? { ...column, width: PHONE_AMOUNT } : column

export function TableGrid<Row extends TableRow>(props: TableGridProps<Row>) {
  const { label, found, columns, sort, onSort, rowMenu, marks, fill } = props
  const { rows = noRows, more } = found
  const scroller = useRef<HTMLDivElement>(null)

  const phone = useMediaQuery(PHONE)
  const touch = useMediaQuery(TOUCH)
  const { shown, details } = useMemo(() => {
    const arranged = arrangeColumns(columns, phone)
    return phone ? { ...arranged, shown: arranged.shown.map(narrowed) } : arranged
  }, [columns, phone])
  // A screen sets its density once it is mounted, after the first drawing of what it holds.
  const [till, setTill] = useState(false)
  useEffect(() => setTill(document.documentElement.dataset.density === 'till'), [])
  const [measured, setMeasured] = useState<{ rows: unknown; columns: unknown; lengths: Lengths }>()
  if (rows.length > 0 && (measured?.rows !== rows || measured.columns !== columns)) {
    setMeasured({ rows, columns, lengths: lengthsOf(columns, rows, measured?.lengths) })
  }
  const [wider] = useState(fontWidth)
  const [oneLine, twoLines] =
    phone || touch || till ? [TOUCH_ROW_HEIGHT, TOUCH_TWO_LINE_ROW_HEIGHT] : [ROW_HEIGHT, TWO_LINE_ROW_HEIGHT]
  const rowHeight = details.size > 0 ? twoLines : oneLine
  const onScrolled = useKeptPlace(scroller, rows, rowHeight, found.order)

  function readAhead() {
    const element = scroller.current
    // A table that isn't shown has no height, and needs no rows.
    if (!element?.clientHeight || !more || more.failed) return
    if (element.scrollHeight - element.scrollTop - element.clientHeight < AHEAD_PX) more.read()
  }
  // The first rows may leave room for the next ones.
  useEffect(readAhead)

  const buttons = phone || !rowMenu ? 0 : widthOfButtons(props.rowButtons ?? [])
  const extras = { selectable: Boolean(marks), menu: Boolean(rowMenu), buttons }
  return (
    <div
      ref={scroller}
      onScroll={(event) => {
        onScrolled(event.currentTarget.scrollTop)
        readAhead()
      }}
      // The browser's own way of keeping the place would move the list a second time.
      className={cn(
        // Its text lines up with the page's heading; the marking of a row reaches a little further.
        '@container relative -mx-3 overflow-auto [overflow-anchor:none] print:hidden',
        fill ? 'min-h-0 grow' : rows.length >= SCROLLS_FROM && 'max-h-[max(20rem,70dvh)]',
        props.className,
      )}
    >
      <table
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its rows take the focus and the arrow keys.
        role="grid"
        aria-label={label}
        aria-rowcount={found.count === undefined ? -1 : found.count + 1}
        aria-busy={found.isBusy}
        data-short={rows.length < SHORT || undefined}
        className={cn('block', !till && !touch && SMALL_BUTTONS)}
        style={
          till ? columnGrid(shown, extras, TILL_SCALE) : columnGrid(shown, extras, wider, measured?.lengths)
        }
      >
        <DataTableHeader
          columns={shown}
          sort={sort}
          onSort={onSort}
          allMarked={marks?.all}
          onMarkAll={() => marks?.toggleAll()}
          menu={extras.menu}
          buttons={buttons > 0}
          className={props.headerClassName}
        />
        {found.rows ? (
          <DataTableBody
            rows={rows}
            isPart={Boolean(more)}
            rowHeight={rowHeight}
            columns={shown}
            details={details}
            onRowClick={props.onRowClick}
            rowMenu={rowMenu}
            buttons={buttons > 0}
            striped={props.isReport}
            marked={marks?.marked}
            onMark={(row) => marks?.toggle(row)}
          />
        ) : (
          <DataTableSkeleton columns={shown} selectable={extras.selectable} rowHeight={rowHeight} />
        )}
        {found.rows && more && !more.failed && (
          <DataTableSkeleton columns={shown} selectable={extras.selectable} rowHeight={rowHeight} count={3} />
        )}
        {/* A total of the rows that happen to be read would pass for that of all. */}
        {(rows.length > 0 || props.isReport) && !more && (
          <DataTableFooter rows={rows} columns={shown} selectable={extras.selectable} menu={extras.menu} />
        )}
      </table>
      {props.children}
    </div>
  )
}
