import { QueryClientProvider } from '@tanstack/react-query'
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { queryClient } from '@/core/routes/queryClient'
import { searchMembers } from './members'
import { PatronSearch } from './PatronSearch'

vi.mock('./members', async (original) => ({
  ...(await original<typeof import('./members')>()),
  searchMembers: vi.fn(async () => []),
  searchClients: async () => [],
}))

const place = { tenantId: 'company', branchId: 'branch', terminalId: null }

function Lookup() {
  const [text, setText] = useState('')
  const nothing = () => {}
  return (
    <QueryClientProvider client={queryClient}>
      <PatronSearch
        {...{ place, text }}
        onTextChange={setText}
        onSelect={nothing}
        onCardRead={nothing}
        onRegister={nothing}
      />
    </QueryClientProvider>
  )
}

it.each([
  ['Enter', () => userEvent.keyboard('{Enter}')],
  // A touch leaves the focus, and with it the last key, where it was.
  ['the button', async () => screen.getByRole('button', { name: 'Search' }).click()],
])('looks for the whole number when %s follows the last digit at once', async (_, submit) => {
  render(<Lookup />)
  await userEvent.type(screen.getByRole('searchbox'), '0821112222')
  await submit()
  await screen.findByText('No member found with this phone number')
  expect(vi.mocked(searchMembers).mock.lastCall).toEqual([place, '0821112222'])
})
