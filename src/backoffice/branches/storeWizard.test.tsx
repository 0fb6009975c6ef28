import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { fireEvent, render, screen } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { expect, it, vi } from 'vitest'
import StoreWizard from './StoreWizard'

vi.mock('@/core/portal/PortalProvider', () => ({ usePortalContext: () => ({ context: { tenantId: 'c1' } }) }))

const fill = (label: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name: label }), { target: { value } })
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))

it('points out a wrong address at its own step, and lets a correction go straight back to the review', () => {
  const wizard = <StoreWizard onComplete={() => {}} onCancel={() => {}} />
  render(
    <QueryClientProvider client={new QueryClient()}>
      <RouterProvider router={createMemoryRouter([{ path: '/', element: wizard }])} />
    </QueryClientProvider>,
  )
  fill('Store Name', 'Sea Point')
  fill('Store Code', 'SEA')
  fill('Contact Email', 'sea@')
  expect(screen.queryByText('Invalid email')).toBeNull()
  press('Next')
  expect(screen.getByRole('textbox', { name: 'Contact Email' })).toBeInvalid()
  fill('Contact Email', '')
  for (let step = 0; step < 3; step++) press('Next')
  fill('Email', 'thandi')
  press('Next')
  expect(screen.getByText('Invalid email')).toBeVisible()
  fill('Email', 'thandi@example.test')
  press('Next')

  press(/Store Details/)
  fill('Store Code', 'SEA2')
  press(/Review/)
  expect(screen.getByText('Sea Point (SEA2)')).toBeVisible()
})
