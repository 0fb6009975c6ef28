import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { RowChangedError } from '@/core/writes'
import { catalogueRow } from '@/pos/grid/testRows'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { sortCatalogue } from '@/terminal/catalogue/catalogueView'
import type { MovedTile } from './tileOrder'
import { toPlace, withPlaces } from './tileOrder'
import { useArranging } from './useArranging'

/** The backend: it refuses whoever has seen other places than it has. */
const backend = vi.hoisted(() => ({ tiles: [] as CatalogueRow[], line: true }))
vi.mock('./posLayout', () => ({
  TILE_QUERIES: ['branch_products'],
  async saveTiles(_: string, moved: MovedTile[]) {
    if (!backend.line) throw new TypeError('Failed to fetch')
    const places = new Map(backend.tiles.map(({ id, button_position }) => [id, button_position]))
    if (moved.some(({ id, was }) => places.get(id) !== was)) throw new RowChangedError('moved')
    backend.tiles = withPlaces(backend.tiles, moved)
  },
}))

const QUERY = { queryKey: ['branch_products', 'b1', 'layout', 'coffee'], queryFn: async () => backend.tiles }
const orderOf = (tiles: readonly CatalogueRow[] = []) =>
  sortCatalogue(tiles, 'manual')
    .map(({ product }) => product.name)
    .join('')

function openPage() {
  backend.tiles = ['A', 'B', 'C', 'D'].map((name, button_position) =>
    catalogueRow(name, 10, { button_position }),
  )
  backend.line = true
  const client = new QueryClient({ defaultOptions: { mutations: { networkMode: 'always' } } })
  client.setQueryData(QUERY.queryKey, backend.tiles)
  const { result } = renderHook(() => useArranging('b1', QUERY), {
    wrapper: ({ children }) => <QueryClientProvider client={client}>{children}</QueryClientProvider>,
  })
  const move = (...moves: [name: string, index: number][]) =>
    act(async () => {
      for (const [name, index] of moves) result.current(toPlace(`listing-${name}`, index))
    })
  return {
    move,
    shown: () => orderOf(client.getQueryData(QUERY.queryKey)),
    isIdle: () => !client.isMutating(),
  }
}

it('does again what another was quicker with, so that both moves stand', async () => {
  const { move, isIdle } = openPage()
  const order = sortCatalogue(backend.tiles, 'manual')
  backend.tiles = withPlaces(order, [
    { id: 'listing-D', was: 3, place: 0 },
    { id: 'listing-A', was: 0, place: 1 },
    { id: 'listing-B', was: 1, place: 2 },
    { id: 'listing-C', was: 2, place: 3 },
  ])
  await move(['C', 1])
  await waitFor(() => expect(isIdle()).toBe(true))
  expect(orderOf(backend.tiles)).toBe('DCAB')
})

it('takes moves as fast as they come, and puts back what could not be saved', async () => {
  const { move, shown, isIdle } = openPage()
  await move(['A', 1], ['A', 2], ['A', 3])
  await waitFor(() => expect(isIdle()).toBe(true))
  expect([shown(), orderOf(backend.tiles)]).toEqual(['BCDA', 'BCDA'])

  backend.line = false
  await move(['D', 0], ['C', 3])
  await waitFor(() => expect(isIdle()).toBe(true))
  expect([shown(), orderOf(backend.tiles)]).toEqual(['BCDA', 'BCDA'])
})
