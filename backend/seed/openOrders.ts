import type { Sql } from '../db/database'
import { productNamed, stationIdOf } from './catalogue'
import { DEMO_TENANT_ID, RESTAURANT } from './company'
import { SEEDED_PATRONS } from './patrons'
import { staffOf } from './people'
import { idOf, insertRows } from './rows'
import { terminalsOf } from './terminals'

/** Products with how many of each, and what is left out of them. */
type Order = [name: string, quantity: number, without?: string][]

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
  for (const { table, guests, minutesAgo, sent, unsent } of TABLES) {
    const order = await saveOrder(sql, table, {
      header: {
        table_id: idOf('table', table),
        order_type: 'dine-in',
        guest_count: guests,
        waiter_id: waiter,
      },
      lines: [...sent, ...unsent].map(lineOf),
      send: sent.map((line) => lineOf(line).key),
    })
    const since = `now() - make_interval(mins => ${minutesAgo})`
    await sql.query(`update sales set created_at = ${since} where id = $1`, [order])
    await sql.query(`update order_items set created_at = ${since} where sale_id = $1`, [order])
    await sql.query(`update pos_tables set seated_at = ${since}, occupied_at = ${since} where id = $1`, [
      idOf('table', table),
    ])
  }
  await seedOrdersFromOutside(sql)
}

async function seedOrdersFromOutside(sql: Sql): Promise<void> {
  const [member] = SEEDED_PATRONS
  const tab: Order = [['Ostrich burger', 1]]
  const tabId = await saveOrder(sql, 'app', {
    header: { order_type: 'takeaway', customer_name: member!.name },
    lines: tab.map(lineOf),
    send: tab.map((line) => lineOf(line).key),
  })
  await sql.query(`update sales set order_number = 'APP-1041' where id = $1`, [tabId])
  const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
  const orders: { number: string; goods: Order; row: object }[] = [
    {
      number: 'APP-1041',
      goods: tab,
      row: {
        source: 'customer_app',
        state: 'accepted',
        payment_state: 'unpaid',
        fulfilment_type: 'collection',
        sale_handoff_status: 'linked',
        tillora_sale_id: tabId,
        patron_id: member!.id,
        customer_display_name: member!.name,
        promised_at: inMinutes(20),
        received_at: inMinutes(-10),
      },
    },
    {
      number: 'APP-1042',
      goods: [
        ['Bacon and avocado burger', 1],
        ['Chocolate brownie', 2],
      ],
      row: {
        source: 'customer_app',
        payment_state: 'paid',
        fulfilment_type: 'collection',
        customer_display_name: 'Ayanda M.',
        customer_note: 'Please call when it is ready',
        promised_at: inMinutes(45),
        received_at: inMinutes(-4),
      },
    },
    {
      number: 'WEB-318',
      goods: [['Cape Malay lamb burger', 2]],
      row: {
        source: 'web',
        payment_state: 'unpaid',
        fulfilment_type: 'delivery',
        customer_display_name: 'Pieter van Wyk',
        received_at: inMinutes(-2),
      },
    },
  ]
  for (const { number, goods, row } of orders) {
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
    const total = lines.reduce((sum, { line_total }) => sum + line_total, 0)
    await insertRows(sql, 'external_orders', [
      { id, customer_id: DEMO_TENANT_ID, branch_id: RESTAURANT.id, order_number: number, total, ...row },
    ])
    await insertRows(sql, 'external_order_items', lines)
  }
}
