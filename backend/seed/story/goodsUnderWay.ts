/*
 * Leaves the two demo stores in the middle of their work: old deliveries are posted, an order is
 * part received, a stocktake is open, a staff meal is issued and two production batches exist. The
 * steps run one after another on the same connection and hand nothing to each other but what they
 * write. They look up products, managers, deliveries and orders that must have been seeded before.
 */
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_TENANT_ID, RESTAURANT, SHOP } from '../company'
import { staffOf } from '../people'
import { day, insertRows } from '../rows'
import { receive } from './purchases'

const tenant_id = DEMO_TENANT_ID
const managerOf = (branch: typeof SHOP) => staffOf(branch, 'branch_manager')[0]!.id

/** Goods that are on their way, being counted or being made. */
export async function goodsUnderWay(sql: Sql): Promise<void> {
  await fileDeliveries(sql)
  await receiveHalf(sql)
  await beginCount(sql)
  await moveWithinStore(sql)
  await cook(sql)
}

/** What came more than ten days ago has been checked against its invoice. */
async function fileDeliveries(sql: Sql): Promise<void> {
  // The comparison is strict, so a voucher received exactly ten days ago stays 'received', as does
  // an older one without an invoice.
  await sql.query(
    `update grv_headers set status = 'posted'
     where branch_id = any ($1) and status = 'received' and purchase_invoice_id is not null and received_date < $2`,
    [[RESTAURANT.id, SHOP.id], day(-10)],
  )
}

/** Of the order that was sent yesterday half has come, and the supplier owes the rest. */
async function receiveHalf(sql: Sql): Promise<void> {
  // Takes the oldest order of the shop that is still 'sent'. If there is none, the loop below has
  // nothing to do and no error is raised.
  const { rows } = await sql.query<{ id: string }>(
    `select id from purchase_orders where branch_id = $1 and status = 'sent' order by created_at limit 1`,
    [SHOP.id],
  )
  for (const { id } of rows) await receive(sql, id, { note: 'DN-20418', lines: 2 })
}

/** The drinks are being counted, and two bottles are missing. */
async function beginCount(sql: Sql): Promise<void> {
  const id = crypto.randomUUID()
  const names = ['Cola 330 ml', 'Lemonade 330 ml', 'Still water 500 ml']
  const { rows } = await sql.query<{ category: string }>('select category from products where id = $1', [
    productNamed(names[0]!).id,
  ])
  await insertRows(sql, 'stocktakes', [
    {
      id,
      tenant_id,
      branch_id: SHOP.id,
      counted_by: managerOf(SHOP),
      scope_type: 'by_category',
      scope_details: { categories: [rows[0]!.category] },
      notes: 'Drinks, before the delivery',
    },
  ])
  // No lines are inserted here: the update relies on the database having made them when the
  // stocktake went in. With 40 in the system the cola is counted as 38, the other two drinks as
  // they stand, and the rest of the category stays uncounted.
  await sql.query(
    `update stocktake_items set counted_qty = system_qty - case product_id when $3 then 2 else 0 end, counted_by = $4, counted_at = now()
     where stocktake_id = $1 and product_id = any ($2)`,
    [id, names.map((name) => productNamed(name).id), productNamed(names[0]!).id, managerOf(SHOP)],
  )
}

async function moveWithinStore(sql: Sql): Promise<void> {
  const issue = crypto.randomUUID()
  await insertRows(sql, 'stock_issues', [
    {
      id: issue,
      tenant_id,
      branch_id: RESTAURANT.id,
      issue_number: 'ISS-0001',
      issue_type: 'staff_meal',
      notes: 'Lunch of the morning shift',
      issued_by: managerOf(RESTAURANT),
    },
  ])
  await insertRows(sql, 'stock_issue_items', [
    { stock_issue_id: issue, product_id: productNamed('Ginger beer 330 ml').id, quantity: 4, unit_cost: 8.5 },
  ])
  // The status changes last, so that whatever acts on an issued stock issue finds its line already
  // there.
  await sql.query(`update stock_issues set status = 'issued' where id = $1`, [issue])
}

/** In the kitchen a pot is on the stove; yesterday's was weighed. */
async function cook(sql: Sql): Promise<void> {
  // The index doubles as the age in days: 0 is today's batch, still in progress, and 1 is
  // yesterday's, completed.
  for (const [index, status] of ['in_progress', 'completed'].entries()) {
    const id = crypto.randomUUID()
    const chips = productNamed('Hand-cut chips')
    await insertRows(sql, 'production_batches', [
      {
        id,
        tenant_id,
        branch_id: RESTAURANT.id,
        product_id: chips.id,
        batch_number: `PB-${day(-index).replaceAll('-', '')}`,
        production_date: day(-index),
        unit: 'each',
        quantity_produced: 20,
        expected_yield: 20,
        produced_by: managerOf(RESTAURANT),
      },
    ])
    // Recipe quantities are for one piece and the batch makes twenty, so 150 g in the recipe
    // become 3000 g here. A change to quantity_produced has to be made in this query too.
    await sql.query(
      `insert into production_batch_ingredients (batch_id, product_id, expected_qty, actual_qty, unit, unit_cost)
       select $1, component_id, quantity * 20, quantity * 20, recipe_items.unit, cost_excl
       from recipe_items join products on products.id = component_id where product_id = $2`,
      [id, chips.id],
    )
    // Both batches go in without a status; this one is completed after its ingredients are there,
    // with 19 pieces out of the 20 expected.
    if (status === 'completed') {
      await sql.query(`update production_batches set status = 'completed', actual_yield = 19 where id = $1`, [
        id,
      ])
    }
  }
}
