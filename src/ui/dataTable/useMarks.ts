import { useMemo, useState } from 'react'
import type { TableRow } from '@/ui/dataTable/columns'
import type { FoundRows } from '@/ui/dataTable/foundRows'

export type Marks<Row> = {
  marked: ReadonlyMap<string, Row>
  all: boolean | 'indeterminate'
  toggle: (row: Row) => void
  /** Of the rows that are there; what the search hides keeps its mark. */
  toggleAll: () => void
  mark: (rows: readonly Row[]) => void
  unmark: () => void
}

// biome-ignore lint/suspicious/noExplicitAny: it holds no row of any kind
const none: ReadonlyMap<string, any> = new Map()

/** Marks belong to one list: those of another company or branch go with its rows. */
export function useMarks<Row extends TableRow>({ list, everyRow, rows }: FoundRows<Row>): Marks<Row> {
  const [chosen, setChosen] = useState<{ list: string; rows: ReadonlyMap<string, Row> }>({ list, rows: none })
  const marked = useMemo(() => {
    if (chosen.list !== list || chosen.rows.size === 0) return none
    // As they are now: whoever acts on a marked row has seen its latest state.
    const now = new Map((everyRow ?? rows ?? []).map((row) => [row.id, row]))
    const kept = [...chosen.rows].filter(([id]) => !everyRow || now.has(id))
    return new Map(kept.map(([id, row]) => [id, now.get(id) ?? row]))
  }, [chosen, list, everyRow, rows])
  const choose = (next: ReadonlyMap<string, Row>) => setChosen({ list, rows: next })

  const shown = rows ?? []
  const count = marked.size === 0 ? 0 : shown.filter(({ id }) => marked.has(id)).length
  const all = count > 0 && (count === shown.length || 'indeterminate')
  return {
    marked,
    all,
    toggle(row) {
      const next = new Map(marked)
      if (!next.delete(row.id)) next.set(row.id, row)
      choose(next)
    },
    toggleAll() {
      const next = new Map(marked)
      for (const row of shown) all === true ? next.delete(row.id) : next.set(row.id, row)
      choose(next)
    },
    mark: (more) => choose(new Map([...marked, ...more.map((row) => [row.id, row] as const)])),
    unmark: () => choose(none),
  }
}
