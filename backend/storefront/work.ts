import type { BackendContext } from '../context'
import type { Database } from '../db/database'
import { tellShop } from './jobs'
import { takeWaitingNotices } from './notices'
import { readShopOrder } from './readOrder'
import { arePricesWithVat } from './settings'
import { askShop, noteShopCalls, openShop, type Shop, type ShopCall, ShopError } from './shop'

interface DueShop {
  id: string
  branchId: string
  storeUrl: string
  sealed: string
  /** Null while it isn't time yet to ask for changed orders. */
  askSince: string | null
}

/**
 * All that web shops need without anybody asking: notices that failed, orders whose notice was lost, and what the shops are to be
 * told. One run at a time works for a shop, whoever starts it.
 */
export async function workForShops(db: Database, setting: BackendContext['setting']): Promise<void> {
  await takeWaitingNotices(db)
  await queueGoods(db)
  const end = Date.now() + ROUND_MS
  const work = async () => {
    while (Date.now() < end) {
      const shop = await claimShop(db)
      if (!shop) return
      await workFor(db, shop, setting)
    }
  }
  await Promise.all(Array.from({ length: SHOPS_AT_ONCE }, work))
}

/** One that doesn't answer keeps back few others. */
const SHOPS_AT_ONCE = 6

/** What came meanwhile has its turn after that, also where a shop still has thousands of products to come. */
const ROUND_MS = 30_000

/** The embedded database serves tills in between. */
const PAUSE_MS = 50

async function queueGoods(db: Database): Promise<void> {
  await db.query('select internal.collect_shop_news()')
  for (;;) {
    const { rows } = await db.query<{ found: boolean }>('select internal.queue_shop_goods() as found')
    if (!rows[0]?.found) return
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
  }
}

/** Whoever has not renewed it for so long was killed. */
const LEASE = '3 minutes'
const RENEWAL_MS = 60_000

async function claimShop(db: Database): Promise<DueShop | undefined> {
  const { rows } = await db.query<DueShop>(
    `with due as (
       select id, next_ask_at <= now() as asks, coalesce(orders_asked_until, orders_since) as since
       from woocommerce_stores as store
       where active and coalesce(busy_until, '-infinity') < now()
         and exists (select from internal.web_shop_keys where store_id = store.id)
         and (next_ask_at <= now() or exists (
           select from woocommerce_sync_jobs
           where store_id = store.id and state in ('queued', 'failed') and next_run_at <= now()))
       order by busy_until nulls first limit 1 for update skip locked
     )
     update woocommerce_stores as store set
       busy_until = now() + $1::interval,
       -- Also where the shop can't be reached: it is asked again by its interval.
       next_ask_at = case when asks then now() + sync_interval_minutes * interval '1 minute' else next_ask_at end
     from due join internal.web_shop_keys as keys on keys.store_id = due.id
     where store.id = due.id
     returning store.id, branch_id as "branchId", store_url as "storeUrl", sealed,
       case when asks then to_json(since) #>> '{}' end as "askSince"`,
    [LEASE],
  )
  return rows[0]
}

async function workFor(db: Database, due: DueShop, setting: BackendContext['setting']): Promise<void> {
  const calls: ShopCall[] = []
  const renewing = setInterval(() => {
    db.query('update woocommerce_stores set busy_until = now() + $2::interval where id = $1', [
      due.id,
      LEASE,
    ]).catch((error) => console.error(`[web shops] ${due.storeUrl}:`, error))
  }, RENEWAL_MS)
  try {
    // Left by a run that was killed.
    await db.query(
      `update woocommerce_sync_jobs as job set state = case when exists (
           select from woocommerce_sync_jobs as newer
           where newer.store_id = job.store_id and newer.kind = job.kind and newer.subject = job.subject
             and newer.state in ('queued', 'failed')) then 'done' else 'queued' end
       where store_id = $1 and state = 'running'`,
      [due.id],
    )
    const shop = await openShop(due, setting)
    if (due.askSince) {
      await askForOrders(db, due, shop, calls)
      await askAboutVat(db, due, shop, calls)
    }
    await tellShop(db, due.id, shop, calls)
  } catch (error) {
    if (!(error instanceof ShopError)) console.error(`[web shops] ${due.storeUrl}:`, error)
  } finally {
    clearInterval(renewing)
    await db.transaction(async (sql) => {
      await noteShopCalls(sql, { branchId: due.branchId, storeId: due.id }, calls)
      await sql.query('update woocommerce_stores set busy_until = now() where id = $1', [due.id])
    })
  }
}

const PAGE = 100

/** Clocks differ, and a change may be under way in the shop while it answers. */
const OVERLAP = '2 minutes'

async function askForOrders(
  db: Database,
  { id, askSince }: DueShop,
  shop: Shop,
  calls: ShopCall[],
): Promise<void> {
  const begun = new Date().toISOString()
  for (let page = 1; ; page++) {
    const after = encodeURIComponent(new Date(askSince!).toISOString().slice(0, 19))
    const query = `orders?modified_after=${after}&dates_are_gmt=true&orderby=modified&order=asc&per_page=${PAGE}&page=${page}`
    const { reply: orders } = await askShop<unknown[]>(shop, calls, 'orders.changed', query)
    for (const order of orders) {
      try {
        await db.query('select internal.take_web_order($1, $2, false)', [
          id,
          JSON.stringify(readShopOrder(order)),
        ])
      } catch (error) {
        // One that can't be read keeps back no other. Its notice, if there was one, says what is wrong.
        console.error(`[web shops] an order of ${shop.storeUrl}:`, error)
      }
    }
    if (orders.length < PAGE) break
  }
  await db.query(
    'update woocommerce_stores set orders_asked_until = $2::timestamptz - $3::interval where id = $1',
    [id, begun, OVERLAP],
  )
  await switchNoticesOn(id, shop, calls)
}

/** With another answer than before all prices are wrong. */
async function askAboutVat(db: Database, { id }: DueShop, shop: Shop, calls: ShopCall[]): Promise<void> {
  const addsVat = !(await arePricesWithVat(shop, calls))
  await db.query(
    `update woocommerce_stores set adds_vat = $2, goods_told_at = null where id = $1 and adds_vat is distinct from $2`,
    [id, addsVat],
  )
}

interface ShopNotice {
  id: number
  status: string
  delivery_url: string
}

/** After five failures in a row a shop tells nothing any more. */
async function switchNoticesOn(storeId: string, shop: Shop, calls: ShopCall[]): Promise<void> {
  const { reply } = await askShop<ShopNotice[]>(
    shop,
    calls,
    'webhooks.list',
    'webhooks?status=disabled&per_page=100',
  )
  for (const { id, delivery_url } of reply) {
    if (!delivery_url.includes(storeId)) continue
    await askShop(shop, calls, 'webhooks.on', `webhooks/${id}`, { method: 'PUT', body: { status: 'active' } })
  }
}
