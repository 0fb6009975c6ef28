/*
 * Gives both branches their stock and five weeks of history for it. seedOpeningStock creates the
 * locations and receives the first goods; seedStockHistory needs the sale movements to exist
 * already, works out later deliveries from them, and adds waste, a transfer, a stocktake and
 * batches. Goods come in through receive, which writes vouchers and lines before it marks them
 * received. Movements are booked with the time of building, so dateMovements has to run again
 * before a step that reads them by date. Reorder levels and the split over locations come last,
 * because they start from the final quantities.
 */
import { vatRateOf } from '../../src/shared/prices'
import type { Sql } from '../db/database'
import { hasSerials, isSoldAt, productNamed, SEEDED_PRODUCTS, type SeededProduct } from './catalogue'
import { DEMO_TENANT_ID, RESTAURANT, SHOP } from './company'
import { supplierIdOf } from './departments'
import { staffOf } from './people'
import { at, day, idOf, insertRows, randomFrom } from './rows'

const BRANCHES = [RESTAURANT, SHOP]
const tenant_id = DEMO_TENANT_ID

/**
 * A day counted from today, negative for the past. The first sales window in seedStockHistory also
 * starts here, so a sale dated earlier would never be replaced by a delivery.
 */
const OPENING = -35
/** Each brings what was sold since the one before. */
const DELIVERIES = [-24, -17, -10, -4]

/**
 * One line to be received. The product's group must name a supplier, because receive groups the
 * vouchers by it.
 */
interface Goods {
  branchId: string
  product: SeededProduct
  quantity: number
}

export async function seedOpeningStock(sql: Sql): Promise<void> {
  // The two default flags matter later: seedStockHistory finds the shelf and the store room by
  // them when it splits the stock. The freezer carries neither and gets no share.
  await insertRows(
    sql,
    'stock_locations',
    BRANCHES.flatMap(({ id }) => [
      { branch_id: id, name: 'Store Room', code: 'STORE', kind: 'store_room', is_default_grv: true },
      { branch_id: id, name: 'Front Counter', code: 'FRONT', kind: 'front_counter', is_default_sales: true },
      { branch_id: id, name: 'Walk-in Freezer', code: 'FREEZER', kind: 'freezer' },
    ]).map((location) => ({ ...location, tenant_id })),
  )
  const random = randomFrom(7)
  // A product with serials gets exactly 5, one for each unit made below. Others vary around the
  // stock of their group: with 50 and a draw of 0.5 it is 50 * 1.1 = 55. Serial products take no
  // draw, so turning one into an ordinary product shifts the quantities of those after it.
  const goods = BRANCHES.flatMap((branch) =>
    SEEDED_PRODUCTS.filter((product) => product.group.stock && isSoldAt(branch, product)).map((product) => ({
      branchId: branch.id,
      product,
      quantity: hasSerials(product) ? 5 : Math.round(product.group.stock! * (0.8 + random() * 0.6)),
    })),
  )
  await receive(sql, OPENING, goods)
  // generate_series turns a line of 5 into five units, whose serial numbers end in 001 to 005
  // after the sku and branch code. The new units feed both the identifiers and the events;
  // PostgreSQL runs the identifier insert although nothing selects from it. It reads every serial
  // line in grv_lines, so it belongs before any later delivery.
  await sql.exec(`
    with unit as (
      insert into stock_units (
        tenant_id, branch_id, product_id, unit_number, serial_number, condition, cost, received_at,
        supplier_id, grv_line_id
      )
      select tenant_id, branch_id, product_id,
        next_document_number(tenant_id, branch_id, 'stock_unit', 'U'),
        sku || '-' || branches.code || lpad(number::text, 3, '0'), 'new', unit_cost, received_date,
        grv_headers.supplier_id, grv_lines.id
      from grv_lines
      join grv_headers on grv_headers.id = grv_id
      join branches on branches.id = branch_id
      join (select id as product_id, sku from products where tracking_mode = 'serial') tracked using (product_id)
      cross join generate_series(1, quantity_received::int) number
      returning id, tenant_id, serial_number, received_at, grv_line_id
    ),
    identifier as (
      insert into stock_unit_identifiers (unit_id, identifier_type, identifier_value, is_primary)
      select id, 'manufacturer', serial_number, true from unit
    )
    insert into stock_unit_events (
      tenant_id, unit_id, event_type, new_status, source_type, source_id, occurred_at
    )
    select tenant_id, id, 'received', 'in_stock', 'grv_line', grv_line_id, received_at from unit`)
}

