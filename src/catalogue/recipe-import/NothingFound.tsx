import { Alert } from '@/ui/page/Alert'
import { isNothing, type RecipeWorkbookData } from './recipeData'

export function NothingFound({ data }: { data: RecipeWorkbookData }) {
  if (!isNothing(data)) return null
  return (
    <Alert variant="warning" title="Nothing to import was found">
      A costing workbook has a sheet with the name "Ingredients", written exactly so.
    </Alert>
  )
}
