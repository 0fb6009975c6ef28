/*
 * Checks the way from the bytes of a file to the recipe data. Rows written in a test become a real
 * workbook through excelFile, pass readWorkbook and, in most tests, go on to readRecipes. Where a
 * case needs a cell or a size that plain rows can't express, the packed file is opened, its sheet
 * text changed and the whole packed again.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { describe, expect, it } from 'vitest'
import { burgerBar, excelFile, type Rows } from './fixtures'
import { readRecipes } from './recipeWorkbooks'
import { readWorkbook } from './workbook'

/**
 * Each argument is one workbook, an object of sheet names and rows. The order of the arguments is
 * the order of reading, which the delivery prices depend on.
 */
const read = (...workbooks: Record<string, Rows>[]) =>
  readRecipes(workbooks.map((sheets) => readWorkbook(excelFile(sheets))))

/**
 * An empty cell, which keeps the cells after it in their columns.
 */
const _ = null
/**
 * Rows below follow these columns, so ['Steak', _, 180] has a meal price of 180 and no price for
 * the item alone.
 */
const HEADINGS = ['Menu Item', 'Description', 'Meal Price', 'Only Price']
const LINES = ['Variant', 'Ingredient', 'UOM', 'Qty', 'Unit Cost']
/**
 * Headings without rows: every ingredient must then come from the recipes.
 */
const INGREDIENTS: Rows = [['Ingredient', 'UOM', 'Cost']]

it.each(['xlsx', 'biff8', 'ods'] as const)('reads a costing as restaurants keep it (%s)', (format) => {
  const data = readRecipes([readWorkbook(excelFile(burgerBar, format))])
  // The order counts here. The last two are appended by readRecipes after all the workbooks are
  // read: a Bun by the pack at 24 and one by the each at 4 are two ingredients, because the unit
  // is part of the key.
  expect(data.ingredients).toEqual([
    { name: 'Beef', uom: 'Kg', cost: 120 },
    { name: 'Bacon', uom: 'kg', cost: 95.5 },
    { name: 'Bun', uom: 'pack', cost: 24 },
    { name: 'Cola 330ml', uom: 'each', cost: 9 },
    // By another unit, and known from the recipes alone.
    { name: 'Beef', uom: 'g', cost: 0.12 },
    { name: 'Bun', uom: 'each', cost: 4 },
  ])
  // The third item has neither price nor recipe. It is still in menu_items, and the warning below
  // is what marks it.
  const [burger, cola, note] = data.menu_items
  expect(burger).toMatchObject({
    meal_price: 95,
    only_price: 72.5,
    meal_label: 'Burger and cola',
    category: 'Burgers',
  })
  expect(burger!.lines.map(({ variant, ingredient, qty }) => `${variant} ${qty} ${ingredient}`)).toEqual([
    'Meal 150 Beef',
    'Meal 1 Bun',
    'Meal 1 Cola 330ml',
    'Only 150 Beef',
    'Only 1 Bun',
  ])
  expect(cola).toMatchObject({ name: 'Cola 330ml', only_price: 18, lines: [] })
  expect(data.review_warnings).toEqual([
    expect.objectContaining({ item: note!.name, issue: 'Neither a price nor a recipe' }),
  ])
})

// Two empty rows leave the table open, so Ribs still counts; after three of them Wings is no item
// any more. A name standing alone above a heading row then opens the recipe of that item.
it('ends a table after three empty names, and a recipe where the next begins', () => {
  const { menu_items } = read({
    Ingredients: INGREDIENTS,
    Grills: [
      HEADINGS,
      ['Steak', _, 180],
      [],
      [],
      ['Ribs', _, 160],
      [],
      [],
      [],
      ['Wings', _, 90],
      ['Steak'],
      ['Ingredient', 'Qty'],
      ['Rump', 0.3],
      ['Ribs'],
      ['Ingredient', 'UOM', 'Qty'],
      ['Pork', _, 0.5],
    ],
    Specials: [HEADINGS, ['STEAK', _, 150], [], ['steak'], LINES, ['Only', 'Pepper', 'g', 5, 0.2]],
  })
  // STEAK on the second sheet makes no second item: its Pepper line joins Steak, which keeps the
  // category Grills. Rump has no UOM column and gets 'each', while Pork has the column but an
  // empty cell and gets ''.
  expect(menu_items.map(({ name, category, lines }) => [name, category, lines])).toEqual([
    [
      'Steak',
      'Grills',
      [
        { variant: 'Meal', ingredient: 'Rump', uom: 'each', qty: 0.3, unit_cost: 0 },
        { variant: 'Only', ingredient: 'Pepper', uom: 'g', qty: 5, unit_cost: 0.2 },
      ],
    ],
    ['Ribs', 'Grills', [{ variant: 'Meal', ingredient: 'Pork', uom: '', qty: 0.5, unit_cost: 0 }]],
  ])
})

