import { useCallback, useEffect, useRef } from 'react'
import { count as counted } from '@/shared/officeText'
import { alignment, cellText, type DataColumn } from '@/ui/dataTable/columns'
import type { FoundRows } from '@/ui/dataTable/foundRows'
import { shownText } from '@/ui/dataTable/shownText'

/** A list as a report's paper takes it, in words. */
export interface ListPaper {
  caption?: string
  columns: { key: string; label: string; align: 'left' | 'right' | 'center'; numeric: boolean }[]
  rows: Record<string, string>[]
}

/** Nobody reads more on paper; the list's own file has them all. */
const MOST_ON_PAPER = 2000

const papers = new WeakMap<Element, () => Promise<ListPaper>>()

/** The whole list that an element shows: the page draws only the rows in view. */
export const paperOfList = (element: Element): Promise<ListPaper> | undefined => papers.get(element)?.()

async function paperOf<Row>(columns: readonly DataColumn<Row>[], found: FoundRows<Row>): Promise<ListPaper> {
  const rows = await found.readFirst(MOST_ON_PAPER)
  const lines = rows.map((row) =>
    Object.fromEntries(columns.map((column) => [column.key, cellText(column, row)])),
  )
  const isWhole = found.count === undefined || found.count <= rows.length
  if (isWhole && rows.length > 0 && columns.some(({ footer }) => footer)) {
    lines.push(Object.fromEntries(columns.map(({ key, footer }) => [key, shownText(footer?.(rows))])))
  }
  return {
    caption: isWhole ? undefined : `The first ${counted(rows.length)} of ${counted(found.count)}`,
    columns: columns.map((column) => {
      const align = alignment(column)
      return { key: column.key, label: column.header, align, numeric: align === 'right' }
    }),
    rows: lines,
  }
}

/** For the element that holds the list. */
export function useListPaper<Row>(columns: readonly DataColumn<Row>[], found: FoundRows<Row>) {
  const now = useRef({ columns, found })
  useEffect(() => {
    now.current = { columns, found }
  })
  return useCallback((element: Element | null) => {
    if (element) papers.set(element, () => paperOf(now.current.columns, now.current.found))
  }, [])
}
