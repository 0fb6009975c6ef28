/*
 * Checks the week arithmetic of the returns with a frozen clock: which week a moment belongs to,
 * how many days are left to submit, and which past weeks are still open.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

// cfrReturns imports the client on loading, but the functions tested here never call it, so an
// empty object will do.
vi.mock('@/core/backendClient', () => ({ backendClient: {} }))

import { cfrWeekRange, daysUntilReturnDue, openWeeks } from './cfrReturns'

beforeEach(() => {
  // A Wednesday. The eight weeks looked back on then begin on Mondays from 28 April to 16 June, so
  // the week of 9 June is among them.
  vi.useFakeTimers({ now: new Date('2025-06-25T10:00:00Z') })
})
afterEach(() => {
  vi.useRealTimers()
})

it.each([
  ['a Wednesday', '2025-06-11T10:00:00Z', '2025-06-09', '2025-06-15'],
  [
    'a Sunday just after midnight, which is Saturday in London',
    '2025-06-14T22:05:00Z',
    '2025-06-09',
    '2025-06-15',
  ],
  ['the first minutes of a Monday', '2025-06-15T22:05:00Z', '2025-06-16', '2025-06-22'],
])('knows the week of %s', (_, moment, start, end) => {
  // South Africa is two hours ahead of UTC: 22:05Z on 14 June is 00:05 on Sunday the 15th, six
  // days after Monday the 9th.
  expect(cfrWeekRange(new Date(moment))).toEqual({ start, end })
})

it('misses a return once the day on which it was due is over', () => {
  for (const [now, days] of [
    ['2025-06-20T10:00:00Z', 2],
    ['2025-06-22T23:59:00Z', 0],
    ['2025-06-23T00:00:00Z', -1],
  ] as const) {
    vi.setSystemTime(new Date(now))
    // The due date is 22 June, counted from midnight UTC. One minute before the 23rd the quotient
    // is just above -1 and rounds up to -0, which toBe(0) would refuse and toBeCloseTo takes.
    expect(daysUntilReturnDue('2025-06-15')).toBeCloseTo(days)
  }
})

it('takes a week for done when both of its forms were submitted', () => {
  const made = (return_type: string, submitted_at: string | null, period_end = '2025-06-15') => ({
    return_type,
    period_start: '2025-06-09',
    period_end,
    submitted_at,
  })
  const sent = '2025-06-17T08:00:00Z'
  const isOpen = (...returns: ReturnType<typeof made>[]) =>
    openWeeks(returns).some(({ start }) => start === '2025-06-09')
  expect(openWeeks([])).toHaveLength(8)
  expect(isOpen(made('saps_350a', sent))).toBe(true)
  expect(isOpen(made('saps_350a', sent), made('saps_350b', null))).toBe(true)
  // The second form ends a day early, so it is for another period and doesn't close the week.
  expect(isOpen(made('saps_350a', sent), made('saps_350b', sent, '2025-06-14'))).toBe(true)
  expect(isOpen(made('saps_350a', sent), made('saps_350b', sent))).toBe(false)
})
