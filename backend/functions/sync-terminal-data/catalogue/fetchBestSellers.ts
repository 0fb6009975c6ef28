import { z } from 'zod'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

/** A till shows fifteen of them, and adds up the rest by department. */
const MOST_PRODUCTS = 2000

/** What the branch has sold in the last 30 days, most first. */
export default terminalAction({
  fields: z.object({}),
  async run({ sql, place }) {
    const products = await jsonRows<{ product_id: string; quantity: number }>(
      sql,
      `select product_id, sum(internal.quantity_sold(sale_items)) as quantity
       from sale_items join sales on sales.id = sale_id
       where branch_id = $1 and sales.created_at >= now() - interval '30 days' and product_id is not null
       group by product_id having sum(internal.quantity_sold(sale_items)) > 0
       order by quantity desc, min(sale_items.created_at), product_id limit ${MOST_PRODUCTS}`,
      [place.branchId],
    )
    return { products }
  },
})
