/*
 * Sets the clock to a fixed instant and checks the first and last day that each period yields, and
 * how such a span is written.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { daysOf, periodLabel } from './reportPeriod'

afterEach(() => void vi.useRealTimers())

const CUSTOM = { from: '2027-02-03', to: '' }

// The instants are in UTC and the days South African, two hours ahead: 21:00Z is still 31 January
// there, 23:00Z already 1 February.
it.each([
  ['2027-01-31T21:00:00Z', 'today', '2027-01-31', '2027-01-31'],
  ['2027-01-31T23:00:00Z', 'today', '2027-02-01', '2027-02-01'],
  ['2027-01-31T10:00:00Z', 'week', '2027-01-25', '2027-01-31'],
  ['2027-02-01T10:00:00Z', 'week', '2027-02-01', '2027-02-07'],
  ['2027-02-28T10:00:00Z', 'month', '2027-02-01', '2027-02-28'],
  ['2027-12-31T10:00:00Z', 'month', '2027-12-01', '2027-12-31'],
  ['2027-02-10T10:00:00Z', 'custom', '2027-02-03', '2027-02-10'],
] as const)('at %s, "%s" runs from %s to %s', (now, period, from, to) => {
  vi.useFakeTimers({ now: new Date(now) })
  expect(daysOf(period, CUSTOM)).toEqual({ from, to })
})

it('is written with both its days', () => {
  expect(periodLabel({ from: '2027-01-25', to: '2027-01-31' })).toBe('25 Jan 2027 – 31 Jan 2027')
})
