import { queryClient } from '@/core/routes/queryClient'
import type { CartLine } from '@/sale/cart/cartLine'
import { joinCart, newOrder, orderAsRead, type StoredOrder } from '@/sale/openOrder'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { holdCurrentOrder } from '../held/heldOrderActions'
import { takeOff } from '../till/selling/holdCart'
import type { Till } from '../till/till'
import { nextAttempt, orderOnScreen, type SavedOrder, sendOrder, storeOrder } from './storeOrder'

/** Everything that shows open orders or tables. */
export function refreshOrders(): void {
  for (const key of ['open-tabs', 'pos-floor-tables']) {
    void queryClient.invalidateQueries({ queryKey: [key] })
  }
}

/**
 * Saves the order on the screen, which stays there as it stands then, with what other tills did. `send` names the lines
 * that go to the kitchen now; the reply holds what of them is new to it. Throws when the backend doesn't have it: the
 * cart stays, and the next attempt repeats this one.
 */
export async function saveOrder(till: Till, { send = [] }: { send?: string[] } = {}): Promise<SavedOrder> {
  const order = orderOnScreen(till)
  const request = nextAttempt(till, order, send)
  const saved = await sendOrder(till, request)
  showAnswer(till, request.id, order.lines, saved.order)
  refreshOrders()
  return saved
}

/** What was rung up while the request was on its way stays, and is what has changed since. */
export function showAnswer(
  till: Till,
  requestId: string,
  known: readonly CartLine[],
  stored: StoredOrder | null,
): void {
  if (till.read().sale.openOrder?.request.id !== requestId || till.cart.readCart().chargedTender) return
  const openOrder = stored ? orderAsRead(stored) : newOrder()
  till.cart.setCart((cart) => joinCart(cart, known, openOrder.lines))
  till.change('sale', { openOrder })
}

/** The order panel's "Save". Where nobody sees tabs, an order without a table would be found by nobody: it is held. */
export function saveForLater(till: Till, { hasTabs }: { hasTabs: boolean }): Promise<boolean> {
  const { selectedTable, openOrder } = till.read().sale
  return hasTabs || selectedTable || openOrder?.id ? saveOrderAsTab(till) : holdCurrentOrder(till, '')
}

/** The order waits on its table, or among the tabs, and the till is free. */
export async function saveOrderAsTab(till: Till): Promise<boolean> {
  const order = orderOnScreen(till)
  if (order.lines.length === 0 || till.cart.refusesChange()) return false
  const openOrder = order.openOrder ?? newOrder()
  till.change('sale', { openOrder })
  let place: 'branch' | 'device'
  try {
    // Without a line this till finds it on its table again. A tab has no such place.
    const keepOnDevice = Boolean(order.table?.id)
    place = await storeOrder(till, { ...order, openOrder }, { label: null, keepOnDevice })
  } catch (error) {
    console.error('Save tab error:', error)
    notify.error(`Failed to save tab: ${failureText(error)}`)
    return false
  }
  takeOff(till, order.lines)
  refreshOrders()
  if (place === 'branch') notify.success('Order saved as tab')
  else {
    notify.warning(`Table ${order.table?.table_number} is saved on this till`, {
      description: 'Other tills see the order when the connection is back.',
    })
  }
  return true
}
