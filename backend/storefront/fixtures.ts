import { randomUUID } from 'node:crypto'
import type { Backend, Tenant } from '../testing'
import { seal } from './sealed'
import { hostOf } from './shop'
import type { StandInShop } from './standIn'

/** As the page offers them for a new shop. */
export const SHOP_SETTINGS = {
  active: true,
  publishAllProducts: false,
  autoPrintKitchen: true,
  reserveStockOnOrder: true,
  reservationTtlMinutes: 30,
  outOfStockBehaviour: 'hide',
  readyStatusSlug: 'ready-for-pickup',
  supportsDelivery: false,
  syncIntervalMinutes: 5,
}

/** Links a branch to a stand-in as its page would, with notices and one linked product for each given id. */
export async function linkShop(
  { url, context: { db, setting } }: Pick<Backend, 'url' | 'context'>,
  shop: StandInShop,
  { id: tenantId, branchId }: Pick<Tenant, 'id' | 'branchId'>,
  products: Record<number, string> = {},
): Promise<{ storeId: string; secret: string }> {
  // The same secret goes into the store's row and into each hook, so both sides hold one value for
  // the notices.
  const secret = randomUUID()
  const { rows } = await db.query<{ id: string }>(
    `insert into woocommerce_stores (branch_id, store_url, webhook_secret, webhooks_registered_at, orders_since)
     values ($1, $2, $3, now(), now() - interval '1 day') returning id`,
    [branchId, shop.url, secret],
  )
  const storeId = rows[0]!.id
  const keys = { consumerKey: shop.consumerKey, consumerSecret: shop.consumerSecret }
  // The keys are sealed with the host of the shop's address, the same address that the store's row
  // holds.
  await db.query('insert into internal.web_shop_keys (store_id, sealed) values ($1, $2)', [
    storeId,
    await seal(keys, hostOf(shop.url), setting('SEALING_KEY')),
  ])
  // Object keys are text, so a shop's product 12 is passed to the query as "12".
  for (const [wcId, productId] of Object.entries(products)) {
    await db.query(
      `insert into woocommerce_product_links (tenant_id, branch_id, store_id, product_id, wc_product_id) values ($1, $2, $3, $4, $5)`,
      [tenantId, branchId, storeId, productId, wcId],
    )
  }
  for (const topic of ['order.created', 'order.updated', 'order.deleted']) {
    const id = shop.hooks.size + 1
    shop.hooks.set(id, {
      id,
      topic,
      secret,
      status: 'active',
      failures: 0,
      delivery_url: `${url}/functions/v1/woocommerce-webhook-receiver?store_id=${storeId}`,
    })
  }
  return { storeId, secret }
}