// Three digits after a comma may be thousands or a fraction: '1,250' gives 1250, but 'R0,125'
// gives 0.125. A mark for "no price" gives undefined without a warning, and any other word gives a
// warning.
it.each([
  ['R 12,50', 12.5],
  ['R1 250.00', 1250],
  ['1,250', 1250],
  ['R0,125', 0.125],
  ['n/a', undefined],
  ['–', undefined],
  ['ask', 'Meal price "ask" is not a number'],
])('reads a price typed as %s', (typed, price) => {
  // The second price of 60 keeps the item from being flagged as having neither a price nor a
  // recipe, so 'n/a' can be expected to give no warning at all.
  const { menu_items, review_warnings } = read({
    Ingredients: INGREDIENTS,
    Wraps: [HEADINGS, ['Wrap', _, typed, 60], [], [], []],
  })
  // A string in the second column of the table is the expected warning, not a price.
  if (typeof price === 'string') expect(review_warnings.map(({ issue }) => issue)).toEqual([price])
  else expect([menu_items[0]!.meal_price, review_warnings]).toEqual([price, []])
})

describe('a menu workbook', () => {
  const costing = { Ingredients: INGREDIENTS, Burgers: [HEADINGS, ['Braai Burger', _, 95], [], [], []] }
  // A row with one name opens a section, here BURGERS, and Wrap belongs to it too. The delivery
  // prices stand to the right of the headed columns, at index 9 and 11.
  const online: Rows = [
    ['Menu Item', _, 'Meal', _, 'Only', 'Prompts', 'Adds', 'Price'],
    ['BURGERS'],
    ['braai burger', _, 95, _, 72, 'No onion', 'Extra cheese', 12, _, 'R 115,00', _, 90],
    ['Wrap', _, 60, _, _, 'no  onion', 'Egg', 8],
  ]

  it('brings modifiers by section, and delivery prices for what is on the menu by then', () => {
    const menu = { 'Menu POS and Online': online, 'Mr D': [['Braai Burger', _, _, 1, _, 1]] }
    const { menu_items, modifier_items, has_delivery_pricing } = read(costing, menu)
    expect(menu_items[0]).toMatchObject({ delivery_meal_price: 115, delivery_only_price: 90 })
    // 'no  onion' is missing because it equals 'No onion' once case and double spaces are ignored.
    // Prompts cost 0, while adds have the price from the cell after them.
    expect(modifier_items).toEqual([
      { group: 'BURGERS - Prompts', name: 'No onion', price: 0 },
      { group: 'BURGERS - Adds', name: 'Extra cheese', price: 12 },
      { group: 'BURGERS - Adds', name: 'Egg', price: 8 },
    ])
    expect(has_delivery_pricing).toBe(true)
    // The same workbooks the other way round: the burger isn't known yet when its delivery price
    // is read, so the price is dropped with a warning under the name the menu uses.
    const tooEarly = read(menu, costing)
    expect(tooEarly.menu_items[0]).not.toHaveProperty('delivery_meal_price')
    expect(tooEarly.review_warnings).toMatchObject([{ item: 'braai burger' }])
  })

  it('has its modifiers on the plain sheet where no other has them', () => {
    const plain: Rows = [['Wrap', 60, _, _, 'Hot', 'Egg', 8]]
    const { modifier_items } = read(costing, { 'Menu POS ': plain })
    // No section row stands above Wrap, so the group falls back to General. The space at the end
    // of the sheet name does no harm.
    expect(modifier_items.map(({ group }) => group)).toEqual(['General - Prompts', 'General - Adds'])
    // The three are those of the online sheet; Hot from the plain one isn't among them.
    expect(read(costing, { 'Menu POS': plain, 'Menu POS and Online': online }).modifier_items).toHaveLength(3)
  })
})

