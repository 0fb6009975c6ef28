/*
 * Turns the sheets of a costing workbook into ingredients, menu items with recipe lines, modifiers
 * and warnings, all pushed into the `data` that the caller passes in. Three sheets are found by
 * their exact names; the others, save summaries and menu sheets, are taken as categories. On a
 * category's sheet the menu is read first and the recipes second, because a recipe is recognised
 * by a title that matches an item just read. Problems with headings or costs there become warnings
 * and don't stop the run.
 */
import {
  cellNumber,
  cellText,
  columnCalled,
  columnWhere,
  filledCells,
  findHeaderRow,
  isGroupHeading,
  lowerText,
  NO_COLUMN,
  numberAt,
} from './cells'
import { isMenuSheet } from './menuWorkbook'
import { type ItemsByName, ingredientKey, type MenuItem, type RecipeWorkbookData } from './recipeData'
import type { Sheet } from './workbook'

const COSTING_SHEET = 'Ingredients'
const REVIEW_SHEET = 'Missing & Review'
const MODIFIER_SHEET = 'Sauces & Modifiers'
/** They may hold the headings of a menu, but repeat what stands on the sheets of the categories. */
const OTHER_SHEETS = ['Summary', 'Dashboard', 'Menu Summary', 'Price List', 'Instructions']

/** A recipe stands near its title. What comes this far below it belongs to nothing. */
const LONGEST_BLOCK = 200

const RENAME = 'Nothing was read from this sheet. Name them so, and choose the file again.'

/**
 * The name has to match to the letter: a sheet called "ingredients" doesn't count.
 */
export const isCostingWorkbook = (sheets: readonly Sheet[]) =>
  sheets.some(({ name }) => name === COSTING_SHEET)
export function parseCostingWorkbook(
  sheets: readonly Sheet[],
  data: RecipeWorkbookData,
  itemsByName: ItemsByName,
): void {
  const sheetCalled = (wanted: string) => sheets.find(({ name }) => name === wanted)
  readIngredients(sheetCalled(COSTING_SHEET), data)
  readReview(sheetCalled(REVIEW_SHEET), data)
  readSauces(sheetCalled(MODIFIER_SHEET), data)
  const others = [COSTING_SHEET, REVIEW_SHEET, MODIFIER_SHEET, ...OTHER_SHEETS]
  for (const sheet of sheets) {
    // Sheets read above must not come again as categories, and menu sheets have a parser of their
    // own.
    if (others.includes(sheet.name) || isMenuSheet(sheet)) continue
    const items = readItems(sheet, data)
    readRecipeBlocks(sheet, items, data)
    for (const [name, item] of items) {
      const known = itemsByName.get(name)
      // An item known from an earlier sheet or workbook keeps its category, texts and prices, and
      // gains the recipe lines alone.
      if (known) {
        known.lines.push(...item.lines)
      } else {
        itemsByName.set(name, item)
        data.menu_items.push(item)
      }
    }
  }
}

function readIngredients(sheet: Sheet | undefined, data: RecipeWorkbookData): void {
  if (!sheet) return
  // A title above may speak of ingredients too.
  const header = sheet.rows
    .slice(0, 20)
    .findIndex((row) => row.some((cell) => lowerText(cell) === 'ingredient'))
  if (header < 0) {
    const issue = 'No column is called "Ingredient"'
    data.review_warnings.push({ section: sheet.name, item: '', issue, action: RENAME })
    return
  }
  const headings = sheet.rows[header]!.map(lowerText)
  const nameOf = columnCalled(headings, 'ingredient') ?? NO_COLUMN
  const unitOf = columnCalled(headings, 'uom') ?? NO_COLUMN
  const costOf = columnWhere(headings, (heading) => heading.includes('cost')) ?? NO_COLUMN
  // Starts with what earlier workbooks brought, so the first cost of a name and unit stands.
  // "Beef" in "Kg" and "beef" in "kg" share the key "beef|kg"; the same name in another unit is an
  // ingredient of its own.
  const known = new Set(data.ingredients.map(({ name, uom }) => ingredientKey(name, uom)))
  sheet.rows.forEach((row, index) => {
    const name = cellText(nameOf(row))
    if (index <= header || !name || isGroupHeading(sheet, index)) return
    // Filled in before the key is made, so a blank unit and "each" count as the same.
    const uom = cellText(unitOf(row)) || 'each'
    if (known.has(ingredientKey(name, uom))) return
    known.add(ingredientKey(name, uom))
    // An unreadable cost gives a warning and 0; the ingredient is still added, so recipes can
    // refer to it.
    const cost = numberAt(data, costOf(row), { section: sheet.name, item: name, what: 'Cost' })
    data.ingredients.push({ name, uom, cost })
  })
}

