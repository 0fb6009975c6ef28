import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { branchUsesKds } from '@/device/kitchen/kdsUsage'
import { loadCachedKitchenPrinters } from '@/printing/branchPrinters'
import { reportPrintIssue, reportSlips } from '@/printing/kitchen/reportPrintIssue'
import { routeKitchenTicket } from '@/printing/kitchen/routeKitchenTicket'
import type { KitchenTicket } from '@/sale/kitchenTicket'
import { notify } from '@/ui/layers/toast'

/** Without a line the receipt printer stands in for the kitchen's, and a butchery has no kitchen. */
export const hasKitchen = (branchId: string): boolean =>
  branchUsesKds(branchId) || loadCachedKitchenPrinters(branchId).length > 0

const UNTOLD = 'Tell the kitchen: there is no connection, and no printer'

/** Prints what the kitchen has not been told of yet. */
export async function printKitchenAfterPayment(
  { items, ...order }: KitchenTicket,
  { offline, isCutOff, mayBeCopy }: { offline: boolean; isCutOff?: boolean; mayBeCopy?: boolean },
): Promise<void> {
  try {
    const result = await routeKitchenTicket(items, { ...order, mayBeCopy }, { forceLocal: offline })
    const { errors, printed, skipped } = result
    if (errors.length > 0) {
      logTerminalActivity('print', 'Kitchen print issue after sale', { errors, printed, skipped }, 'warn')
      if (skipped < items.length) reportSlips(result, order.orderNumber)
      // A kitchen that has screens only sees it there, once the till has a line.
      else if (isCutOff) reportPrintIssue([UNTOLD], order.orderNumber, offline ? [order.saleId] : [])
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
