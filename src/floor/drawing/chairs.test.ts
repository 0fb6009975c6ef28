/*
 * Checks layoutChairs against positions written as "x,y,rotation", in the order in which chairs
 * fill up.
 */
import { expect, it } from 'vitest'
import { layoutChairs } from './chairs'

it.each([
  ['square', 80, 4, '33,-17,0 33,83,180 -17,33,270 83,33,90'],
  ['square', 80, 3, '33,-17,0 33,83,180 -17,33,270'],
  ['round', 80, 4, '33,-17,0 83,33,90 33,83,180 -17,33,270'],
  ['round', 80, 3, '33,-17,0 76.3,58,120 -10.3,58,240'],
  ['rectangle', 120, 6, '33,-17,0 73,-17,0 33,83,180 73,83,180 -17,33,270 123,33,90'],
  ['square', 80, 0, ''],
])('a %s table of %s by 80 for %s has its chairs around it', (shape, width, capacity, chairs) => {
  // Sines and cosines leave long fractions: the second of three round chairs lies at 40 + cos 30°
  // × 50 - 7, which becomes 76.3.
  const rounded = (value: number) => Number(value.toFixed(1))
  const placed = layoutChairs(capacity, shape, width, 80)
  expect(placed.map(({ x, y, rotation }) => [x, y, rotation].map(rounded).join()).join(' ')).toBe(chairs)
})
