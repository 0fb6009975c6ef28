/*
 * Checks that a remembered token is still held to its own expiry time.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { identify, makeKeys } from './keys'

afterEach(() => {
  vi.useRealTimers()
})

it('refuses a token that has expired since it was last accepted', async () => {
  // Only the date is faked; real timers keep running for asynchronous work.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { signToken, callerOf } = identify(makeKeys(), 'visitor')
  const token = await signToken({ role: 'authenticated', sub: 'thandi' }, 60)
  const request = new Request('http://localhost/', { headers: { authorization: `Bearer ${token}` } })
  expect(await callerOf(request)).toMatchObject({ userId: 'thandi' })
  // At 59 of 60 seconds the remembered caller still counts; at 60 it no longer does.
  vi.advanceTimersByTime(59_000)
  expect(await callerOf(request)).toMatchObject({ userId: 'thandi' })
  vi.advanceTimersByTime(1_000)
  await expect(callerOf(request)).rejects.toMatchObject({ status: 401, message: 'JWT expired' })
})
