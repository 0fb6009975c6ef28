import { z } from 'zod'
import { refuseStore } from '../storefront/linked'
import { cutLink } from '../storefront/links'
import { serverFunction } from './runtime/define'

/** Cuts the link between a branch and its web shop. Its orders stay, and a new link to the same shop takes them back. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ branchId: z.uuid(), wipeOrders: z.boolean() }),
  async run({ sql, input }): Promise<{ ok: true }> {
    const { rows } = await sql.query<{ id: string }>(
      `select id from woocommerce_stores where branch_id = $1 and branch_id = any (access.branches('manager')) for update`,
      [input.branchId],
    )
    if (!rows[0]) return refuseStore(sql)
    if (input.wipeOrders) await forgetOrders(sql, rows[0].id)
    await cutLink(sql, rows[0].id)
    return { ok: true }
  },
})

/**
 * What is still to be handed out stays. So does what came after the shop was last asked: a new link asks from then on, and must
 * know again what was settled.
 */
async function forgetOrders(sql: Parameters<typeof cutLink>[0], storeId: string): Promise<void> {
  await sql.query(
    `delete from woocommerce_orders as web using woocommerce_stores as store
     where store.id = $1 and web.branch_id = store.branch_id
       and (web.tillora_sale_id is not null or web.state in ('completed', 'cancelled', 'failed'))
       and (web.received_at < coalesce(orders_asked_until, orders_since) or web.store_url is distinct from store.store_url)`,
    [storeId],
  )
  await sql.query(
    `update internal.web_shop_beginnings as known set began_at = coalesce(orders_asked_until, orders_since)
     from woocommerce_stores as store
     where store.id = $1 and known.branch_id = store.branch_id and known.store_url = store.store_url`,
    [storeId],
  )
}
