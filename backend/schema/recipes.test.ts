/*
 * Checks that the cost of a recipe on paper and the stock that a sale takes from the shelf come
 * from the same arithmetic. Unit conversion runs through both the TypeScript functions and the
 * database, and their results are compared. Other tests build products and recipe lines, sell
 * them, and read the quantities that are left. All share one database with one company and one
 * branch, and each makes its own products, so their stock never mixes.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  closesLoop,
  type Ingredient,
  lineCost,
  type RecipeLine,
  recipeCost,
  recipeFigures,
  recipesOf,
  stockTaken,
} from '../../src/catalogue/recipes/recipeCosts'
import { inStockUnits, RECIPE_UNITS, unitProblem } from '../../src/catalogue/recipes/recipeUnits'
import type { Database } from '../db/database'
import { insert as insertInto, openSchema, value } from './openSchema'

let db: Database
let company: string
let branch: string

beforeAll(async () => {
  db = await openSchema()
  company = await insert('customers', { name: 'Grill' })
  branch = await insert('branches', { customer_id: company, name: 'Main', code: 'MA' })
})
afterAll(() => db.close())

const insert = (table: string, row: Record<string, unknown>) => insertInto(db, table, row)

let made = 0
/**
 * Without onHand the product gets no stock row at all; with 0 it gets a row that holds nothing,
 * which a later production batch can fill.
 */
async function product(fields: Record<string, unknown> = {}, onHand?: number) {
  made += 1
  const id = await insert('products', { customer_id: company, name: `P${made}`, sku: `P${made}`, ...fields })
  if (onHand !== undefined) {
    await insert('branch_stock', { branch_id: branch, product_id: id, quantity: onHand })
  }
  return id
}

const use = (product_id: string, component_id: string, quantity: number, more: object = {}) =>
  insert('recipe_items', { product_id, component_id, quantity, ...more })

/**
 * Looks a product up without naming the branch, which is enough as long as this file has a single
 * branch.
 */
const onHand = async (id: string) =>
  Number(await value(db, 'select quantity from branch_stock where product_id = $1', id))

/**
 * The line goes in while the sale is still open, and completing the sale is the last step. The ids
 * are returned so that a test can change the same sale afterwards.
 */
async function sell(product_id: string, quantity = 1) {
  const sale = await insert('sales', { branch_id: branch })
  const line = await insert('sale_items', { sale_id: sale, product_id, quantity, unit_price: 10 })
  await db.query(`update sales set order_status = 'completed' where id = $1`, [sale])
  return { sale, line }
}

/**
 * Reads the recipe lines of all products in the database, including those of earlier tests, each
 * with its component as JSON in the shape that recipesOf takes. Call it again after adding lines:
 * the result is a snapshot.
 */
async function recipes() {
  const { rows } = await db.query<RecipeLine>(
    `select line.*, to_jsonb(component) as component
     from recipe_items line join products component on component.id = component_id`,
  )
  return recipesOf(rows)
}

test('costs of an ingredient what the shelf gives', async () => {
  // Besides the known units, the list has words that a user may type, a unit with a space and
  // capitals, and no unit at all. Both sides must treat these alike too.
  const units = [...Object.keys(RECIPE_UNITS), 'head', 'litre', 'pack', 'bunch', ' KG', '', null]
  const cases = ['each', 'kg', 'litre', 'g', 'pack', null].flatMap((sold_unit) =>
    ['each', 'g', 'ml', 'kg', null].flatMap((base_unit) =>
      [null, 0, 0.5, 1, 12, 500].flatMap((pack_qty_base) =>
        units.map((unit) => ({ sold_unit, base_unit, pack_qty_base, unit })),
      ),
    ),
  )
  const { rows } = await db.query<{ taken: number | null }>(
    `select internal.in_stock_units(1000, unit, sold_unit, base_unit, pack_qty_base)::float8 as taken
     from jsonb_to_recordset($1) as given (unit text, sold_unit text, base_unit text, pack_qty_base numeric, at integer)
     order by at`,
    [JSON.stringify(cases.map((given, at) => ({ ...given, at })))],
  )
  // Null means that the unit cannot be converted, and then both sides must say null. Otherwise
  // they may differ by a millionth at most, since floating point and numeric round differently.
  // Keeping the failing cases, not a count, shows in the test output which combinations disagree.
  const wrong = cases.filter((given, at) => {
    const cost = inStockUnits(1000, given.unit, given)
    const taken = rows[at]!.taken
    return cost === null || taken === null ? cost !== taken : Math.abs(cost - taken) > 0.000001
  })
  expect(wrong).toEqual([])
})

