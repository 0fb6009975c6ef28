import { readNumber } from '@/ui/numberText'
import type { Cell, Sheet } from './workbook'

export interface Ingredient {
  name: string
  /** Unit of measure. */
  uom: string
  /** What one unit costs, without VAT. */
  cost: number
}

export interface RecipeLine {
  /** "Meal" or "Only": what the item is sold with. */
  variant: string
  ingredient: string
  uom: string
  qty: number
  unit_cost: number
}

export interface MenuItem {
  category: string
  name: string
  description?: string
  meal_label?: string
  only_label?: string
  meal_price?: number
  only_price?: number
  delivery_meal_price?: number
  delivery_only_price?: number
  lines: RecipeLine[]
}

export interface ModifierItem {
  group: string
  name: string
  price: number
}

export interface ReviewWarning {
  section: string
  item: string
  issue: string
  action: string
}

export interface RecipeWorkbookData {
  ingredients: Ingredient[]
  menu_items: MenuItem[]
  modifier_items: ModifierItem[]
  categories: string[]
  review_warnings: ReviewWarning[]
  has_delivery_pricing: boolean
}

type ItemsByName = Map<string, MenuItem>

const COSTING_SHEET = 'Ingredients'
const REVIEW_SHEET = 'Missing & Review'
const MODIFIER_SHEET = 'Sauces & Modifiers'
/** They may hold the headings of a menu, but repeat what stands on the sheets of the categories. */
const OTHER_SHEETS = ['Summary', 'Dashboard', 'Menu Summary', 'Price List', 'Instructions']

/** A recipe stands near its title. What comes this far below it belongs to nothing. */
const LONGEST_BLOCK = 200

const RENAME = 'Nothing was read from this sheet. Name them so, and choose the file again.'

export const isCostingWorkbook = (sheets: readonly Sheet[]) =>
  sheets.some(({ name }) => name === COSTING_SHEET)
export const isMenuWorkbook = (sheets: readonly Sheet[]) => sheets.some(isMenuSheet)

const isMenuSheet = ({ name }: Sheet) => /menu pos|mr d/i.test(name)

/** Reads the workbooks in this order: delivery prices reach only the items that have been read before. */
export function readRecipes(workbooks: readonly (readonly Sheet[])[]): RecipeWorkbookData {
  const data: RecipeWorkbookData = {
    ingredients: [],
    menu_items: [],
    modifier_items: [],
    categories: [],
    review_warnings: [],
    has_delivery_pricing: false,
  }
  const itemsByName: ItemsByName = new Map()
  for (const sheets of workbooks) {
    if (isCostingWorkbook(sheets)) parseCostingWorkbook(sheets, data, itemsByName)
    if (isMenuWorkbook(sheets)) parseMenuWorkbook(sheets, data, itemsByName)
  }
  const known = new Set(data.ingredients.map(({ name, uom }) => ingredientKey(name, uom)))
  for (const { ingredient, uom, unit_cost } of data.menu_items.flatMap(({ lines }) => lines)) {
    const key = ingredientKey(ingredient, uom)
    if (!known.has(key)) data.ingredients.push({ name: ingredient, uom, cost: unit_cost })
    known.add(key)
  }
  for (const { category, name, meal_price, only_price, lines } of data.menu_items) {
    if (meal_price || only_price || lines.length) continue
    const issue = 'Neither a price nor a recipe'
    data.review_warnings.push({ section: category, item: name, issue, action: 'It will be left out.' })
  }
  data.categories = [...new Set(data.menu_items.map(({ category }) => category).filter(Boolean))]
  return data
}

export const ingredientKey = (name: string, unit: string) =>
  `${name.trim().toLowerCase()}|${unit.trim().toLowerCase()}`

/** In one line: headings are broken at will, and names are compared. */
const cellText = (cell: Cell | undefined): string =>
  String(cell ?? '')
    .replace(/\s+/g, ' ')
    .trim()
const lowerText = (cell: Cell | undefined) => cellText(cell).toLowerCase()

/** What people type where there is no price. */
const NOTHING = /^(-+|–|—|n\/?a|none|nil)?$/i
/** 1,250 of anything but money is a thousand or a little more than one. */
const AMBIGUOUS = /^[1-9]\d{0,2}[.,]\d{3}$/

/** The number in a cell, "R 12,50" too; null when it is none, undefined when nobody can tell. */
function readCell(cell: Cell | undefined, isMoney: boolean): number | null | undefined {
  if (typeof cell === 'number') return cell
  const text = cellText(cell)
  if (NOTHING.test(text)) return null
  if (!isMoney && AMBIGUOUS.test(text)) return undefined
  // Three digits behind the sign are decimals in R 0,125 alone.
  return readNumber(text, isMoney && !/^\D*0?[.,]/.test(text) ? 2 : 6) ?? undefined
}

