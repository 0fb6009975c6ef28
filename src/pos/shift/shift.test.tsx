/*
 * Drives the opening screens as a cashier would, by keys and button presses, and checks what comes
 * out of their callbacks. Opening a shift and deciding on a PIN are replaced by mocks that each
 * test primes with an answer, and nobody is signed in. The local override of a closed day is the
 * real one, so a test can ask afterwards whether it was kept.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { hasLocalTradingOverride } from '@/dayend/tradingDayOverride'
import { decideOnPin } from '@/device/staff/managerOverride'
import { NonTradingDayGate } from './NonTradingDayGate'
import { OpeningFloatScreen } from './OpeningFloatScreen'
import { openShift } from './openShift'

vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
// Only `openShift` is replaced; the denominations and the counting stay real, so the float in the
// assertions is truly added up.
vi.mock('./openShift', async (original) => ({ ...(await original<object>()), openShift: vi.fn() }))
vi.mock('@/device/staff/managerOverride', async (original) => ({
  ...(await original<object>()),
  decideOnPin: vi.fn(),
}))

vi.spyOn(console, 'warn').mockImplementation(() => {})

// Neither calls nor stored values may reach the next test, which counts calls from zero.
beforeEach(() => {
  vi.mocked(openShift).mockClear()
  localStorage.clear()
})

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
/**
 * The focused element is looked up anew for each key, so typing follows the focus when Enter moves
 * it.
 */
const type = (...keys: string[]) => {
  for (const key of keys) fireEvent.keyDown(document.activeElement!, { key })
}

it('counts a drawer from the keyboard and opens one shift, however often the button is pressed', async () => {
  const onSessionCreated = vi.fn()
  vi.mocked(openShift).mockResolvedValue({
    ...{ sessionId: 's1', openingBalance: 1300, how: 'opened' },
    tradingDate: '2027-01-02',
  })
  render(
    <OpeningFloatScreen
      branchId="b1"
      userId="thandi"
      businessName="Corner Shop"
      onSessionCreated={onSessionCreated}
    />,
  )
  // Six of R200 and, after Backspace has taken the 2 off 12, one of R100: 1200 + 100 = 1300.
  type('6', 'Enter', '1', '2', 'Backspace')
  const start = screen.getByRole('button', { name: 'Start Shift with R1\u00a0300.00' })
  fireEvent.click(start)
  // Comes before the first opening has been answered, which is when a second shift could arise.
  fireEvent.click(start)
  await waitFor(() => expect(onSessionCreated).toHaveBeenCalledExactlyOnceWith('s1', 1300, '2027-01-02'))
  expect(openShift).toHaveBeenCalledOnce()
  expect(vi.mocked(openShift).mock.calls[0]![0]).toMatchObject({ userId: 'thandi', float: 1300 })
})

it("opens no shift that is nobody's", () => {
  // No `userId` is passed and the mocked sign-in has no user either.
  const onBack = vi.fn()
  render(<OpeningFloatScreen branchId="b1" businessName="Shop" onSessionCreated={vi.fn()} onBack={onBack} />)
  press(/Start Shift/)
  expect(onBack).toHaveBeenCalledOnce()
  expect(openShift).not.toHaveBeenCalled()
})

it('opens a closed day for a manager, and for nobody else', async () => {
  const onOverrideApproved = vi.fn()
  const tradingDate = '2027-01-03'
  render(
    <NonTradingDayGate
      branchId="b1"
      tradingDate={tradingDate}
      reason="Closed every Sunday"
      onOverrideApproved={onOverrideApproved}
      onExit={vi.fn()}
    />,
  )
  vi.mocked(decideOnPin).mockResolvedValueOnce({ ok: false, error: 'No manager' })
  press('Manager PIN to open trading')
  type('1', 'Enter')
  await screen.findByText(/No manager/)
  expect(hasLocalTradingOverride('b1', tradingDate)).toBe(false)
  const approver = { userId: 'nomsa', fullName: 'Nomsa', level: 'Manager' }
  vi.mocked(decideOnPin).mockResolvedValueOnce({ ok: true, offline: true, approver })
  type('2', 'Enter')
  await waitFor(() => expect(onOverrideApproved).toHaveBeenCalledOnce())
  expect(hasLocalTradingOverride('b1', tradingDate)).toBe(true)
  // The approval holds for the one date, not for the Sunday after.
  expect(hasLocalTradingOverride('b1', '2027-01-10')).toBe(false)
})
