import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { expect, it, vi } from 'vitest'
import { confirm } from './layers/confirm'
import { useLeaveGuard } from './record/useLeaveGuard'
import { LEADS_AWAY, useAddress } from './useAddress'

vi.mock('./layers/confirm', () => ({ confirm: vi.fn(async () => false) }))

function Page() {
  const [params, change] = useAddress()
  const [isDirty, setDirty] = useState(false)
  useLeaveGuard(isDirty)
  return (
    <>
      <button type="button" onClick={() => change((now) => now.set('sub', 'next'), LEADS_AWAY)}>
        Next tab
      </button>
      <button type="button" onClick={() => setDirty(true)}>
        Type
      </button>
      <button type="button" onClick={() => change((now) => now.set('q', 'beef'))}>
        Search
      </button>
      <output>{`${params}`}</output>
    </>
  )
}

it('asks about typed work before the next tab, and not before a search on a tab that was opened', async () => {
  const user = userEvent.setup()
  render(<RouterProvider router={createMemoryRouter([{ path: '*', element: <Page /> }])} />)
  const press = (name: string) => user.click(screen.getByRole('button', { name }))
  await press('Next tab')
  await press('Type')
  await press('Search')
  expect(screen.getByRole('status')).toHaveTextContent('sub=next&q=beef')
  expect(confirm).not.toHaveBeenCalled()
  await press('Next tab')
  expect(confirm).toHaveBeenCalledOnce()
})
