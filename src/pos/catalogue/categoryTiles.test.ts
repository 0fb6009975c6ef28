import { expect, it } from 'vitest'
import { assignCategoryTileStyles, toTitleCase } from './categoryTiles'

it('gives tiles side by side different colours while there are any left', () => {
  const own = { id: 'dept-0', button_color: '#000' }
  const others = Array.from({ length: 17 }, (_, at) => ({ id: `dept-${at + 1}` }))
  const colours = [...assignCategoryTileStyles([own, ...others]).values()].map(({ colour }) => colour)
  expect(new Set(colours.slice(1, 17)).size).toBe(16)
  expect(colours[0]).toBe('#000')
  expect(assignCategoryTileStyles([others[16]!]).get('dept-17')!.colour).toBe(colours[17])
})

it('writes names as people do', () => {
  expect(['HOT DRINKS', 'crème brûlée', 'PIES & MORE'].map(toTitleCase)).toEqual([
    'Hot Drinks',
    'Crème Brûlée',
    'Pies & More',
  ])
})
