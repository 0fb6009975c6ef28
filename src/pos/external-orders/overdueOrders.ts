import type { Row } from '@/core/writes'

type Order = Pick<Row<'external_orders'>, 'id' | 'state' | 'fulfilment_type' | 'promised_at'>

export const OVERDUE_TICK_MS = 15_000
const OVERDUE_GRACE_MINUTES = 5

/** Somebody stands at the counter, and the order still isn't handed over. */
export function isOverdueCollection(order: Omit<Order, 'id'>, now: number): boolean {
  const isWaitedFor = ['accepted', 'ready'].includes(order.state)
  const isCollected = !order.fulfilment_type || order.fulfilment_type === 'collection'
  const promised = Date.parse(order.promised_at ?? '')
  return isWaitedFor && isCollected && now >= promised + OVERDUE_GRACE_MINUTES * 60_000
}

export const findOverdueCollectionIds = (
  orders: readonly Order[] | null | undefined,
  now: number,
): string[] => (orders ?? []).filter((order) => isOverdueCollection(order, now)).map(({ id }) => id)

/** The page has sounded the alarm for these: each order alarms once. */
export const alertedOverdueIds = new Set<string>()

export const findNewOverdueIds = (
  orders: readonly Order[] | null | undefined,
  now: number,
  alerted: ReadonlySet<string>,
): string[] => findOverdueCollectionIds(orders, now).filter((id) => !alerted.has(id))
