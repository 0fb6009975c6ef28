import { reportPrintIssue } from '@/printing/kitchen/reportPrintIssue'
import { routeKitchenTicket } from '@/printing/kitchen/routeKitchenTicket'
import { logTerminalActivity } from '@/terminal/activityLog/activityLog'
import { notify } from '@/ui/toast'
import type { KitchenTicket } from '../sale/kitchenTicket'

/** Prints what the kitchen has not been told of yet. */
export async function printKitchenAfterPayment(
  { items, ...order }: KitchenTicket,
  waiterName: string | null | undefined,
  offline: boolean,
): Promise<void> {
  try {
    const { errors, printed, skipped } = await routeKitchenTicket(
      items,
      { ...order, waiterName },
      { forceLocal: offline },
    )
    if (errors.length > 0) {
      logTerminalActivity('print', 'Kitchen print issue after sale', { errors, printed, skipped }, 'warn')
      // A shop without any kitchen printer would else be told so at every sale.
      if (skipped < items.length) reportPrintIssue(errors, order.orderNumber)
    } else if (offline) {
      const level = printed > 0 ? 'success' : 'warn'
      const message = `Offline kitchen print finished — ${order.orderNumber}`
      logTerminalActivity('print', message, { printed, skipped }, level)
    }
  } catch (error) {
    console.error('Kitchen print on payment failed:', error)
    const { message } = error as Error
    logTerminalActivity('print', 'Kitchen print on payment failed', { error: message }, 'error')
    notify.error(`Kitchen printer error: ${message}`)
  }
}
