import { expect, it } from 'vitest'
import { arrangeOrders } from './arrangeOrders'

it('leaves orders where cooks read them, and room beside a long one to those that come', () => {
  const heights: Record<string, number> = { long: 8000 }
  const next = (before: string[][], orders: string) =>
    arrangeOrders(before, orders.split(' '), (order) => heights[order] ?? 300)

  const full = next([[], [], []], 'long a b c d e')
  expect(full).toEqual([['long'], ['a', 'c', 'e'], ['b', 'd']])
  // What is completed makes nobody search for the rest.
  expect(next(full, 'long a c d e f')).toEqual([['long'], ['a', 'c', 'e'], ['d', 'f']])
  // Nor does the last order of a column wait out of sight beside an empty one.
  expect(next(full, 'long a c e')).toEqual([['long'], ['a', 'c'], ['e']])
})
