/*
 * Checks both papers made from count lines: the exported CSV as exact text, and the printed sheet
 * by parsing its HTML and reading the rows.
 */
import { expect, it, vi } from 'vitest'
import type { CountLine } from './countLines'
import { countSheet, varianceCsv } from './countPapers'

// countPapers reaches the backend client through countLines; the papers themselves never call it,
// so null will do.
vi.mock('@/core/backendClient', () => ({ backendClient: null }))

/**
 * An uncounted line by default. The 777 is striking on purpose: the sheet's test searches for it.
 */
const line = (changes: Partial<CountLine>): CountLine => ({
  id: '1',
  line_no: 1,
  branch_id: null,
  product_id: 'p1',
  name: 'Cola',
  sku: 'C1',
  barcode: null,
  category: 'Drinks',
  unit: 'each',
  system_qty: 777,
  cost_price: 7.5,
  counted_qty: null,
  counted_at: null,
  counted_by: null,
  notes: null,
  ...changes,
})

// The first line gives 3 - 5 = -2, and -2 × 7.50 = -15.00. A quote inside a name is doubled.
it('exports each line with nine columns, and no difference where nobody has counted', () => {
  const counted = { name: 'Bun, 6"', category: 'Bread, rolls', system_qty: 5, counted_qty: 3, notes: 'torn' }
  expect(varianceCsv([line(counted), line({})]).split('\n')).toEqual([
    'SKU,Product,Category,System Qty,Counted Qty,Variance,Cost Price,Variance Value,Notes',
    'C1,"Bun, 6""","Bread, rolls",5,3,-2,7.50,-15.00,"torn"',
    'C1,"Cola",Drinks,777,,,7.50,,""',
  ])
})

// Numbers start again in each category, and markup in a name must come out as plain text.
it('prints a sheet that tells no quantity, and prices only on request', () => {
  const lines = [
    line({ name: '<b>Cola</b>' }),
    line({ name: 'Rope', category: null }),
    line({ name: 'Fanta' }),
  ]
  const sheet = countSheet(lines, { number: 'STK-1', instructions: 'Weigh < 1 kg' })
  const page = new DOMParser().parseFromString(sheet, 'text/html')
  expect([...page.querySelectorAll('tbody tr')].map((row) => row.textContent)).toEqual([
    'Drinks',
    '1C1<b>Cola</b>each',
    '2C1Fantaeach',
    'Uncategorised',
    '1C1Ropeeach',
  ])
  expect(page.body.textContent).toContain('Weigh < 1 kg')
  expect(sheet).not.toMatch(/777|Price/)
  expect(countSheet(lines, { number: 'STK-1', prices: new Map([['p1', 12]]) })).toContain('R12.00')
})
