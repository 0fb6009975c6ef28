import { renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { WEB_LIMITS, watchInactivity } from '@/core/session/inactivity'
import { useWallScreen } from './useWallScreen'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each([
  ['fills the screen of a wall', true, 0],
  ['was left open at a desk', false, 1],
])('signs nobody out behind figures that hang on a wall: a page that %s', (_, matches, times) => {
  vi.useFakeTimers()
  vi.stubGlobal('matchMedia', () => ({ matches }))
  const expire = vi.fn()
  const stop = watchInactivity(WEB_LIMITS, { warn: () => {}, expire })
  renderHook(useWallScreen)
  vi.advanceTimersByTime(2 * WEB_LIMITS.limitMs)
  expect(expire).toHaveBeenCalledTimes(times)
  stop()
})
