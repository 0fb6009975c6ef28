import { useInfiniteQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { DataColumn, TableRow } from '@/ui/dataTable/columns'
import { type DataFilter, momentsOf } from '@/ui/dataTable/filters'
import { chosenFilters, type FoundRows } from '@/ui/dataTable/foundRows'
import type { Sort, TableView } from '@/ui/dataTable/tableView'

/** Which part of a list is wanted. */
export type WantedPage = {
  search: string
  filters: { key: string; values?: string[]; from?: string; before?: string }[]
  sort: Sort
  skip: number
  limit: number
}

/** A list that a server function reads, because its rows aren't for everybody who may see the page. */
export type ServedRows<Row> = {
  queryKey: readonly unknown[]
  read: (wanted: WantedPage) => Promise<{ rows: readonly Row[]; total: number }>
}

/** What a list is narrowed to, also for figures and files beside it. */
export const narrowedTo = <Row>(
  filters: readonly DataFilter<Row>[],
  view: Pick<TableView, 'search' | 'valuesOf'>,
): Pick<WantedPage, 'search' | 'filters'> => ({
  search: view.search.trim(),
  filters: chosenFilters({ filters, view }).map(({ filter: { key, kind }, values }) => {
    if (kind === 'choice') return { key, values: [...values] }
    const { from, before } = momentsOf(values)
    return { key, from: from || undefined, before: before || undefined }
  }),
})

type ReadingOn = { most?: number; onProgress?: (rows: number) => void; signal?: AbortSignal }

/** A list opens with what a screen holds; who scrolls on wants more at a time. */
const FIRST_ROWS = 100
const NEXT_ROWS = 500

export function useServedRows<Row extends TableRow>(
  { queryKey, read }: ServedRows<Row>,
  given: { columns: readonly DataColumn<Row>[]; filters: readonly DataFilter<Row>[]; view: TableView },
  defaultSort: Sort,
): FoundRows<Row> {
  const { columns, filters, view } = given
  const isSortable = columns.some(({ key, sortable }) => key === view.sort?.key && sortable !== false)
  const wanted = {
    ...narrowedTo(filters, view),
    // An address can name any column.
    sort: isSortable && view.sort ? view.sort : defaultSort,
  }
  const order = JSON.stringify(wanted)
  const list = JSON.stringify(queryKey)

  const pages = useInfiniteQuery({
    queryKey: [...queryKey, order],
    queryFn: ({ pageParam }) =>
      read({ ...wanted, skip: pageParam, limit: pageParam ? NEXT_ROWS : FIRST_ROWS }),
    initialPageParam: 0,
    getNextPageParam(last, all) {
      const known = all.reduce((sum, { rows }) => sum + rows.length, 0)
      return last.rows.length > 0 && known < last.total ? known : undefined
    },
    // The rows of another company must not stand there under its name, not even for a moment.
    placeholderData: (before, query) =>
      query && JSON.stringify(query.queryKey.slice(0, -1)) === list ? before : undefined,
  })
  // New rows at the top move the others down, and some of them onto the next page too.
  const rows = useMemo(
    () => pages.data && unique(pages.data.pages.flatMap((page) => page.rows)),
    [pages.data],
  )

  return {
    rows,
    list,
    order,
    count: pages.data?.pages.at(-1)?.total,
    error: pages.isFetchNextPageError ? undefined : pages.error,
    retry: pages.refetch,
    isBusy: pages.isPending || pages.isPlaceholderData,
    more: pages.hasNextPage
      ? {
          read: () => {
            if (!pages.isFetching) void pages.fetchNextPage()
          },
          failed: pages.isFetchNextPageError,
        }
      : undefined,
    readAll: (onProgress, signal) => readServedRows(read, wanted, { onProgress, signal }),
    readFirst: (most) => readServedRows(read, wanted, { most }),
  }
}

/** Page by page, all that was found or the first of it. */
export async function readServedRows<Row extends TableRow>(
  read: ServedRows<Row>['read'],
  wanted: Omit<WantedPage, 'skip' | 'limit'>,
  { most = Number.POSITIVE_INFINITY, onProgress, signal }: ReadingOn = {},
): Promise<readonly Row[]> {
  const found: Row[] = []
  for (let total = 1; found.length < Math.min(total, most); ) {
    signal?.throwIfAborted()
    const page = await read({ ...wanted, skip: found.length, limit: NEXT_ROWS })
    if (page.rows.length === 0) break
    found.push(...page.rows)
    total = page.total
    onProgress?.(found.length)
  }
  return unique(found).slice(0, most)
}

const unique = <Row extends TableRow>(rows: readonly Row[]): readonly Row[] => [
  ...new Map(rows.map((row) => [row.id, row])).values(),
]
