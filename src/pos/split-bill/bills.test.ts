import { expect, it } from 'vitest'
import type { CartLine } from '../cart/cartLine'
import { billsByItem, equalBills, isShared, typedBills } from './bills'

it.each([
  [100, 3, [33.34, 33.33, 33.33]],
  [10.5, 2, [5.25, 5.25]],
  [0.07, 3, [0.03, 0.02, 0.02]],
  [1020.6, 20, Array(20).fill(51.03)],
])('shares %d between %d people', (total, people, bills) => {
  expect(equalBills(total, people)).toEqual(bills)
})

it('spreads what the sale costs less over the bills, and leaves out those without goods', () => {
  const lines = [60, 50, 0].map((price, at) => ({ key: `${at}`, price, quantity: 1 }) as CartLine)
  const billOf = ({ key }: CartLine) => [4, 1, 2][Number(key)]!
  expect(billsByItem(lines, billOf, 100)).toEqual([
    { number: 1, amount: 45.45 },
    { number: 2, amount: 0 },
    { number: 4, amount: 54.55 },
  ])
})

it('takes typed amounts a cent off, and asks for the whole total all the same', () => {
  expect([60, 59.99, 59.98].map((amount) => isShared(100, [amount, 40]))).toEqual([true, true, false])
  expect(isShared(0, [0, 0])).toBe(false)
  expect(typedBills(100, [59.99, 0, 40])).toEqual([60, 40])
})
