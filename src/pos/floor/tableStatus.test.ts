/*
 * Checks the text and badge of a table's seated time against a frozen clock.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { formatSeatedTime, seatedBadgeVariant } from './tableStatus'

afterEach(() => void vi.useRealTimers())

// At exactly 60 minutes the text already changes to hours, while 'destructive' needs more than 60.
it.each([
  [45, '0:45', 'secondary'],
  [31 * 60, '31:00', 'default'],
  [60 * 60, '1h00m', 'default'],
  [75 * 60, '1h15m', 'destructive'],
  [-5, '0:00', 'secondary'],
])('a table seated %s seconds ago shows %s', (seconds, text, variant) => {
  vi.useFakeTimers({ now: new Date('2027-01-01T12:00:00Z') })
  const seatedAt = new Date(Date.now() - seconds * 1000).toISOString()
  expect(formatSeatedTime(seatedAt)).toBe(text)
  expect(seatedBadgeVariant(seatedAt)).toBe(variant)
})