/** One voucher for each branch and supplier. */
async function receive(sql: Sql, dayOffset: number, goods: Goods[]): Promise<void> {
  // The same day, branch and supplier give the same id, which is how the lines find their header
  // again without a lookup.
  const idOfVoucher = ({ branchId, product }: Goods) =>
    idOf('grv', String(dayOffset), branchId, product.group.supplier!)
  // Later lines with the same id overwrite earlier ones. That loses nothing, since only the branch
  // and supplier are read from the value, and these are equal within a voucher.
  const vouchers = new Map(goods.map((line) => [idOfVoucher(line), line]))
  const received = at(dayOffset, '06:30')
  // Voucher numbers rise with the date: day -35 gives 1000 - 350 = 650, day -4 gives 960. Invoice
  // numbers leave 100 places for each day, so day -35 starts at 66500.
  await insertRows(
    sql,
    'grv_headers',
    [...vouchers].map(([id, { branchId, product }], index) => ({
      id,
      tenant_id,
      branch_id: branchId,
      supplier_id: supplierIdOf(product.group.supplier!),
      grv_number: `GRV-${1000 - dayOffset * -10}-${index + 1}`,
      supplier_invoice_number: `INV${70_000 + dayOffset * 100 + index}`,
      received_date: received,
      created_at: received,
      updated_at: received,
    })),
  )
  await insertRows(
    sql,
    'grv_lines',
    goods.map((line, sort_order) => ({
      grv_id: idOfVoucher(line),
      product_id: line.product.id,
      product_name: line.product.name,
      quantity_ordered: line.quantity,
      quantity_received: line.quantity,
      unit_cost: line.product.cost,
      vat_rate: vatRateOf(line.product.vatType) * 100,
      tax_code: line.product.vatType === 'zero' ? 'Zero' : 'Standard',
      sort_order,
      created_at: received,
    })),
  )
  // Comes after the lines, so that a voucher changes status only once it is complete. It takes
  // every draft in the table, not just those of this call.
  await sql.query(`update grv_headers set status = 'received' where status = 'draft'`)
}

const productById = new Map(SEEDED_PRODUCTS.map((product) => [product.id, product]))

const idNamed = (name: string) => productNamed(name).id

/**
 * Their minimum is set above what is held, which gives them a reorder level. The names are looked
 * up in the catalogue, so they must be spelled as they are there.
 */
const RUNNING_LOW = [
  'Brown bread 700 g',
  'Full cream milk 2 l',
  'Boerewors',
  'Cola 330 ml',
  'Oat milk barista',
]

