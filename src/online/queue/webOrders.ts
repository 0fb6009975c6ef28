import { useQuery } from '@tanstack/react-query'
import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import { useTableNews } from '@/core/useTableNews'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askForBranch } from '@/device/terminalProxy'
import type { BadgeVariant } from '@/ui/figures/Badge'

export type WebOrder = ActionReply<'list_web_orders'>['orders'][number]

export const WEB_ORDER_STATES: Record<string, { label: string; look: BadgeVariant }> = {
  received: { label: 'New', look: 'info' },
  reserved: { label: 'Reserved', look: 'secondary' },
  loaded_at_pos: { label: 'At POS', look: 'warning' },
  completed: { label: 'Completed', look: 'success' },
  cancelled: { label: 'Cancelled', look: 'destructive' },
  failed: { label: 'Failed', look: 'destructive' },
}

const FINISHED = ['completed', 'cancelled', 'failed']

/** "#1042", as the web shop calls it. */
export const numberOf = ({
  wc_order_number,
  wc_order_id,
}: Pick<WebOrder, 'wc_order_number' | 'wc_order_id'>) => `#${wc_order_number || wc_order_id}`

export type QueueFilter = 'active' | 'received' | 'loaded_at_pos' | 'completed' | 'all'

const DAY_MS = 86_400_000

/** Few stores mark each order as collected that was paid at a till. A day later nobody waits for it any more. */
const isLongGone = ({ tillora_sale_id, received_at }: WebOrder) =>
  tillora_sale_id !== null && Date.parse(received_at ?? '') < Date.now() - DAY_MS

function passes(order: WebOrder, filter: QueueFilter): boolean {
  if (filter === 'active') return !FINISHED.includes(order.state) && !isLongGone(order)
  return filter === 'all' || order.state === filter
}

export const countOf = (orders: readonly WebOrder[], filter: QueueFilter) =>
  orders.filter((order) => passes(order, filter)).length

/** Finds by number, name, e-mail and phone. */
export function shownOrders(orders: readonly WebOrder[], filter: QueueFilter, search: string): WebOrder[] {
  const wanted = search.trim().toLowerCase()
  return orders.filter(
    (order) =>
      passes(order, filter) &&
      [numberOf(order), order.customer_name, order.customer_email, order.customer_phone].some((text) =>
        text?.toLowerCase().includes(wanted),
      ),
  )
}

/** What may be done with an order where it stands. */
export function actionsFor({ state, paid_online, tillora_sale_id, ready_at }: WebOrder) {
  const isOpen = !FINISHED.includes(state)
  const isSold = tillora_sale_id !== null
  const isDue = state === 'received' || state === 'loaded_at_pos'
  return {
    mayLoad: isDue && !isSold,
    mayReady: isDue && !ready_at,
    // An order that isn't paid has to be paid first.
    mayCollect: isDue && (paid_online || isSold),
    mayCancel: isOpen && !isSold,
  }
}

const KEY = 'web-orders'

/** Follows the count of what came in from outside, which tills without a user hear too. */
export function useWebOrders(branchId: string) {
  useTableNews(
    `web-orders-${branchId}`,
    [{ table: 'order_versions', filter: `branch_id=eq.${branchId}` }],
    [KEY],
  )
  return useQuery({
    queryKey: [KEY, branchId],
    queryFn: async () =>
      (await askForBranch('list_web_orders', branchId, getTerminalAuth({ branchId }), {})).orders,
    refetchInterval: 30_000,
  })
}

type Move = Pick<FunctionInput<'woocommerce-update-order-status'>, 'action' | 'reason' | 'signedByName'>

export const moveWebOrder = (branchId: string, { id }: Pick<WebOrder, 'id'>, move: Move) =>
  callServerFunction(
    'woocommerce-update-order-status',
    { orderId: id, branchId, terminalAuth: getTerminalAuth({ branchId }), ...move },
    { fallback: 'Update failed', mustConfirm: true },
  )
