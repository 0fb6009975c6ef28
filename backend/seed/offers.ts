/*
 * Fills the database with what the demonstration company offers beyond plain products: choices on
 * dishes, recipes, packs, combos, a set menu, price levels, vouchers and a promotion. The
 * constants hold this data by product name, and the insert steps turn each name into an id through
 * productNamed, so the spelling has to match the catalogue. Ids that several rows share come from
 * idOf with the same words each time, so none has to be read back from the database. Parent rows
 * go in before the rows that carry their id.
 */
import { roundCents } from '../../src/shared/money'
import type { Sql } from '../db/database'
import { productNamed, SEEDED_PRODUCTS, withCheckDigit } from './catalogue'
import { DEMO_TENANT_ID } from './company'
import { at, idOf, insertRows } from './rows'

const tenant_id = DEMO_TENANT_ID

export interface SeededChoice {
  id: string
  name: string
  /**
   * Stored as price_adjustment, so 0 means that the choice leaves the price of the dish as it is.
   */
  price: number
  /** What it takes from the shelf, and how much of it. */
  stock?: [product: string, quantity: number]
}

interface ModifierGroup {
  name: string
  /**
   * Product names; each becomes one row that links the product to this group.
   */
  for: string[]
  required?: boolean
  max: number
  choices: SeededChoice[]
}

/**
 * The id comes from the group word and the name together, so the same name in two groups gets two
 * ids. The group word need not be the group's title: the steak choices use 'Steak' under 'How
 * would you like it?'. Changing either word changes the id.
 */
function choice(group: string, name: string, price = 0, stock?: SeededChoice['stock']): SeededChoice {
  return { id: idOf('modifier', group, name), name, price, stock }
}

/**
 * The place in this list becomes display_order, and so does the place of each choice within its
 * group.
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

type Part = [ingredient: string, quantity: number, unit: string]
const BURGER: Part[] = [
  ['Beef patty 160 g', 1, 'each'],
  ['Burger bun', 1, 'each'],
  ['Frying potatoes', 200, 'g'],
  ['Frying oil', 20, 'ml'],
]
/**
 * Three pizzas below share this very array, so a change here changes the recipe of all three. The
 * burgers copy BURGER only where they add to it.
 */
const PIZZA: Part[] = [
  ['Pizza dough ball', 1, 'each'],
  ['Mozzarella', 120, 'g'],
  ['Tomato and basil sauce', 80, 'g'],
]
const SHOT: Part = ['Coffee beans', 18, 'g']

/**
 * Keys are dishes, and the parts are products too. The order of the parts is kept as
 * display_order.
 */
const RECIPES: Record<string, Part[]> = {
  'Classic beef burger': BURGER,
  'Cheese burger': [...BURGER, ['Cheddar slice', 2, 'each']],
  'Bacon and avocado burger': [...BURGER, ['Streaky bacon', 40, 'g'], ['Avocado', 0.5, 'each']],
  'Margherita pizza': PIZZA,
  'Boerewors pizza': PIZZA,
  'Vegetarian pizza': PIZZA,
  'Hand-cut chips': [
    ['Frying potatoes', 300, 'g'],
    ['Frying oil', 30, 'ml'],
  ],
  'Sirloin 250 g': [['Beef sirloin whole', 250, 'g']],
  Espresso: [SHOT],
  Americano: [SHOT],
  'Flat white': [SHOT, ['Full cream milk bulk', 160, 'ml']],
  Cappuccino: [SHOT, ['Full cream milk bulk', 150, 'ml']],
  Latte: [SHOT, ['Full cream milk bulk', 220, 'ml']],
}

/** Packs that are scanned or picked as one: how many singles, and their price together. */
const PACKS: [product: string, name: string, quantity: number, price: number][] = [
  ['Cola 330 ml', '6-pack', 6, 74.99],
  ['Lemonade 330 ml', '6-pack', 6, 74.99],
  ['Still water 500 ml', 'Case of 24', 24, 189.99],
  ['Potato crisps salted 120 g', 'Box of 12', 12, 239.99],
  ['Long life milk 1 l', 'Case of 6', 6, 117.99],
]

