import { useMemo, useState } from 'react'
import { type SortDirection, searchRows, sortRows } from '@/ui/sortRows'

type SortableTableOptions<Row> = {
  data: readonly Row[]
  searchKeys?: readonly (keyof Row & string)[]
  defaultSortKey?: keyof Row & string
  defaultSortDir?: SortDirection
}

/** Search, sort and opened rows of a list that draws its own table. */
export function useSortableTable<Row extends object>({
  data,
  searchKeys = [],
  defaultSortKey,
  defaultSortDir = 'desc',
}: SortableTableOptions<Row>) {
  const [search, setSearch] = useState('')
  const [sort, setSort] = useState({ key: defaultSortKey as string | undefined, direction: defaultSortDir })
  const [expandedRows, setExpandedRows] = useState<ReadonlySet<string>>(new Set())

  // Callers write the keys as a literal, a new list at every render; the text stays the same.
  const keyList = JSON.stringify(searchKeys)
  const filtered = useMemo(() => {
    const read = (key: string) => (row: Row) => (row as Record<string, unknown>)[key]
    const found = searchRows(data, (JSON.parse(keyList) as string[]).map(read), search)
    return sort.key === undefined ? found : sortRows(found, read(sort.key), sort.direction)
  }, [data, keyList, search, sort])

  function toggleSort(key: string) {
    setSort((now) => ({ key, direction: now.key === key && now.direction === 'desc' ? 'asc' : 'desc' }))
  }

  function toggleRow(id: string) {
    setExpandedRows((now) => {
      const next = new Set(now)
      if (!next.delete(id)) next.add(id)
      return next
    })
  }

  return {
    search,
    setSearch,
    sortKey: sort.key,
    sortDir: sort.direction,
    toggleSort,
    filtered,
    expandedRows,
    toggleRow,
  }
}
