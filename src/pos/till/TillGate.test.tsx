/*
 * Checks that the search field outlives the moment when the shift becomes known. The shift's
 * answer is held back until the test has typed, then let go.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import type { OpenCashSession } from './cashSession'
import { TillGate } from './TillGate'
import { testTill } from './testTill'
import { TillContext } from './useTill'

let answer = (_: OpenCashSession) => {}
/**
 * The executor runs at once, so answer already resolves this promise when the test begins.
 */
const answered = new Promise<OpenCashSession>((resolve) => {
  answer = resolve
})

// The input is uncontrolled: its text lives in the DOM element alone and would be lost if the
// screen were mounted anew.
vi.mock('./SellingScreen', () => ({ SellingScreen: () => <input type="search" /> }))
vi.mock('./cashSession', () => ({ cashSessionKey: () => ['shift'], checkCashSession: () => answered }))
vi.mock('./dayEndLock', () => ({
  dayEndLockKey: () => ['lock'],
  checkDayEndLock: async () => ({ locked: false }),
}))

it('keeps what the cashier types while the backend still looks for the shift', async () => {
  const till = testTill()
  till.change('staff', { staffSessionStarted: true })
  render(
    <QueryClientProvider client={new QueryClient()}>
      <TillContext value={till}>
        <TillGate isUserKnown />
      </TillContext>
    </QueryClientProvider>,
  )
  await userEvent.type(screen.getByRole('searchbox'), 'bread')
  await act(async () => answer({ id: 'shift', opening_balance: 500 } as OpenCashSession))
  // Waits until the shift has reached the till, or the last check could pass before anything was
  // redrawn.
  await waitFor(() => expect(till.read().shift.cashSessionId).toBe('shift'))
  expect(screen.getByRole('searchbox')).toHaveProperty('value', 'bread')
})
