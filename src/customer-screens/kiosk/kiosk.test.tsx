import { act, fireEvent, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { catalogueRow } from '@/pos/grid/testRows'
import { forgottenExtras } from './extras'
import { KIOSK_IDLE_TIMEOUT_MS, KIOSK_QUESTION_MS } from './kioskDefaults'
import { useIdleReset } from './useIdleReset'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('asks before it ends an order that nobody touches, and never ends one that is on its way', () => {
  const end = vi.fn()
  const { result, rerender } = renderHook(({ screen }) => useIdleReset(screen, end), {
    initialProps: { screen: 'menu' as string | null },
  })
  const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms))
  const untilAsked = KIOSK_IDLE_TIMEOUT_MS - KIOSK_QUESTION_MS
  wait(untilAsked - 1)
  fireEvent.pointerDown(window)
  wait(untilAsked - 1)
  expect(result.current).toBe(false)
  wait(1)
  expect(result.current).toBe(true)
  fireEvent.pointerDown(window)
  fireEvent.click(window)
  expect(result.current).toBe(false)
  wait(KIOSK_IDLE_TIMEOUT_MS - 1)
  expect(end).not.toHaveBeenCalled()
  rerender({ screen: null })
  expect(result.current).toBe(false)
  wait(10 * KIOSK_IDLE_TIMEOUT_MS)
  expect(end).not.toHaveBeenCalled()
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
  expect(names(menu, 'Juice')).toEqual(['Chips', 'Cookie', 'Cheesecake', 'Iced tea'])
  expect(names(menu.slice(0, 5), 'Burger')).toEqual(['Pizza', 'Chips', 'Juice', 'Wrap'])
  expect(names(menu.slice(0, 1), 'Burger')).toEqual([])
})