const cellNumber = (cell: Cell | undefined) => readCell(cell, true) ?? 0

/** Where in the workbook a number stands, for whoever has to mend it. */
interface Place {
  section: string
  item: string
  what: string
}

/** As `cellNumber`, and says what couldn't be read. */
function numberAt(
  data: RecipeWorkbookData,
  cell: Cell | undefined,
  { section, item, what }: Place,
  isMoney = true,
): number {
  const number = readCell(cell, isMoney)
  if (number === undefined) {
    const issue = `${what} "${cellText(cell)}" is not a number`
    data.review_warnings.push({ section, item, issue, action: 'Imported without it. Type a number.' })
  }
  return number ?? 0
}

/** The first row, among so many, that has each word in one of its cells; -1 when none has. */
export function findHeaderRow(
  rows: readonly (readonly Cell[])[],
  words: readonly string[],
  limit: number,
): number {
  return rows.slice(0, limit).findIndex((row) => {
    const texts = row.map(lowerText)
    return words.every((word) => texts.some((text) => text.includes(word)))
  })
}

/** Cells by what the column's heading says. A column that isn't there reads as empty cells. */
type Column = (row: readonly Cell[]) => Cell | undefined

const columnWhere = (headings: readonly string[], test: (heading: string) => boolean): Column | undefined => {
  const index = headings.findIndex(test)
  return index < 0 ? undefined : (row) => row[index]
}
const columnCalled = (headings: readonly string[], name: string) =>
  columnWhere(headings, (heading) => heading === name)
const NO_COLUMN: Column = () => undefined

const filledCells = (row: readonly Cell[] | undefined) => (row ?? []).map(lowerText).filter(Boolean)

/** A lone text that goes across columns parts a table into groups, and is no row of it. */
const isGroupHeading = ({ rows, merged }: Sheet, index: number) =>
  filledCells(rows[index]).length === 1 && merged.some(({ row, columns }) => row === index && columns > 1)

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
    if (others.includes(sheet.name) || isMenuSheet(sheet)) continue
    const items = readItems(sheet, data)
    readRecipeBlocks(sheet, items, data)
    for (const [name, item] of items) {
      const known = itemsByName.get(name)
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
  const known = new Set(data.ingredients.map(({ name, uom }) => ingredientKey(name, uom)))
  sheet.rows.forEach((row, index) => {
    const name = cellText(nameOf(row))
    if (index <= header || !name || isGroupHeading(sheet, index)) return
    const uom = cellText(unitOf(row)) || 'each'
    if (known.has(ingredientKey(name, uom))) return
    known.add(ingredientKey(name, uom))
    const cost = numberAt(data, costOf(row), { section: sheet.name, item: name, what: 'Cost' })
    data.ingredients.push({ name, uom, cost })
  })
}

function readReview(sheet: Sheet | undefined, data: RecipeWorkbookData): void {
  const header = findHeaderRow(sheet?.rows ?? [], ['section', 'menu item'], 10)
  if (!sheet || header < 0) return
  for (const row of sheet.rows.slice(header + 1)) {
    const [section = '', item = '', , issue = '', action = ''] = row.map(cellText)
    if (section || item) data.review_warnings.push({ section, item, issue, action })
  }
}

