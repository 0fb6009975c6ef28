import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import type { SortDirection } from '@/ui/dataTable/sortRows'

export type Sort = { key: string; direction: SortDirection }

/** Where a table keeps what it is narrowed to. */
type Store = [URLSearchParams, (change: (params: URLSearchParams) => void) => void]

/** For as long as the table is there, as in a dialog. */
export function useMemory(): Store {
  const [params, setParams] = useState(() => new URLSearchParams())
  return [
    params,
    (change) =>
      setParams((now) => {
        const next = new URLSearchParams(now)
        change(next)
        return next
      }),
  ]
}

/** What the table of that name is narrowed to by its address, for figures that stand beside it. */
export function useNarrowing(name: string): Pick<TableView, 'search' | 'valuesOf'> {
  const [params] = useSearchParams()
  return {
    search: params.get(`${name}.q`) ?? '',
    valuesOf: (filter) => params.getAll(`${name}.filter.${filter}`),
  }
}

/** People type faster than a page can follow, and browsers refuse an address that changes with each letter. */
const TYPING_MS = 250

export type TableView = {
  /** What stands in the search field. */
  typed: string
  /** The same once the typing has paused. */
  search: string
  type: (text: string) => void
  settle: () => void
  sort: Sort | undefined
  sortBy: (sort: Sort) => void
  valuesOf: (filter: string) => readonly string[]
  choose: (filter: string, values: readonly string[]) => void
  clear: () => void
}

const sortName = ({ key, direction }: Sort) => (direction === 'desc' ? `-${key}` : key)

/** `?q=beef&sort=-price&filter.category=Dairy`, and the same after `lines.` for a table of that name. */
export function useTableView([params, change]: Store, name?: string, defaultSort?: Sort): TableView {
  const prefix = name ? `${name}.` : ''
  const [searchKey, sortKey, filterKey] = [`${prefix}q`, `${prefix}sort`, `${prefix}filter.`]

  const search = params.get(searchKey) ?? ''
  const [typed, type] = useState(search)
  const written = useRef(search)
  function write(text: string) {
    if (text === written.current) return
    written.current = text
    change((now) => (text ? now.set(searchKey, text) : now.delete(searchKey)))
  }
  const settle = useEffectEvent(() => write(typed))
  // biome-ignore lint/correctness/useExhaustiveDependencies: each letter begins the pause anew
  useEffect(() => {
    const pause = setTimeout(settle, TYPING_MS)
    return () => clearTimeout(pause)
  }, [typed])
  useEffect(() => {
    // A link or the browser's Back has brought another search than the one that was typed here.
    if (search === written.current) return
    written.current = search
    type(search)
  }, [search])

  const sortText = params.get(sortKey) || (defaultSort && sortName(defaultSort))
  const sort = useMemo<Sort | undefined>(() => {
    if (!sortText) return undefined
    const down = sortText.startsWith('-')
    return { key: sortText.slice(down ? 1 : 0), direction: down ? 'desc' : 'asc' }
  }, [sortText])

  return {
    typed,
    search,
    type,
    settle: () => write(typed),
    sort,
    sortBy: ({ key, direction }) => change((now) => now.set(sortKey, direction === 'desc' ? `-${key}` : key)),
    valuesOf: (filter) => params.getAll(filterKey + filter),
    choose: (filter, values) =>
      change((now) => {
        now.delete(filterKey + filter)
        for (const value of values) now.append(filterKey + filter, value)
      }),
    clear() {
      written.current = ''
      type('')
      change((now) => {
        for (const key of [...now.keys()]) if (key === searchKey || key.startsWith(filterKey)) now.delete(key)
      })
    },
  }
}
