/*
 * Checks how forgiving the typed confirmation of a deletion is, and where it stops.
 */
import { expect, it } from 'vitest'
import { isConfirmedBy } from './deletion'

it('takes a company’s name however it was typed, and no other', () => {
  const name = 'Karoo  Deli & Café'
  // Between them they cover case, extra spaces, a separately typed accent, invisible characters
  // and a full-width letter.
  const typed = [
    'karoo deli & café',
    '  KAROO   Deli & Cafe\u0301 ',
    'Karoo\u200b Deli & Café\ufeff',
    'Ｋaroo Deli & Café',
  ]
  // Comparing the refused ones with an empty list makes a failure show which spelling was refused.
  expect(typed.filter((text) => !isConfirmedBy(text, name))).toEqual([])
  expect(isConfirmedBy('Karoo Deli & Café.', name)).toBe(false)
  // Nothing typed must never confirm anything.
  expect(isConfirmedBy('', '\u200b ')).toBe(false)
})
