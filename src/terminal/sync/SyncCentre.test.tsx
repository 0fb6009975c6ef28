/*
 * Runs the panel against a fake IndexedDB with one sale that is stuck, and walks the way to
 * discard it: keep it first, then a PIN that is refused, then one that is accepted. After each
 * step it looks at the stored queue, not only at the screen.
 */
import 'fake-indexeddb/auto'
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { QueuedSale } from '@/device/queue/queueRecords'
import { writeOfflineRoster } from '@/device/staff/offlineRoster'
import { CompleteSyncPanel } from './CompleteSyncPanel'

/**
 * By default queries pause while the library holds the device offline; 'always' lets them run.
 * Each call gets a client with an empty cache.
 */
const show = () =>
  render(
    <QueryClientProvider client={new QueryClient({ defaultOptions: { queries: { networkMode: 'always' } } })}>
      <CompleteSyncPanel open onOpenChange={() => {}} branchId="b1" tenantId="c1" />
    </QueryClientProvider>,
  )

it('voids a sale only for someone who may, and who was told what becomes of it', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  localStorage.setItem('terminal_session', JSON.stringify({ terminal_id: 't1', branch_id: 'b1' }))
  const waiter = { full_name: 'Sipho', roles: ['waiter'], waiter_code_salt: 'a7', waiter_code_iterations: 1 }
  // Both grants make somebody a manager in managerRights, so only void_transactions tells the two
  // apart. A check for any manager would let 5930 through.
  await writeOfflineRoster('b1', [
    { ...waiter, id: 'may', waiter_code: '4821', manager_permissions: ['void_transactions'] },
    { ...waiter, id: 'may-not', waiter_code: '5930', manager_permissions: ['exit_pos'] },
  ])
  await offlineStorage.set(STORES.PENDING_SALES, {
    id: 'pos_1',
    status: 'needs_review',
    attempts: 5,
    last_error: 'Refused',
    created_at: new Date().toISOString(),
    sale: { order_number: 'OFF-001', total_amount: 85 },
    sale_items: [{}],
  })
  const queue = () => offlineStorage.getAll<QueuedSale>(STORES.PENDING_SALES)
  show()
  const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }))
  // The name must match in full, so this also waits until the count has replaced the dots.
  await press("What's stuck? (1)")
  await press('Discard Sale · OFF-001')
  expect(screen.getByText(/R85\.00 goes into the books as voided/)).toBeVisible()
  await press('Keep it')
  expect(await queue()).toHaveLength(1)
  await press('Discard Sale · OFF-001')
  await press('Discard')
  const enter = async (pin: string) =>
    userEvent.type(await screen.findByLabelText('Manager PIN'), `${pin}{Enter}`)
  await enter('5930')
  expect(await screen.findByText(/does not belong to an authorized manager/)).toBeVisible()
  // A refused PIN leaves the record unmarked, and the field takes another one.
  expect((await queue())[0]!.discarded).toBeUndefined()
  await enter('4821')
  // The sale is marked, not deleted: the array has to match in length too, so exactly one record
  // must remain.
  await waitFor(async () =>
    expect(await queue()).toMatchObject([
      { sale: { payment_status: 'voided' }, discarded: { managerId: 'may' } },
    ]),
  )
  expect(await screen.findByText(/It goes up as voided/)).toBeVisible()
})
