/*
 * Checks the canvas geometry as plain functions, with numbers in and numbers out.
 */
import { expect, it } from 'vitest'
import type { Grip } from '../drawing/ResizeHandle'
import { draggedTo, newFixture, resized } from './layout'

// 735 snaps to 740 and is then held at 800 - 80 = 720. 29 rounds down to 20, while 30 lies
// half-way and rounds up to 40.
it.each([
  // Whatever its size: a wide table may reach over the edge, and never gets lost behind it.
  [735, 560, 720, 520],
  [-40, -1, 0, 0],
  [29, 30, 20, 40],
])('puts what is dragged to %i, %i on the grid and on the canvas', (x, y, pos_x, pos_y) => {
  expect(draggedTo(x, y)).toEqual({ pos_x, pos_y })
})

// 80 + 45 = 125 snaps to 120. The side that isn't pulled is snapped as well, and raised to at
// least 20: hence the window's height goes from 10 to 20.
it.each<[what: string, size: number[], rotation: number, Grip, travel: [number, number], becomes: number[]]>([
  ['corner', [80, 80], 0, 'se', [45, 18], [120, 100]],
  ['corner, pushed together', [80, 80], 0, 'se', [-200, -70], [20, 20]],
  ['side of a window', [60, 10], 0, 'e', [40, 90], [100, 20]],
  ['foot of a wall', [10, 140], 0, 's', [90, 40], [20, 180]],
  // Its right side looks down.
  ['side of a table that was turned', [120, 80], 90, 'e', [0, 40], [160, 80]],
])('resizes by the %s', (_, [width = 0, height = 0], rotation, grip, travel, becomes) => {
  const size = resized({ pos_x: 0, pos_y: 0, width, height, rotation }, grip, travel)
  expect([size.width, size.height]).toEqual(becomes)
})

// Sizes come from the catalogue; only the resulting corners are compared.
it('puts a new fixture in the middle, as large as it is drawn', () => {
  const places = ['wall_h', 'wall_v', 'kitchen', 'plant'].map((type) => {
    const { pos_x, pos_y } = newFixture('new', type)
    return [pos_x, pos_y]
  })
  expect(places).toEqual([
    [340, 300],
    [400, 240],
    [360, 280],
    [380, 280],
  ])
})
