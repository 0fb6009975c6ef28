/*
 * Adds to the menu what the point of sale and delivery sheets know: delivery prices go onto
 * existing items, prompts and adds become modifiers. It creates no items, so the costing has to be
 * read into the same `itemsByName` before; a priced row with an unknown name gives a warning.
 * Cells are found by fixed positions, which differ between the kinds of sheet.
 */
import { cellNumber, cellText, lowerText, numberAt, readCell } from './cells'
import type { ItemsByName, RecipeWorkbookData } from './recipeData'
import type { Cell, Sheet } from './workbook'

export const isMenuSheet = ({ name }: Sheet) => /menu pos|mr d/i.test(name)

export const isMenuWorkbook = (sheets: readonly Sheet[]) => sheets.some(isMenuSheet)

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
    // The first price of a modifier in a group stands; repeats, whatever their capitals, are
    // dropped.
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
  // Read only as a fallback, when no prompts or adds are there yet, be it from the online sheet or
  // an earlier workbook.
  if (plain && !data.modifier_items.some(({ group }) => /prompts|adds/i.test(group))) {
    for (const { section, row } of rowsOfSections(plain, [1, 3])) {
      addModifier(`${section} - Prompts`, cellText(row[4]), 0)
      addModifier(`${section} - Adds`, cellText(row[5]), cellNumber(row[6]))
    }
  }

  function setDeliveryPrices(sheet: Sheet, row: readonly Cell[], meal: number, only: number): void {
    const item = itemsByName.get(lowerText(row[0]))
    if (!item) {
      // Headings and blank rows match no item either, so only a name with a price is worth a
      // warning.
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
    // Zero or blank leaves a price that was set before as it is.
    if (mealPrice) item.delivery_meal_price = mealPrice
    if (onlyPrice) item.delivery_only_price = onlyPrice
  }
}

/** A section begins with its name in capitals, in a row without prices. */
function* rowsOfSections({ rows }: Sheet, priceColumns: readonly number[]) {
  let section = ''
  for (const row of rows) {
    const text = cellText(row[0])
    // The table's own headings.
    if (/^(menu )?items?$/i.test(text)) continue
    // "BURGERS" with no number in the price columns opens a section and isn't yielded; with a
    // price it is a row like others. Rows before the first section belong to "General".
    const isSection =
      text !== '' &&
      text === text.toUpperCase() &&
      text.length < 40 &&
      priceColumns.every((column) => typeof readCell(row[column], true) !== 'number')
    if (isSection) section = text
    else yield { section: section || 'General', row }
  }
}
