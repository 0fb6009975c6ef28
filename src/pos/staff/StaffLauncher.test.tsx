import { QueryClientProvider } from '@tanstack/react-query'
import { act, createEvent, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '@/core/routes/queryClient'
import { StaffLauncher } from './StaffLauncher'
import { signInWithStaffCode } from './staffSignIn'

vi.mock('./staffSignIn', async (original) => ({
  ...(await original<object>()),
  signInWithStaffCode: vi.fn(),
}))

const thandi = { id: 'thandi', full_name: 'Thandi', waiter_code: '4719' }
const onLogin = vi.fn()

beforeEach(() => {
  vi.clearAllMocks()
  vi.mocked(signInWithStaffCode).mockResolvedValue({ outcome: 'signed in', staff: thandi })
  render(
    <QueryClientProvider client={queryClient}>
      <StaffLauncher branchId="b1" onLogin={onLogin} />
    </QueryClientProvider>,
  )
})

/** As a scanner does: everything at once, then Enter, wherever the focus is. */
const scan = (text: string) => {
  for (const [at, key] of [...text, 'Enter'].entries()) {
    const event = createEvent.keyDown(document.body, { key })
    Object.defineProperty(event, 'timeStamp', { value: 1000 + 10 * at })
    fireEvent(document.body, event)
  }
}

it('takes a code that is typed while the focus is still on a message that was just closed', () => {
  const message = document.body.appendChild(document.createElement('button'))
  for (const key of '47') fireEvent.keyDown(message, { key })
  expect(screen.getByRole('textbox', { name: 'Waiter code' })).toHaveValue('••')
  const menu = document.body.appendChild(document.createElement('div'))
  menu.setAttribute('role', 'menu')
  fireEvent.keyDown(menu, { key: '1' })
  expect(screen.getByRole('textbox', { name: 'Waiter code' })).toHaveValue('••')
})

it('counts down how long no code is looked at', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] })
  const reason = 'Too many wrong PINs. Wait 30 seconds and try again.'
  const lockedUntil = Date.now() + 30_000
  vi.mocked(signInWithStaffCode).mockResolvedValue({ outcome: 'refused', reason, lockedUntil })
  scan('1111')
  await waitFor(() => expect(screen.getByRole('alert')).toHaveTextContent('Wait 30 seconds'))
  // The clock of the message starts once it has been drawn.
  await act(async () => {})
  act(() => void vi.advanceTimersByTime(10_000))
  expect(screen.getByRole('alert')).toHaveTextContent('Wait 20 seconds')
  act(() => void vi.advanceTimersByTime(20_000))
  expect(screen.getByRole('alert')).toHaveTextContent('You can try again now.')
  vi.useRealTimers()
})

it('takes a code and a badge from anywhere on the screen, and signs in once', async () => {
  scan('4719')
  scan('4719')
  await waitFor(() => expect(onLogin).toHaveBeenCalledExactlyOnceWith(thandi))
  scan('{"type":"staff_login","code":"4719"}')
  await waitFor(() => expect(onLogin).toHaveBeenCalledTimes(2))
  expect(vi.mocked(signInWithStaffCode).mock.calls).toEqual([
    ['b1', '4719'],
    ['b1', '4719'],
  ])
})

it("never takes the barcode of the next customer's goods for a wrong code", () => {
  scan('6001234567890')
  expect(screen.getByRole('alert').textContent).toContain('no staff badge')
  expect(signInWithStaffCode).not.toHaveBeenCalled()
})

it('waits for the next code when somebody has been at the clock, and not on the button that led there', async () => {
  const user = userEvent.setup()
  await user.click(screen.getByRole('button', { name: 'More' }))
  await user.click(screen.getByRole('menuitem', { name: 'Clock In / Out' }))
  await screen.findByRole('dialog', { name: 'Clock In / Out' })
  await user.keyboard('{Escape}')
  await waitFor(() => expect(screen.getByRole('textbox', { name: 'Waiter code' })).toHaveFocus())
})
