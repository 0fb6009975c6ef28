import { expect, it } from 'vitest'
import { cellsOf, dottedPages, nameLines, pageStarts, swipeDirection } from './gridLayout'

it('follows the screen unless the terminal has its own numbers', () => {
  const settings = { gridCols: 0, gridRows: 0, inputMode: 'touch' } as const
  expect(cellsOf(settings, 'wide')).toEqual({ columns: 5, rows: 3 })
  expect(cellsOf({ ...settings, inputMode: 'mouse' }, 'square')).toEqual({ columns: 4, rows: 4 })
  expect(cellsOf({ ...settings, gridCols: 1, gridRows: 6 }, 'wide')).toEqual({ columns: 5, rows: 6 })
})

it.each([
  [0, 0, 1],
  [14, 0, 1],
  [15, 0, 2],
  [23, 3, 2],
  // Combos never push the products out.
  [20, 15, 3],
  [0, 15, 2],
])('shows %i products and %i combos on %i pages of 14, each once', (products, combos, pages) => {
  const starts = pageStarts(products, combos, 14)
  expect(starts).toHaveLength(pages + 1)
  expect(starts.at(-1)).toEqual({ product: products, combo: combos })
  starts.slice(1).forEach((end, at) => {
    const shown = end.product - starts[at]!.product + end.combo - starts[at]!.combo
    expect(shown).toBeLessThanOrEqual(14)
  })
})

it('gives a name the lines that its tile has room for', () => {
  const heights = [300, 600, 900]
  expect(heights.map((height) => nameLines(height, 4, 16))).toEqual([1, 4, 8])
})

it('keeps the current page among the dots', () => {
  const ends = (pages: number, current: number) => {
    const dots = dottedPages(pages, current)
    return [dots[0], dots.at(-1)]
  }
  expect([ends(40, 30), ends(40, 2), ends(40, 39), ends(3, 1)]).toEqual([
    [24, 35],
    [0, 11],
    [28, 39],
    [0, 2],
  ])
})

it.each([
  [-60, 30, 400, 1],
  [60, 30, 400, -1],
  [-60, 55, 400, 0],
  [-60, 30, 700, 0],
  [-40, 0, 100, 0],
])('takes a move of %i by %i in %i ms for %i', (dx, dy, ms, direction) => {
  expect(swipeDirection(dx, dy, ms)).toBe(direction)
})