/**
 * The one price at the end of a row applies to every name in it; variants with different prices
 * would need rows of their own.
 */
const VARIANTS: [product: string, names: string[], price: number][] = [
  ['Tillora braai apron', ['Small', 'Medium', 'Large'], 0],
  ['Ice cream scoop', ['Vanilla', 'Chocolate', 'Caramel'], 0],
  ['Fruit chews', ['Grape', 'Strawberry', 'Lemon'], 0],
  ['Cheesecake', ['Baked', 'Lemon fridge'], 0],
]

/**
 * The second value is what this choice adds to the price of the combo; left out, it counts as 0.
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

/**
 * The keys are used twice, as course_group of the dishes and of the limits, so both sets of rows
 * carry the same course names.
 */
const DINNER: Record<string, string[]> = {
  Starter: ['Soup of the day', 'Calamari strips', 'Greek salad'],
  Main: ['Bobotie with yellow rice', 'Line fish of the day', 'Sirloin 250 g', 'Vegetarian pizza'],
  Dessert: ['Malva pudding with custard', 'Cheesecake'],
}

/**
 * The steps run one after the other on the same connection object, and an error in one stops those
 * after it.
 */
export async function seedOffers(sql: Sql): Promise<void> {
  await seedModifiers(sql)
  await seedRecipesAndPacks(sql)
  await seedMenus(sql)
  await seedPriceLevels(sql)
}

