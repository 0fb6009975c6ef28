/*
 * Creates orders that are still open: guests at two tables, and orders that came in from the app
 * and the web shop. Table orders and the app customer's tab go through internal.save_order, while
 * outside orders are inserted directly into their own tables. Once all exist, dateOpenOrders moves
 * their times back from now; it is exported and can run again, since it finds its rows by ids made
 * from the same names and leaves alone what has moved on. TABLES and FROM_OUTSIDE serve both the
 * creating and the dating.
 */
import type { Sql } from '../db/database'
import { productNamed, stationIdOf } from './catalogue'
import { DEMO_TENANT_ID, RESTAURANT } from './company'
import { SEEDED_PATRONS } from './patrons'
import { staffOf } from './people'
import { idOf, insertRows } from './rows'
import { terminalsOf } from './terminals'

/** Products with how many of each, and what is left out of them. */
type Order = [name: string, quantity: number, without?: string][]

/**
 * The table name also names the order request, so one table can have only one order here.
 * minutesAgo is used only when dating.
 */
const TABLES: { table: string; guests: number; minutesAgo: number; sent: Order; unsent: Order }[] = [
  {
    table: '5',
    guests: 4,
    minutesAgo: 25,
    sent: [
      ['Classic beef burger', 2, 'onion'],
      ['Cheese burger', 1],
    ],
    unsent: [['Malva pudding with custard', 2]],
  },
  { table: 'P1', guests: 2, minutesAgo: 70, sent: [['Chicken prego roll', 2]], unsent: [] },
]

/**
 * Turns one entry into a line for save_order. The key comes from the product name alone, so a
 * product may occur only once in an order; a second entry would get the same key. The classic
 * burger gives quantity 2, removedIngredients ['onion'] and the note 'NO onion'; without a third
 * value both fields are absent. Every line goes to the hot kitchen, the pudding too.
 */
const lineOf = ([name, quantity, without]: Order[number]) => {
  const { id, price, vatType } = productNamed(name)
  const key = idOf('open line', name)
  return {
    key,
    by: quantity,
    line: {
      key,
      productId: id,
      name,
      price,
      basePrice: price,
      quantity,
      vatType,
      kitchenStationId: stationIdOf('Hot kitchen'),
      ...(without && { removedIngredients: [without], kitchenNote: `NO ${without}` }),
    },
  }
}

/**
 * Returns the id of the sale, taken from the JSON that the database function gives back. The
 * request id is derived from the name, which is how dateOpenOrders finds the order later. The
 * request is spread last, so an id or revision in it would win over the ones set here.
 */
async function saveOrder(sql: Sql, name: string, request: object): Promise<string> {
  const { rows } = await sql.query<{ id: string }>(
    `select internal.save_order($1, $2, $3) #>> '{order,sale,id}' as id`,
    [
      RESTAURANT.id,
      terminalsOf(RESTAURANT)[0]!.id,
      JSON.stringify({ id: idOf('order request', name), revision: 1, ...request }),
    ],
  )
  return rows[0]!.id
}

/** Guests who are still eating, and what came in from the app and the web shop. */
export async function seedOpenOrders(sql: Sql): Promise<void> {
  const waiter = staffOf(RESTAURANT, 'waiter', 'cashier')[0]!.id
  for (const { table, guests, sent, unsent } of TABLES) {
    // All lines are on the order, but send names only the keys of those that go to the kitchen.
    // Table 5 has three lines and sends two; its pudding waits.
    await saveOrder(sql, table, {
      header: {
        table_id: idOf('table', table),
        order_type: 'dine-in',
        guest_count: guests,
        waiter_id: waiter,
      },
      lines: [...sent, ...unsent].map(lineOf),
      send: sent.map((line) => lineOf(line).key),
    })
  }
  await seedOrdersFromOutside(sql)
  // Comes last, because it only updates rows that are already there.
  await dateOpenOrders(sql)
}

