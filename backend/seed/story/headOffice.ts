/*
 * Writes the traces of head office at work: kitchen dispatches, a price list import, two versions
 * of a recipe, substitutions, an extra permission and an approved request. It runs from top to
 * bottom, and rows that point at others come after them. Products and people are looked up by name
 * or role, so catalogue and staff must be seeded first. At the end the database is asked for
 * purchase suggestions for both stores.
 */
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_TENANT_ID, RESTAURANT, SHOP } from '../company'
import { SEEDED_SIGN_INS, staffOf } from '../people'
import { at, insertRows } from '../rows'
import { signIn } from './signIn'

const tenant_id = DEMO_TENANT_ID

/** What head office sends to its stores, and how its recipes and price lists came to be. */
export async function headOffice(sql: Sql): Promise<void> {
  // Both dispatches go from the restaurant to the shop; the second names no status and gets
  // whatever the table gives by default.
  const dispatch = { tenant_id, commissary_branch_id: RESTAURANT.id, destination_branch_id: SHOP.id }
  await insertRows(sql, 'commissary_transfer_headers', [
    {
      ...dispatch,
      transfer_number: 'COM-000012',
      status: 'received',
      notes: 'Tomato and basil sauce, 20 kg',
      created_at: at(-8, '07:10'),
      dispatched_at: at(-8, '07:30'),
      received_at: at(-7, '09:05'),
    },
    { ...dispatch, transfer_number: 'COM-000013', notes: 'Pizza dough, 60 balls' },
  ])
  // The counts have to agree with each other: 62 valid and 2 invalid rows make 64, the 62 were
  // committed over existing products and the 2 were skipped.
  await insertRows(sql, 'csv_import_batches', [
    {
      customer_id: tenant_id,
      entity_type: 'products',
      legacy_source: 'csv',
      file_name: 'price-list-summer.csv',
      status: 'committed',
      total_rows: 64,
      valid_rows: 62,
      invalid_rows: 2,
      committed_rows: 62,
      overwritten_rows: 62,
      skipped_rows: 2,
      failed_rows: 0,
      committed_at: at(-24, '15:12'),
      created_at: at(-24, '15:08'),
      created_by: staffOf(RESTAURANT, 'branch_manager')[0]!.id,
    },
  ])
  // The cross join repeats the present recipe once per version, and the grouping folds each copy
  // into one snapshot. Version 1 shows parts measured in grams at 1.2 times today's quantity, so
  // 100 g now reads 120 g then; version 2 is the recipe as it stands and the active one. A product
  // without recipe items gets no version at all.
  await sql.query(
    `insert into recipe_versions (tenant_id, product_id, version_number, snapshot, change_summary, is_active, created_at)
     select $1, $2, version, jsonb_agg(jsonb_build_object(
       'component_id', component_id, 'component_name', part.name, 'unit', recipe_items.unit, 'waste_factor', waste_factor,
       'quantity', case when version = 1 and recipe_items.unit = 'g' then quantity * 1.2 else quantity end,
       'is_sub_recipe', is_sub_recipe, 'cost', round(part.cost_excl * case recipe_items.unit when 'each' then quantity else quantity / 1000 end, 2)
     )), summary, version = 2, told_at
     from recipe_items join products as part on part.id = component_id
     cross join (values (1, 'As on the first menu', $3::timestamptz), (2, 'Fewer chips beside the burger', $4::timestamptz)) as told (version, summary, told_at)
     where product_id = $2 group by version, summary, told_at`,
    [tenant_id, productNamed('Classic beef burger').id, at(-40, '09:00'), at(-12, '09:00')],
  )
  // The extra fields are spread last, so they would win over the ids if they had the same keys.
  const swap = (original: string, substitute: string, more: object) => ({
    tenant_id,
    original_product_id: productNamed(original).id,
    substitute_product_id: productNamed(substitute).id,
    ...more,
  })
  await insertRows(sql, 'approved_substitutions', [
    swap('Oat milk barista', 'Almond milk', {
      status: 'approved',
      approved_at: at(-15, '10:00'),
      notes: 'While oat milk is short',
    }),
    swap('Mozzarella', 'Cheddar slice', { status: 'pending', notes: 'For the boerewors pizza' }),
  ])
  const owner = SEEDED_SIGN_INS[0]!
  await signIn(sql, owner)
  await insertRows(sql, 'user_permissions', [
    {
      user_id: staffOf(RESTAURANT, 'branch_user')[0]!.id,
      permission: 'pay_outs',
      customer_id: tenant_id,
      branch_id: RESTAURANT.id,
    },
  ])
  // The id is made here because the action further down has to name the request it answers.
  const request = crypto.randomUUID()
  await insertRows(sql, 'approval_requests', [
    {
      id: request,
      tenant_id,
      store_id: SHOP.id,
      request_type: 'local_product',
      entity_type: 'product',
      payload: { product_name: 'Vetkoek with mince', reason: 'Sold at the market on Saturdays' },
      requested_by: staffOf(SHOP, 'branch_manager')[0]!.id,
      created_at: at(-6, '14:02'),
    },
  ])
  // The manager of the shop asked and the owner answers, so the two rows carry different people.
  await insertRows(sql, 'approval_actions', [
    {
      request_id: request,
      action: 'approved',
      reason: 'On Saturdays only',
      acted_by: owner.id,
    },
  ])
  // The function is called once for each store the select finds, and what it returns is not used
  // here.
  await sql.query('select internal.suggest_purchase_orders(id, 30, 14) from branches where id = any ($1)', [
    [RESTAURANT.id, SHOP.id],
  ])
}
