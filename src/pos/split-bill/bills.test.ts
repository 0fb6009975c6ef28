/*
 * Checks the arithmetic of splitting a bill: equal shares, bills by item and typed amounts. What
 * the cases have in common is that the bills handed over add up to the total, to the cent.
 */
import { expect, it } from 'vitest'
import type { CartLine } from '@/sale/cart/cartLine'
import { billsByItem, equalBills, isShared, typedBills } from './bills'

// For 0.07 between three, 7 cents give a share of 2, and the first pays 7 - 4 = 3.
it.each([
  [100, 3, [33.34, 33.33, 33.33]],
  [10.5, 2, [5.25, 5.25]],
  [0.07, 3, [0.03, 0.02, 0.02]],
  [1020.6, 20, Array(20).fill(51.03)],
])('shares %d between %d people', (total, people, bills) => {
  expect(equalBills(total, people)).toEqual(bills)
})

const lineOf = (key: string, price: number, quantity = 1) => ({ key, price, quantity }) as CartLine

// The goods come to 110 and the sale to 100, so 60 bears 5.45 of the 10 and 50 bears 4.55.
it('spreads what the sale costs less over the bills, and leaves out those without goods', () => {
  const lines = [lineOf('a', 60), lineOf('b', 50), lineOf('c', 0)]
  expect(billsByItem(lines, { a: [4], b: [1], c: [2] }, 100)).toEqual([
    { number: 1, amount: 45.45 },
    { number: 2, amount: 0 },
    { number: 4, amount: 54.55 },
  ])
})

it('lets each guest pay for his own of what was ordered together', () => {
  const beers = lineOf('beer', 45, 3)
  const wine = lineOf('wine', 190)
  expect(billsByItem([beers, wine], { beer: [8, 2, 8], wine: [2] }, 325)).toEqual([
    { number: 2, amount: 235 },
    { number: 8, amount: 90 },
  ])
  // One more came since: whose it is, nobody has said yet.
  expect(billsByItem([{ ...beers, quantity: 4 }], { beer: [8, 2, 8] }, 180)).toEqual([
    { number: 8, amount: 180 },
  ])
})

it('takes typed amounts a cent off, and asks for the whole total all the same', () => {
  expect([60, 59.99, 59.98].map((amount) => isShared(100, [amount, 40]))).toEqual([true, true, false])
  // Nothing is open here, but no bill has an amount above zero.
  expect(isShared(0, [0, 0])).toBe(false)
  expect(typedBills(100, [59.99, 0, 40])).toEqual([60, 40])
})
