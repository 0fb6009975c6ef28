/*
 * Reads the products a company has and writes what an import's plan makes of them: products, costs
 * and recipes. What readProducts returns serves both the matching in planImport and the numbering
 * in writeProducts. Products have to be written before updateCosts and writeRecipes run, since
 * both join the products table by ids that the plan has given. Rows travel as one JSON parameter
 * that SQL unfolds.
 */
import type { Sql } from '../../db/database'
import type { ImportFault } from './data'
import type { Dish, Ingredient, KnownProduct, Plan } from './plan'
import { unitCalled, YIELDS } from './units'

/*
 * A few statements for all rows: the embedded database serves nobody else meanwhile, and each statement costs more than
 * its rows.
 */

export async function readProducts(sql: Sql, tenantId: string): Promise<KnownProduct[]> {
  // planImport takes the first that fits among products of one name, so active ones stand before
  // inactive and older before newer. The id settles ties.
  const { rows } = await sql.query<KnownProduct>(
    `select id, name, sku, product_type as type, sold_unit as "soldUnit" from products
     where customer_id = $1 order by is_active desc, created_at, id`,
    [tenantId],
  )
  return rows
}

/** Codes go on from the highest that an import has given. */
function skusAfter(products: readonly KnownProduct[], prefix: string): () => string {
  // MENU-0007 and MENU-0012 make the next one MENU-0013; with no such code it starts at MENU-0001.
  // Codes of another form count as 0, also those with more than nine digits. Past 9999 the number
  // grows to five digits, which the pattern still reads.
  const pattern = new RegExp(`^${prefix}-(\\d{1,9})$`)
  let last = Math.max(0, ...products.map(({ sku }) => Number(pattern.exec(sku)?.[1] ?? 0)))
  return () => `${prefix}-${String(++last).padStart(4, '0')}`
}

export async function writeProducts(
  sql: Sql,
  tenantId: string,
  { dishes, ingredients }: Plan,
  known: readonly KnownProduct[],
  categories: ReadonlyMap<string, string>,
): Promise<void> {
  const nextDish = skusAfter(known, 'MENU')
  const nextIngredient = skusAfter(known, 'ING')
  // An ingredient that is sold as it is bears its dish's id and isn't new, so the two make one row
  // here. Codes are drawn after the filter, so known products use none up.
  const rows = [
    ...dishes.filter(({ isNew }) => isNew).map((dish) => ({ ...dishRow(dish, categories), sku: nextDish() })),
    ...[...ingredients.values()]
      .filter(({ isNew }) => isNew)
      .map((ingredient) => ({ ...ingredientRow(ingredient), sku: nextIngredient() })),
  ]
  await sql.query(
    `insert into products (
       id, customer_id, sku, name, description, product_type, category_id, retail_incl, cost_excl,
       sold_unit, allow_decimal_qty, base_unit, pack_qty_base, bom_enabled)
     select
       id, $1, sku, name, description, product_type, category_id, retail_incl, cost_excl,
       sold_unit, sold_unit in ('kg', 'litre'), base_unit, pack_qty_base, coalesce(bom_enabled, false)
     from json_populate_recordset(null::products, $2)`,
    [tenantId, JSON.stringify(rows)],
  )
  // A known dish takes the workbook's price if there is one; category and description just fill
  // gaps. A product that was an ingredient becomes sellable, and bom_enabled can be turned on here
  // but not off.
  await sql.query(
    `update products p
     set
       retail_incl = coalesce(new.retail_incl, p.retail_incl),
       category_id = coalesce(p.category_id, new.category_id),
       description = coalesce(nullif(p.description, ''), new.description),
       product_type = case when p.product_type = 'ingredient' then new.product_type else p.product_type end,
       bom_enabled = p.bom_enabled or new.bom_enabled
     from json_populate_recordset(null::products, $1) new
     where p.id = new.id`,
    [JSON.stringify(dishes.filter(({ isNew }) => !isNew).map((dish) => dishRow(dish, categories)))],
  )
}

const dishRow = (dish: Dish, categories: ReadonlyMap<string, string>) => ({
  id: dish.id,
  name: dish.name,
  description: dish.description,
  product_type: 'sellable',
  category_id: categories.get(dish.category) ?? null,
  retail_incl: dish.price,
  sold_unit: 'each',
  base_unit: 'each',
  pack_qty_base: 1,
  bom_enabled: dish.lines.length > 0,
})

