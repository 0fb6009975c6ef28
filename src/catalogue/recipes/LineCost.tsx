import { money } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import { lineCost, type RecipeLine } from './recipeCosts'
import type { RecipeBook } from './recipes'

export function LineCost({ line, book }: { line: RecipeLine; book: RecipeBook }) {
  const cost = lineCost(line, book.recipes)
  return cost === null ? <State needs="soon">—</State> : money(cost)
}
