/*
 * Writes the sellable side of an import: categories, meal combos, modifiers and delivery prices.
 * Each part first turns names into ids through findOrAdd, which also tells which ids are new, and
 * then writes its rows in bulk from JSON. That set of new ids decides what may be set up from
 * scratch; what the company had before keeps its structure, while prices follow the import.
 */
import type { Sql } from '../../db/database'
import { firstByKey, type ImportRequest, nameKey } from './data'
import type { Dish } from './plan'

const DELIVERY_LEVEL = 'Delivery (Mr D & Uber)'

interface Named {
  id: string
  name: string
}

/** The ids of what a company has, by name, and of what was added for the names that it lacked. */
async function findOrAdd(
  sql: Sql,
  table: 'product_categories' | 'combos' | 'modifier_groups' | 'price_levels',
  tenantId: string,
  names: Iterable<string>,
): Promise<{ ids: Map<string, string>; added: Set<string> }> {
  // The categories name their company in another column than the other three tables. Both names go
  // into the SQL as text, which the closed list of tables allows.
  const tenant = table === 'product_categories' ? 'customer_id' : 'tenant_id'
  const { rows } = await sql.query<Named>(
    `select id, name from ${table} where ${tenant} = $1 order by created_at, id`,
    [tenantId],
  )
  // Rows come oldest first, so where a company has two of the same name, the older one is used.
  const known = firstByKey(rows, ({ name }) => nameKey(name))
  // Blank names have an empty key and are dropped, so a caller finds no id for them. The ids are
  // made here, which lets the result tell new rows from known ones without reading them back.
  const missing = [...firstByKey(names, nameKey)]
    .filter(([key]) => key && !known.has(key))
    .map(([, name]) => ({ id: crypto.randomUUID(), name: name.trim() }))
  await sql.query(
    `insert into ${table} (id, ${tenant}, name)
     select id, $1, name from json_to_recordset($2) new (id uuid, name text)`,
    [tenantId, JSON.stringify(missing)],
  )
  const ids = new Map([...known.values(), ...missing].map(({ id, name }) => [nameKey(name), id]))
  return { ids, added: new Set(missing.map(({ id }) => id)) }
}

export const findCategories = (sql: Sql, tenantId: string, names: readonly string[]) =>
  findOrAdd(sql, 'product_categories', tenantId, names)

/** One button for each meal, which takes the meal's own recipe off the shelf. */
export async function writeCombos(sql: Sql, tenantId: string, dishes: readonly Dish[]): Promise<number> {
  const meals = dishes.filter(({ isMeal }) => isMeal)
  const { ids, added } = await findOrAdd(
    sql,
    'combos',
    tenantId,
    meals.map(({ name }) => name),
  )
  // The lookup by key works only if a dish's key is the nameKey of its name, as that is how ids is
  // keyed.
  const combos = meals.map(({ id, key, price, description }) => ({
    id: ids.get(key),
    price,
    description,
    product_id: id,
    group_id: crypto.randomUUID(),
    is_new: added.has(ids.get(key)!),
  }))
  const given = '(id uuid, price numeric, description text, product_id uuid, group_id uuid, is_new boolean)'
  // New combos were inserted with a name only and get their price here, together with the old
  // ones. A description that is there already stays.
  await sql.query(
    `update combos c set price = new.price, description = coalesce(c.description, new.description)
     from json_to_recordset($1) new ${given} where c.id = new.id`,
    [JSON.stringify(combos)],
  )
  // Only new combos get a group, or a second import would add another "Meal" to each. Both inserts
  // share the group_id made above, and Postgres runs the one in the with clause although nothing
  // reads from it.
  await sql.query(
    `with new as (select * from json_to_recordset($1) new ${given} where is_new), groups as (
       insert into combo_groups (id, combo_id, name) select group_id, id, 'Meal' from new
     )
     insert into combo_group_items (group_id, product_id, is_default) select group_id, product_id, true from new`,
    [JSON.stringify(combos)],
  )
  return added.size
}

