import { describe, expect, it } from 'vitest'
import { type SortDirection, searchRows, sortRows } from '@/ui/dataTable/sortRows'

describe('sorting rows', () => {
  it.each<[string, unknown[], SortDirection, unknown[]]>([
    ['numbers kept as text by their value, null as 0', ['10', '9', null], 'asc', [null, '9', '10']],
    ['texts without regard to case', ['Rusks', 'amasi', 'Biltong'], 'asc', ['amasi', 'Biltong', 'Rusks']],
    ['a missing value as an empty text', ['9', undefined, '10'], 'asc', [undefined, '9', '10']],
    // Letter by letter, "10" < "1a" < "2" while 2 < 10: the result would depend on the first order.
    ['codes with and without letters', ['10', '2', '1a'], 'asc', ['1a', '2', '10']],
    ['the largest first', [1.5, -2, 30], 'desc', [30, 1.5, -2]],
  ])('puts %s', (_, values, direction, expected) => {
    expect(sortRows(values, (value) => value, direction)).toEqual(expected)
    expect(sortRows(values.toReversed(), (value) => value, direction)).toEqual(expected)
  })

  it('keeps the order of equal rows in both directions', () => {
    const rows = [
      { id: 1, price: 5 },
      { id: 2, price: '5' },
    ]
    for (const direction of ['asc', 'desc'] as const) {
      expect(sortRows(rows, (row) => row.price, direction).map((row) => row.id)).toEqual([1, 2])
    }
  })
})

it('finds a text whatever its case and accents', () => {
  const names = ['Droëwors', 'Beef wors', 'Milk tart']
  const found = (search: string) => searchRows(names, [(name) => name], search)
  expect([found('DROEWORS'), found(' wors'), found('')]).toEqual([['Droëwors'], ['Beef wors'], names])
})
