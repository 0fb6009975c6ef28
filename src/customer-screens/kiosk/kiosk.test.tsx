/*
 * Tests the kiosk's idle timer, its reminder of extras and the repricing of an order, all without
 * a backend. Time is faked, so whole minutes pass at once and the limits can be tried to the
 * millisecond. The other two are plain functions, given small menus made by `catalogueRow`.
 */
import { act, fireEvent, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { catalogueRow } from '@/pos/grid/testRows'
import { forgottenExtras } from './extras'
import { KIOSK_IDLE_TIMEOUT_MS, KIOSK_QUESTION_MS } from './kioskDefaults'
import { currentLines } from './useCurrentGoods'
import { useIdleReset } from './useIdleReset'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('asks before it ends an order that nobody touches, and never ends one that is on its way', () => {
  const end = vi.fn()
  const { result, rerender } = renderHook(({ screen }) => useIdleReset(screen, end), {
    initialProps: { screen: 'menu' as string | null },
  })
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms))
  // 60,000 less 15,000: the question comes 45 seconds after the last touch.
  const untilAsked = KIOSK_IDLE_TIMEOUT_MS - KIOSK_QUESTION_MS
  wait(untilAsked - 1)
  // A touch one millisecond before the question starts the count again, so another 44,999 ms pass
  // in silence.
  fireEvent.pointerDown(window)
  wait(untilAsked - 1)
  expect(result.current).toBe(false)
  wait(1)
  expect(result.current).toBe(true)
  // An agent's click, which no finger came before.
  fireEvent.click(window)
  expect(result.current).toBe(false)
  // At 59,999 ms after the click the question is up again, but the order still stands.
  wait(KIOSK_IDLE_TIMEOUT_MS - 1)
  expect(end).not.toHaveBeenCalled()
  // Without a screen there is nothing to time: an open question goes away, and ten full timeouts
  // end nothing.
  rerender({ screen: null })
  expect(result.current).toBe(false)
  wait(10 * KIOSK_IDLE_TIMEOUT_MS)
  expect(end).not.toHaveBeenCalled()
  // A screen starts a fresh count, and its end is called once.
  rerender({ screen: 'checkout' })
  wait(KIOSK_IDLE_TIMEOUT_MS)
  expect(end).toHaveBeenCalledOnce()
})

it('reminds a guest of extras that he lacks, and of anything else where there are hardly any', () => {
  const menu = ['Burger', 'Pizza', 'Chips', 'Juice', 'Wrap', 'Cookie', 'Cheesecake', 'Iced tea'].map((name) =>
    catalogueRow(name, 10),
  )
  const names = (shown: typeof menu, ...inCart: string[]) =>
    forgottenExtras(shown, new Set(inCart)).map(({ product }) => product.name)
  // Four extras are left without the juice; the cheesecake counts by the "cake" in its name.
  expect(names(menu, 'Juice')).toEqual(['Chips', 'Cookie', 'Cheesecake', 'Iced tea'])
  // Only chips and juice are extras here, fewer than the three that are enough, so all the others
  // are offered in menu order.
  expect(names(menu.slice(0, 5), 'Burger')).toEqual(['Pizza', 'Chips', 'Juice', 'Wrap'])
  expect(names(menu.slice(0, 1), 'Burger')).toEqual([])
})

it('brings an order to the prices of the moment, with what was chosen, and takes off what is gone', () => {
  const line = (name: string, price: number, extra = 0) => ({
    key: name,
    productId: name,
    name,
    price,
    basePrice: price,
    quantity: 1,
    choices: [{ modifierItemId: 'oat', name: 'Oat', priceAdjustment: extra, groupName: 'Milk', quantity: 1 }],
  })
  const lines = [line('Latte', 50, 8), line('Tea', 28), line('Soup', 60)]
  // The latte now costs 45 and its oat milk 8, which makes 53. The soup has no row any more.
  const { current, gone } = currentLines(lines, [catalogueRow('Latte', 45), catalogueRow('Tea', 28)])
  expect(current).toMatchObject([{ price: 53, basePrice: 53 }, { price: 28 }])
  // The very same object and not a copy: the hook tells by identity whether the cart needs
  // writing.
  expect(current[1]).toBe(lines[1])
  expect(gone).toEqual([lines[2]])
})
