/*
 * Feeds typed counts to `parseCountQuantity` and compares what a person would get: the number in
 * the product's own unit, or the error's exact text.
 */
import { expect, it } from 'vitest'
import { parseCountQuantity } from './countQuantity'

/**
 * Expected for piece products and for units that the parser doesn't know. "constructor" is one of
 * those: a bare lookup in the unit table would find the member that every object inherits.
 */
const PIECES = 'This product is counted in units — remove kg/g/l/ml.'

// 19x2.5kg+698g is 19 × 2.5 + 698 × 0.001 = 48.198. A sign with nothing behind it is dropped, so
// "5-" is 5.
it.each([
  ['12', 'each', 12],
  ['3+4-1', undefined, 6],
  ['1 250', 'each', 1250],
  ['-5', 'each', -5],
  ['5-', 'each', 5],
  ['0.1+0,2', 'kg', 0.3],
  ['19x2.5kg+698g', 'kg', 48.198],
  ['1,5kg', 'kg', 1.5],
  ['500g+1.2', ' KG ', 1.7],
  ['2 X 5KG', 'kg', 10],
  ['1.5kg', 'g', 1500],
  ['750ml', 'litre', 0.75],
  ['+', 'each', 'no numbers'],
  ['1/2', 'each', 'Only digits, + and − are allowed'],
  // Half a kilogram was once counted as five.
  ['.5', 'kg', 'bad number: .5'],
  ['1.2.3', 'each', 'bad number: 1.2.3'],
  ['2l', 'kg', `"l" is not compatible with this product's unit (kg)`],
  ['2lb', 'kg', 'unknown unit "lb"'],
  ['5x', 'kg', 'unknown unit "x"'],
  ['abc', 'kg', `can't read "abc"`],
  ['5kg', 'each', PIECES],
  ['2x5', 'constructor', PIECES],
])('reads %s of a product in %s', (text, unit, expected) => {
  const result = parseCountQuantity(text, unit)
  expect(result.ok ? result.value : result.error).toBe(expected)
})
