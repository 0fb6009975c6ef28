/*
 * Pins down the rounding of lines and documents, and the messages with which the form's schema
 * refuses a list of lines. Expected amounts are written out as numbers, so a change in the order
 * of rounding shows up here.
 */
import { expect, it } from 'vitest'
import { documentLinesSchema, newDocumentLine } from './documentLines'
import { computeDocumentTotals, computeLineTotals } from './lineTotals'

const line = (quantity: number, unit_price_excl: number, discount_percent = 0, vat_rate = 15) => ({
  quantity,
  unit_price_excl,
  discount_percent,
  vat_rate,
})

it.each([
  [line(1, 100, 12.5), 87.5, 13.13, 100.63],
  [line(3, 19.99, 10), 53.97, 8.1, 62.07],
  [line(3, 33.333), 100, 15, 115],
  // R45.50 on the shelf, by one and by the tray.
  [line(1, 45.5 / 1.15), 39.57, 5.93, 45.5],
  [line(24, 45.5 / 1.15), 949.57, 142.43, 1092],
  [line(2, 10, 0, 0), 20, 0, 20],
  [line(Number.NaN, 10), 0, 0, 0],
])('works a line out to the cent', (given, excl, vat, incl) => {
  // The first case: 100 less 12.5% is 87.50, with 15% VAT 100.625, rounded to 100.63. The VAT is
  // the difference, 13.13.
  expect(computeLineTotals(given)).toEqual({ excl, vat, incl })
})

it('adds up the lines as they stand on the paper', () => {
  // Each line rounds to 0.33 and 0.38, leaving 0.05 VAT. Added up before rounding, excl would be
  // 1.00 instead of 0.99.
  expect(computeDocumentTotals([line(1, 0.334), line(1, 0.334), line(1, 0.334)])).toEqual({
    excl: 0.99,
    vat: 0.15,
    incl: 1.14,
  })
  expect(computeDocumentTotals([])).toEqual({ excl: 0, vat: 0, incl: 0 })
})

it.each([
  ['Add at least one line', { description: ' ' }],
  ['A discount can be 100% at most', { description: 'Chairs', discount_percent: 150 }],
  [undefined, { description: 'Chairs', discount_percent: 100 }],
])('refuses lines that make no document: %s', (message, given) => {
  // A list that passes has no error, so the chain ends in undefined, which the last case expects.
  expect(documentLinesSchema.safeParse([newDocumentLine(given)]).error?.issues[0]?.message).toBe(message)
})
