import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import type { CartLine } from '../../../../src/sale/cart/cartLine'
import type { StoredOrder } from '../../../../src/sale/openOrder'
import { terminalAction } from '../action'
import { lineChange, orderHeader } from './openOrders'

interface SavedOrder {
  /**
   * As it stands now, with what other tills did. It is another one than was named when that was settled meanwhile, or
   * when the table had one; null when nothing is left on it.
   */
  order: StoredOrder | null
  /** What this request has sent to the kitchen, each line with the new quantity only: for the slips. */
  sent: CartLine[]
  /** The order that `sent` belongs to, which may be paid by now. */
  sentOf?: Pick<Row<'sales'>, 'id' | 'branch_id' | 'order_number' | 'table_number' | 'order_type'> | null
}

/** Header, lines, kitchen rows and the table's status, whole or not at all. */
export default terminalAction({
  fields: z.object({
    /** Made when the till has read the order. It stays until the till hears an answer. */
    id: z.uuid(),
    /** Raised with each attempt, for what was added since: then it says all that was changed since the order was read. */
    revision: z.int().positive(),
    /** None for a new order. On a table that has one it joins that. */
    orderId: z.uuid().nullish(),
    header: orderHeader,
    lines: z.array(lineChange),
    /** The keys of the lines that go to the kitchen now, as far as it doesn't know of them. */
    send: z.array(z.uuid()).optional(),
  }),
  async run({ sql, fields, place }): Promise<SavedOrder> {
    const { rows } = await sql.query<{ saved: SavedOrder }>(
      'select internal.save_order($1, $2, $3) as saved',
      [place.branchId, place.terminalId, JSON.stringify(fields)],
    )
    return rows[0]!.saved
  },
})
