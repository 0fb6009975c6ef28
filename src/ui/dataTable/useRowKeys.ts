import { useLayoutEffect, useRef } from 'react'

type Drawn = { id: string; key: number }

/**
 * Keys under which rows are drawn. A flick replaces all rows in view at once, and filling the elements that are
 * there takes a fraction of the time of making new ones. A row that stays keeps its element, and with it the
 * focus. Elements are only reused where they stand, so that their order remains that of the rows.
 */
export function rowKeys(before: readonly Drawn[], ids: readonly string[], reuse: boolean): Drawn[] {
  const staying = new Set(ids)
  const places = new Map(before.map(({ id }, place) => [id, place]))
  let fresh = before.reduce((most, { key }) => Math.max(most, key + 1), 0)
  let next = 0
  return ids.map((id) => {
    const place = places.get(id)
    if (place !== undefined) {
      next = place + 1
      return { id, key: before[place]!.key }
    }
    const left = reuse ? before[next] : undefined
    if (!left || staying.has(left.id)) return { id, key: fresh++ }
    next++
    return { id, key: left.key }
  })
}

/** Between two states of a list nothing is reused: a click that began on one row must not end on another. */
export function useRowKeys(list: unknown, ids: readonly string[]): number[] {
  const last = useRef<{ list: unknown; drawn: readonly Drawn[] }>({ list, drawn: [] })
  const drawn = rowKeys(last.current.drawn, ids, last.current.list === list)
  // Only what was really drawn counts; React may throw a drawing away.
  useLayoutEffect(() => {
    last.current = { list, drawn }
  })
  return drawn.map(({ key }) => key)
}
