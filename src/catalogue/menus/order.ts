import { type QueryKey, useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import { backendClient } from '@/core/backendClient'
import { useSave } from '@/ui/record/useSave'

export interface Ordered {
  id: string
  name: string
  display_order: number | null
}

export type Direction = 'up' | 'down'

interface Exchange {
  _table: 'modifier_groups' | 'modifier_items' | 'recipe_items'
  _one: string
  _other: string
  /** The list as it is shown, where the two share a place. */
  _listed?: string[]
}

export async function exchangePlaces(places: Exchange): Promise<void> {
  await backendClient.rpc('exchange_places', places).throwOnError()
}

const placeOf = (row: Ordered) => row.display_order ?? 0

/**
 * Where a new row goes. After a deletion their number may be the place of another one, and no arrow would ever part the two.
 */
export const placeBehind = (rows: readonly Pick<Ordered, 'display_order'>[]) =>
  Math.max(-1, ...rows.map(({ display_order }) => display_order ?? 0)) + 1

/** The order in which tills show them. */
export const inOrder = <Row extends Ordered>(rows: readonly Row[]): Row[] =>
  [...rows].sort((one, other) => placeOf(one) - placeOf(other) || one.name.localeCompare(other.name))

/**
 * Moves a row of a list past its neighbour. It moves on the screen at once, so that it can be pressed on from place to
 * place, and the backend hears of one press after the other.
 */
export function useOrder<Row extends Ordered>(table: Exchange['_table'], queryKey: QueryKey) {
  const client = useQueryClient()
  const { attempt } = useSave(exchangePlaces, { failure: 'The order was not changed' })
  const latest = useRef<Promise<unknown>>(Promise.resolve())

  return async (row: Row, direction: Direction): Promise<void> => {
    const listed = client.getQueryData<Row[]>(queryKey) ?? []
    const from = listed.findIndex(({ id }) => id === row.id)
    const to = from + (direction === 'up' ? -1 : 1)
    if (from < 0 || !listed[to]) return
    // An import leaves many in one place: each gets its own first.
    const isShared = placeOf(listed[from]!) === placeOf(listed[to])
    const rows = isShared ? listed.map((each, display_order) => ({ ...each, display_order })) : listed
    const neighbour = rows[to]!
    const [place, next] = [placeOf(rows[from]!), placeOf(neighbour)]
    void client.cancelQueries({ queryKey })
    const moved = rows.map((each) => {
      if (each.id === row.id) return { ...each, display_order: next }
      return each.id === neighbour.id ? { ...each, display_order: place } : each
    })
    client.setQueryData(queryKey, inOrder(moved))
    const sent = latest.current.then(() =>
      attempt({
        _table: table,
        _one: row.id,
        _other: neighbour.id,
        ...(isShared && { _listed: rows.map(({ id }) => id) }),
      }),
    )
    latest.current = sent
    await sent
    // Read earlier, the list would jump back under the finger that presses on.
    if (latest.current === sent) await client.invalidateQueries({ queryKey: [table] })
  }
}