/**
 * Beef at 0.09 a gram comes here with a stockCost of 90 a kilogram, and gets g as base_unit and
 * 1000 as pack_qty_base.
 */
function ingredientRow({ id, name, stockUnit, stockCost }: Ingredient) {
  const [base_unit, pack_qty_base] = YIELDS[stockUnit]
  return {
    id,
    name,
    product_type: 'ingredient',
    cost_excl: stockCost,
    sold_unit: stockUnit,
    base_unit,
    pack_qty_base,
  }
}

/** A pack yields one piece until somebody says how many. */
const isUnclear = (line: string) => `(
  internal.in_stock_units(1, ${line}.unit, p.sold_unit, p.base_unit, p.pack_qty_base) is null
  or ${line}.unit = 'each' and p.sold_unit in ('pack', 'case') and coalesce(p.pack_qty_base, 1) <= 1)`

/** Costs of a workbook may be by another unit than the one in which the product's stock is counted. */
export async function updateCosts(sql: Sql, ingredients: readonly Ingredient[]): Promise<number> {
  // The cost is divided by the share of a stock unit that one workbook unit makes: 0.09 a gram, at
  // 0.001 kg to the gram, gives 90 a kilogram. nullif turns a share of 0 into null, which the last
  // condition drops. Unchanged costs are skipped, so the count is of real changes.
  const { affected } = await sql.query(
    `with listed as materialized (
       select p.id, round(new.cost / nullif(
         internal.in_stock_units(1, new.unit, p.sold_unit, p.base_unit, p.pack_qty_base), 0), 4) as cost
       from json_to_recordset($1) new (id uuid, cost numeric, unit text)
       join products p on p.id = new.id
       where not ${isUnclear('new')}
     )
     update products p set cost_excl = listed.cost
     from listed
     where p.id = listed.id and listed.cost > 0 and p.cost_excl is distinct from listed.cost`,
    [
      JSON.stringify(
        ingredients.filter(({ cost }) => cost > 0).map(({ id, cost, unit }) => ({ id, cost, unit })),
      ),
    ],
  )
  return affected
}

/** The workbook's recipe takes the place of the one that a dish has. */
export async function writeRecipes(
  sql: Sql,
  { dishes, ingredients }: Plan,
  keyOf: (name: string) => string,
): Promise<{ count: number; faults: ImportFault[] }> {
  const faults: ImportFault[] = []
  const lines = dishes.flatMap((dish) =>
    dish.lines.flatMap(({ ingredient, uom, qty }, display_order) => {
      // keyOf has to make the same keys as the plan did, or nothing is found. A line with a blank
      // name has no entry in the map and drops out without a fault.
      const component = ingredients.get(keyOf(ingredient))
      if (!component) return []
      if (!(qty > 0)) {
        faults.push({
          context: dish.name,
          message: `Its recipe doesn't say how much ${component.name} it takes.`,
        })
        return []
      }
      const { unit } = unitCalled(uom)
      return [{ product_id: dish.id, component_id: component.id, quantity: qty, unit, display_order }]
    }),
  )
  // Dishes without lines in the workbook aren't in this list and keep the recipe they have.
  const cooked = dishes.filter((dish) => dish.lines.length).map(({ id }) => id)
  await sql.query('delete from recipe_items where product_id = any ($1)', [cooked])
  await sql.query(
    `insert into recipe_items (product_id, component_id, quantity, unit, display_order)
     select product_id, component_id, quantity, unit, display_order
     from json_populate_recordset(null::recipe_items, $1)`,
    [JSON.stringify(lines)],
  )
  // Has to follow the insert, as it reads the units back from recipe_items.
  const { rows: unclear } = await sql.query<{ name: string; unit: string; soldUnit: string }>(
    `with used as materialized (
       select distinct component_id, unit from recipe_items where product_id = any ($1)
     )
     select p.name, used.unit, p.sold_unit as "soldUnit"
     from used join products p on p.id = used.component_id
     where ${isUnclear('used')}
     order by p.name, used.unit`,
    [cooked],
  )
  for (const { name, unit, soldUnit } of unclear) {
    faults.push({
      context: name,
      message: `Recipes take it by "${unit}" and its stock is counted by "${soldUnit}". Fill in "Base units per pack" on its stock card: until then sales take the wrong amount off the shelf.`,
    })
  }
  return { count: lines.length, faults }
}
