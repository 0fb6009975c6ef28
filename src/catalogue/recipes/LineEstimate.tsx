import { money } from '@/shared/officeText'
import { Alert } from '@/ui/page/Alert'
import { lineCost, type RecipeLine } from './recipeCosts'
import type { RecipeBook, RecipeProduct } from './recipes'
import { takenText, unitCostText, usedText } from './recipeTexts'

interface LineEstimateProps {
  line: RecipeLine & { component: RecipeProduct }
  book: RecipeBook
  problem: string | null
}

/** What a line will cost and take from the shelf, with every key. */
export function LineEstimate({ line, book, problem }: LineEstimateProps) {
  const { component, waste_factor: waste, is_sub_recipe: isSubRecipe } = line
  if (problem) {
    return (
      <Alert variant="warning" title="Estimated line cost: —">
        {problem}
      </Alert>
    )
  }
  const { text, pack } = unitCostText(line, book)
  return (
    <section aria-label="Estimated line cost" className="grid gap-1 rounded-md bg-muted px-3 py-2.5">
      <p className="flex items-baseline justify-between gap-4">
        <span className="text-muted-foreground">
          Estimated line cost
          {pack && <span className="block text-xs">{`${pack} · ${text}`}</span>}
        </span>
        <span className="font-semibold text-xl tabular-nums">{money(lineCost(line, book.recipes))}</span>
      </p>
      <p className="text-muted-foreground text-xs tabular-nums">
        {usedText(line)} × {text}
        {Number(waste) > 0 && ` × (1 + ${waste}% waste)`}
      </p>
      <p className="tabular-nums">Each one sold takes {takenText(line, book)} from stock.</p>
      {isSubRecipe && !book.recipes.has(component.id) && (
        <p className="text-warning">
          "{component.name}" has no recipe yet: until it has one, it costs nothing here.
        </p>
      )}
    </section>
  )
}
