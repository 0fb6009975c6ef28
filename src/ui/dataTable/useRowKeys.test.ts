import { expect, it } from 'vitest'
import { rowKeys } from '@/ui/dataTable/useRowKeys'

const drawn = (ids: string) => [...ids].map((id, key) => ({ id, key }))
const keys = (before: string, now: string, reuse = true) =>
  rowKeys(drawn(before), [...now], reuse)
    .map(({ key }) => key)
    .join(' ')

it('fills the elements of rows that left, but never moves one or takes it from a row that stays', () => {
  expect(keys('abcd', 'wxyz')).toBe('0 1 2 3')
  // The row with the focus stays while all others are replaced.
  expect(keys('abcd', 'axyz')).toBe('0 1 2 3')
  expect(keys('abcd', 'wxyzd')).toBe('0 1 2 4 3')
  expect(keys('abcd', 'cdyz')).toBe('2 3 4 5')
  expect(keys('abcd', 'yzab')).toBe('4 5 0 1')
  // Another order of the rows must not hand one element to two of them.
  expect(keys('abcd', 'cxay')).toBe('2 3 0 1')
  expect(keys('abcd', 'wxyz', false)).toBe('4 5 6 7')
})
