/*
 * Seeds combos with their groups and choices, a set menu with its courses, and the meal types and
 * units of the demo tenant. The nested lists are flattened into one table per level, parents
 * first, and idOf ties the levels together. Products are looked up by name, so each name must
 * match the catalogue exactly.
 */
import type { Sql } from '../db/database'
import { productNamed } from './catalogue'
import { DEMO_TENANT_ID } from './company'
import { idOf, insertRows } from './rows'

const tenant_id = DEMO_TENANT_ID

/**
 * The extra is added to the combo's price when this product is chosen; without one it is 0.
 */
type Choice = [product: string, extra?: number]
const COMBOS: { name: string; price: number; groups: [name: string, choices: Choice[]][] }[] = [
  {
    name: 'Burger lunch',
    price: 145,
    groups: [
      ['Burger', [['Classic beef burger'], ['Cheese burger', 10], ['Bean and beetroot burger']]],
      ['Drink', [['Cola 330 ml'], ['Lemonade 330 ml'], ['Still water 500 ml']]],
    ],
  },
  {
    name: 'Coffee and cake',
    price: 89,
    groups: [
      ['Coffee', [['Flat white'], ['Americano'], ['Latte', 2]]],
      ['Cake', [['Melktert slice'], ['Chocolate brownie', 8], ['Cheesecake', 12]]],
    ],
  },
]

const DINNER: Record<string, string[]> = {
  Starter: ['Soup of the day', 'Calamari strips', 'Greek salad'],
  Main: ['Bobotie with yellow rice', 'Line fish of the day', 'Sirloin 250 g', 'Vegetarian pizza'],
  Dessert: ['Malva pudding with custard', 'Cheesecake'],
}

export async function seedMenus(sql: Sql): Promise<void> {
  await insertRows(
    sql,
    'combos',
    COMBOS.map(({ name, price }) => ({ id: idOf('combo', name), tenant_id, name, price })),
  )
  // The id includes the combo's name, so two combos can each have a group called Drink. Position
  // within the combo gives the display order.
  const groups = COMBOS.flatMap((combo) =>
    combo.groups.map(([name, choices], display_order) => ({
      id: idOf('combo', combo.name, name),
      combo: combo.name,
      name,
      choices,
      display_order,
    })),
  )
  await insertRows(
    sql,
    'combo_groups',
    groups.map(({ id, combo, name, display_order }) => ({
      id,
      combo_id: idOf('combo', combo),
      name,
      display_order,
    })),
  )
  // The first choice of each group is the default, so the order of the lists matters. A coffee and
  // cake at 89 with a latte at 2 extra and cheesecake at 12 comes to 103.
  await insertRows(
    sql,
    'combo_group_items',
    groups.flatMap(({ id, choices }) =>
      choices.map(([name, extra], display_order) => ({
        group_id: id,
        product_id: productNamed(name).id,
        price_adjustment: extra ?? 0,
        is_default: display_order === 0,
        display_order,
      })),
    ),
  )

  const dinner = idOf('set menu', 'Three-course dinner')
  await insertRows(sql, 'set_menus', [
    { id: dinner, tenant_id, name: 'Three-course dinner', description: 'From 18:00', price: 345 },
  ])
  // The keys of DINNER become the course groups, and the order starts again at 0 in each. The
  // sirloin adds 45, which takes the dinner from 345 to 390.
  await insertRows(
    sql,
    'set_menu_items',
    Object.entries(DINNER).flatMap(([course_group, names]) =>
      names.map((name, display_order) => ({
        set_menu_id: dinner,
        product_id: productNamed(name).id,
        course_group,
        price_adjustment: name === 'Sirloin 250 g' ? 45 : 0,
        display_order,
      })),
    ),
  )
  // Exactly one dish from each course; course_group must be spelt as in the items above.
  await insertRows(
    sql,
    'set_menu_limits',
    Object.keys(DINNER).map((course_group) => ({
      set_menu_id: dinner,
      course_group,
      min_select: 1,
      max_select: 1,
    })),
  )
  await insertRows(
    sql,
    'meal_types',
    ['Breakfast', 'Lunch', 'Dinner'].map((name, sort_order) => ({
      tenant_id,
      name,
      is_main_meal: name !== 'Breakfast',
      sort_order,
    })),
  )
  await insertRows(
    sql,
    'units_of_measure',
    ['each', 'kg', 'g', 'litre', 'ml', 'pack', 'case'].map((name) => ({ tenant_id, name })),
  )
}
