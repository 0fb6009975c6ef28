/*
 * Renders the permission hooks with a mocked session and backend, and with an in-memory IndexedDB
 * for what the device remembers. While the backend has no role to give, the answer comes from the
 * cached record and stays unconfirmed. Once it has one, the hook's own refetching must replace
 * that answer.
 */
import 'fake-indexeddb/auto'
import { onlineManager, QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { usePermission, usePermissions } from './usePermissions'
import { mergeCachedUserRecord } from './usersCache'

const session = vi.hoisted(() => ({ user: null as { id: string } | null }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => session }))

const backend = vi.hoisted(() => ({ role: null as string | null }))
vi.mock('@/core/backendClient', () => ({
  backendClient: {
    from: () => ({
      select: () => ({
        // The chain ends here, so a read of grants, which needs more steps, fails. An
        // administrator is answered by his role alone, and checkPermissions swallows that failure.
        eq: async () =>
          backend.role
            ? { data: [{ role: backend.role }], error: null }
            : { data: null, error: new Error('Failed to fetch') },
      }),
    }),
  },
}))

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={new QueryClient()}>{children}</QueryClientProvider>
)

afterEach(() => {
  onlineManager.setOnline(true)
  vi.useRealTimers()
})

it('answers no when nobody is signed in', () => {
  session.user = null
  const { result } = renderHook(() => usePermission('process_payment'), { wrapper })
  // Without a user id the query is disabled, and a disabled query isn't loading.
  expect(result.current).toEqual({ hasPermission: false, isLoading: false })
})

it('lets a cashier sell without a connection, and asks the backend when it is back', async () => {
  session.user = { id: 'u1' }
  await mergeCachedUserRecord('u1', 't1', 'b1', { permissions: ['process_payment'] })
  onlineManager.setOnline(false)
  // The fake clock also moves with real time, so that waitFor and the database don't stand still.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const { result } = renderHook(() => usePermissions(['process_payment', 'pay_outs'], 't1', 'b1'), {
    wrapper,
  })
  await waitFor(() => expect(result.current.hasAll('process_payment')).toBe(true))
  expect(result.current.hasAny('pay_outs')).toBe(false)
  // Only the backend says no: a menu would else lack entries of whoever opens it on a slow line.
  expect(result.current.mayHold('pay_outs')).toBe(true)

  backend.role = 'customer_admin'
  // The first answer in vain is followed by another question after 1000 ms, the second after 2000
  // ms more, so 5000 ms hold at least one. The online manager still says offline: networkMode lets
  // the question through.
  await vi.advanceTimersByTimeAsync(5000)
  await waitFor(() => expect(result.current.hasAll('process_payment', 'pay_outs')).toBe(true))
})