function readReview(sheet: Sheet | undefined, data: RecipeWorkbookData): void {
  const header = findHeaderRow(sheet?.rows ?? [], ['section', 'menu item'], 10)
  if (!sheet || header < 0) return
  for (const row of sheet.rows.slice(header + 1)) {
    // Read by position: the third cell is passed over, and short rows are filled up with empty
    // texts.
    const [section = '', item = '', , issue = '', action = ''] = row.map(cellText)
    if (section || item) data.review_warnings.push({ section, item, issue, action })
  }
}

function readSauces(sheet: Sheet | undefined, data: RecipeWorkbookData): void {
  const header = findHeaderRow(sheet?.rows ?? [], ['menu item'], 10)
  if (!sheet || header < 0) return
  for (const row of sheet.rows.slice(header + 1)) {
    const name = cellText(row[0])
    // Ends the list, not just this row: what follows a blank name or a "detailed" heading is no
    // longer modifiers.
    if (!name || /detailed/i.test(name)) return
    const group = /sauce|dip/i.test(name) ? 'Dipping Sauces' : 'Burger Add-ons'
    // The seventh cell counts, and the eighth where the seventh is empty, zero or unreadable. With
    // neither, the price is 0, without a warning.
    data.modifier_items.push({ group, name, price: cellNumber(row[6]) || cellNumber(row[7]) })
  }
}

/** The headings of the menu on a sheet, and the row below them. */
function menuHeadings(sheet: Sheet): { headings: string[]; next: number } | undefined {
  // A title above may speak of both.
  const isMenu = (headings: string[]) =>
    headings.includes('menu item') && headings.some((heading) => heading.includes('meal price'))
  const rows = sheet.rows.slice(0, 15).map((row) => row.map(lowerText))
  const plain = rows.findIndex(isMenu)
  // A single row of headings wins over a double one, and the menu starts right below it.
  if (plain >= 0) return { headings: rows[plain]!, next: plain + 1 }
  // "Meal" across two columns, and "Label" and "Price" below it.
  const double = rows.map((_, index) => doubleHeadings(sheet, index))
  const first = double.findIndex(isMenu)
  return first < 0 ? undefined : { headings: double[first]!, next: first + 2 }
}

/**
 * Joins two rows into one list of headings. "Meal" merged across two columns is first copied into
 * the second, so with "Label" and "Price" below it the result is "meal label" and "meal price". A
 * heading with nothing below it, such as "Menu Item", stays "menu item" because of the trim.
 */
function doubleHeadings({ rows, merged }: Sheet, index: number): string[] {
  const above = (rows[index] ?? []).map(lowerText)
  for (const { row, column, columns } of merged) {
    if (row !== index) continue
    for (let at = 1; at < columns; at++) above[column + at] = above[column] ?? ''
  }
  const below = (rows[index + 1] ?? []).map(lowerText)
  return Array.from({ length: Math.max(above.length, below.length) }, (_, column) =>
    `${above[column] ?? ''} ${below[column] ?? ''}`.trim(),
  )
}

function readItems(sheet: Sheet, data: RecipeWorkbookData): ItemsByName {
  const items: ItemsByName = new Map()
  const header = menuHeadings(sheet)
  if (!header) {
    // A sheet that doesn't speak of a menu item at all is passed over in silence; a warning comes
    // only where a menu seems to be meant.
    if (findHeaderRow(sheet.rows, ['menu item'], 15) >= 0) {
      const issue = 'No row has the headings "Menu Item" and "Meal Price"'
      data.review_warnings.push({ section: sheet.name, item: '', issue, action: RENAME })
    }
    return items
  }
  const { headings, next } = header
  const nameOf = columnCalled(headings, 'menu item') ?? NO_COLUMN
  const texts = {
    description: columnCalled(headings, 'description'),
    meal_label: columnWhere(headings, (heading) => heading.includes('meal') && heading.includes('label')),
    only_label: columnWhere(headings, (heading) => /only label|item only/.test(heading)),
  }
  const prices = {
    meal_price: columnWhere(headings, (heading) => heading.includes('meal price')),
    only_price: columnWhere(headings, (heading) => heading.includes('only price')),
  }
  const nameAt = (index: number) => cellText(nameOf(sheet.rows[index] ?? []))
  for (let index = next; index < sheet.rows.length; index++) {
    const name = nameAt(index)
    // One or two blank names are a gap within the menu, three in a row are its end. Past the last
    // row names read as blank, so the look ahead needs no check.
    if (!name && !nameAt(index + 1) && !nameAt(index + 2)) break
    if (/detailed/i.test(name)) break
    // A recipe may follow at once: the name of an item, alone, and the headings of its lines.
    const cells = filledCells(sheet.rows[index])
    // A lone text that is not yet an item doesn't end the menu; it is read as an item without
    // prices, unless it is a group heading.
    if (isRecipeHeader(cells) || (cells.length === 1 && items.has(cells[0]!))) break
    if (!name || isGroupHeading(sheet, index)) continue
    const row = sheet.rows[index]!
    const item: MenuItem = { category: sheet.name, name, lines: [] }
    for (const [field, column] of Object.entries(texts)) {
      if (column) item[field as keyof typeof texts] = cellText(column(row))
    }
    for (const [field, column] of Object.entries(prices)) {
      const what = field === 'meal_price' ? 'Meal price' : 'Only price'
      const price = numberAt(data, column?.(row), { section: sheet.name, item: name, what })
      // Zero and blank both leave the field out, so a missing price is never stored as 0.
      if (price) item[field as keyof typeof prices] = price
    }
    // A name that comes twice on the sheet keeps the later row. The key is in small letters, as
    // `filledCells` gives them for the comparison with titles.
    items.set(name.toLowerCase(), item)
  }
  return items
}

