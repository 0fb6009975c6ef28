import type { OrderLine } from '../../../src/sale/openOrder'
import type { Sql } from '../../db/database'
import { completePaid } from '../external-orders/completePaid'
import { saveTab } from '../external-orders/saveTab'
import type { Place } from '../runtime/terminals'
import { linesOf, type WebOrder, type WebOrderLine } from './webOrder'

/** Nobody has rung it up, and it was paid in the web shop: the goods leave, so the books must have their sale. */
export async function sellWebOrder(
  sql: Sql,
  order: WebOrder,
  place: Place,
  soldBy: string | null = null,
): Promise<void> {
  const lines = await linesOf(sql, order)
  const saleId = await saveTab(sql, place, {
    id: order.id,
    fulfilment: order.fulfilment_type,
    header: { customer_name: order.customer_name, user_id: soldBy },
    lines: lines.map(soldLine),
    // The kitchen had its slip, and the customer has his food.
    send: [],
  })
  await completePaid(sql, {
    orderId: order.id,
    saleId,
    place,
    settles: { woo_order_ids: [order.id] },
  })
}

function soldLine({ id, name, quantity, amount, vatType, productId, choices }: WebOrderLine): OrderLine {
  // Not rounded: three for R100 are R100.
  const price = amount / quantity
  return {
    key: id,
    productId: productId ?? `quote-${id}`,
    name,
    price,
    basePrice: price,
    quantity,
    vatType,
    ...(choices.length > 0 && { modifiers: choices.map((choice) => ({ name: choice, price: 0 })) }),
  }
}
