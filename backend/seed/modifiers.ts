/*
 * Defines the choices that go with products, such as milk or a side, and writes them as groups,
 * items and links to products. The list is exported because the sales history draws from it too,
 * so a change here also changes the sales made up there. Groups are inserted first, as both items
 * and links refer to them.
 */
import type { Sql } from '../db/database'
import { productNamed } from './catalogue'
import { DEMO_TENANT_ID } from './company'
import { idOf, insertRows } from './rows'

export interface SeededChoice {
  id: string
  name: string
  price: number
  /** What it takes from the shelf, and how much of it. */
  stock?: [product: string, quantity: number]
}

/**
 * Here, for lists product names, which productNamed must be able to find. A required group asks
 * for at least one choice, and max is the most that may be taken.
 */
interface ModifierGroup {
  name: string
  for: string[]
  required?: boolean
  max: number
  choices: SeededChoice[]
}

/**
 * The group is part of the id, so the same name can stand in two groups. It need not be the
 * group's title: the steak choices use a shorter word, while their group_id comes from the title
 * itself.
 */
function choice(group: string, name: string, price = 0, stock?: SeededChoice['stock']): SeededChoice {
  return { id: idOf('modifier', group, name), name, price, stock }
}

/**
 * The order of groups and choices becomes their display order.
 */
export const MODIFIER_GROUPS: ModifierGroup[] = [
  {
    name: 'Milk',
    for: ['Flat white', 'Cappuccino', 'Latte', 'Mocha', 'Red cappuccino', 'Chai latte', 'Iced coffee'],
    max: 1,
    choices: [
      choice('Milk', 'Full cream'),
      choice('Milk', 'Oat milk', 8, ['Oat milk barista', 0.16]),
      choice('Milk', 'Almond milk', 9, ['Almond milk', 0.16]),
    ],
  },
  {
    name: 'Coffee extras',
    for: ['Espresso', 'Americano', 'Flat white', 'Cappuccino', 'Latte', 'Mocha', 'Iced coffee'],
    max: 3,
    choices: [
      choice('Coffee extras', 'Extra shot', 9, ['Coffee beans', 0.009]),
      choice('Coffee extras', 'Decaf', 5),
      choice('Coffee extras', 'Vanilla syrup', 8),
    ],
  },
  {
    name: 'How would you like it?',
    for: ['Sirloin 250 g', 'Rump 300 g', 'Fillet 200 g'],
    required: true,
    max: 1,
    choices: ['Rare', 'Medium rare', 'Medium', 'Medium well', 'Well done'].map((name) =>
      choice('Steak', name),
    ),
  },
  {
    name: 'Side',
    for: [
      'Sirloin 250 g',
      'Rump 300 g',
      'Fillet 200 g',
      'Lamb chops',
      'Half peri-peri chicken',
      'Pork ribs 500 g',
    ],
    required: true,
    max: 1,
    choices: [
      choice('Side', 'Chips', 0, ['Frying potatoes', 0.25]),
      choice('Side', 'Side salad'),
      choice('Side', 'Pap and chakalaka'),
      choice('Side', 'Sweet potato fries', 12),
    ],
  },
  {
    name: 'Burger extras',
    for: [
      'Classic beef burger',
      'Cheese burger',
      'Chicken prego roll',
      'Ostrich burger',
      'Bean and beetroot burger',
    ],
    max: 4,
    choices: [
      choice('Burger extras', 'Cheese', 12, ['Cheddar slice', 1]),
      choice('Burger extras', 'Bacon', 22, ['Streaky bacon', 0.04]),
      choice('Burger extras', 'Avocado', 25, ['Avocado', 0.5]),
      choice('Burger extras', 'Fried egg', 12),
    ],
  },
]

export async function seedModifiers(sql: Sql): Promise<void> {
  await insertRows(
    sql,
    'modifier_groups',
    MODIFIER_GROUPS.map(({ name, required, max }, display_order) => ({
      id: idOf('modifier group', name),
      tenant_id: DEMO_TENANT_ID,
      name,
      min_select: required ? 1 : 0,
      max_select: max,
      is_required: Boolean(required),
      display_order,
    })),
  )
  // A choice without stock gives undefined for both stock columns; insertRows leaves these out, so
  // they get their defaults. Oat milk takes 0.16 of its product from the shelf for each unit sold.
  await insertRows(
    sql,
    'modifier_items',
    MODIFIER_GROUPS.flatMap((group) =>
      group.choices.map(({ id, name, price, stock }, display_order) => ({
        id,
        group_id: idOf('modifier group', group.name),
        name,
        price_adjustment: price,
        display_order,
        stock_item_id: stock && productNamed(stock[0]).id,
        stock_qty_per_unit: stock?.[1],
      })),
    ),
  )
  // A product gets one row for each group that names it: a sirloin has two, for how it is done and
  // for the side.
  await insertRows(
    sql,
    'product_modifier_groups',
    MODIFIER_GROUPS.flatMap((group) =>
      group.for.map((name) => ({
        product_id: productNamed(name).id,
        modifier_group_id: idOf('modifier group', group.name),
      })),
    ),
  )
}
