/*
 * Sets up the rules and shared lists of the tenant, then a request from the shop and a transfer
 * between the stores. Most rows stand alone; where one refers to another, its id is made
 * beforehand and the parent is inserted first. The crate created here is looked up again when the
 * restaurant takes back empties, so these rules have to be in place before that.
 */
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_TENANT_ID, RESTAURANT, SHOP } from '../company'
import { SEEDED_SIGN_INS, staffOf } from '../people'
import { at, day, insertRows } from '../rows'

const tenant_id = DEMO_TENANT_ID
const created_by = SEEDED_SIGN_INS[0]!.id

/** What head office has laid down for its stores, and what these have asked for. */
export async function houseRules(sql: Sql): Promise<void> {
  // The locked price is read from the catalogue, so the lock holds the drink at the price it is
  // seeded with, even when that is changed there.
  await insertRows(sql, 'price_policies', [
    {
      tenant_id,
      product_id: productNamed('Cola 330 ml').id,
      policy_type: 'hard_lock',
      locked_price: productNamed('Cola 330 ml').price,
      effective_from: day(-20),
    },
  ])
  await insertRows(sql, 'recipe_policies', [
    {
      tenant_id,
      product_id: productNamed('Classic beef burger').id,
      policy_type: 'hard_lock',
      effective_from: day(-20),
    },
  ])
  await insertRows(sql, 'product_groups', [
    { tenant_id, name: 'Counted each evening', description: 'Spirits, meat and cigarettes' },
  ])
  await insertRows(sql, 'barcode_labels', [
    { tenant_id, name: 'Shelf, 50 × 30 mm', label_type: 'shelf', created_by },
  ])
  // The voucher for empties finds this item by tenant and sku; with another sku here it would find
  // nothing and issue nothing.
  await insertRows(sql, 'deposit_items', [
    { tenant_id, name: 'Beer crate with bottles', sku: 'DEP-CRATE', deposit_amount: 45 },
  ])
  await insertRows(sql, 'availability_templates', [
    {
      tenant_id,
      name: 'Breakfast',
      description: 'Until eleven',
      days_of_week: [0, 1, 2, 3, 4, 5, 6],
      time_slots: [{ start: '07:00', end: '11:00' }],
      created_by,
    },
  ])
  // The targets below need the id of the job. Both stores applied the menu at the very time it was
  // published.
  const job = crypto.randomUUID()
  await insertRows(sql, 'menu_publish_jobs', [
    {
      id: job,
      tenant_id,
      menu_name: 'Summer menu',
      description: 'Salads and milkshakes',
      publish_scope: 'all',
      status: 'published',
      published_at: at(-9, '07:00'),
    },
  ])
  await insertRows(
    sql,
    'menu_publish_targets',
    [RESTAURANT, SHOP].map(({ id }) => ({
      job_id: job,
      store_id: id,
      status: 'applied',
      applied_at: at(-9, '07:00'),
    })),
  )
  // One object serves as payload for the store's request and for its approval, so the two can't
  // tell different stories.
  const wish = {
    product_name: 'Koeksisters',
    description: 'From the bakery around the corner',
    reason: 'Guests ask for them',
  }
  // The approval points back to the store's request through entity_id. Neither row names a status,
  // so both start with the default of their table.
  const request = crypto.randomUUID()
  await insertRows(sql, 'store_requests', [
    { id: request, tenant_id, store_id: SHOP.id, request_type: 'local_product', payload: wish },
  ])
  await insertRows(sql, 'approval_requests', [
    {
      tenant_id,
      store_id: SHOP.id,
      request_type: 'local_product',
      entity_type: 'store_request',
      entity_id: request,
      payload: wish,
      requested_by: staffOf(SHOP, 'branch_manager')[0]!.id,
    },
  ])
  await sendGoods(sql)
}

/** The van is on its way to Cape Town. */
async function sendGoods(sql: Sql): Promise<void> {
  // The shop is the sender, which is why branch_id and from_branch_id are the same.
  const transfer = crypto.randomUUID()
  await insertRows(sql, 'transfer_headers', [
    {
      id: transfer,
      tenant_id,
      branch_id: SHOP.id,
      from_branch_id: SHOP.id,
      to_branch_id: RESTAURANT.id,
      transfer_number: 'TRF-000002',
      notes: 'With the evening van',
    },
  ])
  await insertRows(sql, 'transfer_lines', [
    { transfer_id: transfer, product_id: productNamed('Tonic water 200 ml').id, quantity_sent: 12 },
  ])
  // Sent only after its line exists: a transfer put on its way first would be, for a moment, one
  // without goods.
  await sql.query(`update transfer_headers set status = 'in_transit', dispatched_at = now() where id = $1`, [
    transfer,
  ])
}
