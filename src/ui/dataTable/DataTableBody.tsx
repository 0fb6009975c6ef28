import { defaultRangeExtractor, useVirtualizer, type Virtualizer } from '@tanstack/react-virtual'
import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { DataColumn, Details, TableRow } from '@/ui/dataTable/columns'
import { DataTableRow } from '@/ui/dataTable/DataTableRow'
import { useCutTexts } from '@/ui/dataTable/useCutTexts'
import { useRowKeys } from '@/ui/dataTable/useRowKeys'
import type { MenuActions } from '@/ui/layers/menuActions'
import { isFocusLost } from '@/ui/touch/keptFocus'

// Short lists are drawn whole: the browser's own search finds everything in them.
const VIRTUAL_FROM = 200
// Rows drawn beyond the view, while it moves only ahead of it. A turn of the wheel moves some three rows a frame.
const OVERSCAN = 6

const CONTROLS = 'a,button,input,select,textarea,label,[role="menuitem"]'

type DataTableBodyProps<Row> = {
  rows: readonly Row[]
  /** There are more where they came from: the first ones stand there sooner when only those in view are drawn. */
  isPart?: boolean
  rowHeight: number
  columns: readonly DataColumn<Row>[]
  details: Details<Row>
  onRowClick?: (row: Row) => void
  rowMenu?: (row: Row) => MenuActions
  buttons: boolean
  striped?: boolean
  marked?: ReadonlyMap<string, Row>
  onMark: (row: Row) => void
}

export function DataTableBody<Row extends TableRow>(props: DataTableBodyProps<Row>) {
  const { rows, rowHeight, columns, details, onRowClick, rowMenu, marked, onMark } = props
  const body = useRef<HTMLTableSectionElement>(null)
  // The row that Tab reaches, by its id, so that it is the same one after a reload.
  const [activeId, setActiveId] = useState<string>()
  const active = useMemo(
    () =>
      activeId === undefined
        ? 0
        : Math.max(
            0,
            rows.findIndex((row) => row.id === activeId),
          ),
    [rows, activeId],
  )

  // Found from inside: React hands out the outer element's ref only after this component has mounted.
  function scroller(): HTMLElement | null {
    return body.current?.closest('table')?.parentElement ?? null
  }

  const virtual = props.isPart || rows.length >= VIRTUAL_FROM
  const virtualizer: Virtualizer<HTMLElement, Element> = useVirtualizer({
    count: rows.length,
    enabled: virtual,
    getScrollElement: scroller,
    estimateSize: () => rowHeight,
    overscan: OVERSCAN,
    rangeExtractor: (range) => {
      const { scrollDirection } = virtualizer
      const near = defaultRangeExtractor(range).filter(
        (index) =>
          (index >= range.startIndex || scrollDirection !== 'forward') &&
          (index <= range.endIndex || scrollDirection !== 'backward'),
      )
      // The row that has the focus stays, or scrolling it away would lose the focus.
      return [...new Set([...near, active])].sort((a, b) => a - b)
    },
  })
  const drawn = virtual ? virtualizer.getVirtualItems().map(({ index }) => index) : [...rows.keys()]
  const ids = drawn.map((index) => rows[index]!.id)
  const keys = useRowKeys(rows, ids)
  const showCutText = useCutTexts()

  /** A button in a row may be gone once it has done its work: the keyboard goes on at that row. */
  const focused = useRef<Element>(null)
  useLayoutEffect(() => {
    if (!focused.current || focused.current.isConnected) return
    focused.current = null
    if (isFocusLost()) rowAt(active)?.focus({ preventScroll: true })
  })

  const rowAt = (index: number) => body.current?.querySelector<HTMLElement>(`[data-index="${index}"]`)

  /** What the header and the footer leave to the rows. */
  function viewHeight(): number {
    const table = body.current?.closest('table')
    const covered = (table?.tHead?.offsetHeight ?? 0) + (table?.tFoot?.offsetHeight ?? 0)
    return (scroller()?.clientHeight ?? 0) - covered
  }

  function moveTo(wanted: number) {
    const element = scroller()
    const index = Math.min(Math.max(wanted, 0), rows.length - 1)
    if (!element) return
    const top = index * rowHeight
    const bottom = top + rowHeight - viewHeight()
    if (top < element.scrollTop) element.scrollTop = top
    else if (bottom > element.scrollTop) element.scrollTop = bottom
    flushSync(() => setActiveId(rows[index]!.id))
    rowAt(index)?.focus({ preventScroll: true })
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const at = event.target as HTMLElement
    const index = Number(at.dataset.index)
    // Keys typed into a control inside a row belong to that control.
    if (at.parentElement !== body.current || Number.isNaN(index)) return
    const page = Math.max(1, Math.floor(viewHeight() / rowHeight) - 1)
    const actions: Record<string, () => void> = {
      ArrowDown: () => moveTo(index + 1),
      ArrowUp: () => moveTo(index - 1),
      PageDown: () => moveTo(index + page),
      PageUp: () => moveTo(index - page),
      Home: () => moveTo(0),
      End: () => moveTo(rows.length - 1),
      Enter: () => onRowClick?.(rows[index]!),
      ' ': () => marked && onMark(rows[index]!),
    }
    const action = actions[event.key]
    if (!action || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    action()
  }

  function onClick(event: MouseEvent<HTMLElement>) {
    const at = event.target as HTMLElement
    // Dialogs and menus opened from a cell pass their clicks up here, though they lie outside.
    const element = body.current?.contains(at) && at.closest<HTMLElement>('[data-index]')
    const row = element && rows[Number(element.dataset.index)]
    if (!row) return
    if (at.closest('[data-select]')) onMark(row)
    else if (!at.closest(CONTROLS)) onRowClick?.(row)
  }

  return (
    <tbody
      ref={body}
      className="relative flow-root"
      style={{ height: rows.length * rowHeight }}
      onKeyDown={onKeyDown}
      onClick={onClick}
      onMouseMove={showCutText}
      onFocus={(event) => {
        const index = (event.target as HTMLElement).closest<HTMLElement>('[data-index]')?.dataset.index
        const row = body.current?.contains(event.target) && rows[Number(index)]
        if (!row) return
        focused.current = event.target
        setActiveId(row.id)
      }}
    >
      {drawn.map((index, place) => {
        const id = ids[place]!
        return (
          <DataTableRow
            key={keys[place]}
            id={id}
            row={rows[index]!}
            index={index}
            height={rowHeight}
            gap={index - (drawn[place - 1] ?? -1) - 1}
            columns={columns}
            details={details}
            reachable={index === active}
            clickable={onRowClick !== undefined}
            menu={rowMenu}
            buttons={props.buttons}
            striped={props.striped}
            marked={marked?.has(id)}
          />
        )
      })}
    </tbody>
  )
}
