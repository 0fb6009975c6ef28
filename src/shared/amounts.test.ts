import { describe, expect, it } from 'vitest'
import { type DecimalSign, readMoney, readNumber } from './amounts'

describe('an amount', () => {
  it.each<[string, DecimalSign, number | null]>([
    ['1,234.50', '.', 1234.5],
    ['1 234.50', '.', 1234.5],
    ['-3', '.', -3],
    ['.5', '.', 0.5],
    ['1e3', '.', 1000],
    // Each of these could be a price a hundred or a thousand times too high.
    ['89,50', '.', null],
    ['0,500', '.', null],
    ['1,23,456', '.', null],
    ['12,50', ',', 12.5],
    ['1\u00a0234,50', ',', 1234.5],
    ['1.234,50', ',', 1234.5],
    ['89.00', ',', 89],
    ['1.250', ',', null],
    ['1,2,3', ',', null],
    ['R 25', '.', 25],
    ['R 1 234,50', ',', 1234.5],
    ['-R5', '.', -5],
    ['15%', '.', null],
    ['.', '.', null],
    ['0x10', '.', null],
  ])('%s, where "%s" begins the cents, is %s', (text, decimalSign, value) => {
    expect(readNumber(text, decimalSign)).toBe(value)
  })

  it.each([
    ['5,000.00', 5000],
    ['5 000,00', 5000],
    ['R5 000.00', 5000],
    ['-R1,250.40', -1250.4],
    ['R -12.5', -12.5],
    ['1.250,40', 1250.4],
    ['1,250', 1250],
    ['350.00-', -350],
    ['(R350.00)', -350],
    ['+.75', 0.75],
    // 1.25 or 1250?
    ['1.250', null],
    ['1,23,456', null],
    ['--5', null],
    ['(-5)', null],
    ['free', null],
  ])('of money, %s, is %s', (text, amount) => {
    expect(readMoney(text)).toBe(amount)
  })
})
