import { beforeEach, expect, it, vi } from 'vitest'
import type { Department } from '@/terminal/catalogue/catalogueView'
import { favouriteDepartments, favouriteItems, rememberTileOrder } from './favourites'
import { catalogueRow } from './testRows'

const WEEK = 7 * 24 * 60 * 60 * 1000

beforeEach(() => {
  localStorage.clear()
  vi.useFakeTimers({ now: 0 })
  return () => vi.useRealTimers()
})

it('keeps the tiles of a week in their places, and puts new ones behind', () => {
  expect(rememberTileOrder('key', ['a', 'b', 'c'])).toEqual(['a', 'b', 'c'])
  vi.setSystemTime(WEEK - 1)
  expect(rememberTileOrder('key', ['d', 'c', 'a'])).toEqual(['a', 'c', 'd'])
  vi.setSystemTime(WEEK)
  expect(rememberTileOrder('key', ['d', 'c', 'a'])).toEqual(['d', 'c', 'a'])
})

it('fills the best sellers that are still sold up with the first products', () => {
  const rows = Array.from({ length: 20 }, (_, at) => catalogueRow(`p${at}`))
  const sold = new Map([
    ['p18', 2],
    ['gone', 9],
    ['p19', 5],
  ])
  const items = favouriteItems(rows, sold).map(({ product }) => product.id)
  expect(items).toHaveLength(15)
  expect(items.slice(0, 4)).toEqual(['p19', 'p18', 'p0', 'p1'])
})

it('counts what a department below has sold', () => {
  const department = (id: string, parent_id: string | null = null) => ({ id, parent_id }) as Department
  const top = [department('food'), department('drinks')]
  const rows = [catalogueRow('Latte', 10, { product: { department_group_id: 'coffee' } })]
  const order = favouriteDepartments(
    top,
    [...top, department('coffee', 'drinks')],
    rows,
    new Map([['Latte', 1]]),
  )
  expect(order.map(({ id }) => id)).toEqual(['drinks', 'food'])
})