/** "BURGERS - Adds" is offered with what stands in the category of that name. */
const sectionOf = (group: string) => nameKey(group.replace(/ - (prompts|adds)$/i, ''))

export async function writeModifiers(
  sql: Sql,
  tenantId: string,
  modifiers: ImportRequest['modifier_items'],
  dishes: readonly Dish[],
): Promise<{ groups: number; items: number }> {
  const { ids, added } = await findOrAdd(
    sql,
    'modifier_groups',
    tenantId,
    modifiers.map(({ group }) => group),
  )
  // The line break can't occur inside a key, because nameKey turns it into a space, so group and
  // name can't run into each other. Numbering starts after repeats are gone and runs on across
  // groups: two items of the first group get 0 and 1, the first of the next gets 2.
  const items = [
    ...firstByKey(
      modifiers.filter(({ group, name }) => nameKey(group) && nameKey(name)),
      ({ group, name }) => `${nameKey(group)}\n${nameKey(name)}`,
    ).values(),
  ].map(({ group, name, price }, display_order) => ({
    group_id: ids.get(nameKey(group)),
    name: name.trim(),
    price_adjustment: price,
    display_order,
  }))
  const rows = JSON.stringify(items)
  const sameItem = 'i.group_id = new.group_id and lower(i.name) = lower(new.name)'
  await sql.query(
    `update modifier_items i set price_adjustment = new.price_adjustment
     from json_populate_recordset(null::modifier_items, $1) new
     where ${sameItem} and i.price_adjustment is distinct from new.price_adjustment`,
    [rows],
  )
  // Counts only items that weren't there; those whose price was changed above are not in the
  // result.
  const { affected } = await sql.query(
    `insert into modifier_items (group_id, name, price_adjustment, display_order)
     select group_id, name, price_adjustment, display_order
     from json_populate_recordset(null::modifier_items, $1) new
     where not exists (select from modifier_items i where ${sameItem})`,
    [rows],
  )
  // Nobody has to choose, and he may choose them all.
  await sql.query(
    `update modifier_groups g set max_select = (select count(*) from modifier_items where group_id = g.id)
     where id = any ($1)`,
    [[...added]],
  )
  // Links that somebody has removed stay away: only what is new on either side is joined.
  const links = [...ids].flatMap(([group, modifier_group_id]) =>
    dishes
      .filter(
        ({ category, isNew }) => category === sectionOf(group) && (isNew || added.has(modifier_group_id)),
      )
      .map(({ id }) => ({ product_id: id, modifier_group_id })),
  )
  // The ids hold all modifier groups of the company, not just the imported ones, so a new dish in
  // "burgers" also joins an older group "burgers - adds".
  await sql.query(
    `insert into product_modifier_groups (product_id, modifier_group_id)
     select product_id, modifier_group_id from json_populate_recordset(null::product_modifier_groups, $1)
     on conflict do nothing`,
    [JSON.stringify(links)],
  )
  return { groups: added.size, items: affected }
}

export async function writeDeliveryPrices(
  sql: Sql,
  tenantId: string,
  dishes: readonly Dish[],
): Promise<number> {
  const { ids } = await findOrAdd(sql, 'price_levels', tenantId, [DELIVERY_LEVEL])
  // A dish without a delivery price, or with 0, is left out, and a price it had at this level
  // stays.
  const prices = dishes
    .filter(({ deliveryPrice }) => deliveryPrice)
    .map(({ id, deliveryPrice }) => ({ product_id: id, price: deliveryPrice }))
  const { affected } = await sql.query(
    `insert into product_price_level_prices (price_level_id, product_id, price)
     select $1, product_id, price from json_populate_recordset(null::product_price_level_prices, $2)
     on conflict (price_level_id, product_id) do update set price = excluded.price`,
    [ids.get(nameKey(DELIVERY_LEVEL)), JSON.stringify(prices)],
  )
  // Includes prices that were overwritten, not only new ones.
  return affected
}