/** What happened to the stock beside the sales: deliveries, waste, a transfer and a count. */
export async function seedStockHistory(sql: Sql): Promise<void> {
  // The windows below select sales by created_at, which has to hold the time of the sale and not
  // that of the booking.
  await dateMovements(sql)
  let since = OPENING
  for (const delivery of DELIVERIES) {
    // Each window includes its start and excludes its end, so a sale at exactly 06:30 is counted
    // once. Sales are negative movements: a sum of -7.4 becomes a delivery of 8. What was sold
    // after the last delivery isn't replaced and stays missing from the stock.
    const { rows } = await sql.query<{ branch_id: string; product_id: string; sold: number }>(
      `select branch_id, product_id, ceil(-sum(quantity)) as sold
       from stock_movements
       where reference_type = 'sale' and balance_after is not null and created_at >= $1 and created_at < $2
         and branch_id = any ($3)
       group by branch_id, product_id having sum(quantity) < 0
       order by branch_id, product_id`,
      [at(since, '06:30'), at(delivery, '06:30'), BRANCHES.map(({ id }) => id)],
    )
    await receive(
      sql,
      delivery,
      rows.map((row) => ({
        branchId: row.branch_id,
        product: productById.get(row.product_id)!,
        quantity: row.sold,
      })),
    )
    since = delivery
  }

  // Takes the loss as a positive number and turns the sign itself: 2.4 of bananas is booked as
  // -2.4.
  const waste = (dayOffset: number, name: string, quantity: number, reason_code: string) => ({
    branch_id: SHOP.id,
    product_id: idNamed(name),
    quantity_change: -quantity,
    adjustment_type: reason_code === 'Damaged' ? 'damage' : 'waste',
    reason_code,
    adjusted_by: staffOf(SHOP, 'branch_manager')[0]!.id,
    created_at: at(dayOffset, '19:10'),
  })
  await insertRows(sql, 'stock_adjustments', [
    waste(-12, 'Spinach bunch', 4, 'Expired'),
    waste(-8, 'Croissant', 6, 'Expired'),
    waste(-5, 'Eggs large 18', 1, 'Damaged'),
    waste(-2, 'Bananas', 2.4, 'Expired'),
  ])

  const transfer = idOf('transfer', '1')
  await insertRows(sql, 'transfer_headers', [
    {
      id: transfer,
      tenant_id,
      branch_id: SHOP.id,
      from_branch_id: SHOP.id,
      to_branch_id: RESTAURANT.id,
      transfer_number: 'TRF-000001',
      created_at: at(-9, '09:00'),
      dispatched_at: at(-9, '11:00'),
      received_at: at(-7, '08:15'),
    },
  ])
  // The ginger beer arrives complete; of the tonic water one of 24 is lost on the way.
  await insertRows(sql, 'transfer_lines', [
    {
      transfer_id: transfer,
      product_id: idNamed('Ginger beer 330 ml'),
      quantity_sent: 24,
      quantity_received: 24,
    },
    {
      transfer_id: transfer,
      product_id: idNamed('Tonic water 200 ml'),
      quantity_sent: 24,
      quantity_received: 23,
    },
  ])
  // The lines must be there before the status moves. Neither this nor the next statement has a
  // filter, so both apply to every transfer in the table.
  await sql.query(`update transfer_headers set status = 'in_transit'`)
  await sql.query(`update transfer_headers set status = 'received'`)
  // The stocktake adds up movements from before its start, so deliveries, waste and the transfer
  // need their own dates first.
  await dateMovements(sql)
  await seedStocktake(sql)
  // The count has just been booked and now has a posted_at to take its date from. The query for
  // last_restocked_at below also relies on dated movements.
  await dateMovements(sql)
  await seedBatches(sql)

  // With 10 in stock, a product that runs low gets a minimum of 12 and a maximum of 15; any other
  // gets 3 and 15. A quantity of 0 makes both 0, whichever list it is on.
  await sql.query(
    `update branch_stock set
       min_quantity = ceil(quantity * case when product_id = any ($1) then 1.2 else 0.25 end),
       max_quantity = ceil(quantity * 1.5),
       last_restocked_at = (
         select max(created_at) from stock_movements
         where stock_movements.branch_id = branch_stock.branch_id
           and stock_movements.product_id = branch_stock.product_id and movement_type = 'grv'
       )`,
    [RUNNING_LOW.map(idNamed)],
  )
  // Takes its figures from the update above. For the product with 10 in stock it orders 15 - 12 =
  // 3; one with nothing in stock has a minimum of 0 and gets no row.
  await sql.query(
    `insert into reorder_levels (tenant_id, branch_id, product_id, min_level, max_level, reorder_qty)
     select $1, branch_id, product_id, min_quantity, max_quantity, max_quantity - min_quantity
     from branch_stock where min_quantity > quantity`,
    [tenant_id],
  )
  // The two parts always add up to the branch's quantity: 30 becomes 12 in front and 18 in the
  // store room, 8 becomes 8 and 0.
  await sql.exec(`
    -- Most of it lies in the store room; the till sells from the front.
    delete from stock_location_inventory;
    insert into stock_location_inventory (branch_id, location_id, product_id, qty_on_hand)
    select branch_id, stock_locations.id, product_id,
      case when is_default_sales then least(quantity, 12) else quantity - least(quantity, 12) end
    from branch_stock join stock_locations using (branch_id)
    where is_default_sales or is_default_grv`)
}

/** What is left of each delivery: the first is sold out, and some of the next expires before anybody has bought it. */
const BATCHES = [
  { received: -24, expires: -3, share: 0 },
  { received: -17, expires: -1, share: 0.1 },
  { received: -10, expires: 12, share: 0.3 },
  { received: -4, expires: 75, share: 0.6 },
]

