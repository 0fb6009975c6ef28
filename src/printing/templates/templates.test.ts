/*
 * Checks both renderers against what a reader would see. Paper output goes through slipText and is
 * compared as plain lines of 32 columns, so spacing and wrapping are part of the expectation. The
 * page is put into a document to see which elements come of it.
 */
import { expect, it } from 'vitest'
import { slipText } from '../paper/printedSlip'
import { renderToEscPos } from './renderToEscPos'
import { renderToHtml } from './renderToHtml'
import { DEFAULT_TEMPLATES, type TemplateBlock } from './slipTemplates'

/**
 * The first item has a name and a note that must wrap, and accents that must fold. The second
 * carries a printer command and an emoji in its name, of which only the "@" may reach paper, and
 * has no quantity, which prints as 1.
 */
const items = [
  {
    productName: 'Crème brûlée with a second spoon and two candles',
    quantity: 2,
    kitchenStationId: null,
    modifiers: [{ name: 'Mint' }, { name: 'Extra cream', quantity: 2 }],
    removedIngredients: ['nuts'],
    specialNote: 'ALLERGY – all nuts and whatever has touched them',
  },
  { productName: 'Chips\x1b@ 🍟', kitchenStationId: null, notes: 'Salt & vinegar' },
]

it('puts everything on the kitchen’s slip that the cook must know', () => {
  // Table and order type are left out on purpose: their labels still print, with nothing behind
  // them.
  const data = {
    orderNumberDisplay: '0042',
    stationName: 'Hot kitchen',
    waiterName: 'Zoë',
    time: '13:05',
    items,
  }
  const paper = slipText(renderToEscPos(DEFAULT_TEMPLATES.kitchen, { data }), 32)
  // The newlines around the text let the expected slip start on a line of its own.
  expect(`\n${paper.trimEnd()}\n`).toBe(`
           NEW ORDER
             # 0042

================================
          HOT KITCHEN
================================
TABLE:
TYPE:
STAFF:  ZOE
TIME:   13:05
--------------------------------
 2 x CREME BRULEE WITH A SECOND
     SPOON AND TWO CANDLES
     + MINT
     + 2X EXTRA CREAM
     - NO NUTS
     ** ALLERGY - ALL NUTS AND
        WHATEVER HAS TOUCHED
        THEM

 1 x CHIPS@
     >> SALT & VINEGAR
================================
`)
})

/**
 * The second count has a quantity of 0 and must not appear.
 */
const counts = [
  { denomination: 200, quantity: 3, subtotal: 600 },
  { denomination: 0.1, quantity: 0, subtotal: 0 },
]

// In the first case "R12.50" takes 6 of 32 columns and a space takes 1, so 25 letters of the label
// remain.
it.each<[string, TemplateBlock, string]>([
  [
    'a label that is too long for its value',
    { id: '1', type: 'row', left: 'A label of thirty characters..', right: 'till.total' },
    'A label of thirty charact R12.50',
  ],
  [
    'a text where no value has its name',
    { id: '1', type: 'row', left: 'Thanks', right: 'Zoë' },
    `Thanks${' '.repeat(23)}Zoe`,
  ],
  ['no line for a value that is missing', { id: '1', type: 'field', field: 'till.name.short' }, ''],
  [
    'no empty denominations',
    { id: '1', type: 'denoms' },
    `Denom${' '.repeat(16)}Qty   Total\nR200.00${' '.repeat(14)}3   R600.00`,
  ],
])('prints %s', (_case, block, line) => {
  const data = { till: { total: 'R12.50' }, counts }
  // The width of 0 also checks that the renderer falls back to 32.
  expect(slipText(renderToEscPos([block], { width: 0, data }), 32).trimEnd()).toBe(line)
})

it('makes a page of the slip as it was typed, and runs nothing in it', () => {
  const blocks: TemplateBlock[] = [
    { id: '1', type: 'text', text: '<img src=x onerror=alert(1)>', size: 'large' },
    { id: '2', type: 'items', upper: true },
  ]
  document.body.innerHTML = renderToHtml(blocks, { data: { items } })
  // Had the text been inserted as markup, the parser would have made an img element of it.
  expect(document.querySelector('img')).toBeNull()
  expect(document.body.textContent).toContain(' 2 x CRÈME BRÛLÉE')
})
