/*
 * Fills a demonstration company's catalogue, from kitchen stations and suppliers to products,
 * prices and recipes. equipStores has to run before addDepartment, which looks up stations,
 * suppliers and ingredients by the names stored there. Products belong to the company as a whole,
 * while their listing and price are written for each store.
 */
import { roundCents } from '../../../src/shared/money'
import type { Sql } from '../../db/database'
import { insertRows, type Row } from '../generate'
import type { Demonstration } from './company'
import { type Department, INGREDIENT_SUPPLIER, INGREDIENTS, planOf } from './goods'

const VAT = 1.15

/** Before the goods: who cooks them, who delivers them, and where guests sit. */
export async function equipStores(sql: Sql, demo: Demonstration): Promise<void> {
  const { departments, tables } = planOf(demo.businessType)
  // A department without a station adds nothing, and the Set leaves one entry for a name that
  // several departments share.
  const stations = [...new Set(departments.flatMap(({ station }) => station ?? []))]
  await insertRows(
    sql,
    'kitchen_stations',
    demo.stores.flatMap(({ id }) =>
      stations.map((name, display_order) => ({
        branch_id: id,
        name,
        station_type: name === 'Bar' ? 'bar' : 'hot',
        display_order,
      })),
    ),
  )
  // Lays the tables out in rows of five. Table 7 has index 6, so it stands at x = 60 + 1 * 130 =
  // 190 and y = 60 + 1 * 160 = 220. A plan with 0 tables yields no rows.
  await insertRows(
    sql,
    'pos_tables',
    demo.stores.flatMap(({ id }) =>
      Array.from({ length: tables }, (_, index) => ({
        branch_id: id,
        table_number: String(index + 1),
        capacity: index % 3 ? 4 : 2,
        pos_x: 60 + (index % 5) * 130,
        pos_y: 60 + Math.floor(index / 5) * 160,
      })),
    ),
  )
  // Each name may occur only once, because supplierNamed later takes the first row that it finds.
  // The ingredient supplier leads the list and so gets DEM001.
  const suppliers = [
    ...new Set([INGREDIENT_SUPPLIER, ...departments.flatMap(({ supplier }) => supplier ?? [])]),
  ]
  await insertRows(
    sql,
    'fin_suppliers',
    suppliers.map((name, index) => ({
      tenant_id: demo.id,
      book_id: demo.bookId,
      name,
      contact_person: 'Accounts',
      country: 'South Africa',
      account_number: `DEM${String(index + 1).padStart(3, '0')}`,
    })),
  )
  const needed = new Set(departments.flatMap(({ recipe = [] }) => recipe.map(([name]) => name)))
  // A business whose departments have no recipes gets no store room department at all.
  if (needed.size > 0) await addIngredients(sql, demo, [...needed])
}

async function addIngredients(sql: Sql, demo: Demonstration, names: string[]): Promise<void> {
  const department = crypto.randomUUID()
  // Keeps ingredients off the till and sorts them behind the departments that are for sale.
  const look = { button_color: 'hsl(0 0% 15%)', button_icon: 'Package', show_on_pos: false, sort_order: 99 }
  await insertRows(sql, 'department_groups', [
    { id: department, tenant_id: demo.id, name: 'Stores', ...look },
  ])
  const category = crypto.randomUUID()
  await insertRows(sql, 'product_categories', [
    { id: category, customer_id: demo.id, name: 'Stores', display_order: 99 },
  ])
  const supplier = await supplierNamed(sql, demo, INGREDIENT_SUPPLIER)
  // Every name used in a recipe needs a cost in INGREDIENTS, since the price is worked out from
  // it: eggs at 2.90 get 2.90 * 1.5 = 4.35.
  await insertRows(
    sql,
    'products',
    names.map((name, index) => ({
      customer_id: demo.id,
      sku: `DEMO-S${String(index + 1).padStart(2, '0')}`,
      name,
      category_id: category,
      department_group_id: department,
      supplier_id: supplier,
      product_type: 'ingredient',
      vat_type: 'standard',
      cost_excl: INGREDIENTS[name],
      ...priced(roundCents(INGREDIENTS[name]! * 1.5)),
    })),
  )
}

