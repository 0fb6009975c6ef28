import { useQuery } from '@tanstack/react-query'
import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import { normaliseCartLines } from '@/sale/cart/cartLine'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { emptyCart } from '../till/selling/holdCart'
import type { Till } from '../till/till'
import { allowAtTill, wordOf } from '../till/tillRights'
import { refreshOrders } from './saveOrder'

export type OpenTab = ActionReply<'list_open_orders'>['orders'][number]

/** For the figure on the order panel's button. */
const COUNTED_EVERY_MS = 30_000
/** While somebody looks at them. */
const LISTED_EVERY_MS = 15_000

/** The branch's unpaid orders that stand at no table, the newest first. */
async function readOpenTabs(branchId: string): Promise<OpenTab[]> {
  const { orders } = await askAtTill('list_open_orders', branchId, {})
  return orders.filter(({ table_id, table_number }) => !table_id && !table_number)
}

const openTabs = (branchId: string | null | undefined) => ({
  queryKey: ['open-tabs', branchId],
  queryFn: () => readOpenTabs(branchId!),
})

export const useOpenTabs = (branchId: string) =>
  useQuery({ ...openTabs(branchId), refetchInterval: LISTED_EVERY_MS })

export function useOpenTabCount(branchId: string | null | undefined, isShown: boolean): number {
  const { data = 0 } = useQuery({
    ...openTabs(branchId),
    refetchInterval: COUNTED_EVERY_MS,
    enabled: Boolean(branchId) && isShown,
    select: (tabs) => tabs.length,
  })
  return data
}

export function useTabLines(branchId: string, orderId: string) {
  return useQuery({
    queryKey: ['tab-items', orderId],
    queryFn: async () => {
      const { order } = await askAtTill('read_order', branchId, { orderId })
      return normaliseCartLines(order?.lines)
    },
  })
}

/** Removes a tab for good, which takes somebody who may void. */
export async function deleteTab(
  till: Till,
  { id: orderId, order_number: number }: OpenTab,
): Promise<boolean> {
  // Another till may be at it. Nobody fetches a manager for what only the backend can say.
  if (!navigator.onLine) {
    notify.error('Cannot verify this tab is safe to remove right now. Try again when reconnected.')
    return false
  }
  const allowance = await allowAtTill(till, 'void_transactions', {
    title: 'Delete Tab',
    description: `Authorize deleting tab ${number ?? ''}.`,
    onlineOnly: true,
  })
  const branchId = till.read().place.session?.branch_id
  if (!allowance || !branchId) return false
  try {
    await askAtTill('delete_order', branchId, { orderId, allowed: wordOf(allowance) })
  } catch (error) {
    console.error('Delete tab error:', error)
    notify.error('Failed to delete tab', { description: failureText(error) })
    return false
  } finally {
    refreshOrders()
  }
  // Left on the screen, it would be saved again.
  if (till.read().sale.openOrder?.id === orderId && !till.cart.refusesChange()) emptyCart(till)
  notify.success(`Tab ${number ?? 'deleted'} removed`)
  return true
}
