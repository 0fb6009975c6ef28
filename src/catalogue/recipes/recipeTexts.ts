import { money } from '@/shared/officeText'
import { packCost, type RecipeLine, recipeCost, stockTaken } from './recipeCosts'
import { type RecipeBook, type RecipeProduct, soldUnitOf } from './recipes'
import { contentsOf, inStockUnits } from './recipeUnits'

/** A gram of saffron in a kilogram, and no longer. */
const DECIMALS = 4

export const quantityText = (quantity: number | null): string =>
  String(Number((Number(quantity) || 0).toFixed(DECIMALS)))

const smallAmount = (amount: number) => `R${amount.toFixed(DECIMALS)}`

type TextLine = RecipeLine & { component: RecipeProduct | null }

/** What leaves the shelf for a line: "0.168 kg", and of a sub-recipe "0.048 kg Tomatoes". */
export function takenText(line: TextLine, { products, recipes }: RecipeBook): string {
  const taken = Array.from(stockTaken(line, recipes), ([id, quantity]) => {
    const product = products.get(id)
    const amount = `${quantityText(quantity)}\u00a0${soldUnitOf(product)}`
    return id === line.component_id ? amount : `${amount} ${product?.name ?? ''}`
  })
  return taken.join(', ') || 'nothing'
}

/** The same for a narrow column: a sauce of ten ingredients would fill the screen. The opened line names them. */
export function takenShortly(line: TextLine, book: RecipeBook): string {
  const { size } = stockTaken(line, book.recipes)
  return size > 1 ? `${size} ingredients` : takenText(line, book)
}

/** How much of a line is used, in the unit that its cost is given for: "2 tbsp = 30 ml". */
export function usedText({ component, quantity, unit, is_sub_recipe }: TextLine): string {
  const used = `${quantityText(quantity)} ${unit}`
  const contents = !is_sub_recipe && component && contentsOf(component, unit)
  if (!contents || contents.unit === unit) return used
  const stocked = inStockUnits(Number(quantity) || 0, unit, component) ?? 0
  return `${used} = ${quantityText(stocked * contents.quantity)} ${contents.unit}`
}

/** What the smallest unit of an ingredient costs, or one unit of what a sub-recipe makes, and where that comes from. */
export function unitCostText(
  line: TextLine,
  { recipes }: RecipeBook,
): {
  text: string
  from?: string
  pack?: string
} {
  const { component } = line
  if (line.is_sub_recipe) {
    const cost = money(recipeCost(line.component_id, recipes))
    return { text: `${cost}/${soldUnitOf(component)}`, from: 'Sub-recipe batch cost' }
  }
  const contents = component && contentsOf(component, line.unit)
  if (!contents) return { text: '—' }
  const pack = packCost(component)
  return {
    text: `${smallAmount(pack / contents.quantity)}/${contents.unit}`,
    from: `Pack ${money(pack)} / ${contents.quantity} ${contents.unit}`,
    pack: `Pack: ${money(pack)} per ${contents.quantity} ${contents.unit}`,
  }
}
