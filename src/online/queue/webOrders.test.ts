import { expect, it } from 'vitest'
import { countOf, type WebOrder } from './webOrders'

it('counts as active what somebody may still wait for', () => {
  const order = (state: string, hoursAgo: number, tillora_sale_id: string | null = null) =>
    ({
      state,
      tillora_sale_id,
      received_at: new Date(Date.now() - hoursAgo * 3_600_000).toISOString(),
    }) as WebOrder
  const orders = [
    order('received', 300),
    order('loaded_at_pos', 1, 'sale'),
    order('loaded_at_pos', 30, 'sale'),
    order('loaded_at_pos', 30),
    order('cancelled', 1),
  ]
  expect(countOf(orders, 'active')).toBe(3)
  expect(countOf(orders, 'loaded_at_pos')).toBe(3)
})
