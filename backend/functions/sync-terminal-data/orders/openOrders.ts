import { z } from 'zod'
import type { OrderLine } from '../../../../src/sale/openOrder'

/** The columns that a till may set on an order; what is left out stays as it is. */
export const orderHeader = z.object({
  user_id: z.uuid().nullish(),
  waiter_id: z.uuid().nullish(),
  order_type: z.string().optional(),
  /** Only where a new order begins: a known one is moved with `move_table`. */
  table_id: z.uuid().nullish(),
  table_number: z.string().nullish(),
  guest_count: z.int().positive().optional(),
  patron_id: z.uuid().nullish(),
  customer_name: z.string().nullish(),
  discount_amount: z.number().nonnegative().optional(),
  discount_reason: z.string().nullish(),
})

/** What a till did to a line since it has read the order. */
export const lineChange = z.object({
  /** The line's key in every cart, and its row's id. */
  key: z.uuid(),
  /** By how much its quantity has changed: all of it for a new line. */
  by: z.number(),
  /** As much as the kitchen was told on paper while there was no line. */
  told: z.number().nonnegative().optional(),
  /** Null for one that was taken off. */
  line: z
    .looseObject({
      key: z.uuid(),
      productId: z.string(),
      name: z.string(),
      price: z.number(),
      quantity: z.number(),
    })
    .nullable() as unknown as z.ZodType<OrderLine | null, OrderLine | null>,
})
