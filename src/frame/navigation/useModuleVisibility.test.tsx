/*
 * Runs the hook for a branch with three stored settings and checks which modules each role may
 * see. Everything around the hook is replaced, while the rules in moduleVisibility stay real apart
 * from the read.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, it, vi } from 'vitest'
import { useModuleVisibility } from './useModuleVisibility'

const row = { id: '1', scope: 'branch', branch_id: null, visible: true, required_permission: null }
// Spreading the original keeps its other exports working; only the backend read gives way to fixed
// rows.
vi.mock('./moduleVisibility', async (original) => ({
  ...(await original<object>()),
  readModuleSettings: async () => [
    { ...row, module_key: 'products', visible: false },
    { ...row, module_key: 'finance', required_permission: 'manage_finance' },
    { ...row, module_key: 'reports', required_permission: 'view_reports' },
  ],
}))
/**
 * Mock factories are moved above ordinary declarations, so the object they read has to be hoisted
 * as well. They read it at call time, which lets each case change it.
 */
const person = vi.hoisted(() => ({ role: '', holds: '' }))
vi.mock('@/core/backendClient', () => ({ backendClient: {} }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: {}, userRole: person.role }) }))
vi.mock('@/core/portal/PortalProvider', () => ({
  usePortalContext: () => ({ context: { type: 'branch', tenantId: 't1', branchId: 'b1' } }),
}))
vi.mock('../permissions/usePermissions', () => ({
  usePermissions: () => ({ isLoading: false, mayHold: (key: string) => key === person.holds }),
}))

it.each([
  ['cashier', '', ['stock']],
  ['cashier', 'manage_finance', ['finance', 'stock']],
  // Nobody can be given `view_reports`: without this, the owner would have no reports either.
  ['customer_admin', '', ['products', 'finance', 'reports', 'stock']],
  ['franchisee_admin', '', ['products', 'finance', 'reports', 'stock']],
])('shows a %s with the right "%s" %j', async (role, holds, shown) => {
  Object.assign(person, { role, holds })
  // A new client for each case keeps cached rows from passing between them.
  const client = new QueryClient()
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={client}>{children}</QueryClientProvider>
  )
  const { result } = renderHook(useModuleVisibility, { wrapper })
  // The rows arrive asynchronously, and checking earlier would test the state before any setting
  // is known.
  await waitFor(() => expect(result.current.rows).toHaveLength(3))
  // `stock` has no row, so it is shown to everybody.
  expect(['products', 'finance', 'reports', 'stock'].filter(result.current.isVisibleHere)).toEqual(shown)
})
