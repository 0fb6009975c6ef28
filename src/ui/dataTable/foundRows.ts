import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useDeferredValue, useMemo } from 'react'
import {
  type Cursor,
  countRows,
  keyOf,
  type RowSource,
  readEveryRow,
  readRows,
  type Wanted,
} from '@/ui/dataTable/backendRows'
import { type DataColumn, searchReader, type TableRow, valueReader } from '@/ui/dataTable/columns'
import { type ChosenFilter, type DataFilter, filterRows } from '@/ui/dataTable/filters'
import { searchRows, sortRows } from '@/ui/dataTable/sortRows'
import type { Sort, TableView } from '@/ui/dataTable/tableView'

/** What search and filters leave, wherever it comes from. */
export type FoundRows<Row> = {
  /** Undefined until the first answer has come. */
  rows: readonly Row[] | undefined
  /** Names the list that they were found in. */
  list: string
  /** That list as a whole, where it is in memory. */
  everyRow?: readonly Row[]
  /** Changes with the order and with what is searched for: then the list begins at its top again. */
  order: string
  /** Those too that haven't been read yet. */
  count: number | undefined
  error: unknown
  retry: (() => unknown) | undefined
  isBusy: boolean
  more?: { read: () => void; failed: boolean }
  readAll: (onProgress: (rows: number) => void, signal: AbortSignal) => Promise<readonly Row[]>
  /** The first of them, as many as that. */
  readFirst: (most: number) => Promise<readonly Row[]>
}

type Narrowing<Row> = {
  columns: readonly DataColumn<Row>[]
  filters: readonly DataFilter<Row>[]
  view: TableView
}

export function chosenFilters<Row>({
  filters,
  view,
}: Pick<Narrowing<Row>, 'filters'> & { view: Pick<TableView, 'valuesOf'> }) {
  return filters
    .map((filter): ChosenFilter<Row> => ({ filter, values: view.valuesOf(filter.key) }))
    .filter(({ values }) => values.length > 0)
}

const noRows: readonly never[] = []

/** A column's value where there is one of that name, else the row's own. */
export function readerOf<Row>(columns: readonly DataColumn<Row>[]) {
  return (key: string) => {
    const column = columns.find((each) => each.key === key)
    return column ? valueReader(column) : (row: Row) => (row as Record<string, unknown>)[key]
  }
}

/** Sorted by a column's values. What has none stands last, whichever way the others go. */
export function sortedBy<Row>(
  rows: readonly Row[],
  column: DataColumn<Row> | undefined,
  direction: Sort['direction'],
): readonly Row[] {
  if (!column) return rows
  const read = valueReader(column)
  const hasValue = (row: Row) => read(row) !== null && read(row) !== undefined
  const without = rows.filter((row) => !hasValue(row))
  return [...sortRows(rows.filter(hasValue), read, direction), ...without]
}

export function useRowsInMemory<Row extends TableRow>(
  given: { rows: readonly Row[] | undefined; error?: unknown; onRetry?: () => unknown },
  { columns, filters, view }: Narrowing<Row>,
): FoundRows<Row> {
  const { rows = noRows, error, onRetry } = given
  const { sort } = view
  const search = useDeferredValue(view.typed)
  const chosen = chosenFilters({ filters, view })
  const chosenText = JSON.stringify(chosen.map(({ filter, values }) => [filter.key, values]))

  const sorted = useMemo(
    () =>
      sort
        ? sortedBy(
            rows,
            columns.find(({ key }) => key === sort.key),
            sort.direction,
          )
        : rows,
    [rows, columns, sort],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: the choice is a new list at each drawing, its text isn't
  const found = useMemo(() => {
    const reads = columns.filter(({ searchable }) => searchable).map(searchReader)
    return searchRows(filterRows(sorted, chosen, readerOf(columns)), reads, search.trim())
  }, [sorted, columns, chosenText, search])

  return {
    rows: given.rows && found,
    list: '',
    everyRow: given.rows,
    order: JSON.stringify([sort, search, chosenText]),
    count: given.rows && found.length,
    error,
    retry: onRetry,
    isBusy: !given.rows,
    readAll: async () => found,
    readFirst: async (most) => found.slice(0, most),
  }
}

/** A list opens with what a screen holds; who scrolls on wants more at a time. */
const FIRST_ROWS = 100
const NEXT_ROWS = 500

export function useRowsOfBackend<Row extends TableRow>(
  source: RowSource<Row>,
  { columns, filters, view }: Narrowing<Row>,
  defaultSort: Sort,
  within?: string,
): FoundRows<Row> {
  const sortable = columns.some(
    ({ key, value, sortable }) => key === view.sort?.key && !value && sortable !== false,
  )
  const wanted: Wanted<Row> = {
    source,
    search: view.search,
    searched: columns.flatMap(({ key, searchable }) => {
      if (typeof searchable === 'object') return searchable
      const isRelated = typeof searchable === 'string' && searchable.includes('.')
      return isRelated ? searchable : searchable ? key : []
    }),
    phones: columns.filter(({ searchable }) => searchable === 'phone').map(({ key }) => key),
    filters: chosenFilters({ filters, view }),
    // An address can name any column.
    sort: sortable && view.sort ? view.sort : defaultSort,
    within,
  }
  const [table, list, found] = keyOf(wanted)
  const { key, direction } = wanted.sort

  const pages = useInfiniteQuery({
    queryKey: [table, list, 'rows', found, key, direction],
    queryFn: ({ pageParam, signal }) =>
      readRows(wanted, pageParam, pageParam.after ? NEXT_ROWS : FIRST_ROWS, signal),
    initialPageParam: { withoutValue: false } as Cursor,
    getNextPageParam: ({ next }) => next,
    // The rows of another company or day must not stand there under its name, not even for a moment.
    placeholderData: (before, query) => (query?.queryKey[1] === list ? before : undefined),
  })
  const count = useQuery({
    queryKey: [table, list, 'count', found],
    queryFn: ({ signal }) => countRows(wanted, signal),
    placeholderData: (before, query) => (query?.queryKey[1] === list ? before : undefined),
  })

  // A row that moved while somebody scrolled was read twice; the later one is how it is now.
  const rows = useMemo(() => {
    if (!pages.data) return undefined
    const read = pages.data.pages.flatMap((page) => page.rows)
    const last = new Map(read.map((row, place) => [row.id, place]))
    return read.filter((row, place) => last.get(row.id) === place)
  }, [pages.data])

  const next = pages.data?.pages.at(-1)?.next
  // Most lists end with their first rows, and the count knows it: what has no value needn't be asked for.
  const isWhole = !next || (!next.after && !count.isPlaceholderData && count.data === rows?.length)
  const waitsForCount = next && !next.after && count.isFetching
  return {
    rows: rows?.length === 0 && !isWhole ? undefined : rows,
    list,
    order: JSON.stringify([key, direction, found]),
    count: count.data,
    error: pages.isFetchNextPageError ? undefined : pages.error,
    retry: pages.refetch,
    isBusy: pages.isPending || pages.isPlaceholderData,
    more: isWhole
      ? undefined
      : {
          read: () => {
            if (!pages.isFetching && !waitsForCount) void pages.fetchNextPage()
          },
          failed: pages.isFetchNextPageError,
        },
    readAll: (onProgress, signal) => readEveryRow(wanted, onProgress, signal),
    readFirst: (most) => readEveryRow(wanted, () => {}, undefined, most),
  }
}