async function seedModifiers(sql: Sql): Promise<void> {
  // A required group asks for at least one choice, an optional one for none: Milk gets 0 to 1,
  // Side gets 1 to 1 and Burger extras 0 to 4. Keep max at 1 or more for a required group, or the
  // minimum would be above the maximum.
  await insertRows(
    sql,
    'modifier_groups',
    MODIFIER_GROUPS.map(({ name, required, max }, display_order) => ({
      id: idOf('modifier group', name),
      tenant_id,
      name,
      min_select: required ? 1 : 0,
      max_select: max,
      is_required: Boolean(required),
      display_order,
    })),
  )
  // A choice without stock leaves both stock columns undefined. Oat milk gives an adjustment of 8,
  // the id of 'Oat milk barista' and 0.16 per unit.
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
  // A product may stand in several groups and gets a row for each: 'Flat white' is linked to Milk
  // and to Coffee extras, 'Sirloin 250 g' to the way it is done and to Side.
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

async function seedRecipesAndPacks(sql: Sql): Promise<void> {
  // Only parts measured in grams get a waste factor; millilitres and pieces get 0. Places count
  // from 1 here, not from 0 as in the modifier tables. For 'Cheese burger' the potatoes are third
  // with 200 g and factor 3, and the cheddar slices come fifth with factor 0.
  await insertRows(
    sql,
    'recipe_items',
    Object.entries(RECIPES).flatMap(([dish, parts]) =>
      parts.map(([ingredient, quantity, unit], index) => ({
        product_id: productNamed(dish).id,
        component_id: productNamed(ingredient).id,
        quantity,
        unit,
        waste_factor: unit === 'g' ? 3 : 0,
        display_order: index + 1,
      })),
    ),
  )
  // Has to follow the insert above, because it finds the dishes by reading recipe_items. Run
  // earlier, it would miss the dishes that were just added.
  await sql.exec('update products set bom_enabled = true where id in (select product_id from recipe_items)')

  // Each pack yields two rows: the single as base unit and the pack with its size and price. A
  // product listed twice in PACKS would get two base rows, so a second pack size needs a change
  // here.
  await insertRows(
    sql,
    'product_units',
    PACKS.flatMap(([name, unit_name, quantity_per_unit, sell_price]) => [
      { tenant_id, product_id: productNamed(name).id, unit_name: 'Single', is_base_unit: true },
      {
        tenant_id,
        product_id: productNamed(name).id,
        unit_name,
        quantity_per_unit,
        sell_price,
        is_purchase_unit: true,
        sort_order: 1,
      },
    ]),
  )
  // Twelve digits go to withCheckDigit: eight fixed ones and the place in PACKS, counted from 1
  // and padded to four. The first pack gives 601990000001. Reordering PACKS therefore gives
  // products other barcodes; add new packs at the end.
  await insertRows(
    sql,
    'product_barcodes',
    PACKS.map(([name, label, pack_qty], index) => ({
      product_id: productNamed(name).id,
      barcode: withCheckDigit(`60199000${String(index + 1).padStart(4, '0')}`),
      label,
      pack_qty,
    })),
  )
  // When the six-packs are sold out, someone breaks open a tray.
  await insertRows(sql, 'product_bundles', [
    {
      tenant_id,
      parent_product_id: productNamed('Eggs large 30 tray').id,
      child_product_id: productNamed('Eggs large 6').id,
      child_quantity: 5,
      auto_deduct_child: false,
      auto_break_down: true,
    },
  ])
  // The sku is that of the product plus the place of the variant, so the Medium apron ends in -2.
  // Reordering the names moves the skus to other variants.
  await insertRows(
    sql,
    'product_variants',
    VARIANTS.flatMap(([name, variants, price_adjustment]) =>
      variants.map((variant_name, index) => ({
        product_id: productNamed(name).id,
        variant_name,
        sku: `${productNamed(name).sku}-${index + 1}`,
        price_adjustment,
      })),
    ),
  )
}

async function seedMenus(sql: Sql): Promise<void> {
  await insertRows(
    sql,
    'combos',
    COMBOS.map(({ name, price }) => ({ id: idOf('combo', name), tenant_id, name, price })),
  )
  // Flattened once because two inserts need it. The combo's name is part of the id, so two combos
  // can both have a group called 'Drink' without sharing an id.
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
  // The first choice of each group is the default, so the order in COMBOS matters. In 'Burger
  // lunch' that is the classic burger with no extra, while 'Cheese burger' gets an adjustment of
  // 10.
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

  // Kept in a constant because the menu, its dishes and its limits all carry it.
  const dinner = idOf('set menu', 'Three-course dinner')
  await insertRows(sql, 'set_menus', [
    { id: dinner, tenant_id, name: 'Three-course dinner', description: 'From 18:00', price: 345 },
  ])
  // The sirloin's surcharge of 45 hangs on its name; a new name in DINNER alone would silently
  // make it 0. Places start again from 0 in each course.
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
  // One row for each course with 1 as both minimum and maximum: a guest takes exactly one starter,
  // one main and one dessert.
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

/**
 * Shared by the level itself and the product prices that belong to it, and exported for use
 * elsewhere.
 */
export const WHOLESALE_ID = idOf('price level', 'Wholesale')

async function seedPriceLevels(sql: Sql): Promise<void> {
  await insertRows(sql, 'price_levels', [
    {
      id: WHOLESALE_ID,
      tenant_id,
      name: 'Wholesale',
      description: 'Spaza shops and caterers',
      default_discount_percent: 5,
    },
    { id: idOf('price level', 'Staff'), tenant_id, name: 'Staff', default_discount_percent: 15 },
  ])
  // Staples get a price of their own at 8% off, apart from the level's general 5%. A price of
  // 24.99 becomes 22.9908 and is rounded to 22.99.
  await insertRows(
    sql,
    'product_price_level_prices',
    SEEDED_PRODUCTS.filter(({ group }) => group.name === 'Staples').map(({ id, price }) => ({
      price_level_id: WHOLESALE_ID,
      product_id: id,
      price: roundCents(price * 0.92),
    })),
  )
  // The fixed voucher is an amount and asks for an order of at least 200; the percentage one sets
  // no minimum here.
  await insertRows(sql, 'vouchers', [
    { tenant_id, code: 'WELKOM50', voucher_type: 'fixed', value: 50, min_order_amount: 200, max_uses: 500 },
    { tenant_id, code: 'BRAAI10', voucher_type: 'percentage', value: 10, max_uses: 500 },
  ])
  // The dates are counted from the day of seeding, so the period has begun 30 days earlier and
  // runs for 90 more.
  await insertRows(sql, 'promotions', [
    {
      tenant_id,
      name: 'Happy hour',
      description: 'Draught beer from 16:00 to 18:00',
      promotion_type: 'happy_hour',
      value: 20,
      start_date: at(-30, '16:00'),
      end_date: at(90, '18:00'),
      applies_to: 'category',
    },
  ])
}
