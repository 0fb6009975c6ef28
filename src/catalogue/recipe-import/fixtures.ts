import { type BookType, utils, type WorkSheet, write } from '@e965/xlsx'

export type Rows = (string | number | null)[][]

/** A file as Excel saves it; "biff8" is the old .xls. `merged` has ranges such as "B2:F2". */
export function excelFile(
  sheets: Record<string, Rows | { rows: Rows; merged: string[] }>,
  bookType: BookType = 'xlsx',
): Uint8Array<ArrayBuffer> {
  const book = utils.book_new()
  for (const [name, given] of Object.entries(sheets)) {
    const { rows, merged } = 'rows' in given ? given : { rows: given, merged: [] }
    const sheet: WorkSheet = utils.aoa_to_sheet(rows)
    sheet['!merges'] = merged.map((range) => utils.decode_range(range))
    utils.book_append_sheet(book, sheet, name)
  }
  return new Uint8Array(write(book, { type: 'array', bookType, compression: true }))
}

const _ = null

/**
 * A burger bar's costing, as such files are kept: an empty first column, titles and headings across several cells, notes
 * between the rows, a price typed as text, a total under each recipe.
 */
export const burgerBar = {
  Ingredients: {
    merged: ['B1:D1', 'B3:D3', 'B6:D6'],
    rows: [
      [_, 'Ingredient price list, March'],
      [_, 'Ingredient', 'UOM', 'Unit Cost'],
      [_, 'MEAT'],
      [_, 'Beef', 'Kg', 120],
      [_, 'Bacon', 'kg', 'R 95,50'],
      [_, 'BAKERY'],
      [_, 'Bun', 'pack', 24],
      [_, 'Cola 330ml', 'each', 9],
    ],
  },
  Burgers: {
    merged: ['B1:H1', 'D3:E3', 'F3:G3', 'B5:H5', 'B21:B22'],
    rows: [
      [_, 'Burger menu with meal price, all including VAT'],
      [],
      [_, 'Menu Item', 'Description', 'Meal', _, 'Only'],
      [_, _, _, 'Label', 'Price', 'Label', 'Price'],
      [_, 'FLAME GRILLED'],
      [_, 'Braai Burger', 'With our sauce', 'Burger and cola', 'R 95,00', 'Burger', 'R 72,50'],
      [_, 'Cola 330ml', _, _, _, _, 18],
      [],
      [_, 'ask Thabo about the wings'],
      [],
      [],
      [],
      [_, 'Braai Burger'],
      [_, 'Variant', 'Ingredient', 'UOM', 'Qty', 'Unit Cost'],
      [_, 'Meal', 'Beef', 'g', 150, 0.12],
      [_, 'Meal', 'Bun', 'each', 1, 4],
      [_, 'Meal', 'Cola 330ml', 'each', 1, 9],
      [_, _, 'Total', _, _, 31],
      [],
      [_, 'Variant', 'Ingredient', 'UOM', 'Qty', 'Unit Cost'],
      [_, 'Only', 'Beef', 'g', 150, 0.12],
      [_, _, 'Bun', 'each', 1, 4],
    ],
  },
} satisfies Parameters<typeof excelFile>[0]
