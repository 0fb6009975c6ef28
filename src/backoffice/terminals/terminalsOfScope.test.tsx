import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, it, vi } from 'vitest'
import { TerminalsOfScope } from './TerminalsOfScope'

const permission = vi.hoisted(() => ({ hasPermission: false, isLoading: true }))
const person = vi.hoisted(() => ({ userRole: 'branch_manager' }))
vi.mock('../permissions/usePermissions', () => ({ usePermission: () => permission }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => person }))
vi.mock('@/core/backendClient', () => ({ backendClient: {} }))

const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
const till = { id: 't1', terminal_code: 'CPT-T1', is_active: true, branches: { name: 'Cape Town' } }
client.setQueryData(['terminals', 'c1', undefined], [till])

const show = () =>
  render(
    <QueryClientProvider client={client}>
      <MemoryRouter>
        <TerminalsOfScope tenantId="c1" />
      </MemoryRouter>
    </QueryClientProvider>,
  )

it('shows no button of a terminal before it knows them all', () => {
  // "Deactivate" would come to stand where "Launch" was, under the finger.
  const early = show()
  expect(screen.queryByRole('button', { name: 'Launch CPT-T1' })).toBeNull()
  early.unmount()

  Object.assign(permission, { hasPermission: true, isLoading: false })
  show()
  expect(screen.getByRole('button', { name: 'Launch CPT-T1' })).toBeVisible()
  expect(screen.getByRole('button', { name: 'Deactivate CPT-T1' })).toBeVisible()
})

it('lets nobody launch a till who could do nothing on it', () => {
  Object.assign(permission, { hasPermission: false, isLoading: false })
  person.userRole = 'waiter'
  show()
  expect(screen.getByRole('heading', { name: 'CPT-T1' })).toBeVisible()
  expect(screen.queryByRole('button', { name: 'Launch CPT-T1' })).toBeNull()
})
