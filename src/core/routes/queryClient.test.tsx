import { QueryClientProvider, useMutation } from '@tanstack/react-query'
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