/**
 * The defaults describe something counted singly, with no cost and no price, so a case names only
 * the fields that matter to it.
 */
const ingredient = (fields: Partial<Ingredient>): Ingredient => ({
  sold_unit: 'each',
  base_unit: 'each',
  pack_qty_base: 1,
  cost_excl: 0,
  base_price: 0,
  ...fields,
})
const line = (
  quantity: number,
  unit: string,
  component: Partial<Ingredient>,
  waste_factor = 0,
): RecipeLine => ({
  product_id: 'dish',
  component_id: 'ingredient',
  quantity,
  unit,
  waste_factor,
  is_sub_recipe: false,
  component: ingredient(component),
})

// Quantity is turned into stock units, then multiplied by cost and waste. Beef: 160 g is 0.16 kg,
// × 95 = 15.2, and 5% waste makes 15.96. Lettuce: 50 of 500 g is 0.1, × 12 = 1.2, and 10% waste
// makes 1.32. Bottle: 500 of 750 ml, × 150 = 100. A line that cannot be converted costs null and
// not 0, so that it isn't taken for free.
test.each<[string, RecipeLine, number | null]>([
  ['beef by the kilogram', line(160, 'g', { sold_unit: 'kg', cost_excl: 95 }, 5), 15.96],
  ['flour as a new product has it', line(250, 'g', { sold_unit: 'kg', cost_excl: 20 }), 5],
  ['a lettuce of 500 g', line(50, 'g', { base_unit: 'g', pack_qty_base: 500, cost_excl: 12 }, 10), 1.32],
  ['a whole lettuce of 500 g', line(1, 'each', { base_unit: 'g', pack_qty_base: 500, cost_excl: 12 }), 12],
  ['a bottle of 750 ml', line(0.5, 'l', { base_unit: 'ml', pack_qty_base: 750, cost_excl: 150 }), 100],
  ['two of twelve portions', line(2, 'portion', { pack_qty_base: 12, cost_excl: 60 }), 10],
  ['what has a price and no cost', line(1, 'each', { base_price: 20 }), 20],
  ['a lettuce that nobody has weighed', line(50, 'g', { cost_excl: 12 }), null],
  ['oil by the gram', line(50, 'g', { sold_unit: 'litre', cost_excl: 40 }), null],
  ['a unit that nobody knows', line(2, 'bunch', { cost_excl: 12 }), null],
])('costs %s', (_, used, cost) => {
  // None of these lines is a sub-recipe, so an empty map of recipes is enough.
  const found = lineCost(used, new Map())
  if (cost === null) expect(found).toBeNull()
  else expect(found).toBeCloseTo(cost, 8)
})

test('says why a line costs nothing', () => {
  const problem = (unit: string, fields: Partial<Ingredient>) =>
    unitProblem({ name: 'Lettuce', ...ingredient(fields) }, unit)
  // Grams convert to kilograms without help, so there is no problem to report. A weight of
  // something counted singly needs a yield, and a volume against a weight cannot be converted at
  // all, so the two get different messages.
  expect(problem('g', { sold_unit: 'kg' })).toBeNull()
  expect(problem('kg', {})).toContain('Yield not set for Lettuce.')
  expect(problem('ml', { base_unit: 'g', pack_qty_base: 500 })).toBe(
    'Stock unit is "g", recipe uses "ml" — align the product\'s unit first (Products → Stock → base unit).',
  )
  expect(problem('g', { sold_unit: 'litre' })).toContain('Stock unit is "litre"')
  expect(problem('slice', { base_unit: 'g', pack_qty_base: 500 })).toContain('recipe uses "slice"')
})

