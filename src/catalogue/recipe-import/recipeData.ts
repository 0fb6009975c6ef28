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

/** By the name in small letters. All workbooks that are read together share it. */
export type ItemsByName = Map<string, MenuItem>

export const ingredientKey = (name: string, unit: string) =>
  `${name.trim().toLowerCase()}|${unit.trim().toLowerCase()}`

/** A sheet that has another name than the expected is passed over, so a whole workbook may bring nothing. */
export const isNothing = ({ ingredients, menu_items, modifier_items }: RecipeWorkbookData): boolean =>
  ingredients.length + menu_items.length + modifier_items.length === 0
