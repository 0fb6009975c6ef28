import { z } from 'zod'
import { refuseStore } from '../../storefront/linked'
import { Refusal, serverFunction } from '../runtime/define'

/** Has the queue of a web shop worked through now. The timed job does that within seconds, and one run at a time. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ storeId: z.uuid() }),
  async run({ sql, input }): Promise<{ ok: true }> {
    const { rows } = await sql.query<{ active: boolean }>(
      `update woocommerce_stores set next_ask_at = now() where id = $1 and branch_id = any (access.branches('manager'))
       returning active`,
      [input.storeId],
    )
    if (!rows[0]) return refuseStore(sql)
    if (!rows[0].active) throw new Refusal('This online store is switched off. Switch it to active first.')
    await sql.query(
      `update woocommerce_sync_jobs set next_run_at = now() where store_id = $1 and state in ('queued', 'failed')`,
      [input.storeId],
    )
    return { ok: true }
  },
})
