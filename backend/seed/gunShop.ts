/*
 * Fills the gun shop's tenant with settings, goods and clients, then plays out one delivery and
 * three sales for GUN_SHOP. Ids come from idOf and a name, so later rows can point to earlier ones
 * without a lookup, and parents go in before what refers to them. Deliveries and invoices run
 * through database functions, which write stock records at the present time; backdate then moves
 * those into the past. Each step must therefore be backdated before the next one begins.
 */
import type { Sql } from '../db/database'
import { GUN_SHOP, GUN_SHOP_TENANT_ID, GUN_STORE } from './company'
import { staffOf } from './people'
import { at, day, idOf, insertRows } from './rows'

const tenant_id = GUN_SHOP_TENANT_ID
const SUPPLIER = idOf('supplier', 'Highveld Arms Imports')
const PISTOL = idOf('gun shop', 'Baobab P9')
const CARTRIDGES = idOf('gun shop', '9 mm FMJ')

/**
 * Every key except price goes straight into products as a column, so a key added here must be a
 * column there. The position in the list gives the sku, GUN-1 to GUN-3, and a new entry belongs at
 * the end if the others are to keep theirs.
 */
const GOODS = [
  {
    id: PISTOL,
    name: 'Baobab P9 pistol',
    product_make: 'Baobab',
    model: 'P9',
    calibre: '9 mm',
    tracking_mode: 'serial',
    firearms_register: 'firearm',
    price: 11_500,
  },
  {
    id: CARTRIDGES,
    name: '9 mm FMJ, box of 50',
    product_make: 'Karoo Cartridge',
    calibre: '9 mm',
    firearms_register: 'ammunition',
    pack_qty_base: 50,
    price: 460,
  },
  // Has serial numbers too, and nobody has said yet that it is no firearm.
  { id: idOf('gun shop', 'Radio'), name: 'Two-way radio', tracking_mode: 'serial', price: 1150 },
]

/** The third digit group says who is a man; the last digit checks the others. */
const CLIENTS = [
  ['Jan', 'Botha', '8001015009087'],
  ['Thandi', 'Mokoena', '9202204720082'],
  // Bought without anybody taking down his number: the register waits for it.
  ['Piet', 'Nel', null],
] as const

/** Two stores, each with its own licence, that have received and sold a few pistols. */
export async function seedGunShop(sql: Sql): Promise<void> {
  await insertRows(
    sql,
    'company_options',
    ['compliance.firearms', 'trace.serial_tracking', 'docs.client_cards', 'docs.client_documents'].map(
      (option_key) => ({ tenant_id, option_key, enabled: true }),
    ),
  )
  // The second licence has no dfo_office_name, so insertRows writes the two in separate statements
  // and that column gets its default. The dates count from today: however old the code is, one
  // licence has 45 days left and the other 900.
  await insertRows(sql, 'fc_dealer_settings', [
    {
      tenant_id,
      branch_id: GUN_SHOP.id,
      is_active: true,
      dealer_licence_no: 'DL-2023-00417',
      dealer_licence_issued_at: day(-900),
      dealer_licence_expires_at: day(45),
      licensed_premises_address: '21 Voortrekker Street, Polokwane, 0699',
      dfo_office_name: 'Polokwane Central',
    },
    {
      tenant_id,
      branch_id: GUN_STORE.id,
      is_active: true,
      dealer_licence_no: 'DL-2024-00092',
      dealer_licence_issued_at: day(-500),
      dealer_licence_expires_at: day(900),
      licensed_premises_address: '5 Market Street, Tzaneen, 0850',
    },
  ])
  await insertRows(sql, 'fin_suppliers', [{ id: SUPPLIER, tenant_id, name: 'Highveld Arms Imports' }])
  await insertRows(sql, 'department_groups', [
    { id: idOf('department', 'Guns'), tenant_id, name: 'Gun shop' },
  ])
  await insertRows(sql, 'product_categories', [
    { id: idOf('category', 'Guns'), customer_id: tenant_id, name: 'Gun shop' },
  ])
  // Price is taken out because products has no such column here: it becomes retail_incl, and half
  // of it the cost. For the pistol 11 500 gives 5750, the same unit cost that receive puts on the
  // delivery; change them together.
  await insertRows(
    sql,
    'products',
    GOODS.map(({ price, ...product }, index) => ({
      ...product,
      customer_id: tenant_id,
      sku: `GUN-${index + 1}`,
      department_group_id: idOf('department', 'Guns'),
      category_id: idOf('category', 'Guns'),
      retail_incl: price,
      cost_excl: price / 2,
    })),
  )
  await insertRows(
    sql,
    'branch_products',
    [GUN_SHOP, GUN_STORE].flatMap(({ id }) =>
      GOODS.map((product) => ({ branch_id: id, product_id: product.id, price: product.price })),
    ),
  )
  // The id hangs on the last name alone, and sell finds a client by it, so two clients may not
  // share one.
  await insertRows(
    sql,
    'fin_customers',
    CLIENTS.map(([first_name, last_name]) => ({
      id: idOf('gun shop client', last_name),
      tenant_id,
      name: `${first_name} ${last_name}`,
      first_name,
      last_name,
      credit_limit: 30_000,
    })),
  )
  // A client without a number gets no row at all, rather than a row with an empty value.
  await insertRows(
    sql,
    'party_identifiers',
    CLIENTS.filter(([, , identifier]) => identifier).map(([, last_name, identifier_value]) => ({
      tenant_id,
      party_type: 'client',
      party_id: idOf('gun shop client', last_name),
      identifier_type: 'sa_id_number',
      identifier_value,
    })),
  )

  // The delivery comes first, since sell looks up each pistol by a serial number that only receive
  // brings in. Six arrive and three are invoiced.
  await receive(sql, -50, 6)
  await sell(sql, -44, 'BP9-1001', 'Botha')
  await sell(sql, -9, 'BP9-1002', 'Mokoena')
  await sell(sql, -3, 'BP9-1003', 'Nel')
  await sql.query('select internal.file_movements($1)', [GUN_SHOP.id])
}

