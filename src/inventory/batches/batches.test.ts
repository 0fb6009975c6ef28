import { expect, it } from 'vitest'
import { expiryOf } from './batches'

it.each([
  [null, 'none'],
  ['2027-01-15', 'expired'],
  ['2027-01-16', 'soon'],
  ['2027-02-14', 'soon'],
  ['2027-02-15', 'valid'],
])('sees a batch that expires on %s as %s', (day, state) => {
  // Already the 15th in the shop, and still the 14th in London.
  expect(expiryOf(day, Date.parse('2027-01-14T22:00:00Z'))).toBe(state)
})
