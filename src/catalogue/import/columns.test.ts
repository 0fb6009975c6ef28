import { expect, it } from 'vitest'
import { type CellType, cellValue } from './cellValue'
import {
  autoMapImportHeaders,
  decimalSignsOf,
  type ImportField,
  parserOf,
  validateImportRows,
} from './columns'
import { readCsvFile } from './csvFile'

it.each<[CellType, string, unknown]>([
  ['boolean', 'Yes', true],
  ['boolean', 'maybe', undefined],
  ['date', '1990-01-31', '1990-01-31T00:00:00.000Z'],
  ['date', '1990/1/31', '1990-01-31T00:00:00.000Z'],
  ['date', '2024-02-30', undefined],
  ['date', '14/09/2024', undefined],
  ['datetime', '2024-03-05 18:30:00+02:00', '2024-03-05T16:30:00.000Z'],
  ['email', 'Sam@Example.co.za', 'sam@example.co.za'],
  ['email', 'sam@example', undefined],
  ['phone', '082 555 0123', '+27825550123'],
  // As a spreadsheet leaves them.
  ['phone', '825550123', '+27825550123'],
  ['phone', '27825550123', '+27825550123'],
  ['phone', '(012) 34', undefined],
  ['barcode', '600 123', '600123'],
  ['barcode', '6.00123E+12', undefined],
  ['string', '12E3', '12E3'],
  ['number', '6001234567890', undefined],
])('reads as %s %s: %s', (type, text, value) => {
  const read = cellValue(text, type, '.')
  expect(read.value).toBe(value)
  expect(read.fault === undefined).toBe(value !== undefined)
})

const FIELDS: ImportField[] = [
  { key: 'sku', type: 'string', required: true, unique: true },
  { key: 'base_price', type: 'number', positive: true },
]

it('knows columns by their names, however they are written', () => {
  expect(autoMapImportHeaders(['Price', 'Base-Price', 'SKU', 'sku'], FIELDS)).toEqual({
    sku: 'SKU',
    base_price: 'Base-Price',
  })
})

it('names each row as the spreadsheet does, and refuses the later of two that say the same', async () => {
  const file = await readCsvFile(new File(['sku;base_price\r\nA;x\r\n\r\nA;1,50\r\nA;2\r\n\r\n'], 'a.csv'))
  const rows = await validateImportRows(file, autoMapImportHeaders(file.headers, FIELDS), FIELDS)
  expect(rows.map(({ rowNumber, errors }) => [rowNumber, ...errors])).toEqual([
    [2, 'base_price: not a number ("x")'],
    [3, 'Missing required: sku'],
    [4],
    [5, 'sku: the same as in row 4 ("A")'],
  ])
})

it.each([
  // Its own cells show it.
  [`sku,base_price,qty\nA,"R 129,90","0,5"\nB,"1,250","1,250"`, [129.9, 1.25], [0.5, 1.25], undefined],
  // Those of another column do.
  [`sku,base_price,qty\nA,"80,00","1,250"\nB,"R 1 234,50",3`, [80, 1234.5], [1.25, 3], undefined],
  [`sku,base_price,qty\nA,80.00,"1,250"`, [80], [1250], undefined],
  // Nobody can know.
  [`sku,base_price,qty\nA,80,"1,250"`, [80], [1250], '1,250'],
  [`sep=;\nPrice list\n\nsku;base_price;qty\n="0012";"1 234,50";1,250`, [1234.5], [1.25], undefined],
])('reads amounts as the file shows them: %j', async (text, prices, quantities, unclear) => {
  const fields: ImportField[] = [...FIELDS, { key: 'qty', type: 'number' }]
  const file = await readCsvFile(new File([text], 'a.csv'), parserOf(fields))
  const mapping = autoMapImportHeaders(file.headers, fields)
  const rows = await validateImportRows(file, mapping, fields)
  expect(rows.map(({ mapped }) => mapped.base_price)).toEqual(prices)
  expect(rows.map(({ mapped }) => mapped.qty)).toEqual(quantities)
  expect(decimalSignsOf(file, mapping, fields).unclear).toBe(unclear)
  if (text.startsWith('sep')) expect(rows[0]).toMatchObject({ rowNumber: 4, mapped: { sku: '0012' } })
})

it('reads what Excel writes, in the alphabet of Windows too, and no workbook', async () => {
  const windows = new Uint8Array([...'name\nCaf'].map((letter) => letter.charCodeAt(0)).concat(0xe9))
  for (const content of [windows, '\uFEFFname\nCafé']) {
    expect((await readCsvFile(new File([content], 'a.csv'))).rows).toEqual([{ name: 'Café' }])
  }
  await expect(readCsvFile(new File(['PK\u0003\u0004\0\0'], 'a.csv'))).rejects.toThrow('no CSV file')
})