test('counts a sub-recipe in the unit of what it makes, on paper and on the shelf', async () => {
  const tomatoes = await product({ sold_unit: 'kg', cost_excl: 20 }, 10)
  const sauce = await product({ sold_unit: 'kg' }, 0)
  const pasta = await product()
  // A kilogram of sauce takes 1.2 kg of tomatoes at 20, which is 24. The pasta uses 0.04 kg of it:
  // 0.04 × 24 = 0.96 in cost, and 0.04 × 1.2 = 0.048 kg of tomatoes.
  await use(sauce, tomatoes, 1.2, { unit: 'kg' })
  await use(pasta, sauce, 0.04, { unit: 'kg', is_sub_recipe: true })
  const known = await recipes()
  expect(recipeCost(pasta, known)).toBeCloseTo(0.96, 8)
  expect([...stockTaken(known.get(pasta)![0]!, known)]).toEqual([[tomatoes, expect.closeTo(0.048, 8)]])
  // There is no sauce on the shelf yet, so the sale takes its tomatoes: 10 − 0.048 = 9.952.
  await sell(pasta)
  expect(await onHand(tomatoes)).toBe(9.952)

  const batch = { tenant_id: company, branch_id: branch, product_id: sauce, quantity_produced: 1 }
  // The finished batch puts 1 kg of sauce on the shelf. The next sale takes 0.04 from that and
  // leaves the tomatoes at 9.952; taking both would count the ingredients twice.
  await insert('production_batches', { ...batch, status: 'completed' })
  await sell(pasta)
  expect([await onHand(tomatoes), await onHand(sauce)]).toEqual([9.952, 0.96])
})

test('refuses a recipe within itself, however long the way, and ends where there is one', async () => {
  const [broth, soup, lunch] = [await product(), await product(), await product()]
  const part = { is_sub_recipe: true }
  await use(soup, broth, 1, part)
  await use(lunch, soup, 1, part)
  const known = await recipes()
  // Lunch holds soup and soup holds broth, so lunch inside broth would close a circle of three.
  // Broth inside lunch closes none, because broth has no parts.
  expect([closesLoop(broth, lunch, known), closesLoop(lunch, broth, known)]).toEqual([true, false])
  await expect(use(broth, lunch, 1, part)).rejects.toThrow('is part of this recipe already')
  await expect(use(broth, broth, 1, part)).rejects.toThrow('is part of this recipe already')
  // The database refuses such a recipe, so the loop is built in memory. The walk must still end:
  // the plain line gives 5, and the line that leads back to the dish itself adds no cost and takes
  // no stock.
  const own = { ...line(1, 'each', { cost_excl: 5 }), product_id: 'a' }
  const loop = recipesOf([own, { ...own, component_id: 'a', is_sub_recipe: true }])
  expect(recipeCost('a', loop)).toBe(5)
  expect([...stockTaken(loop.get('a')![1]!, loop)]).toEqual([])
})

