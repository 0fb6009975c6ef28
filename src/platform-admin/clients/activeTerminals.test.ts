/*
 * Holds formatLastActivity to its wording on both sides of each border, measured from a fixed
 * time.
 */
import { expect, it } from 'vitest'
import { formatLastActivity } from './activeTerminals'

const NOW = Date.parse('2027-01-16T12:00:00Z')

// 11:59:01 is 59 seconds back and still "Just now", while one second earlier makes a full minute.
it.each([
  [null, 'Never'],
  ['2027-01-16T12:05:00Z', 'Just now'],
  ['2027-01-16T11:59:01Z', 'Just now'],
  ['2027-01-16T11:59:00Z', '1m ago'],
  ['2027-01-16T11:00:01Z', '59m ago'],
  ['2027-01-16T11:00:00Z', '1h ago'],
  ['2027-01-15T12:00:01Z', '23h ago'],
  ['2027-01-15T12:00:00Z', '15 Jan 2027'],
])('says of a terminal heard of at %s: %s', (at, text) => {
  expect(formatLastActivity(at, NOW)).toBe(text)
})
