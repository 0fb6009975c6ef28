/*
 * Compares the written form of amounts, counts, percentages and days with fixed texts, among them
 * values that are missing, not finite or round to zero.
 */
import { expect, it } from 'vitest'
import { change, count, dateTime, day, money, percent } from './officeText'

/**
 * Groups are joined by no-break spaces, which look like plain ones in a failing test.
 */
const plain = (text: string) => text.replaceAll('\u00a0', ' ')

it.each([
  [money(1234.5), 'R1 234.50'],
  [money(-1234567.891), '−R1 234 567.89'],
  // A refund of nothing is no refund.
  [money(-0.004), 'R0.00'],
  // What isn't known is no amount either.
  [money(null), '—'],
  [money(Number.NaN), '—'],
  [count(999), '999'],
  [count(35177), '35 177'],
  [change(105.5, 100), '+5.5%'],
  [change(98.6, 100), '−1.4%'],
  [change(100, 100), '+0.0%'],
  [change(12, 0), '—'],
  [percent(-1234.56), '−1 234.6%'],
])('writes %s', (text, expected) => {
  expect(plain(text)).toBe(expected)
})

// 22:30 UTC is 00:30 the next day in South Africa, so the date moves on; a text of ten characters
// is taken as a day and isn't shifted.
it('names days and times as the trading day has them, wherever the browser stands', () => {
  expect(day('2027-01-16')).toBe('16 Jan 2027')
  expect(day('2027-01-15T22:30:00+00:00')).toBe('16 Jan 2027')
  expect(dateTime('2027-01-15T22:30:00+00:00')).toBe('16 Jan 2027, 00:30')
  expect([day(null), day(''), dateTime('soon')]).toEqual(['—', '—', '—'])
})
