import { groupBy } from '../../../src/shared/groupBy'
import { firstByKey, type ImportFault, type ImportRequest, nameKey } from './data'
import { unitCalled, type YIELDS } from './units'

/** A product of the company as it is before the import. */
export interface KnownProduct {
  id: string
  name: string
  sku: string
  type: string | null
  soldUnit: string | null
}

/** What is sold under one price: an item by itself, or as a meal. */
export interface Dish {
  id: string
  isNew: boolean
  key: string
  name: string
  /** A meal is sold by a combo of its name, with its own recipe and stock, and has no button itself. */
  isMeal: boolean
  price: number | null
  deliveryPrice: number | null
  category: string
  description: string | null
  lines: Line[]
}

type Line = ImportRequest['menu_items'][number]['lines'][number]

export interface Ingredient {
  id: string
  isNew: boolean
  name: string
  /** Of one `unit`; 0 where the workbook names none. */
  cost: number
  unit: string
  stockUnit: keyof typeof YIELDS
  /** Of one stock unit. */
  stockCost: number
}

export interface Plan {
  dishes: Dish[]
  /** By name: beef by the kilogram and by the gram is one thing on the shelf. */
  ingredients: Map<string, Ingredient>
  faults: ImportFault[]
}

const INGREDIENT = 'ingredient'

/** Column `numeric(12,2)` of a price. */
const HIGHEST_PRICE = 9_999_999_999

export function planImport(request: ImportRequest, products: readonly KnownProduct[]): Plan {
  const faults: ImportFault[] = []
  const known = groupBy(products, ({ name }) => nameKey(name))

  const wanted = request.menu_items.flatMap((item) => dishesOf(item, faults))
  const byKey = firstByKey(wanted, ({ key }) => key)
  for (const dish of wanted) {
    if (byKey.get(dish.key) !== dish)
      faults.push({ context: dish.name, message: 'Another item has this name already.' })
  }
  const dishes = [...byKey.values()].map((dish): Dish => {
    const named = known.get(dish.key) ?? []
    // What is sold as it is bought, such as a tin of cola, may have come as an ingredient first.
    const match =
      named.find(({ type }) => type !== INGREDIENT) ??
      (dish.lines.length ? undefined : named.find(({ soldUnit }) => soldUnit === 'each'))
    return { ...dish, id: match?.id ?? crypto.randomUUID(), isNew: !match }
  })

  const dishesByKey = firstByKey(dishes, ({ key }) => key)
  const listed = [
    ...request.ingredients,
    ...request.menu_items.flatMap(({ lines }) =>
      lines.map(({ ingredient, uom, unit_cost }) => ({ name: ingredient, uom, cost: unit_cost })),
    ),
  ].filter(({ name }) => nameKey(name))
  const ingredients = new Map<string, Ingredient>()
  for (const [key, entries] of groupBy(listed, ({ name }) => nameKey(name))) {
    const { name, uom, cost } = entries.find((entry) => isPrice(entry.cost)) ?? { ...entries[0]!, cost: 0 }
    const { unit, stockUnit, inStockUnit } = unitCalled(uom)
    const dish = dishesByKey.get(key)
    const isSoldAsItIs = dish && dish.lines.length === 0 && stockUnit === 'each'
    const named = known.get(key) ?? []
    const match = isSoldAsItIs
      ? dish
      : // A dish of the same name is made of it.
        (named.find(({ type }) => type === INGREDIENT) ?? (dish ? undefined : named[0]))
    ingredients.set(key, {
      id: match?.id ?? crypto.randomUUID(),
      isNew: !match,
      name: name.trim(),
      cost,
      unit,
      stockUnit,
      stockCost: cost * inStockUnit,
    })
  }
  return { dishes, ingredients, faults }
}

const isPrice = (price: number | undefined): price is number =>
  price !== undefined && price > 0 && price <= HIGHEST_PRICE

function dishesOf(
  item: ImportRequest['menu_items'][number],
  faults: ImportFault[],
): Omit<Dish, 'id' | 'isNew'>[] {
  const { meal_price, only_price, delivery_meal_price, delivery_only_price } = item
  const name = item.name.trim()
  const linesOf = (variant: string) => item.lines.filter((line) => nameKey(line.variant) === variant)
  const others = new Set(
    item.lines.map(({ variant }) => variant).filter((text) => !/^\s*(meal|only)\s*$/i.test(text)),
  )
  for (const variant of others) {
    faults.push({
      context: name,
      message: `Its recipe "${variant}" was left out: there are "Meal" and "Only".`,
    })
  }
  for (const price of [meal_price, only_price]) {
    if (price && !isPrice(price)) faults.push({ context: name, message: `${price} is no price.` })
  }
  const meal = {
    price: isPrice(meal_price) ? meal_price : null,
    deliveryPrice: isPrice(delivery_meal_price) ? delivery_meal_price : null,
    lines: linesOf('meal'),
  }
  const only = {
    price: isPrice(only_price) ? only_price : null,
    deliveryPrice: isPrice(delivery_only_price) ? delivery_only_price : null,
    lines: linesOf('only'),
  }
  const dish = {
    key: nameKey(name),
    name,
    isMeal: false,
    category: nameKey(item.category),
    description: item.description || null,
  }
  if (!dish.key) return []
  if (meal.price && only.price) {
    const mealName = `${name} Meal`
    return [
      { ...dish, ...only },
      {
        ...dish,
        ...meal,
        isMeal: true,
        name: mealName,
        key: nameKey(mealName),
        description: item.meal_label || dish.description,
      },
    ]
  }
  // One price is one product, whichever column it stands in. So is its recipe.
  const [first, second] = only.price ? [only, meal] : [meal, only]
  const lines = first.lines.length ? first.lines : second.lines
  if (!first.price && !lines.length) {
    faults.push({ context: name, message: 'Left out: it has neither a price nor a recipe.' })
    return []
  }
  if (!first.price) {
    faults.push({ context: name, message: 'It has no price, so no till offers it until it has one.' })
  }
  return [{ ...dish, ...first, deliveryPrice: first.deliveryPrice ?? second.deliveryPrice, lines }]
}
