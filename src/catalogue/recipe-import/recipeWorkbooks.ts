/*
 * Merges any number of workbooks into one set of recipe data. The parsers write into the same data
 * object and the same map of items, so each workbook builds on those before it. What needs the
 * whole picture, such as missing ingredients, warnings and categories, is worked out after the
 * last one.
 */
import { isCostingWorkbook, parseCostingWorkbook } from './costingWorkbook'
import { isMenuWorkbook, parseMenuWorkbook } from './menuWorkbook'
import { type ItemsByName, ingredientKey, type RecipeWorkbookData } from './recipeData'
import type { Sheet } from './workbook'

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
    // Not an either-or: a workbook may pass both tests, and its costing is then read first.
    if (isCostingWorkbook(sheets)) parseCostingWorkbook(sheets, data, itemsByName)
    if (isMenuWorkbook(sheets)) parseMenuWorkbook(sheets, data, itemsByName)
  }
  const known = new Set(data.ingredients.map(({ name, uom }) => ingredientKey(name, uom)))
  for (const { ingredient, uom, unit_cost } of data.menu_items.flatMap(({ lines }) => lines)) {
    const key = ingredientKey(ingredient, uom)
    // Adding the key at once means that an ingredient used in ten recipes is added once, at the
    // unit cost of the first line.
    if (!known.has(key)) data.ingredients.push({ name: ingredient, uom, cost: unit_cost })
    known.add(key)
  }
  for (const { category, name, meal_price, only_price, lines } of data.menu_items) {
    // A price of 0 counts as no price.
    if (meal_price || only_price || lines.length) continue
    const issue = 'Neither a price nor a recipe'
    data.review_warnings.push({ section: category, item: name, issue, action: 'It will be left out.' })
  }
  data.categories = [...new Set(data.menu_items.map(({ category }) => category).filter(Boolean))]
  return data
}