function readSauces(sheet: Sheet | undefined, data: RecipeWorkbookData): void {
  const header = findHeaderRow(sheet?.rows ?? [], ['menu item'], 10)
  if (!sheet || header < 0) return
  for (const row of sheet.rows.slice(header + 1)) {
    const name = cellText(row[0])
    if (!name || /detailed/i.test(name)) return
    const group = /sauce|dip/i.test(name) ? 'Dipping Sauces' : 'Burger Add-ons'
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
  if (plain >= 0) return { headings: rows[plain]!, next: plain + 1 }
  // "Meal" across two columns, and "Label" and "Price" below it.
  const double = rows.map((_, index) => doubleHeadings(sheet, index))
  const first = double.findIndex(isMenu)
  return first < 0 ? undefined : { headings: double[first]!, next: first + 2 }
}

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
    if (!name && !nameAt(index + 1) && !nameAt(index + 2)) break
    if (/detailed/i.test(name)) break
    // A recipe may follow at once: the name of an item, alone, and the headings of its lines.
    const cells = filledCells(sheet.rows[index])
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
      if (price) item[field as keyof typeof prices] = price
    }
    items.set(name.toLowerCase(), item)
  }
  return items
}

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
      if (isRecipeHeader(headings)) index = readLines(index, headings, item)
    }
  }

  function readLines(first: number, headings: string[], item: MenuItem): number {
    const variantOf = columnCalled(headings, 'variant') ?? NO_COLUMN
    const ingredientOf = columnCalled(headings, 'ingredient')!
    const unitOf = columnCalled(headings, 'uom') ?? (() => 'each')
    const quantityOf = columnCalled(headings, 'qty')!
    const costOf = columnWhere(headings, (heading) => heading.includes('unit cost')) ?? NO_COLUMN
    let variant = ''
    for (let at = first; ; at++) {
      const row = rows[at] ?? []
      const ingredient = cellText(ingredientOf(row))
      // The next table may follow without a blank row.
      if (!ingredient || titleOf(at) || isRecipeHeader(row.map(lowerText))) return at
      const isNote = filledCells(row).length === 1
      if (isNote || /^(sub ?|grand )?totals?\b/i.test(ingredient)) continue
      const place = { section: sheet.name, item: `${item.name}: ${ingredient}` }
      // One "Only" down the side of all its lines.
      variant =
        cellText(variantOf(row)) || (isMergedDown(sheet, at, headings.indexOf('variant')) ? variant : 'Meal')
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

const isMergedDown = ({ merged }: Sheet, row: number, column: number) =>
  merged.some((cells) => cells.column === column && cells.row < row && row < cells.row + cells.rows)

export function parseMenuWorkbook(
  sheets: readonly Sheet[],
  data: RecipeWorkbookData,
  itemsByName: ItemsByName,
): void {
  const sheetNamed = (pattern: RegExp) => sheets.find(({ name }) => pattern.test(name))
  const online = sheetNamed(/menu pos and online/i)
  const mrD = sheetNamed(/mr d/i)
  const plain = sheetNamed(/^menu pos\s*$/i)
  const added = new Set<string>()
  const addModifier = (group: string, name: string, price: number) => {
    const key = `${group} ${name}`.toLowerCase()
    if (name && !added.has(key)) data.modifier_items.push({ group, name, price })
    if (name) added.add(key)
  }

  if (online) {
    data.has_delivery_pricing = true
    for (const { section, row } of rowsOfSections(online, [2, 4])) {
      addModifier(`${section} - Prompts`, cellText(row[5]), 0)
      addModifier(`${section} - Adds`, cellText(row[6]), cellNumber(row[7]))
      setDeliveryPrices(online, row, 9, 11)
    }
  } else if (mrD) {
    data.has_delivery_pricing = true
    for (const row of mrD.rows) setDeliveryPrices(mrD, row, 3, 5)
  }
  if (plain && !data.modifier_items.some(({ group }) => /prompts|adds/i.test(group))) {
    for (const { section, row } of rowsOfSections(plain, [1, 3])) {
      addModifier(`${section} - Prompts`, cellText(row[4]), 0)
      addModifier(`${section} - Adds`, cellText(row[5]), cellNumber(row[6]))
    }
  }

  function setDeliveryPrices(sheet: Sheet, row: readonly Cell[], meal: number, only: number): void {
    const item = itemsByName.get(lowerText(row[0]))
    if (!item) {
      if (cellText(row[0]) && (cellNumber(row[meal]) || cellNumber(row[only]))) {
        data.review_warnings.push({
          section: sheet.name,
          item: cellText(row[0]),
          issue: 'Delivery prices of an item that is on no menu',
          action: 'Give it the name that it has in the costing workbook, and choose that one first.',
        })
      }
      return
    }
    const place = { section: sheet.name, item: item.name }
    const mealPrice = numberAt(data, row[meal], { ...place, what: 'Delivery meal price' })
    const onlyPrice = numberAt(data, row[only], { ...place, what: 'Delivery only price' })
    if (mealPrice) item.delivery_meal_price = mealPrice
    if (onlyPrice) item.delivery_only_price = onlyPrice
  }
}

/** A section begins with its name in capitals, in a row without prices. */
function* rowsOfSections({ rows }: Sheet, priceColumns: readonly number[]) {
  let section = ''
  for (const row of rows) {
    const text = cellText(row[0])
    const isSection =
      text !== '' &&
      text === text.toUpperCase() &&
      text.length < 40 &&
      priceColumns.every((column) => typeof readCell(row[column], true) !== 'number')
    if (isSection) section = text
    else yield { section: section || 'General', row }
  }
}
