import { expect, it } from 'vitest'
import { money } from '@/shared/officeText'
import { columnGrid, type DataColumn, type Lengths, lengthsOf } from './columns'

type Day = { id: string; place: string; sales: number }

const COLUMNS: DataColumn<Day>[] = [
  { key: 'place', header: 'Store' },
  {
    key: 'sales',
    header: 'Sales',
    numeric: true,
    width: 100,
    cell: ({ sales }) => money(sales),
    footer: (rows) => money(rows.reduce((sum, { sales }) => sum + sales, 0)),
  },
]

it('gives amounts and their total the room that they need, and moves no other column for what comes later', () => {
  const days = (place: string, ...sales: number[]) =>
    sales.map((amount, at) => ({ id: String(at), place, sales: amount }))
  const tracksFor = (lengths: Lengths) => {
    const grid = columnGrid(COLUMNS, { selectable: false, menu: false, buttons: 0 }, 1, lengths)
    return JSON.stringify(grid)
      .match(/"--columns":"([^"]*)"/)![1]!
      .match(/\d+(px|fr)/g)
  }
  const small = lengthsOf(COLUMNS, days('Cape Town', 950, 80))
  expect(tracksFor(small)).toEqual(['150px', '14fr', '100px'])
  // No row has as much as R1 030 000.00.
  const large = lengthsOf(COLUMNS, days('Tillora Market Pretoria', 950_000, 80_000), small)
  expect(tracksFor(large)).toEqual(['150px', '14fr', '125px'])
})
