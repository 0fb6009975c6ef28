/*
 * Runs the board's hook together with the inactivity watch on a faked clock, to show which reads
 * put off the expiry. The backend is replaced, so orders come only from `kitchen.orders`.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { watchInactivity } from '@/core/session/inactivity'
import { useBoardLines } from './boardLines'

const kitchen = vi.hoisted(() => ({ orders: [] as { id: string }[] }))
vi.mock('./kitchenLines', () => ({
  fetchKitchenOrders: async () => kitchen.orders,
  readBoardStations: async () => [],
}))
// This channel never calls back, which leaves the timed reads and `readAgain` as the ways to new
// lines.
vi.mock('@/core/backendClient', () => {
  const channel = { on: () => channel, subscribe: () => channel }
  return { BACKEND_URL: 'http://x', backendClient: { channel: () => channel, removeChannel: async () => {} } }
})

it('takes orders that arrive for a sign that somebody is in the kitchen, and an idle board for none', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const expire = vi.fn()
  const client = new QueryClient()
  const { result } = renderHook(() => useBoardLines('branch', undefined), {
    wrapper: ({ children }) => <QueryClientProvider client={client}>{children}</QueryClientProvider>,
  })
  const stop = watchInactivity({ limitMs: 3_600_000, rearmMs: 60_000 }, { warn() {}, expire })
  const pass = (minutes: number) => act(() => vi.advanceTimersByTimeAsync(minutes * 60_000))
  await pass(50)
  kitchen.orders = [{ id: 'bobotie' }]
  await act(() => result.current.readAgain())
  await waitFor(() => expect(result.current.lines).toHaveLength(1))
  await pass(50)
  expect(expire).not.toHaveBeenCalled()
  // The limit is 60 minutes. The dish came after 50, so 50 more stay within it and these 11 make
  // 61, although the board was reading all along.
  await pass(11)
  expect(expire).toHaveBeenCalled()
  stop()
  vi.useRealTimers()
})
