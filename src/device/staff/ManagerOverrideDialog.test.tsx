/*
 * Plays a cashier at the override dialog and its keypad while decideOnPin is mocked, so that a
 * test picks the decision and its moment itself. Before a test starts, Till is rendered and its
 * dialog opened with Void. Keys, presses and buttons then go through the real field and pad, and
 * the callbacks show what came of them.
 */
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { installFastTapLock } from '@/ui/touch/fastTap'
import { ManagerOverrideDialog } from './ManagerOverrideDialog'
import { decideOnPin, type PinDecision } from './managerOverride'
import { PinKeypad } from './PinKeypad'

// Everything else in the module stays real, because the dialog also takes NOT_OFFLINE and
// resolveTerminalContext from it.
vi.mock('./managerOverride', async (original) => ({ ...(await original<object>()), decideOnPin: vi.fn() }))

const approved: PinDecision = {
  ok: true,
  offline: false,
  approver: { userId: 'nomsa', fullName: 'Nomsa Dlamini', level: 'Manager' },
}
const onAuthorized = vi.fn()
const onDenied = vi.fn()

function Till() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Void
      </button>
      <ManagerOverrideDialog
        open={open}
        onOpenChange={setOpen}
        onAuthorized={onAuthorized}
        onDenied={onDenied}
        permission="void_transactions"
        branchId="b1"
      />
    </>
  )
}

const pinField = () => screen.getByLabelText('Manager PIN')
const type = (keys: string[]) => {
  for (const key of keys) fireEvent.keyDown(pinField(), { key })
}

beforeEach(() => {
  vi.clearAllMocks()
  render(<Till />)
  fireEvent.click(screen.getByText('Void'))
})

it('takes a PIN from the keyboard, and shows what to do when it is refused', async () => {
  vi.mocked(decideOnPin).mockResolvedValueOnce({ ok: false, error: 'No manager', advice: 'Try again.' })
  // The letter is ignored and Backspace takes the 9 away, which leaves 4821. The second Enter
  // comes while the first is being judged and must not ask again.
  type(['4', '8', 'a', '2', '9', 'Backspace', '1', 'Enter', 'Enter'])
  await waitFor(() => expect(screen.getByRole('alert')).toHaveTextContent('No manager Try again.'))
  expect(decideOnPin).toHaveBeenCalledTimes(1)
  expect(decideOnPin).toHaveBeenCalledWith(expect.objectContaining({ pin: '4821', branchId: 'b1' }))
  expect(onDenied).toHaveBeenCalledWith('No manager')
  expect(pinField()).toHaveValue('')

  vi.mocked(decideOnPin).mockResolvedValueOnce(approved)
  type(['1', 'Enter'])
  await waitFor(() => expect(onAuthorized).toHaveBeenCalledWith(approved.approver))
  expect(screen.queryByRole('dialog')).toBeNull()
})

it('does not take what was scanned for a wrong PIN', () => {
  // Thirteen digits: eight fill the field, the ninth marks the entry as too long, and Enter then
  // clears it instead of submitting.
  type([...'6001000000002', 'Enter'])
  expect(decideOnPin).not.toHaveBeenCalled()
  expect(pinField()).toHaveValue('')
})

it('says before anybody fetches a manager that there is no line for what needs one', () => {
  // Set before rendering, since the refusal for a missing line is the first state of the request.
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  render(
    <ManagerOverrideDialog
      open
      onlineOnly
      onOpenChange={() => {}}
      onAuthorized={onAuthorized}
      permission="change_payment_type"
      title="Correct"
    />,
  )
  const question = screen.getByRole('dialog', { name: 'Correct' })
  expect(within(question).getByRole('alert')).toHaveTextContent('No connection')
  onLine.mockRestore()
})

it('allows nothing when the answer comes after the question was cancelled', async () => {
  let answer = (_: PinDecision) => {}
  const asking = new Promise<PinDecision>((resolve) => {
    answer = resolve
  })
  vi.mocked(decideOnPin).mockReturnValueOnce(asking)
  type(['1', 'Enter'])
  fireEvent.click(screen.getByText('Cancel'))
  // With the dialog open again, a late answer could close it or approve the new question if it
  // were not told apart.
  fireEvent.click(screen.getByText('Void'))
  await act(async () => answer(approved))
  expect(onAuthorized).not.toHaveBeenCalled()
  expect(screen.getByRole('dialog')).toBeVisible()
})

it('types each press once, and never more than fits', () => {
  const onChange = vi.fn()
  const pad = (value: string) => <PinKeypad value={value} onChange={onChange} maxLength={4} />
  const { rerender } = render(pad('12'))
  // The dialog from beforeEach has a 7 of its own; the last one belongs to the pad rendered here.
  const seven = screen.getAllByText('7').at(-1)!
  fireEvent.pointerDown(seven, { button: 0 })
  fireEvent.click(seven, { detail: 1 })
  expect(onChange.mock.calls).toEqual([['127']])
  rerender(pad('1234'))
  fireEvent.pointerDown(seven, { button: 0 })
  expect(onChange).toHaveBeenCalledTimes(1)
})

it('takes the next digit while a finger still rests on the last one', () => {
  installFastTapLock(() => window.location.pathname)
  const typed: string[] = []
  render(<PinKeypad value="" onChange={(value) => typed.push(value)} />)
  const touch = (digit: string, pointerId: number) =>
    fireEvent.pointerDown(screen.getAllByText(digit).at(-1)!, { button: 0, pointerId, pointerType: 'touch' })
  // No finger is lifted between the two. The value stays empty, so the pad reports single digits
  // rather than 12.
  touch('1', 1)
  touch('2', 2)
  expect(typed).toEqual(['1', '2'])
})
