import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

const OF_TEST_SALES = 'in (select id from sales where branch_id = $1 and is_sandbox)'
const OF_BRANCH = 'branch_id = $1 and is_sandbox'

/**
 * What goes, in this order: the movements first, for their deletion gives the goods back, and a sale that goes
 * with its movements still there would do it a second time.
 */
const TEST_DATA: [table: string, condition: string][] = [
  ['stock_movements', OF_BRANCH],
  ['refunds', `original_sale_id ${OF_TEST_SALES}`],
  ['voids', `sale_id ${OF_TEST_SALES}`],
  ['pos_payments', `sale_id ${OF_TEST_SALES}`],
  ['order_items', `sale_id ${OF_TEST_SALES}`],
  ['sales', OF_BRANCH],
  ['stock_allocations', OF_BRANCH],
  ['picking_slips', OF_BRANCH],
  ['sales_orders', OF_BRANCH],
  ['stocktake_count_links', OF_BRANCH],
]

/** Removes a branch's test data, all of it or nothing. The branch stays in the mode that it is in. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ branch_id: z.uuid() }),
  async run({ sql, input }) {
    const { rows } = await sql.query('select from branches where id = $1 for update', [input.branch_id])
    if (rows.length === 0) throw new Refusal('This branch no longer exists.')
    const results: Record<string, { deleted: number }> = {}
    for (const [table, condition] of TEST_DATA) {
      const { affected } = await sql.query(`delete from ${table} where ${condition}`, [input.branch_id])
      results[table] = { deleted: affected }
    }
    return { results, restored_movements: results.stock_movements!.deleted }
  },
})
