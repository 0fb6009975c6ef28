/*
 * Takes one import from the check of rights to its log entry. planImport settles which products
 * are matched or new, and the writers then work from that plan, so its ids tie products, recipes
 * and stock together. Categories come before products because these refer to them. Faults in the
 * workbook are gathered in errors and returned beside the counts, while a missing right to the
 * company or the named branch ends the call with a Refusal.
 */
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { type ImportFault, importRequest, nameKey } from './data'
import { writeLocations } from './locations'
import { findCategories, writeCombos, writeDeliveryPrices, writeModifiers } from './menu'
import { planImport } from './plan'
import { readProducts, updateCosts, writeProducts, writeRecipes } from './products'

/** Makes products, recipes, combos, modifiers, delivery prices and stock locations of a restaurant's workbooks. */
export default serverFunction({
  access: 'signed-in',
  input: importRequest,
  async run({ sql, input, caller }) {
    const tenantId = input.tenant_id
    // Goes before the reading: it waits for another import of the company, whose products
    // readProducts then finds.
    const { branchIds, isAdmin } = await placesOf({ sql, input, caller })
    const known = await readProducts(sql, tenantId)
    const plan = planImport(input, known)
    const { dishes, faults } = plan
    const ingredients = [...plan.ingredients.values()]
    const errors: ImportFault[] = [...faults]

    const categories = await findCategories(sql, tenantId, input.categories)
    await writeProducts(sql, tenantId, plan, known, categories.ids)
    // A tin of cola that is new as a dish shares its id with the ingredient, which therefore isn't
    // marked new. dishRow writes no cost, so it is set here even when update_existing_costs is
    // off.
    const bought = new Set(dishes.filter(({ isNew }) => isNew).map(({ id }) => id))
    const updated = await updateCosts(
      sql,
      ingredients.filter(({ id, isNew }) => !isNew && (input.update_existing_costs || bought.has(id))),
    )
    const recipes = await writeRecipes(sql, plan, nameKey)
    errors.push(...recipes.faults)
    const combos = await writeCombos(sql, tenantId, dishes)
    const modifiers = await writeModifiers(sql, tenantId, input.modifier_items, dishes)
    // Meals are left out because combos sell them, and so are dishes without a price.
    const onSale = dishes.filter(({ isMeal, price }) => !isMeal && price).map(({ id }) => id)
    await sql.query('select list_products($1, $2)', [onSale, branchIds])

    let deliveryPrices = 0
    if (input.create_delivery_price_level) {
      if (isAdmin) deliveryPrices = await writeDeliveryPrices(sql, tenantId, dishes)
      else
        errors.push({
          context: 'Delivery prices',
          message: 'Only an administrator of the company may set them.',
        })
    }
    const seeded = await writeLocations(
      sql,
      tenantId,
      branchIds,
      input.locations,
      ingredients.map(({ id }) => id),
    )
    // Counts entries of the plan, not products: a new cola that is both dish and ingredient adds 2
    // to total and 1 to created, which leaves 1 for the overwritten rows.
    const created = [...dishes, ...ingredients].filter(({ isNew }) => isNew).length
    const total = dishes.length + ingredients.length
    await sql.query(
      `insert into csv_import_batches (
         customer_id, branch_id, entity_type, file_name, status, total_rows, committed_rows, overwritten_rows,
         skipped_rows, committed_at, created_by)
       values ($1, $2, 'recipes', $3, 'committed', $4, $5, $6, 0, now(), (select id from profiles where id = $7))`,
      [tenantId, input.branch_id, input.file_name, total, created, total - created, caller.userId],
    )
    return {
      ok: true,
      ingredients_matched: ingredients.filter(({ isNew }) => !isNew).length,
      ingredients_created: ingredients.filter(({ isNew }) => isNew).length,
      ingredients_updated: updated,
      categories_created: categories.added.size,
      menu_items_created: dishes.filter(({ isNew }) => isNew).length,
      menu_items_updated: dishes.filter(({ isNew }) => !isNew).length,
      combos_created: combos,
      recipe_lines: recipes.count,
      modifier_groups_created: modifiers.groups,
      modifier_items_created: modifiers.items,
      delivery_prices_set: deliveryPrices,
      locations_created: seeded.locations,
      location_inventory_rows: seeded.rows,
      branches_seeded: branchIds.length,
      errors,
    }
  },
})

type Call = Pick<FunctionCall<{ tenant_id: string; branch_id?: string | null }>, 'sql' | 'input' | 'caller'>

/** The branches that the caller imports for: the one that he names, or all. */
async function placesOf({ sql, input, caller }: Call): Promise<{ branchIds: string[]; isAdmin: boolean }> {
  // A server call passes the checks of rights below. The row lock in the query lasts until the
  // transaction ends; being a "no key" one, it doesn't hold up inserts of rows that merely refer
  // to the company.
  const isServer = caller.role === 'service_role'
  // One import of a company after the other: two at once would both make what neither finds.
  const { rows } = await sql.query<{ mayImport: boolean; isAdmin: boolean }>(
    `select
       -- Recipes, combos and questions are the same at all branches.
       $2 or id = any (access.tenants('office', '{manage_products}')) as "mayImport",
       $2 or id = any (access.tenants('admin')) as "isAdmin"
     from customers where id = $1 for no key update`,
    [input.tenant_id, isServer],
  )
  const rights = rows[0]
  // A company that doesn't exist gives no row and gets the same answer.
  if (!rights?.mayImport) throw new Refusal('You have no right to import recipes for this company.')
  const branchIds = await branchesOf(sql, input, isServer)
  // Without a named branch an empty list is no refusal: the import goes on with no branch to list
  // products at.
  if (input.branch_id && !branchIds.length)
    throw new Refusal('You have no right to import products for this branch.')
  return { branchIds, isAdmin: rights.isAdmin }
}

/**
 * With no branch named, $2 is null and the active branches that the caller may manage come back. A
 * named one passes the same tests, so an inactive branch gives an empty list.
 */
async function branchesOf(sql: Sql, input: Call['input'], isServer: boolean): Promise<string[]> {
  const { rows } = await sql.query<{ id: string }>(
    `select id from branches
     where customer_id = $1 and is_active and ($2::uuid is null or id = $2)
       and ($3 or id = any (access.branches('office', '{manage_products}')))`,
    [input.tenant_id, input.branch_id ?? null, isServer],
  )
  return rows.map(({ id }) => id)
}
