/*
 * Walks down the department tiles and back up with the real Browsing component. The backend,
 * session and catalogue are mocked, and an in-memory IndexedDB stands in for the browser's, so
 * nothing leaves the test. Control goes from the favourites to Kitchen, Burgers and the products,
 * then returns one level with each press of Back.
 */
import 'fake-indexeddb/auto'
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { catalogueRow } from '../../grid/testRows'
import { testTill } from '../testTill'
import { TillContext } from '../useTill'
import { Browsing } from './Browsing'

vi.mock('@/core/backendClient', () => ({}))
vi.mock('@/core/connectivity/useOnline', () => ({ useOnline: () => true }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ session: { access_token: 'token' } }) }))
vi.mock('@/device/terminalProxy', () => ({ selectWithProxyFallback: async () => [] }))
// Burgers hangs under Kitchen through parent_id, and the one product below belongs to Burgers.
// That gives the two levels that Back has to climb.
vi.mock('@/terminal/catalogue/readDepartments', () => ({
  readDepartments: async () => [
    { id: 'kitchen', name: 'Kitchen', parent_id: null, show_on_pos: true, color: '#f80' },
    { id: 'burgers', name: 'Burgers', parent_id: 'kitchen', show_on_pos: true, color: '#f80' },
  ],
}))
vi.mock('@/terminal/catalogue/fetchCatalogue', () => ({
  fetchCatalogue: async () => ({
    rows: [catalogueRow('Cheese burger', 129, { product: { department_group_id: 'burgers' } })],
    departments: null,
  }),
}))

// The simulated page has no layout.
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
)

it('leads back from a department to where its tile stood', async () => {
  render(
    <QueryClientProvider client={new QueryClient()}>
      <TillContext value={testTill()}>
        <Browsing />
      </TillContext>
    </QueryClientProvider>,
  )
  // Waits until a button of that name is there and clicks the last one, since a name may occur
  // more than once. A detail of 0 is what a click from the keyboard carries.
  const press = async (name: string) =>
    fireEvent.click((await screen.findAllByRole('button', { name })).at(-1)!, { detail: 0 })
  await screen.findByText('Favourite Categories')
  await press('Kitchen')
  await press('Burgers')
  await screen.findByRole('region', { name: 'Products' })
  await press('Back')
  expect(await screen.findByRole('heading', { name: 'Kitchen' })).toBeVisible()
  await press('Back')
  expect(await screen.findByText('Favourite Categories')).toBeVisible()
})
