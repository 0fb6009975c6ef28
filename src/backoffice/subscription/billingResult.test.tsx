import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, render, screen } from '@testing-library/react'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BillingResult } from './BillingResult'

const backend = vi.hoisted(() => ({ states: [] as string[], amount: 170.5 }))
vi.mock('@/core/serverFunctions', () => ({
  callServerFunction: async () => ({ state: backend.states.shift(), amount: backend.amount }),
}))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  backend.amount = 170.5
})

const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

async function comeBack(search: string, wasCancelled: boolean, states: string[]) {
  backend.states = states
  const router = createMemoryRouter(
    [
      { path: '/billing', element: <BillingResult wasCancelled={wasCancelled} /> },
      { path: '*', element: null },
    ],
    { initialEntries: [`/billing${search}`] },
  )
  render(
    <QueryClientProvider client={new QueryClient()}>
      <RouterProvider router={router} />
    </QueryClientProvider>,
  )
  await wait(1)
  return router
}

it.each([
  ['a payment that has arrived', '?ref=r1', false, 'paid', 'Payment received'],
  ['one that arrived although it was given up', '?ref=r1', true, 'paid', 'Payment received'],
  ['one that was given up', '?ref=r1', true, 'open', 'Payment cancelled'],
  ['one that nobody knows', '?ref=r1', false, 'unknown', 'Payment not confirmed'],
  ['an address without a payment', '', false, 'paid', 'Payment not confirmed'],
])('says what the backend knows of %s', async (_, search, wasCancelled, state, title) => {
  await comeBack(search, wasCancelled, [state])
  expect(screen.getByRole('heading')).toHaveTextContent(title)
  expect(screen.queryByText('Reference: r1') !== null).toBe(state !== 'unknown' && search !== '')
})

it('calls a card that was entered without a payment no payment', async () => {
  backend.amount = 0
  await comeBack('?ref=r1', false, ['paid'])
  expect(screen.getByRole('heading')).toHaveTextContent('Card saved')
})

it('waits for the card company’s word, and moves on once the payment is there', async () => {
  const router = await comeBack('?ref=r1', false, ['open', 'open', 'paid'])
  await wait(3000)
  expect(screen.getByRole('heading')).toHaveTextContent('Waiting for your payment')
  await wait(3000)
  expect(screen.getByText(/170\.50 was paid/)).toBeVisible()
  await wait(5900)
  expect(router.state.location.pathname).toBe('/billing')
  await wait(200)
  expect(router.state.location.search).toBe('?tab=my-subscription')
})
