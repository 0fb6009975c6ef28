import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, render } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PaymentReturnHandler } from './PaymentReturnHandler'

const backend = vi.hoisted(() => ({ ask: vi.fn() }))
vi.mock('@/core/serverFunctions', () => ({ callServerFunction: backend.ask }))
const said = vi.hoisted(() => ({ success: vi.fn(), info: vi.fn(), error: vi.fn() }))
vi.mock('@/ui/layers/toast', () => ({ notify: said }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
})

it.each([
  ['payment=success&ref=r1', 'complete', 'success', 'Payment completed successfully!'],
  ['payment=success&ref=r1', 'pending', 'info', 'Payment not confirmed yet'],
  ['payment=success&ref=r1', 'unknown', 'error', 'Payment failed. Please try again.'],
  ['payment=error&ref=r1', null, 'error', 'Payment failed. Please try again.'],
  ['payment=cancel', null, 'info', 'Payment was cancelled.'],
  ['payment=cancelled&ref=r1', 'complete', 'success', 'Payment completed successfully!'],
  ['payment=success', null, null, ''],
  ['payment=maybe&ref=r1', null, null, ''],
] as const)(
  'says of %s what the backend knows (%s), once, and tidies the address',
  async (search, status, way, text) => {
    backend.ask.mockResolvedValue({ status })
    const address = `/dashboard?tab=billing&${search}`
    const router = createMemoryRouter([{ path: '*', element: <PaymentReturnHandler /> }], {
      initialEntries: [address],
    })
    render(
      <QueryClientProvider client={new QueryClient()}>
        <RouterProvider router={router} />
      </QueryClientProvider>,
    )
    await act(() => vi.advanceTimersByTimeAsync(1900))
    expect(router.state.location.search).toContain('payment=')
    await act(() => vi.advanceTimersByTimeAsync(200))
    expect(router.state.location.search).toBe('?tab=billing')
    expect(backend.ask).toHaveBeenCalledTimes(status ? 1 : 0)
    const notices = Object.entries(said).flatMap(([kind, notice]) =>
      notice.mock.calls.map((call) => [kind, call[0]]),
    )
    expect(notices).toEqual(way ? [[way, text]] : [])
  },
)
