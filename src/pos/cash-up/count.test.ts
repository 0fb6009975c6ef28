/*
 * Checks how a typed count is set against the expected amounts, down to the rand text of the
 * variance, and how counted coins are handed on as denominations.
 */
import { expect, it } from 'vitest'
import { compareCount, denominationsOf, signedAmount } from './count'

/**
 * Cash, card and account come to 1970. The 75.5 under other is compared with itself, so an empty
 * count is short by 1970, not by 2045.50.
 */
const expected = { cash: 1000, card: 850, eft: 0, voucher: 0, account: 120, wallet: 0, other: 75.5 }

it.each([
  ['all there', { 200: 4, 100: 1, 50: 2 }, { card: '850', account: '120' }, 'Balanced', 'Balanced'],
  ['a slip missing', { 200: 5 }, { card: '845', account: '120.00' }, 'Balanced', 'R-5.00'],
  [
    'coins that a computer adds up badly',
    { 200: 5, 0.1: 3, 0.2: 1 },
    { card: '850', account: '120' },
    '+R0.50',
    '+R0.50',
  ],
  ['nothing counted', {}, {}, 'R-1\u00a0000.00', 'R-1\u00a0970.00'],
])('compares the count with what should be there: %s', (_, coins, tenders, cash, grand) => {
  const result = compareCount({ expected }, { coins, tenders, notes: '' })
  expect([result.tenders.cash.variance, result.grand.variance].map((amount) => signedAmount(amount))).toEqual(
    [cash, grand],
  )
  // What was paid online lies in nobody's drawer.
  expect(result.tenders.other).toEqual({ expected: 75.5, counted: 75.5, variance: 0 })
})

it('takes the count of a machine that gave back more than it took as below zero', () => {
  // The typed 90 takes the sign of the expected -90, so both sides agree.
  const { card } = compareCount(
    { expected: { ...expected, card: -90 } },
    { coins: {}, tenders: { card: '90' }, notes: '' },
  ).tenders
  expect(card).toEqual({ expected: -90, counted: -90, variance: 0 })
})

it('hands on what was counted, from the largest down', () => {
  // A quantity of 0 is dropped, and FLOAT_DENOMINATIONS sets the order, whatever the order of the
  // keys.
  expect(denominationsOf({ 0.5: 3, 200: 1, 20: 0 })).toEqual([
    { denomination: 200, quantity: 1 },
    { denomination: 0.5, quantity: 3 },
  ])
})
