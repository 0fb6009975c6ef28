import 'fake-indexeddb/auto'
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { CompleteSyncPanel } from './CompleteSyncPanel'

it('gives a sale up only to someone who was told what is lost', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await offlineStorage.set(STORES.PENDING_SALES, {
    id: 'pos_1',
    status: 'needs_review',
    attempts: 5,
    last_error: 'Refused',
    created_at: new Date().toISOString(),
    sale: { order_number: 'OFF-001', total_amount: 85 },
    sale_items: [{}],
  })
  const queue = () => offlineStorage.getAll(STORES.PENDING_SALES)
  render(
    <QueryClientProvider client={new QueryClient({ defaultOptions: { queries: { networkMode: 'always' } } })}>
      <CompleteSyncPanel open onOpenChange={() => {}} branchId="b1" customerId="c1" />
    </QueryClientProvider>,
  )
  const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
  await press("What's stuck? (1)")
  await press('Discard Sale · OFF-001')
  expect(screen.getByText(/R85\.00 will be missing from the takings/)).toBeVisible()
  await press('Keep it')
  expect(await queue()).toHaveLength(1)
  await press('Discard Sale · OFF-001')
  await press('Discard')
  await waitFor(async () => expect(await queue()).toEqual([]))
  expect(await screen.findByText('Nothing in the local pending queue.')).toBeVisible()
})
