import { randomBytes } from 'node:crypto'
import type { Sql } from '../db/database'
import { askShop, type Shop, type ShopCall } from './shop'

/*
 * A branch's link to a web shop. It may be cut and made anew; which orders came by it has to outlive that, or they would be
 * cooked and sold once more.
 */

/** Forgets the link with its products, its queue and its keys. */
export async function cutLink(sql: Sql, storeId: string): Promise<void> {
  await sql.query(
    `insert into internal.web_shop_beginnings (branch_id, store_url, began_at, asked_until)
     select branch_id, store_url, orders_since, orders_asked_until from woocommerce_stores where id = $1
     on conflict (branch_id, store_url) do update set asked_until = excluded.asked_until`,
    [storeId],
  )
  await sql.query('delete from woocommerce_stores where id = $1', [storeId])
}

/** Links a branch to a shop, and takes back the orders that came from there before. What came meanwhile is asked for. */
export async function makeLink(sql: Sql, branchId: string, storeUrl: string): Promise<string> {
  const { rows } = await sql.query<{ id: string }>(
    `with beginning as (
       -- Orders bear whole seconds.
       insert into internal.web_shop_beginnings as known (branch_id, store_url, began_at)
       values ($1, $2, date_trunc('second', now()))
       on conflict (branch_id, store_url) do update set store_url = known.store_url
       returning began_at, asked_until
     )
     insert into woocommerce_stores (branch_id, store_url, webhook_secret, orders_since, orders_asked_until)
     select $1, $2, $3, began_at, asked_until from beginning
     returning id`,
    [branchId, storeUrl, randomBytes(24).toString('hex')],
  )
  const { id } = rows[0]!
  await sql.query(
    'update woocommerce_orders set store_id = $1 where branch_id = $2 and store_id is null and store_url = $3',
    [id, branchId, storeUrl],
  )
  // Handed out or cancelled while there was nobody to tell.
  await sql.query(
    `select internal.tell_web_shop(store_id, 'order_status', wc_order_id::text, jsonb_build_object('status', state))
     from woocommerce_orders
     where store_id = $1 and wc_status in ('pending', 'on-hold', 'processing')
       and (state = 'completed' and tillora_sale_id is not null or state = 'cancelled' and cancelled_here)`,
    [id],
  )
  return id
}

/** The shop has another address now. */
export async function moveLink(sql: Sql, storeId: string, storeUrl: string): Promise<void> {
  await sql.query(
    `insert into internal.web_shop_beginnings (branch_id, store_url, began_at)
     select branch_id, $2, orders_since from woocommerce_stores where id = $1
     on conflict (branch_id, store_url) do update set began_at = excluded.began_at`,
    [storeId, storeUrl],
  )
  await sql.query('update woocommerce_stores set store_url = $2 where id = $1', [storeId, storeUrl])
  await sql.query('update woocommerce_orders set store_url = $2 where store_id = $1', [storeId, storeUrl])
}

export interface KnownOrder {
  id: number
  receivedAt: string
}

/** A few say enough: two shops don't give the same numbers in the same seconds. */
const ASKED_ORDERS = 5

export const LATEST_ORDERS = `
  select wc_order_id::float8 as id, to_json(received_at) #>> '{}' as "receivedAt" from woocommerce_orders
  where store_id = $1 and wc_order_id is not null order by received_at desc limit ${ASKED_ORDERS}`

/**
 * Whether the shop at a new address is the one that has moved, or another: both number their orders from 1, and an order of
 * one would be taken for the other's.
 */
export async function isSameShop(
  shop: Shop,
  calls: ShopCall[],
  known: readonly KnownOrder[],
): Promise<boolean> {
  const ids = known.map(({ id }) => id).join(',')
  const { reply } = await askShop<{ id: number; date_created_gmt?: string }[]>(
    shop,
    calls,
    'orders.list',
    `orders?include=${ids}&per_page=${ASKED_ORDERS}`,
  )
  const second = (time: string) => time.slice(0, 19)
  return known.some(({ id, receivedAt }) =>
    reply.some(
      (order) =>
        order.id === id &&
        second(order.date_created_gmt ?? '') === second(new Date(receivedAt).toISOString()),
    ),
  )
}
