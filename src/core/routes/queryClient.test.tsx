/*
 * Checks what the shared query client does at two delicate moments: between two quick clicks, and
 * when a connection returns to a page that began without one. The first test uses the client
 * imported above, the second a fresh copy.
 */
import { QueryClientProvider, QueryObserver, useMutation } from '@tanstack/react-query'
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from './queryClient'

vi.mock('../errors/errorReporter', () => ({ reportError: async () => {} }))
afterEach(() => void vi.useRealTimers())

const create = vi.fn(() => new Promise(() => {}))

function Create() {
  const creation = useMutation({ mutationFn: create })
  return (
    <button type="button" disabled={creation.isPending} onClick={() => creation.mutate()}>
      Create
    </button>
  )
}

it('closes a button to the second click before the page gets round to its timers', async () => {
  // Only setTimeout is faked, and nothing advances it: an update that waited for a timer would
  // leave the button enabled for the second click.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  render(<Create />, {
    wrapper: ({ children }) => <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>,
  })
  for (const _ of ['first', 'second']) {
    fireEvent.click(screen.getByRole('button'))
    await act(async () => {})
  }
  expect(create).toHaveBeenCalledOnce()
})

it('reads again what a page that began without a line could not read', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  // The module reads navigator.onLine while it is evaluated, so the stub comes first and the
  // cached copy must go.
  vi.resetModules()
  const page = (await import('./queryClient')).queryClient
  page.mount()
  const read = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValue(['Butchery'])
  // Without a retry, the second read can come only from the online event.
  const departments = new QueryObserver(page, { queryKey: ['departments'], queryFn: read, retry: false })
  const leave = departments.subscribe(() => {})
  await vi.waitFor(() => expect(departments.getCurrentResult().isError).toBe(true))

  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(departments.getCurrentResult().data).toEqual(['Butchery']))
  leave()
  page.unmount()
})
