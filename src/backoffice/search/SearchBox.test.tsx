import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter, useLocation } from 'react-router'
import { expect, it, vi } from 'vitest'
import { SearchBox } from './SearchBox'

vi.mock('@/core/backendClient', () => ({ backendClient: {} }))
vi.mock('@/core/session/AuthProvider', () => ({
  useAuth: () => ({ user: null, userRole: 'customer_admin' }),
}))
vi.mock('@/core/portal/PortalProvider', () => ({
  usePortalContext: () => ({ context: { type: 'customer', tenantId: 't1' } }),
}))
vi.mock('@/device/options/useCompanyOptions', () => ({
  useCompanyOptions: () => ({ isEnabled: () => true }),
}))
vi.mock('@/frame/navigation/useModuleVisibility', () => ({
  useModuleVisibility: () => ({ isVisibleHere: (key: string) => key !== 'products' }),
}))
vi.mock('./globalSearch', () => ({
  searchEverything: async (_text: string, _scope: object, kinds: string[]) => ({
    results: kinds.map((type) => ({ id: `${type}1`, type, title: `A ${type}`, subtitle: '' })),
  }),
}))

// The simulated page doesn't scroll.
Element.prototype.scrollIntoView = () => {}

const Address = () => <output>{useLocation().search}</output>
const show = (search: React.ReactNode) =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        {search}
        <Address />
      </MemoryRouter>
    </QueryClientProvider>,
  )

it('opens the person that was found, and searches for nothing whose page is hidden', async () => {
  show(<SearchBox />)
  await userEvent.click(screen.getByRole('button', { name: 'Search' }))
  await userEvent.keyboard('jan')
  await userEvent.click(await screen.findByRole('option', { name: 'A user' }))
  expect(screen.getByRole('status')).toHaveTextContent('?tab=users&id=user1&company=t1')
  await userEvent.click(screen.getByRole('button', { name: 'Search' }))
  await userEvent.keyboard('jan')
  await screen.findByRole('option', { name: 'A user' })
  expect(screen.queryByRole('option', { name: 'A product' })).toBeNull()
})
