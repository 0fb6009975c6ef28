/*
 * Checks that the checklist kept in the browser fills the wait for a new read, and only for the
 * user it belongs to.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { readChecklist } from '@/frame/onboarding/checklist'
import { useChecklist } from './useChecklist'

/**
 * Hoisted because the mock factories are moved above ordinary constants. The test later swaps the
 * user in it.
 */
const session = vi.hoisted(() => ({ user: { id: 'naledi' } }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => session }))
vi.mock('@/frame/onboarding/checklist', () => ({
  readChecklist: vi.fn(),
  withFirstSale: async (checklist: unknown) => checklist,
}))

const openPage = () =>
  renderHook(useChecklist, {
    // Each opening gets its own QueryClient, so a second one can't find the first one's data in
    // the query cache.
    wrapper: ({ children }) => (
      <QueryClientProvider client={new QueryClient()}>{children}</QueryClientProvider>
    ),
  }).result

it('has the checklist at once when the page is opened again, and never somebody else’s', async () => {
  vi.mocked(readChecklist).mockResolvedValue({ user_id: 'naledi', add_stock: true } as never)
  const first = openPage()
  expect(first.current.data).toBeUndefined()
  await vi.waitFor(() => expect(first.current.data).toBeDefined())

  // This read never settles, so whatever the next openings show must come from the stored copy.
  vi.mocked(readChecklist).mockReturnValue(new Promise(() => {}))
  expect(openPage().current.data).toMatchObject({ add_stock: true })
  // The stored copy still has the user_id naledi, which no longer matches.
  session.user = { id: 'thabo' }
  expect(openPage().current.data).toBeUndefined()
})
