/*
 * Plays through a week at the restaurant as its manager: buying, counting the bar, writing off,
 * restocking, preparing, the morning checklist and returned crates. The manager is signed in
 * before anything else, and the steps then run in a fixed order. Ordering and receiving are left
 * to the shared purchase functions, while stocktake posting and the empties voucher are left to
 * functions in the database. The crate's deposit item must have been seeded before.
 */
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_TENANT_ID, RESTAURANT } from '../company'
import { supplierIdOf } from '../departments'
import { staffOf } from '../people'
import { day, insertRows } from '../rows'
import { orderGoods, receive } from './purchases'
import { signIn } from './signIn'

const tenant_id = DEMO_TENANT_ID
const branch_id = RESTAURANT.id

/** What a manager of the restaurant finds on his desk in the morning, and what he has done this week. */
export async function restaurantsDay(sql: Sql): Promise<void> {
  const manager = staffOf(RESTAURANT, 'branch_manager')[0]!
  // Comes first, so that all the steps below run after the sign-in.
  await signIn(sql, manager)
  await buyForTheWeek(sql)
  await countTheBar(sql, manager.id)
  await throwAway(sql, manager.id)
  await fillTheBar(sql)
  await prepare(sql)
  await tickOff(sql)
  await takeBackCrates(sql)
}

/** One order has arrived, and one comes the day after tomorrow. */
async function buyForTheWeek(sql: Sql): Promise<void> {
  const drinks = supplierIdOf('Atlantic Beverages')
  const arrived = await orderGoods(sql, RESTAURANT, drinks, day(-6), [
    ['Sparkling water 500 ml', 48],
    ['Tonic water 200 ml', 24],
  ])
  // The order has two lines and both are received, so nothing is owed on it.
  await receive(sql, arrived, { note: 'INV-77310', lines: 2 })
  // Ordered yesterday and expected three days after that, which is the day after tomorrow. It
  // isn't received here and stays 'sent'.
  await orderGoods(sql, RESTAURANT, drinks, day(-1), [
    ['Ginger beer 330 ml', 24],
    ['Orange juice 330 ml', 24],
    ['Cola 330 ml', 48],
  ])
}

/** A bottle of brandy pours fewer tots than the till has sold. */
async function countTheBar(sql: Sql, person: string): Promise<void> {
  const id = crypto.randomUUID()
  // The count covers the whole category of the brandy, read from the database rather than written
  // down here.
  const { rows } = await sql.query<{ category: string }>('select category from products where id = $1', [
    productNamed('Brandy single').id,
  ])
  await insertRows(sql, 'stocktakes', [
    {
      id,
      tenant_id,
      branch_id,
      counted_by: person,
      scope_type: 'by_category',
      scope_details: { categories: [rows[0]!.category] },
      notes: 'The bar, as every week',
    },
  ])
  // Every line of the stocktake is counted, most of them as the system has it. With 40 in the
  // system the brandy comes to 37 and the gin and tonic to 39, while the wine, with minus one,
  // comes to 41. The order of the names must match $3, $4 and $5.
  await sql.query(
    `update stocktake_items set counted_by = $2, counted_at = now(), counted_qty = system_qty - case product_id
       when $3 then 3 when $4 then 1 when $5 then -1 else 0 end
     where stocktake_id = $1`,
    [
      id,
      person,
      ...['Brandy single', 'Gin and tonic', 'Pinotage glass'].map((name) => productNamed(name).id),
    ],
  )
  const { rows: posted } = await sql.query<{ error: string | null }>(
    `select post_stocktake($1, $2) ->> 'error' as error`,
    [id, person],
  )
  // The function can report a failure in its result instead of raising it. Without this check the
  // seeding would go on with a stocktake that was never posted.
  if (posted[0]!.error) throw new Error(posted[0]!.error)
}

