/*
 * Seeds the restaurant's open and finished deliveries, both those of its own driver and those
 * ordered through platforms. The lists hold the age of each order in minutes rather than a time.
 * The orders are inserted first, and a separate step then turns the ages into times counted from
 * now. That step can be repeated, because the ids are worked out from the lists and need not be
 * remembered.
 */
import type { Sql } from '../../db/database'
import { productNamed } from '../catalogue'
import { DEMO_TENANT_ID, RESTAURANT } from '../company'
import { idOf, insertRows } from '../rows'

/**
 * The status is written on insert and also compared when the times are set, so it is both the
 * starting state and the test for an untouched order.
 */
interface OrderToBring {
  status: string
  minutesAgo: number
  name: string
  address: string
  driver?: string
  notes?: string
}

/** With the restaurant's own driver. */
const DELIVERIES: OrderToBring[] = [
  { status: 'pending', minutesAgo: 3, name: 'Ilse van der Merwe', address: '8 Dock Road, Waterfront' },
  {
    status: 'preparing',
    minutesAgo: 14,
    name: 'Faried Salie',
    address: '21 Rose Street, Bo-Kaap',
    notes: 'The bell is broken: please call',
  },
  {
    status: 'dispatched',
    minutesAgo: 38,
    name: 'Busisiwe Cele',
    address: '4 Kloof Street, Gardens',
    driver: 'Themba Nkosi',
  },
  {
    status: 'delivered',
    minutesAgo: 95,
    name: 'Harbour Conference Centre',
    address: 'Foreshore, reception',
    driver: 'Themba Nkosi',
  },
]

/**
 * The products in goods must carry their exact catalogue names, since their prices are looked up
 * by them.
 */
interface PlatformOrder {
  status: string
  minutesAgo: number
  platform: string
  number: string
  name: string
  goods: [product: string, quantity: number][]
}

const FROM_PLATFORMS: PlatformOrder[] = [
  {
    status: 'received',
    minutesAgo: 1,
    platform: 'uber_eats',
    number: '4C1E7',
    name: 'Jade P.',
    goods: [
      ['Classic beef burger', 2],
      ['Hand-cut chips', 1],
    ],
  },
  {
    status: 'preparing',
    minutesAgo: 12,
    platform: 'mr_d',
    number: '88213',
    name: 'Mandla K.',
    goods: [['Margherita pizza', 1]],
  },
  {
    status: 'completed',
    minutesAgo: 74,
    platform: 'uber_eats',
    number: '3F90B',
    name: 'Carla S.',
    goods: [
      ['Boerewors pizza', 1],
      ['Cola 330 ml', 2],
    ],
  },
]

/**
 * The id depends on the name alone, so two deliveries in the list must not share one, and a
 * changed name means another order.
 */
const deliveryIdOf = ({ name }: OrderToBring) => idOf('delivery', name)
const platformOrderIdOf = ({ number }: PlatformOrder) => idOf('platform order', number)

/** What drivers bring to people's doors: the restaurant's own, and those of the platforms. */
export async function ordersToBring(sql: Sql): Promise<void> {
  // The list runs from newest to oldest, so the order numbers count down: DEL-1044 for the first,
  // DEL-1041 for the fourth. A driver's phone is filled in only where there is a driver.
  await insertRows(
    sql,
    'delivery_orders',
    DELIVERIES.map((order, index) => ({
      id: deliveryIdOf(order),
      tenant_id: DEMO_TENANT_ID,
      branch_id: RESTAURANT.id,
      order_number: `DEL-${1044 - index}`,
      status: order.status,
      customer_name: order.name,
      customer_phone: `+2760000062${index}`,
      delivery_address: order.address,
      delivery_notes: order.notes,
      driver_name: order.driver,
      driver_phone: order.driver && '+27600000631',
    })),
  )
  for (const order of FROM_PLATFORMS) {
    const lines = order.goods.map(([name, quantity], position) => ({
      order_id: platformOrderIdOf(order),
      name,
      quantity,
      unit_price: productNamed(name).price,
      position,
    }))
    // The total comes from the lines, so it always agrees with them. Two burgers at 90 and chips
    // at 40 would make 220, with a commission of 55.
    const total = lines.reduce((sum, { quantity, unit_price }) => sum + quantity * unit_price, 0)
    await insertRows(sql, 'platform_orders', [
      {
        id: platformOrderIdOf(order),
        branch_id: RESTAURANT.id,
        platform: order.platform,
        platform_order_id: order.number,
        status: order.status,
        order_total: total,
        platform_commission: Number((total * 0.25).toFixed(2)),
        customer_name: order.name,
        estimated_prep_minutes: 20,
      },
    ])
    // The lines carry the id of the order, so they go in after it.
    await insertRows(sql, 'platform_order_items', lines)
  }
  await dateOrdersToBring(sql)
}

/** They were placed a while ago, whenever somebody looks; what people have gone on with keeps its times. */
export async function dateOrdersToBring(sql: Sql): Promise<void> {
  // An order whose status has moved on no longer matches and keeps its times. The one delivered,
  // placed 95 minutes ago, was dispatched 95 - 25 = 70 minutes ago and arrived 95 - 45 = 50
  // minutes ago. An age below 25 for a dispatched order, or below 45 for a delivered one, would
  // give a time in the future.
  for (const order of DELIVERIES) {
    await sql.query(
      `update delivery_orders set created_at = now() - make_interval(mins => $3),
         dispatched_at = case when status in ('dispatched', 'delivered') then now() - make_interval(mins => $3 - 25) end,
         delivered_at = case status when 'delivered' then now() - make_interval(mins => $3 - 45) end
       where id = $1 and status = $2`,
      [deliveryIdOf(order), order.status, order.minutesAgo],
    )
  }
  // The same test on the status applies here, but only the time of placing is set.
  for (const order of FROM_PLATFORMS) {
    await sql.query(
      'update platform_orders set created_at = now() - make_interval(mins => $3) where id = $1 and status = $2',
      [platformOrderIdOf(order), order.status, order.minutesAgo],
    )
  }
}
