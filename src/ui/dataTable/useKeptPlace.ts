import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { TableRow } from '@/ui/dataTable/columns'

/**
 * Keeps the row at the top of the view where it is when a reload puts others before it, so that nothing
 * moves under a finger. Another order or search is a new list and starts at its top.
 */
export function useKeptPlace<Row extends TableRow>(
  scroller: RefObject<HTMLElement | null>,
  rows: readonly Row[],
  rowHeight: number,
  order: string,
) {
  // The position as last scrolled: by the time the new rows are laid out, a shorter list has changed it.
  const scrolledTo = useRef(0)
  const shown = useRef({ rows, order })

  useLayoutEffect(() => {
    const before = shown.current
    shown.current = { rows, order }
    const element = scroller.current
    if (!element || (before.rows === rows && before.order === order)) return
    if (before.order !== order) {
      element.scrollTop = scrolledTo.current = 0
      return
    }
    if (scrolledTo.current === 0) return
    const first = Math.floor(scrolledTo.current / rowHeight)
    const places = new Map(rows.map((row, index) => [row.id, index]))
    // The row at the top may be gone; then one of those that stood below it holds the place.
    for (let index = first; index < Math.min(first + 50, before.rows.length); index++) {
      const place = places.get(before.rows[index]!.id)
      if (place === undefined) continue
      element.scrollTop = scrolledTo.current += (place - index) * rowHeight
      return
    }
  })

  return (scrollTop: number) => {
    scrolledTo.current = scrollTop
  }
}
