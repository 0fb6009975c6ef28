import { expect, it } from 'vitest'
import { catalogueRow } from '@/pos/grid/testRows'
import { sortCatalogue } from '@/terminal/catalogue/catalogueView'
import { placesFor, toPlace, withPlaces } from './tileOrder'

const tilesAt = (places: Record<string, number | null>) =>
  Object.entries(places).map(([name, button_position]) => catalogueRow(name, 10, { button_position }))

const namesOf = (tiles: ReturnType<typeof tilesAt>) => tiles.map(({ product }) => product.name).join('')

it.each([
  // Only the moved one gets a place: what comes after it stands by its name.
  [{ A: null, B: null, C: null }, 'C', 0, 'CAB', { C: 0 }],
  [{ A: null, B: null, C: null }, 'A', 1, 'BAC', { B: 0 }],
  [{ A: null, B: null, C: null }, 'A', 2, 'BCA', { B: 0, C: 1 }],
  // They change places among themselves, between tiles of other departments.
  [{ A: 10, B: 20, C: 30 }, 'C', 0, 'CAB', { C: 10, A: 20, B: 30 }],
  [{ A: 10, B: 20, C: 30, D: 40 }, 'C', 1, 'ACBD', { C: 20, B: 30 }],
  // Two at one place are told apart.
  [{ A: 1, B: 1, C: 1 }, 'B', 0, 'BAC', { A: 2, C: 3 }],
  [{ A: 0, B: 1, C: null }, 'C', 0, 'CAB', { C: 0, A: 1, B: 2 }],
  [{ A: 0, B: 1 }, 'A', 0, 'AB', {}],
])('%j with %s at place %i', (places, name, index, order, written) => {
  const tiles = sortCatalogue(tilesAt(places), 'manual')
  const moved = placesFor(toPlace(`listing-${name}`, index)(tiles))
  expect(Object.fromEntries(moved.map(({ id, place }) => [id.at(-1), place]))).toEqual(written)
  expect(namesOf(sortCatalogue(withPlaces(tiles, moved), 'manual'))).toBe(order)
})