/** As if it had happened that many days ago. */
async function backdate(sql: Sql, offset: number) {
  // The statement below runs the deferred triggers that are still waiting, so that their rows
  // exist before the updates look for them, and then defers the constraints again for the next
  // step.
  const moment = at(offset, '10:15')
  // A delivery is added to the stock when its transaction ends.
  await sql.exec('set constraints all immediate; set constraints all deferred')
  // The hour's window picks out what the step just before has written. Rows moved earlier have a
  // created_at days back and are passed over, which is how each delivery or sale keeps its own
  // date.
  await sql.query(
    `update stock_unit_events set occurred_at = $2, created_at = $2 where tenant_id = $1 and created_at > now() - interval '1 hour'`,
    [tenant_id, moment],
  )
  await sql.query(
    `update stock_movements set moved_at = $2, created_at = $2 where branch_id = $1 and created_at > now() - interval '1 hour'`,
    [GUN_SHOP.id, moment],
  )
}

async function receive(sql: Sql, offset: number, pistols: number) {
  const grv_id = idOf('gun shop', 'delivery')
  const lines = [
    { id: idOf('gun shop', 'pistols'), product_id: PISTOL, quantity_received: pistols, unit_cost: 5750 },
    { id: idOf('gun shop', 'cartridges'), product_id: CARTRIDGES, quantity_received: 20, unit_cost: 230 },
  ]
  await insertRows(sql, 'grv_headers', [
    { id: grv_id, tenant_id, branch_id: GUN_SHOP.id, supplier_id: SUPPLIER, grv_number: 'GRV-GUN-1' },
  ])
  await insertRows(
    sql,
    'grv_lines',
    lines.map((line) => ({ ...line, grv_id })),
  )
  // Six pistols give BP9-1001 to BP9-1006, the numbers that the calls of sell refer to.
  const serials = Array.from({ length: pistols }, (_, index) => `BP9-${1001 + index}`)
  // Only the pistols have serial numbers, and they are taken as the first of the lines, so that
  // order matters.
  await sql.query('select internal.receive_goods($1, $2, $3, false)', [
    grv_id,
    JSON.stringify([{ lineId: lines[0]!.id, serials }]),
    staffOf(GUN_SHOP, 'branch_manager')[0]!.id,
  ])
  await backdate(sql, offset)
  // backdate leaves the delivery note and the units alone, so their dates are set here. The units
  // are chosen by tenant only, which fits a single delivery.
  await sql.query('update grv_headers set received_date = $2 where id = $1', [grv_id, at(offset, '10:15')])
  await sql.query('update stock_units set received_at = $2 where tenant_id = $1', [
    tenant_id,
    at(offset, '10:15'),
  ])
}

async function sell(sql: Sql, offset: number, serial: string, client: string) {
  const { rows } = await sql.query<{ id: string }>('select id from stock_units where serial_number = $1', [
    serial,
  ])
  // Without VAT: 10 000 and 15% of it, 1500, make the 11 500 that the pistol costs in GOODS.
  const line = {
    product_id: PISTOL,
    description: 'Baobab P9 pistol',
    quantity: 1,
    unit_price_excl: 10_000,
    vat_rate: 15,
  }
  // The invoice id comes from the serial number, so a pistol can be invoiced once. The invoice
  // gets its past date directly, while its stock records wait for backdate.
  await sql.query('select internal.issue_invoice($1, $2, $3)', [
    JSON.stringify({
      id: idOf('gun shop invoice', serial),
      book_id: GUN_SHOP.bookId,
      branch_id: GUN_SHOP.id,
      customer_id: idOf('gun shop client', client),
      invoice_date: day(offset),
    }),
    JSON.stringify([
      { ...line, vat_amount: 1500, line_total_excl: 10_000, unit_ids: rows.map(({ id }) => id) },
    ]),
    staffOf(GUN_SHOP, 'branch_manager')[0]!.id,
  ])
  await backdate(sql, offset)
}