async function throwAway(sql: Sql, adjusted_by: string): Promise<void> {
  // The change is signed: goods that leave the shelf need a negative quantity.
  const adjustment = (name: string, quantity_change: number, adjustment_type: string, notes: string) => ({
    branch_id,
    product_id: productNamed(name).id,
    quantity_change,
    adjustment_type,
    notes,
    adjusted_by,
  })
  await insertRows(sql, 'stock_adjustments', [
    adjustment('Avocado', -4, 'spoilage', 'Black inside'),
    adjustment('Pinotage bottle', -1, 'damage', 'Fell from the shelf'),
    adjustment('Burger bun', -6, 'waste', 'Left over last night'),
    adjustment('Still water 500 ml', -12, 'donation', 'For the beach clean-up'),
  ])
}

/** From the store room to the counter, where it hasn't been put on the shelf yet. */
async function fillTheBar(sql: Sql): Promise<void> {
  const id = crypto.randomUUID()
  // Pairs the branch's default place for deliveries with its default place for sales. Both have to
  // exist, or no transfer is written and the lines below refer to an id that isn't there.
  await sql.query(
    `insert into stock_location_transfers (id, tenant_id, branch_id, reference, from_location_id, to_location_id, status, sent_at)
     select $1, $2, $3, 'TFR-000031', store.id, counter.id, 'in_transit', now()
     from stock_locations as store join stock_locations as counter using (branch_id)
     where branch_id = $3 and store.is_default_grv and counter.is_default_sales`,
    [id, tenant_id, branch_id],
  )
  // Only the sent quantity is given; nothing has been received at the counter.
  await insertRows(sql, 'stock_location_transfer_lines', [
    { transfer_id: id, product_id: productNamed('Lager bottle 340 ml').id, qty_sent: 24 },
    { transfer_id: id, product_id: productNamed('Tonic water 200 ml').id, qty_sent: 12 },
  ])
  await insertRows(
    sql,
    'stock_points',
    [
      ['Bar', 'front_stock'],
      ['Kitchen', 'kitchen'],
      ['Cold room', 'freezer'],
    ].map(([name, location_type]) => ({ tenant_id, branch_id, name, location_type })),
  )
}

async function prepare(sql: Sql): Promise<void> {
  const id = crypto.randomUUID()
  await insertRows(sql, 'prep_sheets', [{ id, tenant_id, branch_id, sheet_type: 'prep' }])
  // The figures stand in the order opening, prepared, issued, wasted, closing. The closing one is
  // typed in and not worked out: for the dough, 6 + 30 - 27 - 1 leaves 8. The cost comes from the
  // catalogue.
  const line = (name: string, figures: [number, number, number, number, number]) => {
    const [opening_qty, prepared_qty, issued_qty, wasted_qty, closing_qty] = figures
    const { id: product_id, cost } = productNamed(name)
    return {
      prep_sheet_id: id,
      product_id,
      opening_qty,
      prepared_qty,
      issued_qty,
      wasted_qty,
      closing_qty,
      unit_cost: cost,
    }
  }
  await insertRows(sql, 'prep_sheet_items', [
    line('Pizza dough ball', [6, 30, 27, 1, 8]),
    line('Tomato and basil sauce', [2, 8, 7, 0, 3]),
    line('Frying potatoes', [4, 20, 18, 1, 4]),
  ])
}

async function tickOff(sql: Sql): Promise<void> {
  const tasks = [
    'Unlock and open store',
    'Check cash float in drawer',
    'Start coffee machines',
    'Brief staff on targets',
  ]
  // The first three tasks are ticked and the last is still open, so their order in the list
  // decides what is done.
  await insertRows(sql, 'shift_checklists', [
    {
      tenant_id,
      branch_id,
      shift_type: 'morning',
      checklist_date: day(0),
      items: tasks.map((text, index) => ({ text, done: index < 3 })),
      created_at: new Date().toISOString(),
    },
  ])
}

async function takeBackCrates(sql: Sql): Promise<void> {
  // The select calls the function once for the matching deposit item, with two crates. If the item
  // is missing, no voucher is issued and no error shows it.
  await sql.query(
    `select issue_empties_voucher(gen_random_uuid(), $1, jsonb_build_array(jsonb_build_object('deposit_item_id', id, 'qty', 2)), 'Faried Salie')
     from deposit_items where tenant_id = $2 and sku = 'DEP-CRATE'`,
    [branch_id, tenant_id],
  )
}