/**
 * Four decimals keep the price without VAT exact enough to lead back to the shelf price: 95 / 1.15
 * = 82.6087, and with VAT that rounds to 95.00 again.
 */
const priced = (retail_incl: number) => ({
  retail_incl,
  base_price: Number((retail_incl / VAT).toFixed(4)),
})

async function supplierNamed(sql: Sql, demo: Demonstration, name: string): Promise<string> {
  const { rows } = await sql.query<{ id: string }>(
    'select id from fin_suppliers where tenant_id = $1 and name = $2',
    [demo.id, name],
  )
  // Throws if the supplier hasn't been created yet.
  return rows[0]!.id
}

/** One department with its goods, listed in all stores. */
export async function addDepartment(sql: Sql, demo: Demonstration, department: Department, place: number) {
  const { name, colour, icon, margin, goods, supplier, station, mealType, recipe = [] } = department
  const category = crypto.randomUUID()
  const group = crypto.randomUUID()
  await insertRows(sql, 'product_categories', [
    { id: category, customer_id: demo.id, name, color: colour, display_order: place },
  ])
  await insertRows(sql, 'department_groups', [
    { id: group, tenant_id: demo.id, name, button_color: colour, button_icon: icon, sort_order: place },
  ])
  // A product has one station for the whole company, and it is taken from the first store. A
  // department without a station passes null, which equals nothing in SQL, so no row comes back
  // and the product's station stays undefined.
  const { rows: stations } = await sql.query<{ id: string }>(
    'select id from kitchen_stations where branch_id = $1 and name = $2',
    [demo.stores[0]!.id, station ?? null],
  )
  const supplier_id = supplier && (await supplierNamed(sql, demo, supplier))
  // The number in the sku leaves room for ten goods in each department: the third product at place
  // 2 gets 023, and an eleventh would take the first number of place 3. The cost is worked back
  // from the margin: at 95 with 66 per cent, 95 / 1.15 * 0.34 = 28.09.
  const products: Row[] = goods.map(([product, price, picture], index) => ({
    id: crypto.randomUUID(),
    customer_id: demo.id,
    sku: `DEMO-${String(place * 10 + index + 1).padStart(3, '0')}`,
    name: product,
    image_url: `/goods/${picture}.svg`,
    category_id: category,
    department_group_id: group,
    kitchen_station_id: stations[0]?.id,
    supplier_id,
    product_type: 'sellable',
    vat_type: 'standard',
    cost_excl: roundCents((price / VAT) * (1 - margin / 100)),
    meal_type: mealType,
    prep_time_minutes: station ? 10 : undefined,
    bom_enabled: recipe.length > 0,
    ...priced(price),
  }))
  await insertRows(sql, 'products', products)
  await insertRows(
    sql,
    'branch_products',
    demo.stores.flatMap((store) =>
      products.map((product, index) => ({
        branch_id: store.id,
        product_id: product.id,
        price: product.retail_incl,
        button_position: place * 10 + index,
        is_kiosk_visible: true,
      })),
    ),
  )
  if (recipe.length === 0) return
  // Every dish of the department gets the whole recipe, so two parts and five burgers make ten
  // rows. Parts are matched by name within the company, and the ingredients must already be there,
  // because a name without a product adds no row.
  await sql.query(
    `insert into recipe_items (product_id, component_id, quantity, unit, display_order)
     select dish.id, products.id, quantity, 'each', place
     from jsonb_to_recordset($2) as part (name text, quantity numeric, place integer)
     join products on products.name = part.name and customer_id = $1
     cross join unnest($3::uuid[]) as dish (id)`,
    [
      demo.id,
      JSON.stringify(recipe.map(([part, quantity], index) => ({ name: part, quantity, place: index + 1 }))),
      products.map(({ id }) => id),
    ],
  )
}
