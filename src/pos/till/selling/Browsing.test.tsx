/*
 * Draws Browsing with a made-up catalogue and checks what stands in place of the tiles. The
 * sign-in, the proxy and the catalogue hook are replaced, and each test sets the products before
 * it renders.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { queryClient } from '@/core/routes/queryClient'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { catalogueRow } from '../../grid/testRows'
import { testTill } from '../testTill'
import { TillContext } from '../useTill'
import { Browsing } from './Browsing'

/**
 * Vitest moves vi.mock above the imports, so what its factories use has to be hoisted as well. The
 * tests change this one object, and the mocked hook reads it at each drawing.
 */
const sold = vi.hoisted(() => ({ products: [] as CatalogueRow[] }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: null, session: null }) }))
vi.mock('@/device/terminalProxy', () => ({ selectWithProxyFallback: async () => [] }))
vi.mock('@/terminal/catalogue/usePOSCatalog', () => ({
  usePOSCatalog: () => ({
    products: sold.products,
    filteredProducts: [],
    categories: [],
    categoryColors: {},
    searchQuery: '',
    sortMode: 'manual',
    selectedCategory: 'Butchery',
  }),
}))

// The filtered list is empty in both cases, so the same text appears. The alarm depends on all
// products: none gives one alert, Bread in another category gives none.
it.each([
  ['a till without goods', [], 1],
  ['an empty category', [catalogueRow('Bread', 17.99)], 0],
])('raises the alarm for %s, or not', (_, products, alarms) => {
  sold.products = products
  render(
    <QueryClientProvider client={queryClient}>
      <TillContext value={testTill()}>
        <Browsing />
      </TillContext>
    </QueryClientProvider>,
  )
  expect(screen.getByText('No products found')).toBeVisible()
  expect(screen.queryAllByRole('alert')).toHaveLength(alarms)
})

it('shows no tiles where the office wants every product scanned', () => {
  sold.products = [catalogueRow('Bread', 17.99)]
  render(
    <QueryClientProvider client={queryClient}>
      <TillContext value={testTill({ officeSettings: { kind: 'pos', isScanOnly: true } })}>
        <Browsing />
      </TillContext>
    </QueryClientProvider>,
  )
  expect(screen.getByText('Waiting for scan…')).toBeVisible()
})