/**
 * Looks for titles, then for the tables below each. One title may have several tables, such as one
 * for "Meal" and one for "Only", and their lines all go to the same item until the next title or
 * the limit.
 */
function readRecipeBlocks(sheet: Sheet, items: ItemsByName, data: RecipeWorkbookData): void {
  const { rows } = sheet
  const titleOf = (index: number): MenuItem | undefined => {
    const texts = filledCells(rows[index])
    return texts.length === 1 ? items.get(texts[0]!) : undefined
  }
  let index = 0
  while (index < rows.length) {
    const title = index
    const item = titleOf(index++)
    if (!item) continue
    while (index < rows.length && !titleOf(index) && index - title <= LONGEST_BLOCK) {
      const headings = rows[index]!.map(lowerText)
      index++
      // `readLines` returns the row that stopped it without using it up, so a title or a new
      // header there is still seen by the loops.
      if (isRecipeHeader(headings)) index = readLines(index, headings, item)
    }
  }

  function readLines(first: number, headings: string[], item: MenuItem): number {
    const variantOf = columnCalled(headings, 'variant') ?? NO_COLUMN
    // Sure to exist, as is "qty", because `isRecipeHeader` has accepted these headings.
    const ingredientOf = columnCalled(headings, 'ingredient')!
    const unitOf = columnCalled(headings, 'uom') ?? (() => 'each')
    const quantityOf = columnCalled(headings, 'qty')!
    const costOf = columnWhere(headings, (heading) => heading.includes('unit cost')) ?? NO_COLUMN
    let variant = ''
    // Needs no end of its own: past the last row the ingredient is empty, and that returns.
    for (let at = first; ; at++) {
      const row = rows[at] ?? []
      const ingredient = cellText(ingredientOf(row))
      // The next table may follow without a blank row.
      if (!ingredient || titleOf(at) || isRecipeHeader(row.map(lowerText))) return at
      const isNote = filledCells(row).length === 1
      // Skips notes and sums such as "Total", "Subtotal" or "Grand total" without ending the
      // table, as lines may follow them.
      if (isNote || /^(sub ?|grand )?totals?\b/i.test(ingredient)) continue
      const place = { section: sheet.name, item: `${item.name}: ${ingredient}` }
      // One "Only" down the side of all its lines.
      variant =
        cellText(variantOf(row)) || (isMergedDown(sheet, at, headings.indexOf('variant')) ? variant : 'Meal')
      // The quantity is read as no money: "1,250" may be 1250 or 1.25, so it gives a warning and 0
      // rather than a guess.
      item.lines.push({
        variant,
        ingredient,
        uom: cellText(unitOf(row)),
        qty: numberAt(data, quantityOf(row), { ...place, what: 'Quantity' }, false),
        unit_cost: numberAt(data, costOf(row), { ...place, what: 'Unit cost' }),
      })
    }
  }
}

const isRecipeHeader = (headings: readonly string[]) =>
  headings.includes('ingredient') && headings.includes('qty')

/**
 * True below the first row of a merged range. For B21:B22, counted from 0 as rows 20 and 21 of
 * column 1, row 21 takes over the variant of row 20. Without a variant column the index is -1,
 * which matches no range.
 */
const isMergedDown = ({ merged }: Sheet, row: number, column: number) =>
  merged.some((cells) => cells.column === column && cells.row < row && row < cells.row + cells.rows)
