/*
 * Checks when the drawer is opened at once and when it is left to the receipt, with printer and
 * drawer replaced by a counter and an answer the tests can change.
 */
import { expect, it, vi } from 'vitest'
import { openDrawerAtOnce } from './drawer'

/**
 * Hoisted, because the `vi.mock` factories run before ordinary constants exist.
 */
const drawer = vi.hoisted(() => ({ opened: 0, answer: Promise.resolve() }))
vi.mock('@/printing/activePrinter', () => ({ getActivePrinter: () => ({ connectionType: 'usb' }) }))
vi.mock('@/printing/drawer/openCashDrawer', () => ({
  openCashDrawer: () => {
    drawer.opened++
    return drawer.answer
  },
}))

// Once the answer is true, the receipt leaves the drawer alone.
it.each([
  ['cash', ['cash'], 10, { opened: 1, isSettled: true }],
  ['cash', ['cash'], 0, { opened: 0, isSettled: true }],
  ['split', ['cash', 'card'], -10, { opened: 1, isSettled: true }],
  ['split', ['voucher', 'card'], 10, { opened: 0, isSettled: true }],
  ['card', ['card'], 10, { opened: 0, isSettled: false }],
])(
  'opens the drawer only where cash changes hands: %s of %s, %d',
  async (method, methods, amount, outcome) => {
    // The counter is shared by the rows of the table, so each starts from zero.
    drawer.opened = 0
    const parts = methods.map((part) => ({ method: part, amount }))
    const isSettled = await openDrawerAtOnce({ method, parts, tipAmount: 0 })
    expect({ opened: drawer.opened, isSettled }).toEqual(outcome)
  },
)

it('leaves the drawer to the receipt when its printer never answers', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  drawer.answer = new Promise(() => {})
  // Not awaited yet: the promise settles only when the fake timers run past the limit of 7000 ms,
  // and awaiting it here would hang.
  const opening = openDrawerAtOnce({
    method: 'cash',
    parts: [{ method: 'cash', amount: 10 }],
    tipAmount: 0,
  })
  await vi.runAllTimersAsync()
  expect(await opening).toBe(false)
  vi.useRealTimers()
})
