import { Alert } from '@/ui/Alert'
import type { RecipeWorkbookData } from './recipeData'

/** A sheet that has another name than the expected is passed over, so a whole workbook may bring nothing. */
export function NothingFound({ data }: { data: RecipeWorkbookData }) {
  const { ingredients, menu_items, modifier_items } = data
  if (ingredients.length + menu_items.length + modifier_items.length > 0) return null
  return (
    <Alert variant="warning" title="Nothing to import was found">
      A costing workbook has a sheet with the name "Ingredients", written exactly so.
    </Alert>
  )
}
