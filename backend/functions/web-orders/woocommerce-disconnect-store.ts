import { z } from 'zod'
import type { Sql } from '../../db/database'
import { refuseStore } from '../../storefront/linked'
import { cutLink } from '../../storefront/links'
import { serverFunction } from '../runtime/define'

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
    await cutLink(sql, rows[0].id)
    if (input.wipeOrders) await forgetOrders(sql, input.branchId)
    return { ok: true }
  },
})

/**
 * What is still to be handed out stays. So does what came after its shop was last asked: a new link asks from then on, and must
 * know again what was settled.
 */
async function forgetOrders(sql: Sql, branchId: string): Promise<void> {
  await sql.query(
    `delete from woocommerce_orders as web using internal.web_shop_beginnings as known
     where web.branch_id = $1 and known.branch_id = $1 and known.store_url = web.store_url
       and (web.tillora_sale_id is not null or web.state in ('completed', 'cancelled', 'failed'))
       and web.received_at < coalesce(asked_until, began_at)`,
    [branchId],
  )
  await sql.query(
    'update internal.web_shop_beginnings set began_at = coalesce(asked_until, began_at) where branch_id = $1',
    [branchId],
  )
}
