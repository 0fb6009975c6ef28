/*
 * Draws TillGate around a test till and checks when it may take the selling screen away. The
 * backend's answers are mocked and the selling screen is reduced to a search box, so finding that
 * box means that the till sells. The cases share one rule: neither a slow answer, a closed shift
 * nor midnight may interrupt a cashier who is busy.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { testTill } from '../testTill'
import { TillContext } from '../useTill'
import type { OpenCashSession } from './cashSession'
import { TillGate } from './TillGate'

/**
 * Each test assigns its own, and may swap it while the gate is drawn, to play a shift that is
 * closed elsewhere. The mock below calls it through an arrow function, because vi.mock is hoisted
 * and must not read the variable before it is set.
 */
let checkShift: () => Promise<OpenCashSession | null>
const SHIFT = { id: 'shift', opening_balance: 500 } as OpenCashSession

vi.mock('../selling/SellingScreen', () => ({ SellingScreen: () => <input type="search" /> }))
vi.mock('../../shift/OpeningFloatScreen', () => ({ OpeningFloatScreen: () => <h1>Opening Cash-Up</h1> }))
vi.mock('./cashSession', () => ({ cashSessionKey: () => ['shift'], checkCashSession: () => checkShift() }))
vi.mock('./lockedAfterDayEnd', () => ({
  dayEndLockKey: () => ['lock'],
  checkDayEndLock: async () => ({ locked: false }),
}))

// The stored schedule would otherwise close the branch on Sundays in later tests too, and fake
// timers would leave their waiting stuck.
afterEach(() => {
  vi.useRealTimers()
  localStorage.clear()
})

/**
 * The staff session is started before the first draw, as a lock after the day-end counts only from
 * then on. A new QueryClient each time keeps the shift of one test out of the next.
 */
function openGate() {
  const till = testTill()
  till.change('staff', { staffSessionStarted: true })
  render(
    <QueryClientProvider client={new QueryClient()}>
      <TillContext value={till}>
        <TillGate isUserKnown />
      </TillContext>
    </QueryClientProvider>,
  )
  return till
}

const bread = { product_id: 'bread', name: 'Brown bread', price: 17.99, quantity: 1 } as never
/**
 * Queries by role pass over hidden elements, so a selling screen that is kept behind the launcher
 * does not count.
 */
const isSelling = () => screen.queryByRole('searchbox') !== null

it('keeps what the cashier types while the backend still looks for the shift', async () => {
  let answer = (_: OpenCashSession) => {}
  const answered = new Promise<OpenCashSession>((resolve) => {
    // The executor runs at once, so `answer` already resolves the promise when the test goes on,
    // and the test decides when the backend replies.
    answer = resolve
  })
  checkShift = () => answered
  const till = openGate()
  await userEvent.type(screen.getByRole('searchbox'), 'bread')
  await act(async () => answer(SHIFT))
  await waitFor(() => expect(till.read().shift.cashSessionId).toBe('shift'))
  // The text survives only if the same input stayed mounted. A gate drawn in between, even
  // briefly, would have emptied it.
  expect(screen.getByRole('searchbox')).toHaveProperty('value', 'bread')
})

describe('a till that is open at midnight', () => {
  const minutes = (count: number) => act(() => vi.advanceTimersByTimeAsync(count * 60_000))

  it('asks for a new float once its shift was closed, and not before the customer has paid', async () => {
    vi.useFakeTimers()
    checkShift = async () => SHIFT
    const till = openGate()
    await minutes(1)
    act(() => till.cart.addToCart(bread))
    checkShift = async () => null
    // Long enough for the shift to be looked for again and found missing. The line in the cart
    // alone keeps the till selling.
    await minutes(2)
    expect(isSelling()).toBe(true)
    act(() => till.cart.clearCart())
    // No time passes between clearing the cart and this: the missing shift was known already and
    // takes effect with the empty cart.
    expect(screen.getByRole('heading', { name: 'Opening Cash-Up' })).toBeDefined()
    // The backend may take a moment to find the shift that is opened now.
    act(() => till.change('shift', { cashSessionId: 'new shift' }))
    // checkShift still answers null here, so it is the session id in the till's state that opens
    // the gate.
    expect(isSelling()).toBe(true)
  })

  it('closes for a day without trade after its last customer, and opens with the next day', async () => {
    // A Saturday, two minutes before midnight in South Africa. Five minutes later it is 00:03 on
    // Sunday, weekday 0 and closed by the schedule below; a further 24 × 60 minutes lead to 00:03
    // on Monday.
    vi.useFakeTimers({ now: new Date('2027-01-02T23:58:00+02:00') })
    checkShift = async () => SHIFT
    localStorage.setItem('tillora.tradingSchedule.branch', JSON.stringify({ closed_weekdays: [0] }))
    const till = openGate()
    act(() => till.cart.addToCart(bread))
    await minutes(5)
    expect(isSelling()).toBe(true)
    act(() => till.cart.clearCart())
    expect(screen.getByText('Closed every Sunday')).toBeDefined()
    await minutes(24 * 60)
    expect(isSelling()).toBe(true)
  })
})
