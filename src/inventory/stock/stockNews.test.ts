import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { followStock } from './stockNews'

const line = vi.hoisted(() => ({ change: (_: unknown) => {}, status: (_: string) => {} }))
vi.mock('@/core/backendClient', () => {
  const channel = {
    on: (_: string, __: object, heard: typeof line.change) => {
      line.change = heard
      return channel
    },
    subscribe: (told: typeof line.status) => {
      line.status = told
      return channel
    },
  }
  return { backendClient: { channel: () => channel, removeChannel: vi.fn() } }
})

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('tells of a busy shop once a second, the latest of each shelf, and of a line that was down', () => {
  const onChanged = vi.fn()
  const onUnknown = vi.fn()
  const stop = followStock('branch', { onChanged, onUnknown })
  for (let sale = 1; sale <= 50; sale++) {
    line.change({ eventType: 'UPDATE', new: { id: 'cola', quantity: 100 - sale } })
    vi.advanceTimersByTime(100)
  }
  expect(onChanged).toHaveBeenCalledTimes(5)
  expect(onChanged.mock.lastCall![0].get('cola')).toEqual({ id: 'cola', quantity: 50 })
  expect(onUnknown).not.toHaveBeenCalled()

  line.status('SUBSCRIBED')
  vi.advanceTimersByTime(1000)
  expect(onUnknown).toHaveBeenCalledTimes(1)
  line.change({ eventType: 'INSERT', new: { id: 'tea' } })
  stop()
  vi.advanceTimersByTime(5000)
  expect(onUnknown).toHaveBeenCalledTimes(1)
})