// With the target at 65%, cost may be 35% of the price: 31.5 / 0.35 = 90. At R89 the margin is
// 57.5, and 57.5 / 89 = 64.6%; without VAT, 89 / 1.15 = 77.39 leaves 59.3%. The dish at R100
// reaches its target and gets no suggestion. A price of 0 gives zeros instead of a division by
// zero.
test.each([
  ['none', 89, 31.5, { margin: 57.5, grossProfit: 64.6, withoutVat: 64.6, suggestedPrice: 90 }],
  // Both are true: the guest pays R100, and the shop keeps R86.96 of them.
  ['standard', 100, 29.76, { margin: 70.24, grossProfit: 70.2, withoutVat: 65.8, suggestedPrice: null }],
  ['standard', 89, 31.5, { margin: 57.5, grossProfit: 64.6, withoutVat: 59.3, suggestedPrice: 90 }],
  ['standard', 0, 0, { margin: 0, grossProfit: 0, withoutVat: 0, suggestedPrice: 0 }],
])('measures a dish with VAT "%s" at R%d against its target', (vat_type, retail_incl, cost, expected) => {
  const { margin, grossProfit, withoutVat, suggestedPrice } = recipeFigures(
    { retail_incl, vat_type },
    cost,
    65,
  )
  const rounded = (figure: number, digits: number) => Number(figure.toFixed(digits))
  // Null and 0 pass through the && unrounded, which keeps "no suggestion" apart from a suggestion
  // of 0.
  expect({
    margin: rounded(margin, 2),
    grossProfit: rounded(grossProfit, 1),
    withoutVat: rounded(withoutVat, 1),
    suggestedPrice: suggestedPrice && rounded(suggestedPrice, 2),
  }).toEqual(expected)
})

test('leaves what was sold by an earlier recipe as it was booked', async () => {
  const milk = await product({ sold_unit: 'litre' }, 10)
  const sugar = await product({ sold_unit: 'kg' }, 10)
  const beans = await product({ sold_unit: 'kg' }, 10)
  const [latte, espresso] = [await product(), await product()]
  const recipe = await use(latte, milk, 200, { unit: 'ml' })
  await use(espresso, beans, 20, { unit: 'g' })
  const group = await insert('modifier_groups', { tenant_id: company, name: 'Sugar' })
  const spoon = { group_id: group, name: 'Spoon', stock_item_id: sugar, stock_qty_per_unit: 0.005 }
  const choice = await insert('modifier_items', spoon)
  const { sale, line } = await sell(latte)
  await insert('sale_modifiers', { sale_item_id: line, modifier_item_id: choice, quantity: 2 })
  // This line joins a sale that is already completed, and its beans are taken all the same, as the
  // modifier's sugar was.
  const second = await insert('sale_items', { sale_id: sale, product_id: espresso, unit_price: 10 })
  const left = async () => [await onHand(milk), await onHand(sugar), await onHand(beans)]
  // One latte took 200 ml of milk, two spoons took 2 × 0.005 kg of sugar, and one espresso took 20
  // g of beans.
  expect(await left()).toEqual([9.8, 9.99, 9.98])

  // None of these four changes alters how much was sold, so the shelf must stay as it is, even
  // though the recipe is now 300 ml and the modifier is gone.
  await db.query('update recipe_items set quantity = 300 where id = $1', [recipe])
  await db.query('delete from modifier_items where id = $1', [choice])
  await db.query('update sale_items set subtotal = 12, unit_price = 12 where sale_id = $1', [sale])
  await db.query(`update sales set payment_status = 'refunded' where id = $1`, [sale])
  expect(await left()).toEqual([9.8, 9.99, 9.98])

  // One coffee more is made by the recipe of today, and the other line has nothing to do with it.
  await db.query('update sale_items set quantity = 2 where id = $1', [second])
  expect(await left()).toEqual([9.8, 9.99, 9.96])
  // The second latte takes 300 ml, so the milk falls from 9.8 to 9.5; the first keeps its 200 ml.
  await db.query('update sale_items set quantity = 2 where id = $1', [line])
  expect(await left()).toEqual([9.5, 9.99, 9.96])
  // Voiding gives back what was booked, not what today's recipe says: 200 + 300 ml of milk, and
  // the sugar of a modifier that no longer exists. Two lattes by the new recipe would return 600
  // ml and leave more than 10.
  await db.query(`update sales set payment_status = 'voided' where id = $1`, [sale])
  expect(await left()).toEqual([10, 10, 10])
})
