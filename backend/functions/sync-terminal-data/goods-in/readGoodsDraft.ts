/*
 * Reads one voucher of the terminal's branch with the lines that can be received. The header is
 * looked up first and refuses when the branch has no such voucher. The lines follow in their
 * stored order, with each product's tracking mode joined in.
 */
import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { receiverOf } from './goodsIn'

export interface ReceivableLine {
  id: string
  product_id: string
  product_name: string | null
  quantity_received: number
  free_qty: number
  unit_cost: number
  tracking_mode: string | null
}

/** What of a voucher can be received, with what has to be captured for it. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({ grvId: z.uuid(), staffId: z.uuid().nullish() }),
  async run(call) {
    const { sql, place, fields } = call
    await receiverOf(call, fields.staffId)
    const { rows } = await sql.query<{ number: string | null }>(
      'select grv_number as number from grv_headers where id = $1 and branch_id = $2',
      [fields.grvId, place.branchId],
    )
    if (!rows[0]) throw new Refusal('This voucher no longer exists.')
    // This query filters by voucher alone, so the branch check above has to come first. A line
    // with quantity 0 and 2 free pieces stays in; one with 0 of both drops out.
    const lines = await jsonRows<ReceivableLine>(
      sql,
      `select line.id, product_id, product_name, quantity_received, coalesce(free_qty, 0) as free_qty, unit_cost,
         tracking_mode
       from grv_lines as line join products on products.id = product_id
       where grv_id = $1 and (quantity_received <> 0 or free_qty > 0) order by sort_order, line.id`,
      [fields.grvId],
    )
    return { number: rows[0].number, lines }
  },
})
