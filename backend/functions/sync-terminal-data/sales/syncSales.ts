import { z } from 'zod'
import { terminalAction } from '../action'
import { recordSales, saleItem } from './syncSale'

/**
 * The embedded database serves nobody else while a batch is written, and on a server the branch's other tills wait
 * for their next order number. At some 5 ms a sale that is a quarter of a second, which a cashier doesn't notice.
 */
const SALES_A_BATCH = 50

/** Up to a batch of queued sales, each by itself, answered in their order. */
export default terminalAction({
  openToKiosks: true,
  fields: z.object({ items: z.array(saleItem).max(SALES_A_BATCH) }),
  async run({ sql, fields, place }) {
    return { results: await recordSales(sql, place, fields.items) }
  },
})
