/*
 * Drives the dialog by keyboard, pad and scanner for mince at 139.99 a kg, and checks which
 * quantity reaches `onEnter`.
 */
import { fireEvent, render, renderHook, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
import { scan } from '@/testing/scanner'
import { useScannerKeys } from '../grid/useScannerKeys'
import { QuantityDialog } from './QuantityDialog'

const onEnter = vi.fn()
// The mock is shared and the tests count its calls, so calls left from an earlier test would fail
// them.
beforeEach(() => onEnter.mockClear())
const ask = (typed?: number) =>
  render(
    <QuantityDialog
      open
      onOpenChange={() => {}}
      name="Mince"
      price={139.99}
      unit="kg"
      {...{ typed, onEnter }}
    />,
  )

it('takes a weight from three keys and Enter, and no scanned article for one', async () => {
  renderHook(() => useScannerKeys(() => {}))
  ask()
  await userEvent.keyboard('{Enter}')
  await scan('6001000000002')
  expect(onEnter).not.toHaveBeenCalled()
  // 0.75 × 139.99 is 104.9925, shown as R104.99.
  await userEvent.keyboard('.75')
  expect(screen.getByRole('status')).toHaveTextContent('R104.99')
  await userEvent.keyboard('{Enter}')
  expect(onEnter).toHaveBeenCalledExactlyOnceWith(0.75)
})

it('takes grams from its pad, and begins anew where a weight stood', async () => {
  ask(0.75)
  // The 9 would be a fourth decimal and is refused, which leaves 1.205. The 0.75 passed in isn't
  // part of the text.
  for (const key of ['1', '.', '2', '0', '5', '9']) {
    fireEvent.pointerDown(screen.getByRole('button', { name: key }), { button: 0 })
  }
  await userEvent.click(screen.getByRole('button', { name: 'Change' }))
  expect(onEnter).toHaveBeenLastCalledWith(1.205)
})

it('asks once where more was typed than a scale takes', async () => {
  ask()
  // 750 is above 30, so the first Enter only asks. The second takes it as grams: 750 / 1000 is
  // 0.75.
  await userEvent.keyboard('750{Enter}')
  expect(onEnter).not.toHaveBeenCalled()
  await userEvent.keyboard('{Enter}')
  expect(onEnter).toHaveBeenLastCalledWith(0.75)
  await userEvent.click(screen.getByRole('button', { name: '750 kg' }))
  expect(onEnter).toHaveBeenLastCalledWith(750)
})