/** They were placed a while ago, whenever somebody looks; what people have gone on with keeps its times. */
export async function dateOpenOrders(sql: Sql): Promise<void> {
  for (const { table, minutesAgo } of TABLES) {
    // Becomes part of the SQL text, as three updates use it; minutesAgo is a number from TABLES,
    // and the ids are passed as parameters.
    const since = `now() - make_interval(mins => ${minutesAgo})`
    // An order counts as untouched while it is at revision 1 and its payment is pending. Postgres
    // carries out the updates in the with clause even though the main query does not read them,
    // and all parts see the same snapshot. If nothing is untouched, the exists test keeps the
    // table's times as well.
    await sql.query(
      `with untouched as (
         select sales.id from sales join internal.order_requests as request on sale_id = sales.id
         where request.id = $1 and revision = 1 and payment_status = 'pending'
       ),
       ordered as (update sales set created_at = ${since} where id in (select id from untouched)),
       told as (update order_items set created_at = ${since} where sale_id in (select id from untouched))
       update pos_tables set seated_at = ${since}, occupied_at = ${since}
       where id = $2 and exists (select from untouched)`,
      [idOf('order request', table), idOf('table', table)],
    )
  }
  // Only orders still in the state they were seeded with are dated. APP-1041 was received 10
  // minutes ago and is promised in 20. WEB-318 has no minutesLeft, and in SQL a null interval
  // makes the promised time null.
  for (const { number, row, minutesAgo, minutesLeft } of FROM_OUTSIDE) {
    await sql.query(
      `update external_orders set received_at = now() - make_interval(mins => $2), promised_at = now() + make_interval(mins => $3)
       where id = $1 and state = $4`,
      [idOf('outside order', number), minutesAgo, minutesLeft, row.state],
    )
  }
}

interface OrderFromOutside {
  number: string
  goods: Order
  minutesAgo: number
  minutesLeft?: number
  /**
   * state is required because dating compares with it; the other columns are passed on to the
   * insert as they are.
   */
  row: { state: string; [column: string]: unknown }
}

/**
 * Used for the sale and for the order it is linked to, so both hold the same goods.
 */
const TAB: Order = [['Ostrich burger', 1]]

const FROM_OUTSIDE: OrderFromOutside[] = [
  {
    number: 'APP-1041',
    goods: TAB,
    minutesAgo: 10,
    minutesLeft: 20,
    row: {
      source: 'customer_app',
      state: 'accepted',
      payment_state: 'unpaid',
      fulfilment_type: 'collection',
      sale_handoff_status: 'linked',
      patron_id: SEEDED_PATRONS[0]!.id,
      customer_display_name: SEEDED_PATRONS[0]!.name,
    },
  },
  {
    number: 'APP-1042',
    goods: [
      ['Bacon and avocado burger', 1],
      ['Chocolate brownie', 2],
    ],
    minutesAgo: 4,
    minutesLeft: 45,
    row: {
      source: 'customer_app',
      state: 'pending',
      payment_state: 'paid',
      fulfilment_type: 'collection',
      customer_display_name: 'Ayanda M.',
      customer_note: 'Please call when it is ready',
    },
  },
  {
    number: 'WEB-318',
    goods: [['Cape Malay lamb burger', 2]],
    minutesAgo: 2,
    row: {
      source: 'web',
      state: 'pending',
      payment_state: 'unpaid',
      fulfilment_type: 'delivery',
      customer_display_name: 'Pieter van Wyk',
    },
  },
]

async function seedOrdersFromOutside(sql: Sql): Promise<void> {
  // Saved before the loop, because the linked order needs the id of this sale.
  const tabId = await saveOrder(sql, 'app', {
    header: { order_type: 'takeaway', customer_name: SEEDED_PATRONS[0]!.name },
    lines: TAB.map(lineOf),
    send: TAB.map((line) => lineOf(line).key),
  })
  // Gives the sale the number of the outside order it belongs to; the two have to be changed
  // together.
  await sql.query(`update sales set order_number = 'APP-1041' where id = $1`, [tabId])
  for (const { number, goods, row } of FROM_OUTSIDE) {
    const id = idOf('outside order', number)
    const lines = goods.map(([name, quantity]) => {
      const { sku, price } = productNamed(name)
      return {
        external_order_id: id,
        name,
        sku,
        quantity,
        unit_price: price,
        line_total: price * quantity,
      }
    })
    // The total is the sum of the lines, so it follows the catalogue prices: APP-1042 comes to one
    // burger plus two brownies.
    const total = lines.reduce((sum, { line_total }) => sum + line_total, 0)
    // Only an order marked as linked points to the tab's sale. A second linked order would point
    // to the same one.
    const tillora_sale_id = row.sale_handoff_status === 'linked' ? tabId : undefined
    await insertRows(sql, 'external_orders', [
      {
        id,
        customer_id: DEMO_TENANT_ID,
        branch_id: RESTAURANT.id,
        order_number: number,
        total,
        tillora_sale_id,
        ...row,
      },
    ])
    // After the order itself, whose id each item carries.
    await insertRows(sql, 'external_order_items', lines)
  }
}
