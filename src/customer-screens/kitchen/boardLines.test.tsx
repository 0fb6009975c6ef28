/*
 * Checks that a channel which comes back after an error makes the board read once more. The mocks
 * count the reads and hand the test the channel's status callback.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useBoardLines } from './boardLines'

/**
 * `subscribe` puts the hook's own callback into `tell`, so the test can play the channel.
 */
const live = vi.hoisted(() => ({ tell: (_status: string) => {}, reads: 0 }))
vi.mock('./kitchenLines', () => ({
  fetchKitchenOrders: async () => {
    live.reads++
    return []
  },
  readBoardStations: async () => [],
}))
vi.mock('@/core/backendClient', () => {
  const channel = {
    on: () => channel,
    subscribe: (tell: typeof live.tell) => {
      live.tell = tell
      return channel
    },
  }
  return { BACKEND_URL: 'http://x', backendClient: { channel: () => channel, removeChannel: async () => {} } }
})

it('reads what a tablet has missed while it slept, as soon as its channel is back', async () => {
  const client = new QueryClient()
  renderHook(() => useBoardLines('branch', undefined), {
    wrapper: ({ children }) => <QueryClientProvider client={client}>{children}</QueryClientProvider>,
  })
  await vi.waitFor(() => expect(live.reads).toBe(1))
  live.tell('CHANNEL_ERROR')
  // The first read came from mounting alone; this status has to bring the second, after the short
  // settling delay.
  live.tell('SUBSCRIBED')
  await vi.waitFor(() => expect(live.reads).toBe(2))
})
