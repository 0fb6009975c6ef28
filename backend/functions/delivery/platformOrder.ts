import { z } from 'zod'

const text = z.string().trim().nullish()
const amount = z.number().min(0).max(9_999_999)

/**
 * An order as it is posted, whatever the platform. The whole order comes with each call, so that one whose first call was
 * lost is known all the same.
 */
export const platformOrder = z.object({
  order_id: z.string().trim().min(1),
  /** What the platform says of it. The steps in between are the store's own. */
  status: z.enum(['received', 'picked_up', 'cancelled']).default('received'),
  /** In rand, VAT included, as the customer pays it. */
  order_total: amount,
  /** What the platform keeps of it. */
  platform_commission: amount.default(0),
  customer_name: text,
  customer_phone: text,
  delivery_address: text,
  notes: text,
  items: z
    .array(z.object({ name: z.string().trim().min(1), quantity: amount.positive(), unit_price: amount }))
    .default([]),
})

export type PlatformOrder = z.output<typeof platformOrder>
