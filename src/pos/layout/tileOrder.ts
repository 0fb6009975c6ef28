import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { byPlace, sortCatalogue } from '@/terminal/catalogue/catalogueView'

/** A listing, with the place that it had and the one that it gets. */
export interface MovedTile {
  id: string
  was: number | null
  place: number
}

/** What somebody does to the order of the tiles. It can be done again to what another has left. */
export type Rearrange = (tiles: readonly CatalogueRow[]) => CatalogueRow[]

export const toPlace =
  (id: string, index: number): Rearrange =>
  (tiles) => {
    const moved = tiles.find((tile) => tile.id === id)
    return moved ? tiles.filter((tile) => tile !== moved).toSpliced(index, 0, moved) : [...tiles]
  }

/**
 * The fewest places to write for tills to show the tiles in the given order. Places are shared by all departments of a
 * branch, so the tiles change theirs among themselves, and keep where they stand under "All Items". The last ones stay
 * without a place for as long as they would stand there anyway.
 */
export function placesFor(tiles: readonly CatalogueRow[]): MovedTile[] {
  let end = tiles.length
  while (end > 0 && standsByItself(tiles[end - 1]!, tiles[end])) end--
  const placed = tiles.slice(0, end)
  const held = placed
    .flatMap(({ button_position }) => button_position ?? [])
    .sort((one, other) => one - other)
  let last = -1
  return placed.flatMap(({ id, button_position: was }, at) => {
    last = Math.max(last + 1, held[at] ?? 0)
    return last === was ? [] : [{ id, was, place: last }]
  })
}

const standsByItself = (tile: CatalogueRow, next: CatalogueRow | undefined) =>
  tile.button_position === null && (!next || byPlace(tile, next) <= 0)

export function withPlaces(tiles: readonly CatalogueRow[], moved: readonly MovedTile[]): CatalogueRow[] {
  const places = new Map(moved.map(({ id, place }) => [id, place]))
  return tiles.map((tile) =>
    places.has(tile.id) ? { ...tile, button_position: places.get(tile.id)! } : tile,
  )
}

/** By department as the tills show them, then by category and name. */
export function byDepartment(departments: readonly { id: string }[]): Rearrange {
  const turns = new Map<string | null, number>(departments.map(({ id }, at) => [id, at]))
  const turnOf = ({ product }: CatalogueRow) => turns.get(product.department_group_id) ?? departments.length
  return (tiles) =>
    tiles.toSorted(
      (one, other) =>
        turnOf(one) - turnOf(other) ||
        (one.product.category ?? '').localeCompare(other.product.category ?? '') ||
        one.product.name.localeCompare(other.product.name),
    )
}

export const byName: Rearrange = (tiles) => sortCatalogue(tiles, 'az')
