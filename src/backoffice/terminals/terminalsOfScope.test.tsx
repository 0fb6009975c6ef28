import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { beforeEach, expect, it, vi } from 'vitest'
import type { Rights } from '@/frame/permissions/rightsWatch'
import { TerminalsOfScope } from './TerminalsOfScope'

const update = vi.hoisted(() => vi.fn())
vi.mock('@/core/writes', () => ({ updateExpected: update }))
const callFunction = vi.hoisted(() => vi.fn(() => new Promise(() => {})))
vi.mock('@/core/serverFunctions', () => ({ callServerFunction: callFunction }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'u1' } }) }))
vi.mock('@/core/backendClient', () => ({
  backendClient: { auth: { getSession: () => new Promise(() => {}) } },
}))

let client: QueryClient
beforeEach(() => {
  client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
  const till = { is_active: true, branches: { name: 'Cape Town' }, drawers: [] as object[] }
  const drawers = [{ opened_at: '2027-01-16T06:00:00Z', profiles: { full_name: 'Sipho Ndlovu' } }]
  client.setQueryData(
    ['terminals', 'c1', undefined],
    [
      { ...till, id: 't1', terminal_code: 'CPT-T1', username: 'cpt-t1', branch_id: 'cpt', drawers },
      { ...till, id: 't2', terminal_code: 'PTA-T1', branch_id: 'pta' },
    ],
  )
})

const show = () =>
  render(
    <QueryClientProvider client={client}>
      <MemoryRouter>
        <TerminalsOfScope tenantId="c1" />
      </MemoryRouter>
    </QueryClientProvider>,
  )

const knowRights = (role = 'regional_manager') =>
  client.setQueryData<Rights>(['own-rights', 'u1'], {
    role,
    assignments: [{ customer_id: 'c1', branch_id: null }],
    grants: [{ permission: 'manage_terminals', customer_id: 'c1', branch_id: 'cpt' }],
  })

it('shows no button of a terminal before it knows them all, and then those of its branch', () => {
  // "Deactivate" would come to stand where "Launch" was, under the finger.
  const early = show()
  expect(screen.queryByRole('button', { name: 'Launch CPT-T1' })).toBeNull()
  early.unmount()

  knowRights()
  show()
  expect(screen.getByRole('button', { name: 'Launch CPT-T1' })).toBeVisible()
  expect(screen.getByRole('button', { name: 'Deactivate CPT-T1' })).toBeVisible()
  expect(screen.getByRole('heading', { name: 'PTA-T1' })).toBeVisible()
  expect(screen.queryByRole('button', { name: 'Deactivate PTA-T1' })).toBeNull()
})

it('shuts no till before it has said who sells on it', async () => {
  knowRights()
  show()
  fireEvent.click(screen.getByRole('button', { name: 'Deactivate CPT-T1' }))
  const question = await screen.findByRole('alertdialog')
  expect(question).toHaveTextContent('Sipho Ndlovu has had its drawer open since 16 Jan 2027, 08:00')
  expect(update).not.toHaveBeenCalled()
  fireEvent.click(screen.getByRole('button', { name: 'Deactivate' }))
  await vi.waitFor(() => expect(update).toHaveBeenCalledWith('terminals', 't1', {}, { is_active: false }))
})

it('takes no password from a till by one press beside its settings', async () => {
  knowRights()
  show()
  fireEvent.click(screen.getByRole('button', { name: 'Reset Password of CPT-T1' }))
  expect(await screen.findByRole('alertdialog')).toHaveTextContent('the old password lets nobody in any more')
  expect(callFunction).not.toHaveBeenCalled()
  fireEvent.click(screen.getByRole('button', { name: 'Reset Password' }))
  await vi.waitFor(() => expect(callFunction).toHaveBeenCalledOnce())
})

it('lets nobody launch a till who could do nothing on it', () => {
  knowRights('waiter')
  show()
  expect(screen.getByRole('heading', { name: 'CPT-T1' })).toBeVisible()
  expect(screen.queryByRole('button', { name: 'Launch CPT-T1' })).toBeNull()
})
