import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import OfflinePosReview from './OfflinePosReview'
import page from './offlinePosReview.page'

const insert = vi.hoisted(() => vi.fn(async (_: object) => ({ error: null })))
vi.mock('@/core/backendClient', () => ({ backendClient: { from: () => ({ insert }) } }))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'u1' } }) }))

it('records the test of a shop under its own name, without asking its people which', async () => {
  const place = { tab: page.key, tenantId: 't1', branchId: 'b1', query: new URLSearchParams(), openTab() {} }
  render(
    <QueryClientProvider client={new QueryClient()}>
      <OfflinePosReview {...page.props?.(place)} />
    </QueryClientProvider>,
  )
  await userEvent.click(screen.getByRole('tab', { name: 'Results' }))
  expect(screen.queryByLabelText('Client')).toBeNull()
  await userEvent.type(screen.getByLabelText('Terminal identifier'), 'POS-1')
  await userEvent.click(screen.getByRole('button', { name: 'Save review result' }))
  expect(insert).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ tenant_id: 't1', branch_id: 'b1', terminal_identifier: 'POS-1' }),
  )
})