describe('a file that was made to do harm, or by mistake', () => {
  /** The same workbook with another text of its sheet. */
  function withSheet(change: (sheet: string) => string): Uint8Array {
    // Packing anew writes sizes that match the changed text, so a file from here is sound unless
    // claiming alters it afterwards.
    const files = unzipSync(excelFile({ Menu: [['Menu Item'], [1]] }))
    const name = Object.keys(files).find((file) => file.endsWith('sheet1.xml'))!
    files[name] = strToU8(change(strFromU8(files[name]!)))
    return zipSync(files)
  }
  // Spaces pack so well that the file stays under the 20 MB allowed for the file itself and gets
  // as far as the check of its unpacked size.
  const large = withSheet((sheet) => sheet + ' '.repeat(101_000_000))

  /** Says in the chosen places that the large file in it is a small one. */
  function claiming(size: number, signatures: Record<number, number>): Uint8Array {
    // A copy, since several cases start from the same large file.
    const bytes = large.slice()
    const view = new DataView(bytes.buffer)
    for (let at = 0; at < bytes.length - 30; at++) {
      // Where no chosen signature stands, the place is NaN and is skipped. Sizes of 100 million or
      // less stay as they are, so the other entries remain true. Stopping 30 bytes early keeps the
      // read at offset 24 inside the file.
      const place = at + (signatures[view.getUint32(at, true)] ?? Number.NaN)
      if (place && view.getUint32(place, true) > 100_000_000) view.setUint32(place, size, true)
    }
    return bytes
  }
  // The signatures are FILE and DIRECTORY_ENTRY of the reader in decimal, each with the offset at
  // which unpackedSize finds the unpacked size.
  const IN_FRONT = { 67324752: 22 }
  const IN_DIRECTORY = { 33639248: 24 }

  // With one size falsified, the larger one still counts, hence the same message for both. With
  // both at 0, a packed file that isn't empty claims to hold nothing, which is taken as damage.
  // Cutting off 200 bytes removes the end of the directory, and the picture fails on its first
  // bytes before any size is looked at.
  it.each([
    ['unpacks to more than a device has room for', large, 'more than 100 MB'],
    ['says so in its directory alone', claiming(0, IN_FRONT), 'more than 100 MB'],
    ['says so in front of the sheet alone', claiming(9, IN_DIRECTORY), 'more than 100 MB'],
    ['says nothing of it', claiming(0, { ...IN_FRONT, ...IN_DIRECTORY }), 'damaged'],
    ['is cut off', large.slice(0, -200), 'damaged'],
    ['is a picture', new Uint8Array([0x89, 0x50, 0x4e, 0x47]), 'not an Excel workbook'],
  ])('is refused when it %s', (_reason, file, message) => {
    expect(() => readWorkbook(file)).toThrow(message)
  })

  it('has a touched cell at the very end of its sheet', () => {
    // Row 1048576 lies beyond MOST_ROWS, so gridOf skips the cell instead of filling a million
    // rows up to it.
    const file = withSheet((sheet) =>
      sheet.replace('</sheetData>', '<row r="1048576"><c r="XFD1048576"><v>1</v></c></row></sheetData>'),
    )
    expect(readWorkbook(file)[0]!.rows).toEqual([['Menu Item'], [1]])
  })
})

it('takes what a cell holds, but what it shows where that is another thing', () => {
  // The barcode must come back as the stored number, not as a rounded display. An error cell gives
  // its text, and the 1 of a boolean cell gives true.
  const cells = [
    '<c r="A1"><v>6001234567890</v></c>',
    '<c r="B1" t="e"><v>#REF!</v></c>',
    '<c r="C1" t="b"><v>1</v></c>',
  ]
  const files = unzipSync(excelFile({ Codes: [[1]] }))
  const name = Object.keys(files).find((file) => file.endsWith('sheet1.xml'))!
  files[name] = strToU8(
    strFromU8(files[name]!).replace(/<row .*<\/row>/s, `<row r="1">${cells.join('')}</row>`),
  )
  expect(readWorkbook(zipSync(files))[0]!.rows).toEqual([[6001234567890, '#REF!', true]])
})