async function seedBatches(sql: Sql): Promise<void> {
  for (const [index, { received, expires, share }] of BATCHES.entries()) {
    // The part of the stock given to earlier batches: 0, 0, 0.1 and 0.4. The shares add up to 1,
    // so the last batch ends at the full quantity.
    const before = BATCHES.slice(0, index).reduce((sum, batch) => sum + batch.share, 0)
    // Rounding the running totals and subtracting keeps the batches equal to the stock. A quantity
    // of 26 splits into 0, 3, 7 and 16; rounding each share alone would give 27. At least 24 count
    // as received, even where nothing is left. Each further sku expires 9 days later, so of the
    // batch that expires on day -1 only the first sku is past its date, and the second has until
    // day 8.
    await sql.query(
      `insert into stock_batches (
         tenant_id, branch_id, product_id, batch_number, received_at, expiry_date, quantity_received, quantity_remaining,
         cost_per_unit)
       select
         customer_id, branch_id, product_id, 'L' || to_char($1::timestamptz, 'YYMMDD') || '-' || row_number() over (order by sku, branch_id),
         $1, $2::date + 9 * (dense_rank() over (order by sku) - 1)::int, greatest(held, 24), held, cost_excl
       from (
         select
           branch_stock.*, products.customer_id, sku, cost_excl,
           round(quantity * ($3::numeric + $4::numeric)) - round(quantity * $3::numeric) as held
         from branch_stock join products on products.id = product_id where tracking_mode = 'batch'
       ) as stock`,
      [at(received, '06:30'), day(expires), before, share],
    )
  }
}

/** A count of one category, posted with what it found. */
async function seedStocktake(sql: Sql): Promise<void> {
  const id = idOf('stocktake', '1')
  const startedAt = at(-6, '18:15')
  const counter = staffOf(SHOP, 'branch_user', 'cashier')[0]!.id
  await sql.query(
    `insert into stocktakes (
       id, tenant_id, branch_id, started_at, counted_by, approved_by
     ) values ($1, $2, $3, $4, $5, $6)`,
    [id, tenant_id, SHOP.id, startedAt, counter, staffOf(SHOP, 'branch_manager')[0]!.id],
  )
  // The system quantity is the sum of the shop's movements before the count began, not today's
  // stock. Two products differ, by -2 and +1, and the rest match. A product without earlier
  // movements gets no item.
  await sql.query(
    `insert into stocktake_items (
       tenant_id, branch_id, stocktake_id, product_id, system_qty, counted_qty, variance_qty, cost_price,
       variance_value, counted_by, counted_at
     )
     select $2, $3, $1, product_id, quantity, quantity + difference, difference, cost_excl,
       difference * cost_excl, $4, $5
     from (
       select product_id, sum(quantity) as quantity from stock_movements
       where branch_id = $3 and created_at < $5 group by product_id
     ) that_day
     join products on products.id = product_id
     cross join lateral (select case sku when 'CLE-003' then -2 when 'TOI-005' then 1 else 0 end as difference) found
     where category = 'Household'`,
    [id, tenant_id, SHOP.id, counter, startedAt],
  )
  // Books only the differences, so a product that was counted right gets no movement.
  await sql.query(
    `select internal.move_stock(branch_id, product_id, variance_qty, 'stocktake', 'stocktake', stocktake_id)
     from stocktake_items where variance_qty <> 0`,
  )
  // The total needs the items to be there, and posted_at is what dateMovements reads for the
  // movements just booked.
  await sql.query(
    `update stocktakes set
       scope_type = 'by_category', scope_details = $3, status = 'posted', completed_at = $1, posted_at = $2,
       total_variance_value = (select sum(variance_value) from stocktake_items where stocktake_id = stocktakes.id)`,
    [at(-6, '19:05'), at(-6, '19:20'), JSON.stringify({ categories: ['Household'] })],
  )
}

/** The triggers book everything at the moment of building; the record card shows it when it happened. */
async function dateMovements(sql: Sql): Promise<void> {
  // A movement of another type, or one whose source isn't found, keeps its date through coalesce.
  // Balances are added up again after the dates, because the new order changes them: 40 in and
  // then 3 out gives 40 and 37. The id decides between equal times. Rows without a balance stay
  // out of the sum and keep null. Running it twice changes nothing more.
  await sql.exec(`
    update stock_movements set created_at = coalesce(
      case reference_type
        when 'sale' then (select created_at from sales where id = reference_id)
        when 'refund' then (select created_at from refunds where id = reference_id)
        when 'grv' then (select received_date from grv_headers where id = reference_id)
        when 'stock_adjustment' then (select created_at from stock_adjustments where id = reference_id)
        -- Entered by hand when the store opened.
        when 'branch_stock' then (select created_at from branches where id = branch_id)
        when 'stocktake' then (select posted_at from stocktakes where id = reference_id)
        when 'transfer' then (
          select case movement_type when 'transfer_in' then received_at else dispatched_at end
          from transfer_headers where id = reference_id
        )
      end, created_at);
    update stock_movements set moved_at = created_at;

    update stock_movements set balance_after = running.balance
    from (
      select id, sum(quantity) over (partition by branch_id, product_id order by created_at, id) as balance
      from stock_movements where balance_after is not null
    ) running
    where running.id = stock_movements.id`)
}
